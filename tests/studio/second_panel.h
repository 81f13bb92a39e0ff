// Another panel that works with the same mainframe. It takes sources to air, remembers what it is told, and stores its
// part of an application. One that also has a part to load says so, and the mainframe brings it.

#pragma once

#include "com/files/application_control.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "platform/kernel/job.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"
#include "tests/platform/io/forgetful_disk.h"

#include <deque>
#include <map>

class SecondPanel {
public:
    // Its part of an application, to be stored or loaded.
    struct Copy {
        u8 kw = 0;  // the command of the system object
        u32 asker = 0, server = 0;
        u8 application = 0, number = 0;
        std::string directory{}, name{};

        bool isStore() const { return kw == CSystem::StorePanelApplication; }
        bool operator==(const Copy&) const = default;
    };
    struct Setup {
        int host = 2;
        const char* address = "10.1.2.4";
        const char* keeper = nullptr;                // a panel that shall know it
        std::function<bool(const Copy&)> copy = {};  // without it there is nothing to load
        std::deque<Copy> begun = {};                 // before it was here
    };

    explicit SecondPanel(const char* newMainframe) : SecondPanel(newMainframe, Setup()) {}
    SecondPanel(const char* newMainframe, Setup newSetup)
        : mainframe(newMainframe), setup(std::move(newSetup)), copies(setup.begun)
    {
        tasks.push_back(taskSpawnJob("tSecond", PRIORITY, STACK, [this] { run(); }));
        tasks.push_back(taskSpawnJob("tSecondCopies", PRIORITY, STACK, [this] { copyAll(); }));
    }
    ~SecondPanel()  // it has no power any more
    {
        for (const int task : tasks)
            taskDelete(task);
        for (const int socket : {messages, pings})
            io::close(socket);
    }
    SecondPanel(const SecondPanel&) = delete;
    SecondPanel& operator=(const SecondPanel&) = delete;

    template <class... Values>
    void say(EArgClass argumentClass, TCmdDestObj object, u8 kw, const Values&... values)
    {
        CCommandComposer message;
        message.New(argumentClass, object, kw);
        (message.Append(values), ...);
        send(MESSAGE_PORT, message.Complete());
    }

    std::map<std::pair<unsigned, u8>, std::vector<u8>> told;   // by object and keyword
    const std::deque<Copy>& toCopy() const { return copies; }  // the first one is under way

private:
    static constexpr int PRIORITY = 20, STACK = 30000;

    void run()
    {
        taskHostSet(setup.host);
        net::boardAddressSet(setup.address);
        messages = open(MESSAGE_PORT);
        pings = open(PING_PORT);
        const u32 itsAddress = net::inet_addr(mainframe);
        const ip_mreq group{{htonl(0xEF000000 | (ntohl(itsAddress) & 0xFFFFFF))}, {INADDR_ANY}};
        net::setsockopt(messages, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group);
        for (u32 tick = 0;; ++tick) {
            if (tick % 200 == 0)  // a mainframe that has forgotten it takes it again
                announce();
            std::array<u8, 1500> datagram;
            sockaddr_in from{};
            for (int length; (length = receive(messages, datagram, from)) > 0;) {
                auto left = std::span<const u8>(datagram).subspan(2, static_cast<std::size_t>(length - 2));
                for (CVideoObjectMsg msg; takeMessage(left, msg);) {
                    told[{msg.destination.word(), msg.kw}].assign(msg.data.begin(), msg.data.end());
                    if (msg.destination == CSystem::ADDRESS)
                        takeCopy(msg);
                }
            }
            for (int length; (length = receive(pings, datagram, from)) > 0;) {
                const std::size_t size = static_cast<std::size_t>(length);
                if (std::exchange(datagram[size - 1], u8{0}) == 0)
                    continue;  // an answer
                const u32 own = net::inet_addr(setup.address);
                std::memcpy(&datagram[size - 5], &own, sizeof own);
                transmit(pings, PING_PORT, std::span<const u8>(datagram).first(size), from.sin_addr.s_addr);
            }
            taskDelay(1);
        }
    }

    void announce()
    {
        constexpr u8 KIND = 0x1F;
        const u32 own = net::inet_addr(setup.address), its = net::inet_addr(mainframe);
        if (!isTaken())
            say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, own, u8{0}, std::string_view("Second"));
        if (setup.copy)
            say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::PanelToNormalOperation);
        if (setup.keeper == nullptr)
            return;
        CCommandComposer message;
        message.New(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady);
        message.Append(std::array<u8, 6>{});
        message.Append(own);
        message.Append(KIND);
        message.Append(std::string_view("Second"));
        message.Append(its);
        message.Append(u32{0});
        message.Append(u8{0});
        send(MESSAGE_PORT, message.Complete(), net::inet_addr(setup.keeper));
    }
    // One that only says what it does is taken again and again.
    bool isTaken() const
    {
        return setup.copy && told.contains({CSystem::ADDRESS.word(), CSystem::ConnectMFAck}) &&
               !told.contains({CSystem::ADDRESS.word(), CSystem::Reinit});
    }

    // The network may bring a command twice, and a mainframe asks for a load until it is told its end.
    void takeCopy(const CVideoObjectMsg& msg)
    {
        if (msg.kw != CSystem::StorePanelApplication && (msg.kw != CSystem::LoadPanelApplication || !setup.copy))
            return;
        Reader data(msg.data);
        Copy copy{.kw = msg.kw};
        data.take<u32>();
        copy.asker = data.take<u32>();
        copy.server = data.take<u32>();
        copy.application = data.take<u8>();
        copy.number = data.take<u8>();
        copy.directory = data.takeText();
        copy.name = data.takeText();
        if (std::ranges::find(copies, copy) == copies.end())
            copies.push_back(copy);
    }

    void copyAll()
    {
        taskHostSet(setup.host);
        for (;; taskDelay(1)) {
            if (copies.empty())
                continue;
            const Copy copy = copies.front();
            const bool isDone = setup.copy ? setup.copy(copy) : storeKeysOfKeeper(copy);
            const char* const failure = copy.isStore() ? "Application save failed!" : "Application load failed!";
            CCommandComposer message;
            message.New(AC_ANSWER, CAppControl::ADDRESS,
                        copy.isStore() ? CAppControl::StoreAppliReady : CAppControl::LoadAppliReady);
            message.Append(Stored<u32>(net::inet_addr(setup.address)));
            message.Append(copy.application);
            message.Append(std::string_view(isDone ? "" : failure));
            send(MESSAGE_PORT, message.Complete(), copy.asker);
            copies.pop_front();
        }
    }

    // Its keys select the same inputs as those of the panel that keeps the application.
    static bool storeKeysOfKeeper(const Copy& copy)
    {
        io::volumeAdd("/memory", std::make_shared<ForgetfulDisk>());
        const std::string server = net::dotted(copy.server);
        const std::string archive = "/cpStore/appli_cp_ini.cp" + std::to_string(copy.number);
        const io::Descriptor file(io::open("/memory/copied", O_RDWR | O_CREAT | O_TRUNC));
        return tftpCopy(server.c_str(), 0, "/appfiles/appli_cp_ini", "get", "binary", file) == OK &&
               io::lseek(file, 0, SEEK_SET) == 0 &&
               tftpCopy(server.c_str(), 0, archive.c_str(), "put", "binary", file) == OK;
    }

    static int open(u16 port)
    {
        const int opened = net::socket(AF_INET, SOCK_DGRAM, 0);
        const sockaddr_in any = socketAddress(0, port);
        net::bind(opened, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        return opened;
    }
    static int receive(int socket, std::span<u8> datagram, sockaddr_in& from)
    {
        socklen_t size = sizeof from;
        return net::recvfrom(socket, datagram.data(), datagram.size(), MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from),
                             &size);
    }
    static void transmit(int socket, u16 port, std::span<const u8> datagram, u32 device)
    {
        const sockaddr_in to = socketAddress(device, port);
        net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    }
    void send(u16 port, std::span<const u8> command, u32 device = 0) const  // the mainframe, if none is given
    {
        std::array<u8, 1400> bytes;
        Writer datagram(bytes);
        datagram.put(static_cast<u16>(command.size()));
        datagram.putBytes(command);
        transmit(messages, port, datagram.written(), device != 0 ? device : net::inet_addr(mainframe));
    }

    const char* const mainframe;
    const Setup setup;
    std::deque<Copy> copies;
    int messages = -1, pings = -1;
    std::vector<int> tasks;
};
