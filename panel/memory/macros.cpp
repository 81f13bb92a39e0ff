#include "panel/memory/macros.h"

#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/local_message.h"
#include "com/tally/gpo.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/memory/macro_object.h"
#include "panel/settings/control_panel.h"
#include "platform/io/file_set.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

CMaKEMemo* CMaKEMemo::GetInstance()
{
    static CMaKEMemo* const instance = new CMaKEMemo;
    return instance;
}

CMaKEMemo::CMaKEMemo()
{
    SetDebug(0xFFFC);
    InitButtons();
}

static bool isMacro(int number, const char* function)
{
    const bool isOne = number >= 0 && number < CMaKEMemo::MACROS;
    if (!isOne)
        io::printf("MaKEMemo : Button out of range (%d) in %s()\n", number, function);
    return isOne;
}

// --- files -----------------------------------------------------------------------------------------------------------

static std::string pathOf(int macro) { return CMaKEMemo::DIRECTORY + ('/' + macroFileName(macro)); }

std::optional<CMaKEMemo::File> CMaKEMemo::read(int macro) const
{
    File file;
    if (io::readWhole(pathOf(macro).c_str(), file.text) != OK)
        return {};
    if (!file.text.ends_with('\n'))  // more may follow
        file.text += '\n';
    const auto head = readMacroHead(file.text);
    if (!head) {
        traceFrom(1, "CMaKEMemo::ReadHeader() : Magic not found !\n");
        return {};
    }
    file.head = *head;
    return file;
}

void CMaKEMemo::learn(int macro)
{
    const auto file = read(macro);
    macros.at(macro) = file ? Macro{file->head.name, static_cast<int>(file->text.size())} : Macro{};
}

bool CMaKEMemo::write(std::span<const io::NamedContents> files)
{
    const bool isWritten = io::writeSet(DIRECTORY, files) == OK;
    if (!isWritten)
        SYSTEM_ERROR("%s stays as it was: it can't be written\n", files.front().name.c_str());
    return isWritten;
}

bool CMaKEMemo::write(int macro, const std::string& text)
{
    const io::NamedContents file{macroFileName(macro), text};
    const bool isWritten = write({&file, 1});
    learn(macro);
    AnswerButton(macro);
    return isWritten;
}

void CMaKEMemo::InitButtons()
{
    if (isRecording)
        ActivateRecorder(recorded, END);
    StopPlay();
    recorded = lastPlayed = NONE;
    io::mkdir(DIRECTORY);
    for (int macro = 0; macro < MACROS; ++macro)
        learn(macro);
}

void CMaKEMemo::ForgetRecording()
{
    isRecording = false;
    recording.clear();
}

int CMaKEMemo::GetMacroSize(int macro) const
{
    if (!isMacro(macro, "Size"))
        return 0;
    return isRecording && macro == recorded ? static_cast<int>(recording.size()) : macros.at(macro).size;
}

std::string_view CMaKEMemo::GetMaKEMemoName(int macro) const
{
    return isMacro(macro, "GetName") ? macros.at(macro).name : std::string_view();
}

Lamp CMaKEMemo::lampOf(int macro) const
{
    if (isRecording && macro == recorded)
        return Fast;
    return macro == played ? Slow : Lamp(macro == lastPlayed);
}

u32 CMaKEMemo::FreeSpace()
{
    struct statfs volume {};
    constexpr u64 MOST = 0xFFFFFFFF;  // also when nobody knows
    if (io::statfs(DIRECTORY, &volume) != OK)
        return 0;
    const bool isKnown = static_cast<s64>(volume.f_bavail) >= 0;
    return static_cast<u32>(isKnown ? std::min(volume.f_bavail * static_cast<u64>(volume.f_bsize), MOST) : MOST);
}

void CMaKEMemo::AnswerButton(int macro) const
{
    const auto index = static_cast<u8>(macro + 1);
    CCommandSender sender;
    sender.Send(TO_SIDE_PANEL, AC_ANSWER, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Size, index,
                Stored<u32>(GetMacroSize(macro)));
    sender.Send(TO_SIDE_PANEL, AC_ANSWER, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Free, Stored<u32>(FreeSpace()));
    sender.Send(TO_SIDE_PANEL, AC_ANSWER, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Button, index, GetMaKEMemoName(macro));
}

// --- recording -------------------------------------------------------------------------------------------------------

int CMaKEMemo::ActivateRecorder(int macro, Recorder recorder)
{
    constexpr std::size_t SHOWN = 4;  // characters on a display
    if (!isMacro(macro, "ActivateRecorder"))
        return 0;
    if (recorder == END) {
        if (!std::exchange(isRecording, false))
            return ERROR;
        const std::string whole = std::exchange(recording, {});
        return write(recorded, whole) ? 1 : ERROR;
    }
    if (played != NONE)
        return ERROR;
    if (macro == lastPlayed)
        lastPlayed = NONE;
    if (isRecording)
        return ERROR;
    recording = macroHead(macro, GetMaKEMemoName(macro).substr(0, SHOWN));
    macros.at(macro).name = readMacroHead(recording)->name;
    room = FreeSpace();
    recorded = macro;
    isRecording = true;
    CExtraGroup::showMacro(macro);
    AnswerButton(macro);
    return 1;
}

int CMaKEMemo::Record(int macro, std::span<const u8> messages)
{
    if (!isMacro(macro, "Record"))
        return 0;
    if (played != NONE)
        return ERROR;
    if (!isRecording || macro != recorded) {
        auto file = read(macro);
        if (!file)
            return ERROR;
        appendCommands(file->text, messages);
        return write(macro, file->text) ? 1 : ERROR;
    }
    std::string more;
    appendCommands(more, messages);
    if (recording.size() + more.size() > room) {
        SYSTEM_ERROR("the recording of macro %d ends here: there is no room for more\n", macro + 1);
        ActivateRecorder(macro, END);
        return ERROR;
    }
    recording += more;
    AnswerButton(macro);
    return 1;
}

int CMaKEMemo::InsertPause(int macro, u8 tenths)
{
    const u8 pause[] = {AC_EVENT << 5 | 4, CMpMaKEMemo::ADDRESS.cd, CMpMaKEMemo::ADDRESS.co, CMpMaKEMemo::RecordPause,
                        tenths};
    Record(macro, pause);
    return 0;
}

// --- playing ---------------------------------------------------------------------------------------------------------

int CMaKEMemo::Play(int macro)
{
    if (!isMacro(macro, "Play"))
        return 0;
    if (isRecording && macro == recorded) {
        ActivateRecorder(macro, END);
        CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Record,
                              static_cast<u8>(macro + 1), u8{0});
        return 1;
    }
    if (macro == played) {
        StopPlay();
        return 1;
    }
    if (played != NONE || countsAsEndless())
        return ERROR;
    auto file = read(macro);
    if (!file) {
        traceFrom(1, "MaKEMemo : Invalid file type !\n");
        return ERROR;
    }
    if (isRecording) {
        recording.append(file->text, file->head.end);
        AnswerButton(recorded);
    }
    player = {std::move(file->text), file->head.end};
    played = macro;
    waitingBytes = 0;
    isSent = false;
    CExtraGroup::showMacro(macro);
    traceFrom(1, "MaKEMemo : Play start (%s)", pathOf(macro).c_str());
    PlayTask(0, 0, 0);
    return 1;
}

// A macro may recall a sequence that plays it again. No operator and no sound sequence is as quick as that.
bool CMaKEMemo::countsAsEndless()
{
    constexpr int PAUSE_TICKS = 10;
    constexpr int MOST = 100;
    withoutPause = ticksSince(ended) < PAUSE_TICKS ? withoutPause + 1 : 0;
    if (withoutPause < MOST)
        return false;
    SYSTEM_ERROR("macro %d ends here: macros start each other without end\n", lastPlayed + 1);
    ended = 0;
    withoutPause = 0;
    return true;
}

void CMaKEMemo::endPlay(const char* reason)
{
    ended = ticksUp();
    lastPlayed = std::exchange(played, NONE);
    player = {};
    CTickScheduler::GetInstance()->StopBlink(&nextStep);
    traceFrom(1, "MaKEMemo : Play %s\n", reason);
}

// What waits to be sent is dropped.
void CMaKEMemo::StopPlay()
{
    if (played != NONE)
        endPlay("aborted/stopped !");
}

// Plays until a datagram is full or a pause begins. Commands for the panel itself count as if they were sent, so that
// no step is longer than another.
void CMaKEMemo::PlayTask(Arg, Arg, Arg)
{
    traceFrom(1, "PlayTask\n");
    nextStep = 0;
    ownBytes = 0;
    while (played != NONE) {
        const auto command = player.next();
        if (command.empty()) {
            if (player.isDamaged())
                SYSTEM_ERROR("macro %d ends at line %d of its file: no command stands there\n", played + 1,
                             player.line());
            FlushCommand();
            return endPlay("end");
        }
        traceFrom(10, "MaKEMemo : Read command (count=%d)\n", static_cast<int>(command.size()));
        if (!playCommand(command))
            return;
    }
}

static void SendCommandToPanel(const CVideoObjectMsg& command)
{
    CXVideoObjectMsg message;
    message.bfd.actuate = message.bfd.drive = true;
    if (message.putBytes(command.data))
        message.SendToObject(command.destination, command.kw, command.argumentClass);
}

// False: the macro goes on later, or not at all.
bool CMaKEMemo::playCommand(std::span<const u8> command)
{
    constexpr u8 UNKNOWN_TO_PANEL = 0x54;
    CVideoObjectMsg msg;
    auto rest = command;
    takeMessage(rest, msg);
    if (msg.destination == CMpMaKEMemo::ADDRESS && msg.kw == CMpMaKEMemo::RecordPause && msg.data.size() == 1) {
        if (msg.data[0] == 0) {
            traceFrom(1, "CMaKEMemo::PlayTask() : ignoring zero pause\n");
            return true;
        }
        FlushCommand();
        traceFrom(1, "MaKEMemo : Play pause=%d ticks\n", msg.data[0] * 10);
        return goOnAfter(static_cast<u32>(sysClkRateGet() * msg.data[0] / 10));
    }
    if (msg.destination == CMpMaKEMemo::ADDRESS && msg.kw == CMpMaKEMemo::Play) {
        SYSTEM_ERROR("macro %d ends here: it would play a macro itself\n", played + 1);
        FlushCommand();
        endPlay("aborted");
        return false;
    }
    const bool isDelegation =
        msg.destination == PanelObject::ADDRESS && msg.kw == PanelObject::AutoDelegation && msg.data.size() == 5;
    if (!isDelegation && msg.destination.cd != UNKNOWN_TO_PANEL && !CGPO::isPanels(msg.destination)) {
        traceFrom(10, "MaKEMemo : Play cmd\n");
        if (!SendCommand(command))
            return true;
        traceFrom(1, "MaKEMemo : Play pause due to command flush\n");
        return goOnAfter(1);
    }

    if (isDelegation)
        CAutoDelegation::AutoDelegationBySection(
            DelegatedSection{msg.data[0]}, TDelegation{msg.data[1], msg.data[2], msg.data[3]}.withOption(msg.data[4]));
    else if (msg.destination.cd == UNKNOWN_TO_PANEL)
        CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(command, DATAGRAM, TO_SIDE_PANEL);
    else {
        traceFrom(10, "MaKEMemo : Play panel cmd\n");
        SendCommandToPanel(msg);
    }
    ownBytes += command.size();
    return ownBytes < DATAGRAM || goOnAfter(1);
}

bool CMaKEMemo::goOnAfter(u32 ticks)
{
    CTickScheduler::GetInstance()->ScheduleAfter(ticks, &nextStep, {this, &CMaKEMemo::PlayTask});
    return false;
}

// Commands to the side panel's own object are not repeated, and those to the panel share the way of the one before.
// True: a datagram was full, and has left.
bool CMaKEMemo::SendCommand(std::span<const u8> command)
{
    const u8 cd = command[(command[0] & 31) == 31 ? 3 : 1];
    if (cd != CD_PANEL)
        isSent = cd != CD_SIDE_PANEL;
    if (!isSent)
        return false;
    const bool isFull = waitingBytes + command.size() + sizeof(NumberingCommand) > waiting.size();
    if (isFull)
        FlushCommand();
    std::ranges::copy(command, waiting.begin() + static_cast<std::ptrdiff_t>(waitingBytes));
    waitingBytes += command.size();
    return isFull;
}

void CMaKEMemo::FlushCommand()
{
    if (waitingBytes == 0)
        return;
    traceBytes(10, "CMaKEMemo::FlushCommand : ", std::span(waiting).first(waitingBytes));
    const auto left = std::span(waiting).subspan(waitingBytes);
    if (left.size() >= sizeof(NumberingCommand)) {
        const NumberingCommand& number = numbering.GetNextMessage();
        std::memcpy(left.data(), &number, sizeof number);
        waitingBytes += sizeof number;
    }
    const auto commands = std::span<const u8>(waiting).first(std::exchange(waitingBytes, 0));
    CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(commands, DATAGRAM, TO_MAINFRAME);
}

// --- the macros ------------------------------------------------------------------------------------------------------

// A name is one line of the file.
int CMaKEMemo::Rename(int macro, std::string_view name)
{
    constexpr std::size_t LONGEST = 255;
    if (!isMacro(macro, "Rename"))
        return 0;
    if (played != NONE || name.empty())
        return ERROR;
    traceFrom(1, "CMaKEMemo::Rename() : button=%d newName=\"%.*s\"\n", macro, static_cast<int>(name.size()),
              name.data());
    std::string shown(name.substr(0, LONGEST));
    std::ranges::replace_if(
        shown, [](char each) { return static_cast<u8>(each) < ' ' || each == 0x7F; }, '_');
    if (isRecording && macro == recorded) {
        recording.replace(0, readMacroHead(recording)->end, macroHead(macro, shown));
        macros.at(macro).name = shown;
        AnswerButton(macro);
        return 0;
    }
    auto file = read(macro);
    if (!file)
        return ERROR;
    file->text.replace(0, file->head.end, macroHead(macro, shown));
    return write(macro, file->text) ? 0 : ERROR;
}

int CMaKEMemo::Delete(int macro)
{
    if (!isMacro(macro, "Delete"))
        return 0;
    if (played != NONE || isRecording)
        return ERROR;
    if (macro == lastPlayed)
        lastPlayed = NONE;
    return Remove(macro) == OK ? 1 : ERROR;
}

int CMaKEMemo::Remove(int macro)
{
    const int result = io::remove(pathOf(macro).c_str());
    learn(macro);
    AnswerButton(macro);
    return result;
}

void CMaKEMemo::DeleteAllMaKEMemoFiles()
{
    traceFrom(1, "CMaKEMemo::DeleteAllMaKEMemoFiles\n");
    for (int macro = 0; macro < MACROS; ++macro)
        Remove(macro);
}

int CMaKEMemo::Copy(int source, int target)
{
    if (!isMacro(source, "Copy") || !isMacro(target, "Copy"))
        return 0;
    const auto file = played == NONE && source != target ? read(source) : std::nullopt;
    return file && write(target, file->text) ? 0 : ERROR;
}

int CMaKEMemo::Swap(int first, int second)
{
    if (!isMacro(first, "Swap") || !isMacro(second, "Swap"))
        return 0;
    const auto one = read(first), other = read(second);
    if (played != NONE || !one || !other)
        return ERROR;
    const io::NamedContents files[] = {{macroFileName(first), other->text}, {macroFileName(second), one->text}};
    const bool isWritten = first == second || write(files);
    for (const int macro : {first, second}) {
        learn(macro);
        AnswerButton(macro);
    }
    return isWritten ? 1 : ERROR;
}

bool CMaKEMemo::OpenMacroForExtraction(int macro)
{
    if (!isMacro(macro, "Open") || played != NONE || isRecording)
        return false;
    auto file = read(macro);
    if (file)
        extracted = {std::move(file->text), file->head.end};
    return file.has_value();
}

// --- for the shell ---------------------------------------------------------------------------------------------------

bool CMaKEMemo::OnShowState()
{
    io::printf("CMaKEMemo\n%s", STARS);
    for (int macro = 0; macro < MACROS; ++macro)
        if (const int size = GetMacroSize(macro); size != 0)
            io::printf("%02d %-4s %7d bytes%s\n", macro + 1, macros.at(macro).name.c_str(), size,
                       isRecording && macro == recorded ? ", is being recorded"
                       : macro == played                ? ", plays"
                                                        : "");
    io::printf("%s", STARS);
    return true;
}

static int MAKEMEMO(const char* command, int macro, const char* argument)
{
    constexpr int OTHER = 15;
    const ModelLock model;
    CMaKEMemo& macros = *CMaKEMemo::GetInstance();
    const std::string_view wanted = command;
    if (wanted == "Init")
        macros.InitButtons();
    else if (wanted == "Record" || wanted == "Stop")
        return macros.ActivateRecorder(macro, wanted == "Record" ? CMaKEMemo::BEGIN : CMaKEMemo::END);
    else if (wanted == "Play")
        return macros.Play(macro);
    else if (wanted == "Rename")
        return macros.Rename(macro, argument);
    else if (wanted == "Delete")
        return macros.Delete(macro);
    else if (wanted == "DeleteAll")
        macros.DeleteAllMaKEMemoFiles();
    else if (wanted == "Copy")
        return macros.Copy(macro, OTHER);
    else if (wanted == "Swap")
        return macros.Swap(macro, OTHER);
    else if (wanted == "Free")
        io::printf("Free space on ramdisk : %ld bytes\n", static_cast<long>(CMaKEMemo::FreeSpace()));
    else if (wanted == "Size")
        io::printf("Macro size : %ld bytes\n", static_cast<long>(macros.GetMacroSize(macro)));
    else
        io::printf("The command '%s' is not accepted\n", command);
    return OK;
}
SHELL_COMMAND(MAKEMEMO);
