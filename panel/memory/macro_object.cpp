#include "panel/memory/macro_object.h"

#include "com/core/tasks.h"
#include "com/files/application_archives.h"
#include "com/messages/check_result.h"
#include "com/messages/command.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/memory/macro_attachments.h"
#include "panel/memory/macros.h"
#include "platform/io/io.h"

const KeywordTable& CMpMaKEMemo::keywords()
{
    using T = TEditor;
    using M = CMpMaKEMemo;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Row,                   {.actuate = call<&M::setRow>, .answer = call<&M::answerRow>, .letter = 'O'}},
        {Free,                  {.actuate = readOnly, .answer = call<&M::answerFree>}},
        {Button,                {.actuate = call<&M::rename>, .answer = call<&M::answerName>}},
        {Size,                  {.actuate = readOnly, .answer = call<&M::answerSize>}},
        {Record,                {.actuate = call<&M::record>, .answer = call<&M::answerRecorder>}},
        {Swap,                  {.actuate = call<&M::changeFiles>}},
        {Delete,                {.actuate = call<&M::changeFiles>}},
        {Copy,                  {.actuate = call<&M::changeFiles>}},
        {RecordMode,            AT(T, recordMode),       onOff, 0, {.letter = 'O'}},
        {RecordPause,           AT(T, pause),            range(0, 255), 10, {.then = call<&M::recordPause>}},
        {RecordCmd,             {.actuate = call<&M::recordCommand>}},
        {Play,                  {.actuate = call<&M::play>}},
        {InitDirectory,         {.actuate = call<&M::tellAll>}},
        {AttachmentClearAll,    {.actuate = call<&M::clearAttachments>}},
        {AttachmentSet,         {.actuate = call<&M::changeAttachment>, .check = call<&M::checkAttachments>,
                                 .answer = call<&M::answerAttachments>, .letter = 'A'}},
        {AttachmentDelete,      {.actuate = call<&M::changeAttachment>}},
        {ShowButtonAttachments, AT(T, showsAttachments), onOff,         0,  {.then = call<&M::showAttachments>, .letter = 'O'}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 1, "MpMaKEMemo : ParseMessage KW=%#-4.4x\n"}};
    static constexpr KeywordTable table(records<TMacros, T>(), rows, ShowButtonAttachments, answered | unmarked,
                                        byRecord, refusedOnConsole, traces);
    return table;
}

CMpMaKEMemo::CMpMaKEMemo() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&editor), sizeof editor});
}

template <class... Values>
void CMpMaKEMemo::tell(u8 kw, const Values&... values) const
{
    CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, address, kw, values...);
}

static CMaKEMemo& macros() { return *CMaKEMemo::GetInstance(); }

// Messages count from 1. What names no macro is refused by the recorder.
static int takeMacro(Reader& data) { return static_cast<u8>(data.take<u8>() - 1); }

// --- the key row that serves macros or another destination ---------------------------------------------------------

void CMpMaKEMemo::setRow(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr int LAST = 0x1057;
    CXBarPPGroup* const keyRow = CXBarPPGroup::GetInstance(0);
    Stored<u16> value;
    if (!Reader(msg.data).take(value) || (value != 0 && (value <= OTHER_THAN_MACROS || value > LAST)) ||
        keyRow == nullptr)
        return msg.refuse();
    keyRow->SetMaKEMemoAuxDelegation(value & 0xFF);
}

void CMpMaKEMemo::answerRow(CVideoObjectMsg&, const Keyword&)
{
    const CXBarPPGroup* const keyRow = CXBarPPGroup::GetInstance(0);
    const int now = keyRow != nullptr ? keyRow->GetMaKEMemoAuxDelegation() : 0;
    tell(Row, rowServing(now));
}

// --- macros ----------------------------------------------------------------------------------------------------------

void CMpMaKEMemo::answerFree(CVideoObjectMsg&, const Keyword&) { tell(Free, Stored<u32>(CMaKEMemo::FreeSpace())); }

// The recorder tells the new name.
void CMpMaKEMemo::rename(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const int macro = takeMacro(data);
    if (msg.hasValue() || msg.argumentClass == AC_EVENT)
        macros().Rename(macro, data.takeText());
}

void CMpMaKEMemo::answerName(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const int macro = takeMacro(data);
    if (msg.argumentClass == AC_READ)
        tell(Button, static_cast<u8>(macro + 1), macros().GetMaKEMemoName(macro));
}

void CMpMaKEMemo::answerSize(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const int macro = takeMacro(data);
    tell(Size, static_cast<u8>(macro + 1), Stored<u32>(static_cast<u32>(macros().GetMacroSize(macro))));
}

// When a recording can't begin, as while another macro is being recorded, pauses still go where they went before.
void CMpMaKEMemo::record(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 macro = 0, isOn = 0;
    if (!data.take(macro) || !data.take(isOn))
        return msg.refuse();
    const auto wanted = isOn != 0 ? CMaKEMemo::BEGIN : CMaKEMemo::END;
    if (macros().ActivateRecorder(static_cast<u8>(macro - 1), wanted) == 1 || wanted == CMaKEMemo::END)
        editor.macro = macro;
}

void CMpMaKEMemo::answerRecorder(CVideoObjectMsg&, const Keyword&)
{
    const int macro = macros().GetRecordButtonNo();
    tell(Record, static_cast<u8>(macro == CMaKEMemo::NONE ? 0 : macro + 1), static_cast<u8>(macros().IsRecordOn()));
}

void CMpMaKEMemo::changeFiles(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int first = takeMacro(data);
    if (row.kw == Delete)
        macros().Delete(first);
    else if (const int second = takeMacro(data); row.kw == Swap)
        macros().Swap(first, second);
    else
        macros().Copy(first, second);
}

void CMpMaKEMemo::recordPause(CVideoObjectMsg&, const Keyword&)
{
    macros().InsertPause(static_cast<u8>(editor.macro - 1), editor.pause);
}

void CMpMaKEMemo::recordCommand(CVideoObjectMsg& msg, const Keyword&)
{
    // The flag to drive has become a mark by now.
    traceFrom(1, "CMpMaKEMemo::KwRecordCmd() : drv=%d act=%d\n", driveBits[RecordCmd], msg.bfd.actuate);
    macros().Record(static_cast<u8>(editor.macro - 1), msg.data);
}

void CMpMaKEMemo::play(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const int macro = takeMacro(data);
    if (macros().Play(macro) != ERROR)
        tell(Play, static_cast<u8>(macro + 1));
}

void CMpMaKEMemo::tellAll(CVideoObjectMsg&, const Keyword&)
{
    macros().InitButtons();
    tell(InitDirectory);
    for (int macro = 0; macro < CMaKEMemo::MACROS; ++macro) {
        const auto index = static_cast<u8>(macro + 1);
        tell(Button, index, macros().GetMaKEMemoName(macro));
        tell(Size, index, Stored<u32>(static_cast<u32>(macros().GetMacroSize(macro))));
    }
    tell(Free, Stored<u32>(CMaKEMemo::FreeSpace()));
}

// --- attachments to keys ---------------------------------------------------------------------------------------------

static CMaKEMemoAttachment& attachments() { return *CMaKEMemoAttachment::GetInstance(); }

void CMpMaKEMemo::clearAttachments(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass == AC_EVENT)
        attachments().ClearAllAttachments();
}

void CMpMaKEMemo::changeAttachment(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u8 LAST_LEVEL = 2;
    Reader data(msg.data);
    Stored<u16> key;
    struct {
        u8 cd, co, keyword, level;
    } object{};
    u8 macro = 0, which = 0;
    const bool isWhole =
        data.take(key) && data.take(object) && (row.kw == AttachmentDelete || data.take(macro)) && data.take(which);
    if (!isWhole || key == 0 || key == 0xFFFF || object.level > LAST_LEVEL || macro >= CMaKEMemo::MACROS ||
        (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_EVENT))
        return msg.refuse();
    answer(msg, msg.data);
    const TDelegation to = TDelegation{object.cd, object.co, object.keyword}.onLevel(object.level);
    const auto when = which != 0 ? CMaKEMemoAttachment::AFTER : CMaKEMemoAttachment::BEFORE;
    if (row.kw == AttachmentSet)
        attachments().InsertAttachment(key, to, macro, when);
    else
        attachments().DeleteAttachment(key, to, when);
}

void CMpMaKEMemo::checkAttachments(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.bfd.andInit)
        attachments().ClearAllAttachments();
    msg.returnValue = checkResult(msg);
}

void CMpMaKEMemo::answerAttachments(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass == AC_READ)
        attachments().FeedbackAttachments();
}

void CMpMaKEMemo::showAttachments(CVideoObjectMsg&, const Keyword&)
{
    attachments().FlashMacroButtons(editor.showsAttachments != 0);
}

// --- with an application ---------------------------------------------------------------------------------------------

int CMpMaKEMemo::SaveApplicationFiles(u8 application, const char* server, const char* unitPath)
{
    traceFrom(1, "CMpMaKEMemo::SaveApplicationFiles() appNo=%d  m_appNr=%d\npPathName=\"%s\"\n", application,
              GetApplication(), unitPath);
    {
        const ModelLock model;
        attachments().SaveFile();
    }
    return saveArchive("upk", unitPath, server);
}

int CMpMaKEMemo::LoadApplicationFiles(u8 application, const char* server, const char* unitPath)
{
    traceFrom(1, "CMpMaKEMemo::LoadApplicationFiles() appNo=%d  m_appNr=%d\npPathName=\"%s\"\n", application,
              GetApplication(), unitPath);
    return loadArchive("upk", unitPath, server);
}

// The archive has taken the place of all macros that were there. What is being recorded belongs to the application
// before.
void CMpMaKEMemo::ApplicationFilesLoaded()
{
    const ModelLock model;
    macros().ForgetRecording();
    macros().InitButtons();
    attachments().LoadFile();
    attachments().FeedbackAttachments();
}

bool CMpMaKEMemo::OnShowState()
{
    io::printf("CMpMaKEMemo\n%sOnShowState() not implemented yet !\n%s", STARS, STARS);
    return true;
}
