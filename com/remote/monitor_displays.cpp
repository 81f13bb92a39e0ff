// Settings of the displays, and what is sent to them. monitor_texts.cpp has what they show.

#include "com/remote/monitor_displays.h"

#include "com/core/low32.h"
#include "com/core/scheduler.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/messages/check_result.h"
#include "com/messages/dispatcher.h"
#include "com/remote/monitor_texts.h"
#include "com/settings/settings.h"
#include "platform/io/io.h"

#include <algorithm>
#include <deque>

using E = TUmdEnvironment;

const KeywordTable& CUmd::keywords()
{
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,           AT(E, port),       range(0, 2),    0, {.manner = answered, .on = 1, .actuate = call<&CUmd::setPort>}},
        {Port,           AT(E, port),       range(0, 15),   0, {.on = 2}},
        {Addr,           AT(E, addresses),  range(0, 255),  0, {.manner = answered, .actuate = call<&CUmd::setAddress>,
                         .check = call<&CUmd::checkAddresses>}},
        {Assign,         AT(E, assignments), range(0, 0xFFFF), 0, {.manner = answered, .actuate = call<&CUmd::setAssignment>,
                         .check = call<&CUmd::checkAssignments>}},
        {ResetAssign,    {.manner = answered, .actuate = call<&CUmd::resetAssignments>, .answer = call<&CUmd::answerMarked>,
                         .alsoMarks = {Assign}}},
        {String,         TEXT(E, texts[0]).each(E::DISPLAYS, sizeof *E::texts), text(), "", {.manner = answered}},
        {EnableTally,    AT(E, isTallyOn),  onOff,          0, {.manner = answered}},
        {TallyMode,      AT(E, tallyMode),  range(0, 255),  0, {.manner = answered}},
        {PeriodicUpdate, AT(E, isRepeated), onOff,          0, {.manner = answered}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E>(), rows, PeriodicUpdate, usual, byRecord);
    return table;
}

// One line of the file for each group and display.
std::span<const Setting> CUmd::settings() const
{
    static std::deque<std::string> keys;
    static const std::vector<Setting> all = [] {
        std::vector<Setting> list{{"Port", AT(E, port), decimal(0, 6)}};
        const auto add = [&](int count, const char* before, const char* after, Field first, TextForm form) {
            for (u16 i = 0; i < count; ++i) {
                keys.push_back(before + std::to_string(i + 1) + after);
                Field field = first;
                field.offset = static_cast<u16>(field.offset + i * field.size);
                field.count = 1;
                list.push_back({keys.back(), field, form});
            }
        };
        add(E::GROUPS, "Addr", "", AT(E, addresses), hexadecimal(0, 0xFF));
        add(E::DISPLAYS, "Display", "Assign", AT(E, assignments), hexadecimal(0, 0xFFFF));
        add(E::DISPLAYS, "Display", "Const", TEXT(E, texts[0]), words());
        static constexpr Choice noYes[] = {{"No", 0}, {"Yes", 1}};
        list.push_back({"OnAirEnable", AT(E, isTallyOn), choice(noYes)});
        list.push_back({"TallyMode", AT(E, tallyMode), decimal(0, 2)});
        list.push_back({"PeriodicUpdate", AT(E, isRepeated), decimal(0, 1)});
        return list;
    }();
    return all;
}

// --- addresses and assignments -------------------------------------------------------------------------------------

static constexpr u8 HIGHEST_ADDRESS = 0xBF;

static bool isAddress(u8 number) { return number <= HIGHEST_ADDRESS || number == E::NO_ADDRESS; }

// Two groups can't have the same address.
void CUmd::setAddress(CVideoObjectMsg& msg, const Keyword&)
{
    auto& addresses = record<E>().addresses;
    Reader data(msg.data);
    const u8 group = data.take<u8>();
    u8 sent;
    if (!data.take(sent) || group >= E::GROUPS)
        return msg.refuse();
    const bool isTaken = sent != E::NO_ADDRESS && std::ranges::count(addresses, sent) != 0;
    if (!isAddress(sent) || (isTaken && isOfPanel()))
        return msg.refuse();
    if (isTaken)  // the mainframe knows better
        std::ranges::replace(addresses, sent, E::NO_ADDRESS);
    addresses[group] = sent;
    sendAddresses();
}

void CUmd::checkAddresses(CVideoObjectMsg& msg, const Keyword&)
{
    auto& addresses = record<E>().addresses;
    const bool isSound = std::ranges::all_of(addresses, isAddress);
    for (auto own = std::begin(addresses); own != std::end(addresses); ++own)
        if (msg.bfd.andInit || !isAddress(*own) || std::find(std::begin(addresses), own, *own) != own)
            *own = E::NO_ADDRESS;
    msg.returnValue = checkResult(msg, isSound);
}

static bool isAssignment(u16 code) { return (code & 0xFF) == E::NOTHING || findMonitorSource(code).has_value(); }

void CUmd::setAssignment(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 display = data.take<u8>();
    const u16 code = data.rest().size() == 1 ? data.take<u8>() : data.take<u16>();
    if (msg.data.size() < 2 || display >= E::DISPLAYS || !isAssignment(code))
        return msg.refuse();
    record<E>().assignments[display] = code;
}

void CUmd::checkAssignments(CVideoObjectMsg& msg, const Keyword&)
{
    for (auto& code : record<E>().assignments)
        if (msg.bfd.andInit || !isAssignment(code))
            code = E::NOTHING;
    msg.returnValue = checkResult(msg);
}

// Each display gets the input of its number.
void CUmd::resetAssignments(CVideoObjectMsg& msg, const Keyword&)
{
    if (Reader(msg.data).take<u8>() != 0)
        return msg.refuse();
    for (u16 input = 1; auto& code : record<E>().assignments)
        code = input++;
}

// --- the device --------------------------------------------------------------------------------------------------

enum Topic : u8 { ADDRESSES = 2, DISPLAYS = 3, STATES = 6 };
enum Part : u8 { TEXTS, LAMPS, BLINKING };

void CUmd::SessionInitCallback()
{
    sendAddresses();
    update(ALL);
}

void CUmd::SessionMsgCallback(std::span<const u8> data)
{
    if (!data.empty() && data[0] == STATES)
        std::ranges::copy(data.subspan(1, std::min(data.size() - 1, states.size())), states.begin());
}

void CUmd::sendAddresses()
{
    std::array<u8, 4 + E::GROUPS> message{ADDRESSES, port(), E::GROUPS, 3};
    std::ranges::copy(record<E>().addresses, message.begin() + 4);
    SessionMsg(message);
}

namespace {

// Entries for some displays, in as many messages as they need.
class Message {
public:
    Message(Part part, std::size_t newMost) : head{DISPLAYS, part, 0}, most(newMost) {}

    template <class Send>
    void add(std::initializer_list<std::span<const u8>> entry, Send send)
    {
        if (head[2] == most)
            flush(send);
        for (const auto bytes : entry)
            body.insert(body.end(), bytes.begin(), bytes.end());
        ++head[2];
    }
    template <class Send>
    void flush(Send send)
    {
        if (head[2] == 0)
            return;
        std::vector<u8> message(head.begin(), head.end());
        message.insert(message.end(), body.begin(), body.end());
        send(message);
        head[2] = 0;
        body.clear();
    }

private:
    std::array<u8, 3> head;
    std::vector<u8> body;
    const std::size_t most;
};

}  // namespace

void CUmd::update(Extent extent)
{
    constexpr u8 END_OF_TEXT = 0, END_OF_BLINKING = 0xB8;
    if (!SessionIsReady())
        return;
    const auto send = [this](const std::vector<u8>& message) { SessionMsg(message); };
    Message texts(TEXTS, 18), blinking(BLINKING, 62), lamps(LAMPS, 93);
    for (u8 display = 0; display < E::DISPLAYS; ++display) {
        const Content now = contentOf(display);
        const Content before = std::exchange(shown[display], now);
        const auto byte = [](const u8& value) { return std::span(&value, 1); };
        if (extent == ALL || now.text != before.text)
            texts.add(
                {byte(display), {reinterpret_cast<const u8*>(now.text.data()), now.text.size()}, byte(END_OF_TEXT)},
                send);
        if (extent == ALL || now.blinking != before.blinking)
            blinking.add({byte(display), byte(now.blinking), byte(END_OF_BLINKING)}, send);
        if (extent == ALL || now.lamps != before.lamps)
            lamps.add({byte(display), byte(now.lamps)}, send);
    }
    texts.flush(send);
    blinking.flush(send);
    lamps.flush(send);
}

// What the displays show follows from the model, and that only changes with messages.
void CUmd::lookForNews(Arg, Arg, Arg)
{
    constexpr u32 ROUNDS_TO_REPETITION = 1001;
    const bool isRepetition = ++round % ROUNDS_TO_REPETITION == 0 && record<E>().isRepeated != 0;
    const u32 handled = CMsgDispatcher::GetInstance()->handledMessages();
    if (std::exchange(lastHandled, handled) == handled && !isRepetition)
        return;
    isAllNews |= isRepetition;
    semGive(news);
}

void CUmd::run()
{
    while (semTake(news, WAIT_FOREVER) == OK) {
        const ModelLock model;
        update(std::exchange(isAllNews, false) ? ALL : CHANGES);
    }
}

bool CUmd::Init(TCmdDestObj newAddress)
{
    constexpr int PRIORITY = 160, STACK = 8000;
    const bool result = CRseSession::Init(newAddress);
    if (!isOfPanel())
        return result;
    const u32 period = static_cast<u32>(std::max(sysClkRateGet() / 25, 1));
    news = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
    task = taskSpawn(
        "tUmd", PRIORITY, 0, STACK, +[](CUmd* displays) { displays->run(); }, this);
    if (task == ERROR)
        io::printf("\n can not spawn UmdTask");
    CTickScheduler::GetInstance()->RunBlink(period, nullptr, CTickScheduler::AFTER_PERIOD, {this, &CUmd::lookForNews});
    return result;
}

CUmd::~CUmd()
{
    if (task > 0)
        taskDelete(task);
    semDelete(news);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CUmd::OnShowState()
{
    const E& settings = record<E>();
    io::printf("\n----------------- Umd state ----------------------\n name = '%s', this = %#x"
               "\n----------------- Environment -----------------------\n port = %#x\n addresses:",
               GetName(), low32(this), settings.port);
    for (const u8 group : settings.addresses)
        io::printf(" %02X", group);
    io::printf("\n  periodic Update active = %#x\n\n----------------- internals -----------------------",
               settings.isRepeated);
    printWhatMonitorsShow();
    for (int display = 0; display < E::DISPLAYS; ++display) {
        const auto place = static_cast<std::size_t>(display);
        const Content& now = shown[place];
        io::printf("\n %2d assign %3x state %2x lamps %x blink %02x '%.8s' const '%s'", display + 1,
                   settings.assignments[display] + 0, states[place], now.lamps, now.blinking,
                   std::string(now.text.data(), now.text.size()).c_str(),
                   std::string(textIn(settings.texts[display])).c_str());
    }
    io::printf("\n");
    return true;
}
