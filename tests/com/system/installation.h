// A panel among other devices: they send it messages over the LAN and see what it sends them.

#pragma once

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/command.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "com/system/diagnosis.h"
#include "com/system/panel_options.h"
#include "com/system/system.h"
#include "com/tally/gpo.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

// Each lives on a host of its own, which also is the last octet of its address.
class Device {
public:
    explicit Device(int newHost) : host(newHost), address(net::inet_addr(("10.1.2." + std::to_string(host)).c_str()))
    {
        asHost([&] {
            net::boardAddressSet(("10.1.2." + std::to_string(host)).c_str());
            socket = net::socket(AF_INET, SOCK_DGRAM, 0);
            const sockaddr_in any = socketAddress(0);
            net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any);
            for (const char* group : {"239.0.0.0", "239.1.2.3"}) {
                const ip_mreq membership{{net::inet_addr(group)}, {0}};
                net::setsockopt(socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &membership, sizeof membership);
            }
        });
    }

    void send(TCmdDestObj to, u8 kw, std::vector<u8> data, EArgClass argumentClass = AC_SET_ABSOLUTE)
    {
        CCommandComposer message;
        message.New(argumentClass, to, kw);
        message.Append(std::span<const u8>(data));
        std::vector<u8> datagram{static_cast<u8>(message.Complete().size()), 0};
        datagram.insert(datagram.end(), message.Complete().begin(), message.Complete().end());
        const sockaddr_in panel = socketAddress(net::inet_addr("10.1.2.3"));
        asHost([&] {
            net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&panel),
                        sizeof panel);
        });
        handleAll();
    }

    static void handleAll()  // the panel also hears what it sends to everybody
    {
        CMsgBox& box = *CMsgBox::GetInstance();
        while (box.WaitForAMsg(3) > 0) {
            const ModelLock model;
            box.RecvMsgFromSocket();
        }
        const ModelLock model;
        box.SendFeedback();
    }

    // What it has got since the last call: "1 30:01.07 0a01020900" for each message.
    std::string take()
    {
        std::string all;
        taskDelay(3);
        asHost([&] {
            u8 bytes[1500];
            for (int size; (size = net::recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, nullptr, nullptr)) > 0;) {
                std::span<const u8> left(bytes + 2, static_cast<std::size_t>(size - 2));
                for (CVideoObjectMsg msg; takeMessage(left, msg);) {
                    char text[24];
                    std::snprintf(text, sizeof text, "%s%d %02x:%02x.%02x ", all.empty() ? "" : "\n", msg.argumentClass,
                                  msg.destination.cd, msg.destination.co, msg.kw);
                    all += text;
                    for (const u8 byte : msg.data)
                        std::snprintf(text, sizeof text, "%02x", byte), all += text;
                }
            }
        });
        return all;
    }

private:
    template <class Body>
    void asHost(Body body)
    {
        taskHostSet(host);
        body();
        taskHostSet(0);
    }

public:
    const int host;
    const u32 address;

private:
    int socket = -1;
};

class Installation : public BoardTest {
protected:
    static constexpr TCmdDestObj SYSTEM{CD_SYSTEM, 1}, DIAGNOSIS_MF{CD_SYSTEM, 4}, DIAGNOSIS_CP{CD_SYSTEM, 5},
        CPSYSTEM{CD_SYSTEM, 6};

    void runPanel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            operationPhase = OP_NORMAL;
            CMsgBox::CreateInstance()->InitMsgBox();
            CInitPhase::CreateInstance();
            CIPAddress& addresses = *CIPAddress::GetInstance();
            addresses.LanAddMulti(CIPAddress::EVERYBODY);
            addresses.SetMyMFAddress(net::inet_addr("10.1.2.9"));
            addresses.SetMySPAddress(0);
            CDataBase& database = *CDataBase::GetInstance();
            database.Register(SYSTEM, "SYSTEM", CSystem::GetInstance(), CDataBase::ALL_APPLICATIONS);
            database.Register(CPSYSTEM, "CPSYSTEM", CMpCpSystem::GetInstance(), CDataBase::ALL_APPLICATIONS);
            database.Register(DIAGNOSIS_MF, "DIAGNOSIS_MF", newDiagnosis());
            database.Register(DIAGNOSIS_CP, "DIAGNOSIS_CP", newDiagnosis());
            database.Register({CD_GPO, 0x86}, "PGO6", new CGPO);
            database.EndRegister();
            database.InitAllObjects();
            database.SetApplication();
            database.forEach<CVideoObject>([](CVideoObject& object) { object.InitEnvironmentSettings(); });
            body();
            CDataBase::DeleteInstance();
            CMsgBox::DeleteInstance();
        });
    }
    virtual CDiagnoseBase* newDiagnosis() const { return new CDiagnoseBase; }
    static CDiagnoseBase& diagnosis(TCmdDestObj address)
    {
        CDiagnoseBase* const object = CDataBase::GetInstance()->GetEntry(address);
        return *object;
    }
};
