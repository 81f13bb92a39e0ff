// Whatever reaches the running panel from the network while somebody touches all there is on it: it goes on, and still
// works with its mainframe afterwards.
//
//     SEED=7 DATAGRAMS=1000000 test_panel --gtest_filter=RunningPanel.SurvivesAnyDatagram

#include "com/core/database.h"
#include "com/messages/keywords.h"
#include "com/system/system.h"
#include "panel/settings/environment.h"
#include "tests/panel/running_panel.h"
#include "tests/setting.h"

#include <algorithm>
#include <fstream>
#include <random>

namespace {

using Bytes = std::vector<u8>;

class Chance {
public:
    explicit Chance(int seed) : generator(static_cast<unsigned>(seed)) {}
    int below(int end) { return static_cast<int>(generator() % static_cast<unsigned>(end)); }
    auto& oneOf(auto& all) { return all[static_cast<std::size_t>(below(static_cast<int>(std::size(all))))]; }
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

// What the mainframe could tell of a value, here and there a little wrong, or anything.
Bytes anyData(peer::Mainframe& mainframe, TCmdDestObj object, u8 kw, Chance& chance)
{
    std::vector<Bytes> values;
    if (chance.below(2) == 0)
        values = mainframe.unit(object).answers(kw);
    if (values.empty())
        return chance.bytes(chance.below(chance.below(50) == 0 ? 1200 : 40));
    Bytes data = chance.oneOf(values);
    if (!data.empty() && chance.below(3) != 0)
        chance.oneOf(data) = static_cast<u8>(chance.below(256));
    return data;
}

// A message to one of the objects, mostly with a keyword that it knows.
Bytes anyMessage(peer::Mainframe& mainframe, Chance& chance)
{
    const auto objects = CDataBase::GetInstance()->GetEntries();
    const auto& object = chance.oneOf(objects);
    const auto* const target = dynamic_cast<const CMessageTarget*>(object.entry.operator->());
    const int last = target != nullptr ? target->GetLastKeyword() : 10;
    u8 kw = 0;
    do
        kw = static_cast<u8>(chance.below(std::min(last + 3, 256)));
    while (!isAllowed(object.address, kw));
    const Bytes data = anyData(mainframe, object.address, kw, chance);
    Bytes body(HEADER_ROOM);
    body.insert(body.end(), {object.address.cd, object.address.co, kw});
    body.insert(body.end(), data.begin(), data.end());
    const auto message = closeMessage(body, static_cast<EArgClass>(chance.below(8)));
    return {message.begin(), message.end()};
}

Bytes anyDatagram(peer::Mainframe& mainframe, Chance& chance)
{
    if (chance.below(20) == 0)
        return chance.bytes(chance.below(100));
    Bytes datagram(2);
    for (int count = 1 + chance.below(4); count > 0 && datagram.size() < 1300; --count) {
        const Bytes message = anyMessage(mainframe, chance);
        datagram.insert(datagram.end(), message.begin(), message.end());
    }
    datagram[0] = static_cast<u8>(datagram.size() - 2);
    datagram[1] = static_cast<u8>((datagram.size() - 2) >> 8);
    if (chance.below(4) == 0)
        chance.oneOf(datagram) ^= 1 << chance.below(8);
    if (chance.below(10) == 0)
        datagram.resize(static_cast<std::size_t>(chance.below(static_cast<int>(datagram.size()))));
    return datagram;
}

void touchAnything(Chance& chance)
{
    using electronics::Kind;
    electronics::FrontPanel& panel = electronics::frontPanel();
    const auto any = [&](Kind kind) {
        const auto all = panel.fitted(kind);
        return all.empty() ? electronics::Address{0} : chance.oneOf(all);
    };
    if (const int what = chance.below(8); what == 0)
        panel.turn(any(Kind::digipot), chance.below(7) - 3);
    else if (what == 1)
        panel.move(any(Kind::fader), chance.below(4096));
    else if (const auto key = any(Kind::key))
        panel.key(key, !panel.isHeld(key));
}

TEST_F(RunningPanel, SurvivesAnyDatagram)
{
    const int seed = setting("SEED", 1), count = setting("DATAGRAMS", 20000);
    constexpr int IN_A_TICK = 10;
    const int inALife = std::max(count / 20, 10000);  // the next one finds what this one has left
    setup.report = [](const std::string&) {};         // what the panel makes of it is its own
    for (int life = 0; life * inALife < count && !HasFailure(); ++life) {
        std::ofstream(folder + "/board.ini") << "type = " << (seed + life) % 16 << '\n';  // another model each time
        start([&](peer::Mainframe& mainframe) {
            ASSERT_TRUE(mainframe.waitForPanel(2000));
            Chance chance(seed + life);
            const Neighbour known(1, nullptr), stranger(2, "10.1.2.77");
            for (int sent = 0; sent < std::min(count - life * inALife, inALife); ++sent) {
                const Neighbour& sender = chance.below(4) == 0 ? stranger : known;
                sender.send(anyDatagram(mainframe, chance), chance.below(50) == 0 ? PING_PORT : MESSAGE_PORT);
                if (sent % IN_A_TICK == 0) {
                    touchAnything(chance);
                    taskDelay(1);
                }
                if (operationPhase == OP_NORMAL && sent % 1000 != 0)
                    continue;
                // Whatever it has been told, it comes when its mainframe calls.
                known.say(AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, CSystem::DialMF, u32(net::inet_addr(setup.address)));
                taskDelay(5);
                ASSERT_TRUE(waitFor(200 * 120, [] { return operationPhase == OP_NORMAL; }))
                    << "SEED=" << seed + life << ", after " << sent << " datagrams in phase " << operationPhase;
            }
        });
    }
}

}  // namespace
