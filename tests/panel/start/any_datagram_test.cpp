// Whatever reaches the running panel from the network: it goes on, and still works with its mainframe afterwards.
//
//     SEED=7 DATAGRAMS=1000000 test_panel --gtest_filter=RunningPanel.SurvivesAnyDatagram

#include "com/core/database.h"
#include "com/core/keywords.h"
#include "com/network/addresses.h"
#include "panel/settings/environment.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "tests/panel/running_panel.h"

#include <random>

namespace {

using Bytes = std::vector<u8>;

int number(const char* variable, int otherwise)
{
    const char* const text = std::getenv(variable);
    return text != nullptr ? std::atoi(text) : otherwise;
}

class Chance {
public:
    explicit Chance(int seed) : generator(static_cast<unsigned>(seed)) {}
    int below(int end) { return static_cast<int>(generator() % static_cast<unsigned>(end)); }
    Bytes bytes(int count)
    {
        Bytes made(static_cast<std::size_t>(count));
        std::ranges::generate(made, [&] { return static_cast<u8>(below(3) == 0 ? below(256) : below(4)); });
        return made;
    }

private:
    std::mt19937 generator;
};

// Told so, the panel talks to its second mainframe alone, and comes to none before it is started again.
bool isAllowed(TCmdDestObj object, u8 kw)
{
    return object != TCmdDestObj{CD_PANEL, 3} || kw != CMpCpEnvironment::SimulcastMode;
}

// A message to one of the objects, mostly with a keyword that it knows.
Bytes anyMessage(Chance& chance)
{
    const auto objects = CDataBase::GetInstance()->GetEntries();
    const auto& object = objects[static_cast<std::size_t>(chance.below(static_cast<int>(objects.size())))];
    const auto* const target = dynamic_cast<const CMessageTarget*>(object.entry.operator->());
    const int last = target != nullptr ? target->GetLastKeyword() : 10;
    const Bytes data = chance.bytes(chance.below(chance.below(50) == 0 ? 1200 : 40));
    u8 kw = 0;
    do
        kw = static_cast<u8>(chance.below(std::min(last + 3, 256)));
    while (!isAllowed(object.address, kw));
    Bytes body(HEADER_ROOM);
    body.insert(body.end(), {object.address.cd, object.address.co, kw});
    body.insert(body.end(), data.begin(), data.end());
    const auto message = closeMessage(body, static_cast<EArgClass>(chance.below(8)));
    return {message.begin(), message.end()};
}

Bytes anyDatagram(Chance& chance)
{
    if (chance.below(20) == 0)
        return chance.bytes(chance.below(100));
    Bytes datagram(2);
    for (int count = 1 + chance.below(4); count > 0 && datagram.size() < 1300; --count) {
        const Bytes message = anyMessage(chance);
        datagram.insert(datagram.end(), message.begin(), message.end());
    }
    datagram[0] = static_cast<u8>(datagram.size() - 2);
    datagram[1] = static_cast<u8>((datagram.size() - 2) >> 8);
    if (chance.below(4) == 0)
        datagram[static_cast<std::size_t>(chance.below(static_cast<int>(datagram.size())))] ^= 1 << chance.below(8);
    if (chance.below(10) == 0)
        datagram.resize(static_cast<std::size_t>(chance.below(static_cast<int>(datagram.size()))));
    return datagram;
}

// On a host of the LAN: the mainframe's, or a stranger's.
class Sender {
public:
    Sender(int newHost, const char* address) : host(newHost)
    {
        taskHostSet(host);
        if (address != nullptr)
            net::boardAddressSet(address);
        socket = net::socket(AF_INET, SOCK_DGRAM, 0);
        taskHostSet(0);
    }
    void send(const Bytes& datagram, std::uint16_t port) const
    {
        const sockaddr_in panel = socketAddress(net::inet_addr("10.1.2.3"), port);
        net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&panel),
                    sizeof panel);
    }

private:
    const int host;
    int socket;
};

TEST_F(RunningPanel, SurvivesAnyDatagram)
{
    const int seed = number("SEED", 1), count = number("DATAGRAMS", 20000);
    constexpr int IN_A_LIFE = 50000, IN_A_TICK = 10;
    setup.report = [](const std::string&) {};  // what the panel makes of it is its own
    for (int life = 0; life * IN_A_LIFE < count && !HasFailure(); ++life)
        start([&](peer::Mainframe& mainframe) {
            ASSERT_TRUE(mainframe.waitForPanel(2000));
            Chance chance(seed + life);
            const Sender known(1, nullptr), stranger(2, "10.1.2.77");
            for (int sent = 0; sent < std::min(count - life * IN_A_LIFE, IN_A_LIFE); ++sent) {
                const Sender& sender = chance.below(4) == 0 ? stranger : known;
                sender.send(anyDatagram(chance), chance.below(50) == 0 ? 20249 : MESSAGE_PORT);
                if (sent % IN_A_TICK == 0)
                    taskDelay(1);
                if (operationPhase == OP_NORMAL && sent % 1000 != 0)
                    continue;
                // Whatever it has been told, it comes when its mainframe calls.
                known.send({8, 0, 0x27, CD_SYSTEM, 1, 8, 10, 1, 2, 9}, MESSAGE_PORT);
                taskDelay(5);
                ASSERT_TRUE(waitFor(200 * 120, [] { return operationPhase == OP_NORMAL; }))
                    << "SEED=" << seed + life << ", after " << sent << " datagrams in phase " << operationPhase;
            }
        });
}

}  // namespace
