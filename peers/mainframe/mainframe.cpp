#include "peers/mainframe/mainframe.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/messages/command.h"
#include "com/messages/numbering.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/diagnosis.h"
#include "com/system/options.h"
#include "com/system/system.h"
#include "peers/mainframe/behaviour.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"

#include <algorithm>

namespace peer {

namespace {

constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS, APPLICATION = CAppSettings::ADDRESS;
const u32 EVERYBODY = net::inet_addr("239.0.0.0");
constexpr u16 FEEDBACK_STREAM = 0x3501;
constexpr std::size_t MOST_FEEDBACK = 1386;
constexpr std::size_t MOST_COMMANDS = 1 << 20;  // of their text: nobody takes it where a person tries the panel
constexpr int MOST_LOST = 6;
constexpr int PRIORITY = 20;  // what the panel does never delays it

struct Ping {
    Stored<u16> tag;
    Stored<u32> address;  // of who sends it
    u8 isPing;            // 0: an answer
};

// The calling task is on another host meanwhile.
class OnHost {
public:
    explicit OnHost(int host) : caller(taskHostGet()) { taskHostSet(host); }
    ~OnHost() { taskHostSet(caller); }
    OnHost(const OnHost&) = delete;
    OnHost& operator=(const OnHost&) = delete;

private:
    const int caller;
};

// What panels send has room until it is answered.
int openSocket(u16 port)
{
    constexpr int ROOM = 1 << 20;
    const int opened = net::socket(AF_INET, SOCK_DGRAM, 0);
    net::setsockopt(opened, SOL_SOCKET, SO_RCVBUF, &ROOM, sizeof ROOM);
    const sockaddr_in any = socketAddress(0, port);
    net::bind(opened, reinterpret_cast<const sockaddr*>(&any), sizeof any);
    return opened;
}

std::span<const u8> bytesOf(const auto& value) { return {reinterpret_cast<const u8*>(&value), sizeof value}; }

}  // namespace

// --- its life ----------------------------------------------------------------------------------------------------

std::array<u8, 130> Mainframe::hardwareOf(u8 type)
{
    std::array<u8, 130> all{};
    for (const SystemOption& option : sysOptionList())
        all[option.entry] = option.start;
    all[HardwareOptions::MF_TYPE] = type;
    if (type >> 4 < DEV_NORVEX_SD)
        all[HardwareOptions::RAMREC_CHANNEL] = 0;
    constexpr std::array<u8, 3> SD_STANDARDS{0b111, 0, 0b100000};
    if (type >> 4 == DEV_NORVEX_SD)
        std::ranges::copy(SD_STANDARDS, &all[HardwareOptions::VID_STAND_1]);
    return all;
}

Mainframe::Mainframe(Setup newSetup)
    : hardware(hardwareOf(newSetup.type)),
      address(net::inet_addr(newSetup.address)),
      setup(std::move(newSetup)),
      group(htonl(0xEF000000 | (ntohl(address) & 0xFFFFFF))),
      newJob(semBCreate(SEM_Q_FIFO, SEM_EMPTY))
{
    const OnHost there(setup.host);
    net::boardAddressSet(setup.address);
    socket = openSocket(MESSAGE_PORT);
    pingSocket = openSocket(PING_PORT);
    const ip_mreq membership{{EVERYBODY}, {INADDR_ANY}};
    net::setsockopt(socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &membership, sizeof membership);
    server = std::make_unique<FileServer>(
        files, [this](const std::string& path) { return makeFile(path); },
        FileServer::Disk{setup.disk, setup.filesUser, setup.filesPassword});
    pictures = std::make_unique<PictureFiles>(*this);
    start<&Mainframe::serve>("mfMessages");
    start<&Mainframe::servePings>("mfPings");
    start<&Mainframe::watchPanels>("mfPanels");
    start<&Mainframe::runJobs>("mfJobs");
    restart();
}

Mainframe::~Mainframe()
{
    for (const int task : tasks)
        taskDelete(task);
    const OnHost there(setup.host);
    pictures.reset();
    server.reset();
    io::close(socket);
    io::close(pingSocket);
    semDelete(newJob);
}

template <void (Mainframe::*body)()>
void Mainframe::start(const char* name)
{
    tasks.push_back(taskSpawn(
        name, PRIORITY, 0, 30000, +[](Mainframe* me) { (me->*body)(); }, this));
}

void Mainframe::plug(bool isPlugged)
{
    const OnHost there(setup.host);
    net::cableSet(isPlugged);
    for (auto& [panel, state] : panels)
        state.numbers.clear();  // what was on its way is lost
}

void Mainframe::restart()
{
    panels.clear();
    units.clear();
    jobs.clear();
    owned.clear();
    number = 0;
    for (u8 old = 0; net::recvfrom(socket, &old, sizeof old, MSG_DONTWAIT, nullptr, nullptr) >= 0;)
        continue;                        // what was sent to it before is lost
    announce(CSystem::ITry, EVERYBODY);  // panels that worked with it before answer so
    announce(CSystem::IAmReady, EVERYBODY);
}

bool Mainframe::waitForPanel(int ticks) const
{
    const auto isRunning = [&] { return std::ranges::any_of(panels, [](auto& one) { return one.second.isRunning; }); };
    for (; ticks > 0 && !isRunning(); --ticks)
        taskDelay(1);
    return isRunning();
}

std::vector<u32> Mainframe::panelAddresses() const
{
    std::vector<u32> all;
    for (const auto& [panel, state] : panels)
        all.push_back(panel);
    return all;
}

bool Mainframe::isRunning(u32 panel) const
{
    const auto found = panels.find(panel);
    return found != panels.end() && found->second.isRunning;
}

std::string Mainframe::takeCommands() { return std::exchange(commands, {}); }

void Mainframe::fault(const std::string& text) const
{
    setup.report ? setup.report("mainframe: " + text) : void(io::printf("mainframe: %s\n", text.c_str()));
}

void Mainframe::noObject(TCmdDestObj object) const
{
    fault("there is no object " + std::to_string(object.cd) + ", " + std::to_string(object.co));
}

// --- what arrives ------------------------------------------------------------------------------------------------

void Mainframe::serve()
{
    while (true) {
        std::array<u8, 1500> datagram;
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const int length =
            net::recvfrom(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&from), &size);
        if (answerTicks > 0)
            taskDelay(answerTicks);
        if (length < 0)
            taskDelay(1);
        else if (from.sin_addr.s_addr != address)
            take(std::span(datagram).first(static_cast<std::size_t>(length)), from.sin_addr.s_addr);
    }
}

// One that the network brings twice, also after others, is known by the number at its end.
void Mainframe::take(std::span<const u8> datagram, u32 sender)
{
    constexpr std::size_t REMEMBERED = 100;
    NumberingCommand last;
    const auto panel = panels.find(sender);
    if (panel != panels.end() && datagram.size() > sizeof last) {
        std::memcpy(&last, datagram.last(sizeof last).data(), sizeof last);
        if (last.destination == NumberingCommand{}.destination && last.kw == NumberingCommand{}.kw) {
            std::deque<std::pair<u16, u32>>& taken = panel->second.taken;
            const std::pair<u16, u32> its{last.stream, last.number};
            if (std::ranges::find(taken, its) != taken.end())
                return;
            taken.push_back(its);
            if (taken.size() > REMEMBERED)
                taken.pop_front();
        }
    }
    Reader reader(datagram);
    const std::size_t length = reader.take<u16>();
    auto left = reader.rest();
    if (length != left.size())
        fault("a datagram of " + std::to_string(left.size()) + " bytes says that it has " + std::to_string(length));
    CVideoObjectMsg msg;
    while (takeMessage(left, msg)) {
        msg.sender = sender;
        take(msg);
    }
    if (!left.empty())
        fault("a datagram ends with " + std::to_string(left.size()) + " bytes that are no whole message");
    flush();
}

void Mainframe::take(const CVideoObjectMsg& msg)
{
    if (takeAttachment(msg))
        return;
    // Panels of other mainframes are heard too. One that works with this mainframe, and doesn't know that it was
    // forgotten, says so when it is asked.
    if (!panels.contains(msg.sender))
        return announce(CSystem::ITry, msg.sender);
    if (msg.destination == NumberingCommand{}.destination && msg.kw == NumberingCommand{}.kw)
        takeNumber(msg);
    else
        attempt([&] { takeCommand(msg); });
}

// Whatever a command or a job asks for an object that isn't there, the mainframe goes on.
void Mainframe::attempt(const std::function<void()>& work) const
{
    try {
        work();
    } catch (const std::invalid_argument& wrong) {
        fault(wrong.what() + (" after " + commands.substr(commands.rfind('\n', commands.size() - 2) + 1)));
    }
}

void Mainframe::takeCommand(const CVideoObjectMsg& msg)
{
    if (msg.argumentClass == AC_RESERVED)
        return;  // an operator's "Cancel"
    Unit* const unit = find(msg.destination);
    if (unit == nullptr)
        return noObject(msg.destination);
    const bool isRead = msg.argumentClass == AC_READ;
    const bool isRoutine = msg.argumentClass == AC_ANSWER && msg.kw == CDiagnoseBase::Diagnostics &&
                           msg.destination == CDiagnoseBase::OF_PANEL;  // a panel sends it every ten seconds
    if (!isRead && !isRoutine)
        commands += unit->describe(msg) + '\n';
    if (commands.size() > MOST_COMMANDS)
        commands.erase(0, commands.find('\n', MOST_COMMANDS / 2) + 1);
    if (const auto handler = handlers.find({msg.destination, msg.kw});
        handler != handlers.end() && handler->second(msg))
        return;
    if (isRead || refusesCommands) {
        for (const Bytes& data : unit->answers(msg.kw, msg.data))
            send(msg.sender, AC_ANSWER, msg.destination, msg.kw, data);
        return;
    }
    obey(*this, msg);
}

void Mainframe::carryOut(const CVideoObjectMsg& msg)
{
    Unit* const changed = find(msg.destination);
    if (changed == nullptr)
        return noObject(msg.destination);
    const std::string wrong = changed->take(msg);
    if (!wrong.empty())
        fault(changed->describe(msg) + ": " + wrong);
    tellNews(msg.destination);
}

// Numbers that go on show that nothing was lost. A panel that starts, or is taken again, may begin anew.
void Mainframe::takeNumber(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const unsigned stream = data.take<u16>();
    const u32 command = data.take<u32>(), next = data.take<u32>();
    if (msg.data.size() != 10 || command != 0)
        return fault("a number for commands has another form");
    u32& last = panels[msg.sender].numbers[stream];
    if (setup.isLanReliable && last != 0 && next != last + 1)
        fault("command " + std::to_string(next) + " follows " + std::to_string(last));
    last = next;
}

// --- attaching panels --------------------------------------------------------------------------------------------

bool Mainframe::takeAttachment(const CVideoObjectMsg& msg)
{
    if (msg.destination != SYSTEM)
        return false;
    switch (msg.kw) {
    case CSystem::ITry:
        announce(CSystem::IAm, EVERYBODY);
        return true;
    case CSystem::IAm:
    case CSystem::IAmReady:
        takeAnnouncement(msg);
        return true;
    case CSystem::ConnectMF:
        takePanel(msg);
        return true;
    case CSystem::PanelToNormalOperation:
        beginOperation(msg.sender);
        return true;
    case CSystem::HWOptions:
        beginOperation(msg.sender);  // a panel asks for it at the same time, until it is answered
        send(msg.sender, AC_ANSWER, SYSTEM, CSystem::HWOptions, hardware);
        return true;
    case CSystem::VQPing: {
        Ping ping = Reader(msg.data).take<Ping>();
        ping.address = address;
        if (std::exchange(ping.isPing, u8{0}) != 0)
            send(msg.sender, AC_EVENT, SYSTEM, CSystem::VQPing, bytesOf(ping));
        return true;
    }
    default:
        return false;
    }
}

void Mainframe::beginOperation(u32 itsAddress)
{
    const auto panel = panels.find(itsAddress);
    if (panel != panels.end() && !std::exchange(panel->second.isRunning, true))
        greet();
}

void Mainframe::takePanel(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u32 itsAddress = data.take<u32>();
    data.take<u8>();  // its model
    const std::string_view name = data.takeText();
    if (itsAddress != msg.sender || name.empty() || !data.rest().empty())
        fault("the panel at " + net::dotted(msg.sender) + " asks to be taken as " + net::dotted(itsAddress) + ", \"" +
              std::string(name) + '"');
    ++connects;
    if (!acceptsPanels)
        return;
    panels[msg.sender] = {};
    std::erase_if(owned, [&](const auto& one) { return one.first.first == msg.sender; });
    Bytes data5(bytesOf(group).begin(), bytesOf(group).end());
    data5.push_back(0);  // its application
    send(msg.sender, AC_SET_ABSOLUTE, SYSTEM, CSystem::ConnectMFAck, data5);
}

// A panel that works with this mainframe, which knows nothing of it, shall begin anew.
void Mainframe::takeAnnouncement(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    data.take<std::array<u8, 6>>();  // Ethernet address
    const u32 itsAddress = data.take<u32>();
    data.take<u8>();  // type
    const std::string_view name = data.takeText();
    const u32 itsMainframe = data.take<u32>();
    data.take<u32>();  // side panel
    if (itsAddress != msg.sender || name.empty() || data.rest().size() != 1)
        fault("the device at " + net::dotted(msg.sender) + " announces itself as " + net::dotted(itsAddress) + ", \"" +
              std::string(name) + '"');
    if (itsMainframe == address && !panels.contains(msg.sender))
        send(msg.sender, AC_EVENT, SYSTEM, CSystem::Reinit);
}

void Mainframe::announce(u8 kw, u32 to)
{
    static constexpr std::string_view NAME = "Stand-in";
    constexpr int ALL_MES = 4;  // a device has 0 in its type for them
    std::array<u8, 64> bytes;
    Writer data(bytes);
    data.put(std::array<u8, 6>{2, 0, 0, 1, 0, static_cast<u8>(ntohl(address))});
    data.put(u32(address));
    data.put(static_cast<u8>((setup.type & 15) == ALL_MES ? setup.type & 0xF0 : setup.type));
    data.putText(NAME);
    if (kw != CSystem::ITry)
        data.put(std::array<u8, 9>{});
    send(to, AC_SET_ABSOLUTE, SYSTEM, kw, data.written());
}

// --- pings -------------------------------------------------------------------------------------------------------

void Mainframe::servePings()
{
    while (true) {
        std::array<u8, 100> datagram;
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const int length =
            net::recvfrom(pingSocket, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&from), &size);
        if (length < 0) {
            taskDelay(1);
            continue;
        }
        auto left = std::span<const u8>(datagram).first(static_cast<std::size_t>(length));
        const auto whole = left;
        left = left.subspan(std::min(left.size(), sizeof(Stored<u16>)));
        CVideoObjectMsg msg;
        if (!takeMessage(left, msg) || msg.destination != SYSTEM || msg.kw != CSystem::VQPing ||
            msg.data.size() != sizeof(Ping)) {
            fault("this is no ping");
            continue;
        }
        auto& ping = *reinterpret_cast<Ping*>(datagram.data() + (msg.data.data() - whole.data()));
        if (ping.address != from.sin_addr.s_addr)
            fault("a ping from " + net::dotted(from.sin_addr.s_addr) + " says that it is from " +
                  net::dotted(ping.address));
        if (ping.isPing == 0) {
            if (const auto panel = panels.find(from.sin_addr.s_addr); panel != panels.end())
                panel->second.lostPongs = 0;
            continue;
        }
        ping.isPing = 0;
        ping.address = address;
        net::sendto(pingSocket, datagram.data(), whole.size(), 0, reinterpret_cast<const sockaddr*>(&from), size);
    }
}

// Each second: a panel that doesn't answer any more is forgotten.
void Mainframe::watchPanels()
{
    constexpr int PERIOD = 200;
    for (u16 tag = 1;; ++tag) {
        taskDelay(PERIOD);
        std::vector<u32> addresses;
        for (auto& [panel, state] : panels) {
            ++state.lostPongs;
            addresses.push_back(panel);
        }
        std::erase_if(panels, [](const auto& one) { return one.second.lostPongs > MOST_LOST; });
        for (const u32 panel : addresses) {
            CCommandComposer message;
            message.New(AC_EVENT, SYSTEM, CSystem::VQPing);
            message.Append(Ping{tag, address, 1});
            std::array<u8, 20> datagram;
            Writer writer(datagram);
            writer.put(static_cast<u16>(message.Complete().size()));
            writer.putBytes(message.Complete());
            const sockaddr_in to = socketAddress(panel, PING_PORT);
            net::sendto(pingSocket, datagram.data(), writer.written().size(), 0, reinterpret_cast<const sockaddr*>(&to),
                        sizeof to);
        }
    }
}

// --- values ------------------------------------------------------------------------------------------------------

// When somebody asks for the first object: until then the register may have none.
void Mainframe::begin()
{
    const CDataBase& objects = *CDataBase::GetInstance();
    const auto add = [&](TCmdDestObj object, std::span<u8> settings) {
        if (const PMessageTarget original = objects.GetEntryMsgTarget(object); original && !units.contains(object))
            units[object] = std::make_unique<Unit>(*original, settings);
    };
    add(APPLICATION, {});
    const auto application = units.find(APPLICATION);
    const bool hasSettings = application != units.end();
    if (hasSettings)
        storeText(application->second->record<TAppSet>().name, setup.application);
    for (const auto& entry : objects.GetEntries())
        add(entry.address, hasSettings ? application->second->record(State::application) : std::span<u8>());
    if (!units.empty())
        Beginning::callAll(*this);
}

Unit* Mainframe::find(TCmdDestObj object)
{
    if (units.empty())
        begin();
    const auto found = units.find(object);
    return found != units.end() ? found->second.get() : nullptr;
}

Unit& Mainframe::unit(TCmdDestObj object)
{
    Unit* const found = find(object);
    if (found == nullptr)
        throw std::invalid_argument("there is no such object");
    return *found;
}

void Mainframe::change(TCmdDestObj object, u8 kw, std::span<const u8> data)
{
    CVideoObjectMsg msg;
    msg.argumentClass = AC_SET_ABSOLUTE;
    msg.destination = object;
    msg.kw = kw;
    msg.data = data;
    carryOut(msg);
    flush();
}

std::vector<TCmdDestObj> Mainframe::objects() const
{
    std::vector<TCmdDestObj> all;
    for (const auto& [object, unit] : units)
        all.push_back(object);
    return all;
}

// --- what comes later --------------------------------------------------------------------------------------------

void Mainframe::after(int ticks, std::function<void()> job)
{
    jobs.emplace(ticksUp() + ticks, std::move(job));
    semGive(newJob);
}

void Mainframe::runJobs()
{
    while (true) {
        const int wait =
            jobs.empty() ? 0 : static_cast<int>(jobs.begin()->first - ticksUp());  // negative when it is late
        if (jobs.empty() || wait > 0) {
            semTake(newJob, jobs.empty() ? WAIT_FOREVER : wait);
            continue;
        }
        const auto job = jobs.extract(jobs.begin());
        attempt(job.mapped());
        flush();
    }
}

// --- what leaves -------------------------------------------------------------------------------------------------

void Mainframe::tellNews(TCmdDestObj object)
{
    for (const Unit::News& each : unit(object).takeNews())
        tell(object, each.kw, each.data);
}

void Mainframe::tell(TCmdDestObj object, u8 kw) const
{
    for (const Bytes& data : unit(object).answers(kw))
        tell(object, kw, data);
}

void Mainframe::tell(TCmdDestObj object, u8 kw, std::span<const u8> data) const
{
    CCommandComposer message;
    message.New(AC_ANSWER, object, kw);
    message.Append(data);
    const auto whole = message.Complete();
    if (feedback.size() + whole.size() + sizeof(NumberingCommand) > MOST_FEEDBACK)
        sendFeedback();
    feedback.insert(feedback.end(), whole.begin(), whole.end());
}

// What is the same for all panels is told to all.
void Mainframe::greet() const
{
    for (const auto& [object, unit] : units)
        for (int kw = 1; kw < 0xFF; ++kw)
            if (unit->isInNoFile(static_cast<u8>(kw)))
                tell(object, static_cast<u8>(kw));
    Greeting::callAll(*this);
}

void Mainframe::ask(TCmdDestObj object, u8 kw, std::span<const u8> data) { send(group, AC_EVENT, object, kw, data); }

void Mainframe::flush()
{
    if (feedback.empty())
        return;
    Follower::followAll(*this);
    sendFeedback();
}

void Mainframe::sendFeedback() const
{
    if (feedback.empty())
        return;
    NumberingCommand last;
    last.stream = FEEDBACK_STREAM;
    last.number = ++number;
    feedback.insert(feedback.end(), bytesOf(last).begin(), bytesOf(last).end());
    transmit(group, std::exchange(feedback, {}));
}

void Mainframe::send(u32 to, EArgClass argumentClass, TCmdDestObj object, u8 kw, std::span<const u8> data) const
{
    CCommandComposer message;
    message.New(argumentClass, object, kw);
    message.Append(data);
    transmit(to, message.Complete());
}

void Mainframe::transmit(u32 to, std::span<const u8> messages) const
{
    std::array<u8, 1402> bytes;
    Writer datagram(bytes);
    datagram.put(static_cast<u16>(messages.size()));
    datagram.putBytes(messages);
    const sockaddr_in receiver = socketAddress(to);
    net::sendto(socket, bytes.data(), datagram.written().size(), 0, reinterpret_cast<const sockaddr*>(&receiver),
                sizeof receiver);
}

}  // namespace peer
