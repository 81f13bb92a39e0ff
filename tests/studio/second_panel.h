// Another panel that works with the same mainframe. It takes sources to air, remembers what it is told, and stores its
// part of an application.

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

#include <map>

class SecondPanel {
public:
    explicit SecondPanel(const char* newMainframe) : mainframe(newMainframe)
    {
        taskSpawnJob("tSecond", 20, 30000, [this] { run(); });
    }

    template <class... Values>
    void say(EArgClass argumentClass, TCmdDestObj object, u8 kw, const Values&... values)
    {
        CCommandComposer message;
        message.New(argumentClass, object, kw);
        (message.Append(values), ...);
        send(MESSAGE_PORT, message.Complete());
    }

    std::map<std::pair<unsigned, u8>, std::vector<u8>> told;  // by object and keyword

private:
    static constexpr int HOST = 2;

    void run()
    {
        constexpr TCmdDestObj SYSTEM{CD_SYSTEM, 1};
        constexpr u8 CONNECT = 4;
        taskHostSet(HOST);
        net::boardAddressSet(ADDRESS);
        io::volumeAdd("/memory", std::make_shared<ForgetfulDisk>());
        messages = open(MESSAGE_PORT);
        pings = open(PING_PORT);
        const u32 itsAddress = net::inet_addr(mainframe);
        const ip_mreq group{{htonl(0xEF000000 | (ntohl(itsAddress) & 0xFFFFFF))}, {INADDR_ANY}};
        net::setsockopt(messages, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group);
        for (u32 tick = 0;; ++tick) {
            if (tick % 200 == 0)  // a mainframe that has forgotten it takes it again
                say(AC_SET_ABSOLUTE, SYSTEM, CONNECT, net::inet_addr(ADDRESS), u8{0}, u8{6},
                    std::array{'S', 'e', 'c', 'o', 'n', 'd'});
            std::array<u8, 1500> datagram;
            for (int length; (length = receive(messages, datagram)) > 0;) {
                auto left = std::span<const u8>(datagram).subspan(2, static_cast<std::size_t>(length - 2));
                for (CVideoObjectMsg msg; takeMessage(left, msg);) {
                    auto& data = told[{msg.destination.word(), msg.kw}];
                    data.assign(msg.data.begin(), msg.data.end());
                    const bool isStore = msg.destination == SYSTEM && msg.kw == CSystem::StorePanelApplication;
                    if (isStore && !std::exchange(isStoring, true))  // the network may bring it twice
                        taskSpawnJob("tSecondStores", 20, 30000, [this, job = data] {
                            store(job);
                            isStoring = false;
                        });
                }
            }
            for (int length; (length = receive(pings, datagram)) > 0;) {
                const std::size_t size = static_cast<std::size_t>(length);
                datagram[size - 1] = 0;  // the answer
                const u32 own = net::inet_addr(ADDRESS);
                std::memcpy(&datagram[size - 5], &own, sizeof own);
                transmit(pings, PING_PORT, std::span<const u8>(datagram).first(size));
            }
            taskDelay(1);
        }
    }

    // Its keys select the same inputs as those of the panel that keeps the application.
    void store(std::span<const u8> job) const
    {
        Reader data(job);
        data.take<u32>();
        const u32 asker = data.take<u32>();
        const std::string server = net::dotted(data.take<u32>());
        const u8 application = data.take<u8>();
        const std::string archive = "/cpStore/appli_cp_ini.cp" + std::to_string(data.take<u8>());
        const io::Descriptor file(io::open("/memory/copied", O_RDWR | O_CREAT | O_TRUNC));
        const bool isStored = tftpCopy(server.c_str(), 0, "/appfiles/appli_cp_ini", "get", "binary", file) == OK &&
                              io::lseek(file, 0, SEEK_SET) == 0 &&
                              tftpCopy(server.c_str(), 0, archive.c_str(), "put", "binary", file) == OK;
        CCommandComposer message;
        message.New(AC_ANSWER, {CD_MAINFRAME, 2}, CAppControl::StoreAppliReady);
        message.Append(Stored<u32>(net::inet_addr(ADDRESS)));
        message.Append(application);
        message.Append(std::string_view(isStored ? "" : "Application save failed!"));
        send(MESSAGE_PORT, message.Complete(), asker);
    }

    static int open(u16 port)
    {
        const int opened = net::socket(AF_INET, SOCK_DGRAM, 0);
        const sockaddr_in any = socketAddress(0, port);
        net::bind(opened, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        return opened;
    }
    static int receive(int socket, std::span<u8> datagram)
    {
        return net::recvfrom(socket, datagram.data(), datagram.size(), MSG_DONTWAIT, nullptr, nullptr);
    }
    void transmit(int socket, u16 port, std::span<const u8> datagram, u32 device = 0) const
    {
        const sockaddr_in to = socketAddress(device != 0 ? device : net::inet_addr(mainframe), port);
        net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    }
    void send(u16 port, std::span<const u8> command, u32 device = 0) const  // the mainframe, if none is given
    {
        std::array<u8, 1400> bytes;
        Writer datagram(bytes);
        datagram.put(static_cast<u16>(command.size()));
        datagram.putBytes(command);
        transmit(messages, port, datagram.written(), device);
    }

    static constexpr const char* ADDRESS = "10.1.2.4";
    const char* const mainframe;
    int messages = -1, pings = -1;
    bool isStoring = false;
};
