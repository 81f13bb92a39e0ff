// What belongs together lies together, on all types of panel: a key, the lamp that tells that its bus is on air, and the
// display that names what the bus carries. The electronics count keys, lamps and displays of a line in the same order, so
// the third lamp is that of the third key, whatever numbers a section gives them. What is on air is told for one source
// after the other, and the only lamps that may shine are those beside what is called so.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/on_air.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/positioner/targets.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "platform/electronics/controls.h"
#include "tests/panel/story.h"

#include <regex>

using electronics::Kind;

namespace {

// One panel that the tests are run on. Both values go unchanged to the constructor of PanelStory,
// and Setup{26} leaves switches at 0. The tests compare switches with == and !=, not bit by bit,
// so a value that joined both constants below, 0x140, would count as neither of them.
struct Setup {
    int model, switches = 0;
};
// GoogleTest finds this by argument-dependent lookup and uses it to name the parameter of a failed
// test; Setup{18, MIXED_AUX} is shown as "18 64" rather than as raw bytes.
void PrintTo(const Setup& setup, std::ostream* out) { *out << setup.model << ' ' << setup.switches; }

constexpr int MIXED_AUX = 0x40, WITH_EXTENDED_AUX = 0x100;

// The helpers are static and reach the panel through global accessors such as frontPanel() and
// panelRouter(). The tests call them inside work(), and state that a helper changes, like a source
// on air, stays until it is set back.
class Neighbours : public PanelStory, public testing::WithParamInterface<Setup> {
protected:
    Neighbours() : PanelStory(GetParam().model, GetParam().switches) {}

    // Of one line, in the order in which they lie.
    static std::vector<Address> inLine(int section, int line, Kind kind, int place = -1)
    {
        // Without a place, the controls are sought where the panel has the section. A caller that
        // gives a place narrows the search to that place, while the addresses are still made with
        // the number of the section.
        if (place < 0)
            place = frontPanel().placeOf(section);
        std::vector<Address> all;
        // The result keeps the order of the table, not of the numbers, and the tests rely on that
        // when they match the index of a key with the index of a lamp or display. Within an entry
        // the numbers run from first to last inclusive: first 1, last 7 and step 2 give 1, 3, 5,
        // 7.
        for (const electronics::Controls& some : electronics::controls())
            if (some.place == place && some.line == line && some.kind == kind)
                for (int number = some.first; number <= some.last; number += some.step)
                    all.push_back(static_cast<Address>(section << 8 | number));
        return all;
    }
    static std::string nameOf(Kind kind, Address address) { return frontPanel().name(kind, address); }
    // Must run after a change of what is chosen and before nameOf(), which reads the names that
    // the panel has at that moment. The lock is held until the function returns.
    static void drawNames()
    {
        const ModelLock model;
        panelRouter().drawNames();
    }
    // Asks the section itself what the lamp should be, for the delegation that this key has now,
    // so nothing need be drawn first. Only the low byte of the address counts; the caller must
    // pass the section that the key belongs to.
    static Lamp lampOf(const CControlAreaGroup& section, Address key)
    {
        const int number = key & 0xFF;
        return section.GetLamp(number, section.GetDelegation(number));
    }

    static void setOnAir(int me, int source, bool isOnAir)
    {
        // The flag alone changes no lamp. It has to be set before the lamps are drawn, and callers
        // take it back with false before they try the next source, or two sources would be on air
        // at once.
        onAirSource(me, source).isOnAir = isOnAir;
        const ModelLock model;
        drawOnAirLamps();
    }
};
INSTANTIATE_TEST_SUITE_P(On, Neighbours,
                         testing::Values(Setup{16}, Setup{18, MIXED_AUX}, Setup{20, WITH_EXTENDED_AUX}, Setup{26},
                                         Setup{30, WITH_EXTENDED_AUX}, Setup{31, WITH_EXTENDED_AUX}));

// For GoogleTest a derived class is a suite of its own, even when it adds nothing. So these tests
// run on the three setups listed for AuxKeys and not on the six of Neighbours.
class AuxKeys : public Neighbours {};
INSTANTIATE_TEST_SUITE_P(On, AuxKeys, testing::Values(Setup{16}, Setup{18, MIXED_AUX}, Setup{20, WITH_EXTENDED_AUX}));

// The source that tells of a bus, by the name that the panel gives the bus.
struct Source {
    // An M/E of -1 means that the name isn't that of a known bus. Callers must check for it before
    // they hand the two values to setOnAir().
    int me = -1, number = 0;
};
Source sourceOf(const std::string& bus)
{
    // A pattern has to match the whole name, and what its group catches is added to the number
    // beside it. AUX12 and AX12 both give 15 + 12 = 27, and M2U1 gives 0x50 + 2 = 0x52. An empty
    // group, as in VSTO, adds nothing. Where the group is a dot, the character must be a digit,
    // since std::stoi throws on anything else.
    constexpr struct {
        const char* name;
        int before;
    } BUSES[] = {{"AU?X([0-9]+)", 15}, {"VSTO()", 0x40}, {"MPR(.)", 0x40}, {"DV?X(.)B?", 0x42},
                 {"RAM(.)", 0x46},     {"MSK(.)", 0x4C}, {"PPU1()", 0x50}, {"M(.)U1", 0x50},
                 {"PPU2()", 0x54},     {"M(.)U2", 0x54}, {"VST(.)", 0x57}};
    std::smatch number;
    // Here the digit is the M/E and not a part of the number: M2F3 gives M/E 2 with VC_KEY_1 + 2.
    // The names in the table are looked up under OF_ALL_MES instead.
    if (std::regex_match(bus, number, std::regex("M(.)F3")))
        return {std::stoi(number[1]), VC_KEY_1 + 2};
    for (const auto& [name, before] : BUSES)
        if (std::regex_match(bus, number, std::regex(name)))
            return {OF_ALL_MES, before + (number[1].length() > 0 ? std::stoi(number[1]) : 0)};
    return {};
}

constexpr Address AUX_LINE = electronics::addressOf(electronics::AUX, 0);
constexpr int CHOOSE_LINE = 5;

}  // namespace

// Chooses one bus after the other, reads its name from the line, and expects light on the keys
// with that name and darkness on the keys of other buses. Keys are matched by name, so it doesn't
// matter which page of names the choice has brought up.
TEST_P(AuxKeys, LightTheKeyOfTheBusThatIsChosen)
{
    work([&](peer::Mainframe&) {
        const CAUXGroup& section = *CAUXGroup::GetInstance();
        std::set<std::string> lit;
        for (int target = 0; target < CAUXGroup::MENU_1; ++target) {
            // A target that withSource() turns into another one is passed over, so that a bus is
            // tried under its own number only.
            if (CAUXGroup::withSource(target, false) != target || target == 65 || target == 89)
                continue;
            panelState().chosen.auxBusDelegation = static_cast<u8>(target);
            drawNames();
            const std::string bus = nameOf(Kind::line, AUX_LINE);
            const auto keys = inLine(electronics::AUX, CHOOSE_LINE, Kind::key);
            // If the names now on the keys don't include the chosen bus, no key could be expected
            // to shine, and the target says nothing about the lamps.
            if (std::ranges::none_of(keys, [&](Address key) { return nameOf(Kind::key, key) == bus; }))
                continue;
            for (const Address key : keys) {
                const std::string name = nameOf(Kind::key, key);
                // Keys with other functions may be lit for reasons of their own, so only keys that
                // name a bus are judged. Names that begin with EX count as buses here although
                // sourceOf() has no number for them.
                const bool isBus = sourceOf(name).me >= 0 || name.starts_with("EX");
                if (!name.empty() && isBus) {
                    EXPECT_EQ(lampOf(section, key) != Dark, name == bus)
                        << std::hex << "0x" << key << ' ' << name << " for " << bus << std::dec << ' ' << target;
                }
                if (lampOf(section, key) != Dark)
                    lit.insert(bus);
            }
        }
        // The set counts a name once, however many keys or targets lit it. The lower limit makes
        // the test fail if the exceptions above leave too little to try.
        EXPECT_GT(lit.size(), 60u);
    });
}

// Of the panels that have such displays.
TEST_P(AuxKeys, NameBesideTheKeyWhatItsBusCarries)
{
    work([&](peer::Mainframe& mainframe) {
        // The displays beside the keys start at FIRST and follow the order of the keys, so the key
        // at index 3 has its display at 0x4023. CHOSEN is the display that shows the source of the
        // chosen bus.
        constexpr Address FIRST = 0x4020, CHOSEN = 0x4050;
        const auto keys = inLine(electronics::AUX, CHOOSE_LINE, Kind::key);
        int named = 0;
        // Of the three setups only the one with this switch gets past here; on the others the test
        // passes without looking at anything.
        if (GetParam().switches != WITH_EXTENDED_AUX)
            return;
        for (int target = 0; target < CAUXGroup::EXTERNAL_1; ++target) {
            const CXBarGroup::Bus bus = CAUXGroup::busAt(target);
            // Left out are targets that stand for another one, those whose bus has no keyword, and
            // those whose object isn't in the database, as there would be nothing to set.
            if (CAUXGroup::withSource(target, false) != target || bus.kw == 0 ||
                CDataBase::GetInstance()->GetEntryMsgTarget(bus.object) == nullptr)
                continue;
            // Gives values from 1 to 90 that differ between neighbours: target 89 gets 90 and
            // target 90 gets 1. A display that was shifted by one key would therefore show a
            // different source.
            mainframe.set(bus.object, bus.kw, Stored<u32>(1 + target % 90));
            panelState().chosen.auxBusDelegation = static_cast<u8>(target);
            look();
            drawNames();
            // The projection turns an address into its name, so this finds the first key that is
            // named like the line. Its distance from the first key is then the offset of its
            // display.
            const auto key = std::ranges::find(keys, nameOf(Kind::line, AUX_LINE),
                                               [](Address any) { return nameOf(Kind::key, any); });
            if (key == keys.end())
                continue;
            EXPECT_EQ(text(static_cast<Address>(FIRST + (key - keys.begin()))), text(CHOSEN))
                << std::hex << "0x" << *key;
            // Two blank displays would be equal as well, so the text has to say something.
            EXPECT_NE(text(CHOSEN), "    ");
            ++named;
        }
        EXPECT_GT(named, 50);
    });
}

TEST_P(AuxKeys, TellBesideTheKeyThatItsBusIsOnAir)
{
    work([&](peer::Mainframe&) {
        // Lamps are numbered from here in the order of the keys: the third key, index 2, has lamp
        // number 0x82.
        constexpr int LAMP = 0x80;
        if (GetParam().switches == MIXED_AUX)
            return;  // its lamps are counted otherwise
        // The place is given explicitly, so only keys that lie there are counted, though their
        // addresses are those of the AUX section. Keys found elsewhere would shift the index from
        // which the lamp is worked out.
        const auto keys = inLine(electronics::AUX, CHOOSE_LINE, Kind::key, electronics::EXTENDED_AUX);
        // Each of these targets is chosen just to bring up its names; which bus is on air is
        // decided by the keys and not by the target.
        for (const int target : {0, 10, 20, 30, 77}) {
            panelState().chosen.auxBusDelegation = static_cast<u8>(target);
            drawNames();
            for (const Address key : keys) {
                const std::string name = nameOf(Kind::key, key);
                const Source source = sourceOf(name);
                if (source.me < 0)
                    continue;
                setOnAir(source.me, source.number, true);
                // All lamps of the line are looked at for one source, the dark ones too. The names
                // are compared rather than the indices, so if a bus stands on two keys, both lamps
                // must shine.
                for (std::size_t i = 0; i < keys.size(); ++i) {
                    const Address lamp = static_cast<Address>(AUX_LINE + LAMP + i);
                    EXPECT_EQ(panelLamps().GetLamp(lamp) != Dark, nameOf(Kind::key, keys[i]) == name)
                        << std::hex << "0x" << lamp << ' ' << nameOf(Kind::key, keys[i]) << " for " << name << " page "
                        << target;
                }
                // Without this the lamp would still shine while the next key is tried, where it is
                // expected to be dark.
                setOnAir(source.me, source.number, false);
            }
        }
    });
}

// The lamp of a line, while the bus of its source keys is on air.
TEST_P(Neighbours, TellBesideTheRowThatItsBusIsOnAir)
{
    work([&](peer::Mainframe&) {
        int found = 0;
        for (int row = 0; row < 4; ++row) {
            // The sections of the rows are 0x10 apart, and the router wants the section in the
            // high byte: row 2 is section 0x20 and address 0x2000.
            const int id = row << 4;
            // The cast gives null if another kind of group, or none, is at this address. The
            // condition of the inner loop then passes over the whole row.
            const auto* const section =
                dynamic_cast<const CXBarGroup*>(panelRouter().GetGroupFromLogAddr(static_cast<unsigned>(id) << 8));
            for (int line = 1; section != nullptr && line < 5; ++line) {
                const auto keys = inLine(id, line, Kind::key), lamps = inLine(id, line, Kind::lamp);
                if (keys.empty() || lamps.empty())
                    continue;
                // One key is enough to find the bus of the line, as the lamp belongs to the line
                // and not to a key. The delegation is asked for that key, because the bus depends
                // on it.
                const int key = keys[0] & 0xFF;
                const CXBarGroup::Bus bus = section->busOf(CXBarGroup::rowOf(key), section->GetDelegation(key));
                const auto [cd, co] = bus.object;
                // The bus of a keyer is told as the output of the keyer, not by its keyword:
                // FIRST_KEYER becomes VC_KEY_1 and the next one VC_KEY_1 + 1. For other objects
                // the keyword is the number of the source.
                const int source = co < FIRST_KEYER ? int{bus.kw} : VC_KEY_1 + co - FIRST_KEYER;
                for (int me = 0; me <= CD_HALF_ME; ++me)
                    for (int other = 1; other < 11; ++other) {
                        // Sources 1 to 10 are put on air singly for one M/E after the other, so
                        // the lamp must tell apart both the number and the M/E.
                        setOnAir(me, other, true);
                        const bool isLit = panelLamps().GetLamp(lamps[0]) != Dark;
                        found += isLit;
                        EXPECT_EQ(isLit, me == cd && other == source)
                            << std::hex << "0x" << lamps[0] << " M/E " << me << " source " << other << " bus "
                            << int{cd} << ',' << int{co} << ',' << int{bus.kw};
                        setOnAir(me, other, false);
                    }
            }
        }
        // A line whose bus isn't among the sources tried stays dark and passes, so some lamps must
        // really have been lit.
        EXPECT_GT(found, 2);
    });
}

// Above and below each key that chooses what changes next stand its type, whether it is on air and whether it loops.
TEST_P(Neighbours, TellBesideTheKeyHowItsKeyerIs)
{
    work([&](peer::Mainframe& mainframe) {
        // The first five keys have their lamps in a row and the sixth has its own number: the key
        // at index 2 has 0x13 for on air and 0x18 for the loop, the one at index 5 has 0x21 for on
        // air.
        constexpr int LINE = 4, KEYS = 6, LAST = 5, ON = 0x11, LAST_ON = 0x21, LOOP = 0x16;
        int keyers = 0;
        for (int row = 0; row < 4; ++row) {
            const CTransiGroup* const section = CTransiGroup::GetInstance(row);
            const int id = row << 4 | electronics::TRANSITION;
            const auto keys = inLine(id, LINE, Kind::key), displays = inLine(id, 0, Kind::display);
            const TCmdDestObj transition{section->GetMyCD(), CTransi::INSTANCE};
            for (int component = VC_KEY_1; !keys.empty() && component <= VC_KEY_4; ++component) {
                const std::string keyer = "KEY " + std::to_string(component - VC_KEY_1 + 1);
                // In each pass one keyer is looped, of type DVE and on air, so all three marks
                // must be at its key and at no other keyer's. LoopedComp holds a single value that
                // the next pass overwrites, whereas the type is kept for each component.
                mainframe.set(transition, CTransi::LoopedComp, static_cast<u8>(component));
                mainframe.set(transition, CTransi::TransitionType, static_cast<u8>(component), u8{T_DVE});
                look();
                drawNames();
                // Sets the flag for all four, which also clears it for the keyer of the pass
                // before. No lamps are drawn, because lampOf() asks the section.
                for (int other = VC_KEY_1; other <= VC_KEY_4; ++other)
                    onAirSource(transition.cd, other).hasVideo = other == component;
                for (int i = 0; i < KEYS; ++i) {
                    const std::string name = nameOf(Kind::key, keys[i]);
                    const Address on = static_cast<Address>(id << 8 | (i == LAST ? LAST_ON : ON + i)),
                                  loop = static_cast<Address>(id << 8 | (LOOP + i));
                    SCOPED_TRACE(testing::Message() << row << " key " << i << ' ' << name << " for " << keyer);
                    if (!name.starts_with("KEY"))
                        continue;
                    keyers += name == keyer;
                    EXPECT_EQ(lampOf(*section, on) != Dark, name == keyer);
                    // For the sixth key no loop lamp is checked; LOOP + 5 is worked out above but
                    // not used.
                    EXPECT_TRUE(i == LAST || (lampOf(*section, loop) != Dark) == (name == keyer));
                    // The displays have one more between the fifth and the sixth key, so index 5
                    // takes display 6 and the others take the one with their own index.
                    const int number = displays[i < LAST ? i : i + 1] & 0xFF;
                    const Cell shown = section->ReadDisplay(number, section->GetDisplayDelegation(number));
                    EXPECT_EQ(std::string_view(shown.data(), 4) == "DVE ", name == keyer) << shown.data();
                }
                // Back to another type, or this keyer would still show DVE when the next one is
                // tried.
                mainframe.set(transition, CTransi::TransitionType, static_cast<u8>(component), u8{T_MIX});
            }
        }
        EXPECT_GT(keyers, 3);
    });
}

class EveryDelegation : public Neighbours {};
INSTANTIATE_TEST_SUITE_P(Of, EveryDelegation,
                         testing::Values(Setup{20, WITH_EXTENDED_AUX}, Setup{31, WITH_EXTENDED_AUX}));

// Where two texts differ by a digit alone, the objects behind them differ by as much, and by nothing else.
TEST_P(EveryDelegation, CountsObjectsAsItsDisplaysDo)
{
    work([&](peer::Mainframe&) {
        int pairs = 0;
        for (unsigned id = electronics::AUX; id < 0x60; ++id) {
            const auto* const section =
                dynamic_cast<const CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(id << 8));
            if (section == nullptr)
                continue;
            // Maps the text to the object behind it. If two delegations show the same text,
            // emplace() keeps the first.
            std::map<std::string, TDelegation> objects;
            for (int delegation = 0; delegation < section->GetNumDelegations(); ++delegation) {
                const TDelegation object = section->GetCdCoFromDelegation(delegation, section->GetMyCD());
                std::string text;
                // Four displays of four characters make one text of 16. Texts without a digit
                // can't have a neighbour and are dropped below.
                for (int display = 0; display < 4; ++display)
                    text += std::string_view(section->ReadDisplay(display, delegation).data(), 4);
                if (text.find_first_of("0123456789") != text.npos)
                    objects.emplace(text, object);
            }
            for (const auto& [text, object] : objects)
                for (std::size_t at = 0; at < text.size(); ++at) {
                    std::string next = text;
                    // Raises one character and looks the new text up: from "ME1 Wipe1" come "ME2
                    // Wipe1" and "ME1 Wipe2", each a pair of its own. There is no carry, as 9
                    // becomes a colon, so 9 and 10 are never paired.
                    ++next[at];
                    const auto found = std::isdigit(text[at]) ? objects.find(next) : objects.end();
                    if (found == objects.end() || found->second.keyword == 0)
                        continue;
                    ++pairs;
                    const TDelegation& other = found->second;
                    // The distances are added up so that exactly one of M/E, component, level and
                    // keyword may differ, and by one only. A step in two of them at once gives 2
                    // and fails.
                    const int steps = std::abs(other.cd - object.cd) + std::abs(other.co - object.co) +
                                      std::abs(other.level - object.level);
                    const int option = std::abs(other.keyword - object.keyword);
                    EXPECT_TRUE(steps + option == 1)
                        << section->GetName() << ' ' << text << " and " << next << ": " << int{object.cd} << ','
                        << int{object.co} << ',' << int{object.keyword} << " and " << int{other.cd} << ','
                        << int{other.co} << ',' << int{other.keyword};
                }
        }
        EXPECT_GT(pairs, 700);
    });
}

// Whatever a section can work on, it finds again by its object.
TEST_P(EveryDelegation, FindsEachObjectAgain)
{
    work([&](peer::Mainframe&) {
        for (unsigned id = electronics::MACHINES; id < 0x60; ++id) {
            const auto* const section =
                dynamic_cast<const CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(id << 8));
            for (int delegation = 0; section != nullptr && delegation < section->GetNumDelegations(); ++delegation) {
                const TDelegation object = section->GetCdCoFromDelegation(delegation, section->GetMyCD());
                // Delegations without a valid object have nothing that could be looked up again.
                if (!object.IsValid() || object.cd == 0xFF)
                    continue;
                const int found = section->GetDelegationFromCdCo(object);
                // The number found needn't be the one started from, since two delegations may work
                // on the same object. What counts is that it leads to an equal object.
                EXPECT_TRUE(found >= 0 && section->GetCdCoFromDelegation(found, section->GetMyCD()) == object)
                    << section->GetName() << ' ' << delegation << " finds " << found << ": " << int{object.cd} << ','
                    << int{object.co} << ',' << int{object.keyword} << ',' << int{object.level} << ','
                    << int{object.option};
            }
        }
    });
}

namespace {

// Returns a copy, so that the bytes from before a move can still be compared after the object has
// changed. An address without an object gives an empty record.
std::vector<u8> recordOf(TCmdDestObj address)
{
    const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
    const auto bytes = object != nullptr ? object->record(State::operational) : std::span<u8>();
    return {bytes.begin(), bytes.end()};
}
// Lists the indices of the bytes that differ, as " 4 5", or nothing if they are equal. The first
// record must be at least as long as the second, which sets the length of the loop.
std::string differences(const std::vector<u8>& before, const std::vector<u8>& now)
{
    std::string places;
    for (std::size_t i = 0; i < now.size(); ++i)
        if (before[i] != now[i])
            places += ' ' + std::to_string(i);
    return places;
}

}  // namespace

// What the joystick has moved, the key in its middle takes back, and nothing else. No two things are moved by the same
// value.
TEST_P(EveryDelegation, CentresWhatThePositionerMoves)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address CENTRE = 0x5701;
        constexpr Stored<u16> MOVABLE = 9;
        // Gives these wipes of the four M/Es a pattern and switches their position on before
        // anything is moved, so that the targets which are wipes have something to move.
        for (u8 me = 0; me < 4; ++me)
            for (const int wipe : {0x10, 0x11, 0x18, 0x19, 0x1A, 0x1B}) {
                mainframe.set({me, static_cast<u8>(wipe)}, CWipe::PatternNo, MOVABLE);
                mainframe.set({me, static_cast<u8>(wipe)}, CWipe::PositionOn, u8{1});
            }
        look();
        CTrackballGroup& section = *CTrackballGroup::GetInstance();
        std::map<std::string, std::string> moves;
        for (int number = 0; number < positioner::MENU_CURSOR; ++number) {
            const Target& target = positioner::target(number);
            // Passed over are targets that can't be chosen or that end up as another one, those of
            // the DVE, and those without a value for the centre.
            if (!section.choose(number) || section.GetDelegation() != number || positioner::isDve(number) ||
                target.centre == 0)
                continue;
            const TCmdDestObj object = section.worksOn(0).address();
            // The record has to be read before the move, and older commands taken away, so that
            // what is collected below comes from this target alone.
            const auto before = recordOf(object);
            mainframe.takeCommands();
            for (const Axis axis : {AXIS_X, AXIS_Y, AXIS_Z})
                if (axis != AXIS_Z || positioner::isEffect(number))  // the size of others stays
                    section.move(axis, 5);
            taskDelay(3);
            const std::string moved = mainframe.takeCommands();
            press(CENTRE);
            std::smatch code;
            const std::string centred = mainframe.takeCommands();
            // For the first 14 effects the command for the centre must also name the right one, in
            // hexadecimal: place 0 has 02 and place 13 has 0f.
            if (const int place = number - positioner::FIRST_EFFECT; place >= 0 && place < 14) {
                EXPECT_TRUE(std::regex_search(centred, code, std::regex(" 16 = (..)")) &&
                            std::stoi(code[1], nullptr, 16) == place + 2)
                    << centred;
            }
            EXPECT_EQ(differences(before, recordOf(object)), "")
                << number << ' ' << positioner::nameOf(number) << " moved " << moved;
            // The commands themselves are the key of the map: if two targets send the same text,
            // they move the same value. Only targets with Color in their name may repeat what
            // another one has sent.
            const auto [other, isNew] = moves.emplace(moved, positioner::nameOf(number));
            const bool isCursor = positioner::nameOf(number).find("Color") != std::string::npos;  // by another name
            EXPECT_TRUE(isNew || isCursor)
                << positioner::nameOf(number) << " moves the same as " << other->second << ": " << moved;
        }
        EXPECT_GT(moves.size(), 400u);
    });
}

// Of each M/E the memory keys have the same outputs at the same places. What lies at the fifth and sixth is the
// mainframe's affair.
TEST_P(EveryDelegation, HasTheOutputsOfEachMeAtTheSamePlaces)
{
    work([&](peer::Mainframe&) {
        constexpr int OUTPUTS = 48, PAGES = 4, KEYS = 16;
        constexpr const char* MES[] = {"PP", "M1", "M2", "M3"};
        const auto nameAt = [](int place) { return nameOf(Kind::key, static_cast<Address>(0x4060 + place)); };
        // At these two places the test still requires that a name is there or missing alike for
        // all M/Es, but not what it says.
        const auto isNamedForMe = [](int place) { return place != 4 && place != 5; };
        std::vector<std::string> first;
        std::set<std::string> all;
        for (int me = 0; me < 4; ++me) {
            // The pages of an M/E follow those of the one before, so the first pages are 48, 52,
            // 56 and 60.
            panelState().chosen.auxMemoDelegation = static_cast<u8>(OUTPUTS + PAGES * me);
            drawNames();
            for (int i = 0; i < KEYS; ++i) {
                const std::string name = nameAt(i);
                if (me == 0)
                    first.push_back(name);
                EXPECT_EQ(name.empty(), first[static_cast<std::size_t>(i)].empty()) << name;
                if (!name.empty() && isNamedForMe(i)) {
                    // The first M/E sets the pattern, and the others may differ from it in the
                    // first two characters only. For the first M/E itself this checks that its
                    // names begin with PP.
                    EXPECT_EQ(name, MES[me] + first[static_cast<std::size_t>(i)].substr(2));
                    EXPECT_TRUE(all.insert(name).second) << name << " is an output of two";
                }
            }
        }
        // Five names for each of four M/Es; with the comparison above, none is missing and none
        // occurs twice.
        EXPECT_EQ(all.size(), 20u);
    });
}

// The pictures that are printed on the keys, as they lie on the panel. A key has one for each level.
TEST_P(EveryDelegation, SendsThePatternThatIsPrintedOnTheKey)
{
    // clang-format off
    static constexpr u16 PRINTED[][30] = {
        {
              1,   2,  21,  22, 101,
              3,   4,   5,   6,   7,
             41,  42,  45,  46, 102,
            119, 120, 122, 124, 130,
            132, 133, 138, 134, 135,
             85,  86,  80,  95,  94,
        },
        {
             29,  30,   9,  26,  25,
            194, 191, 192, 193, 196,
            100, 110, 152, 136,  47,
            103,  61,  62,  63,  64,
            128, 143, 144, 145, 137,
            148, 142, 146, 147, 151,
        },
        {
            210, 211, 213, 214, 205,
            204, 201, 202, 203, 207,
            244, 247,   0,   0, 100,
            119, 120, 122, 124, 130,
            132, 133, 138, 134, 135,
             85,  87,  81,  82,  93,
        },
    };
    // clang-format on
    work([&](peer::Mainframe&) {
        constexpr int FIRST_LINE = 0, LINES = 6, COLUMNS = 5;
        const auto& section =
            *dynamic_cast<CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(electronics::WIPE << 8));
        panelState().chosen.wipeDelegation = 0;
        // The labels are compared for model 20 only; on the other setup the loop ends at once.
        for (std::size_t level = 0; level < std::size(PRINTED) && GetParam().model == 20; ++level) {
            panelState().chosen.wipeTrickLevel = static_cast<u8>(level);
            for (int line = FIRST_LINE; line < LINES; ++line)
                for (int column = 0; column < COLUMNS; ++column) {
                    const int key = inLine(electronics::WIPE, line, Kind::key)[static_cast<std::size_t>(column)] & 0xFF;
                    const u16 pattern = PRINTED[level][COLUMNS * line + column];
                    // The key isn't pressed; the section is asked which command it would send, so
                    // one key can't change the state for the next.
                    EXPECT_EQ(section.command(key, section.GetDelegation(key)),
                              set(CWipe::PatternNo, Stored<u16>(pattern)).to({CD_PP, FIRST_WIPE}))
                        << "level " << level << ", line " << line << ", key " << column + 1;
                }
        }
    });
}

// Soft keys of a device: beside the key that sets a value back stands what it is, and turns it. The fields of a picture
// are counted as on the labels, and keys with the same label stand below each other.
TEST_P(EveryDelegation, HasWhatASoftKeySetsBackBesideIt)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int PLACES = 96, IN_A_LINE = 8;
        // Returns just what this touch has sent: older commands are taken away first, and the lock
        // is released before the wait so that it isn't held while the commands go out.
        const auto sent = [&](const std::function<void()>& touch) {
            mainframe.takeCommands();
            {
                const ModelLock lock;
                touch();
            }
            taskDelay(3);
            return mainframe.takeCommands();
        };
        int values = 0;
        for (const TCmdDestObj object : {TCmdDestObj{CD_VIDEO_STORE, 1}, {CD_VIDEO_STORE, 2}, {CD_ME1, FIRST_WIPE}}) {
            // Labels and the last command start afresh for each object, as a label may mean
            // something else on another device.
            std::map<std::string, int> labels;
            std::string before;
            for (int place = 0; place < PLACES; ++place) {
                const Cell cell = softKeyText({object, place});
                const std::string label(cell.data(), 4), pressed = sent([=] {
                                                             pressSoftKey({object, place});
                                                         }),
                                                         turned = sent([=] {
                                                             turnSoftKey({object, place}, 1);
                                                         });
                SCOPED_TRACE(testing::Message() << place << ' ' << label << ": " << pressed << turned);
                std::smatch field, is, was;
                // The letter r stands for 0 and the digits for themselves. The number must be both
                // the value that the key sends and its place within a group of four, so a label
                // ending in F2 lies at places 2, 6, 10 and so on.
                if (std::regex_match(label, field, std::regex(".-F([r12])"))) {
                    const int number = field[1] == "r" ? 0 : std::stoi(field[1]);
                    EXPECT_TRUE(std::regex_search(pressed, is, std::regex("= 0?(.)")) &&
                                is[1] == std::to_string(number));
                    EXPECT_EQ(place % 4, number);
                }
                // Only a value answers to turning. Its step names the object and keyword, and the
                // key just before it must have set that same value to 0.
                if (!turned.empty()) {
                    const bool isLatchWidth = object.cd == CD_VIDEO_STORE && place == 25;  // beside its mode
                    EXPECT_TRUE(std::regex_search(turned, is, std::regex("step slowly (\\w+ \\w+) by")));
                    EXPECT_TRUE(isLatchWidth || before.starts_with("set " + is[1].str() + " = 0")) << before;
                    ++values;
                } else if (label != "    ") {
                    EXPECT_FALSE(pressed.empty() && label != "Get ");
                    const auto [other, isNew] = labels.emplace(label, place);
                    // The map keeps the first place of a label. A second one has to be a whole
                    // number of lines further on: 3 and 11 are allowed, 3 and 12 are not.
                    EXPECT_TRUE(isNew || (place - other->second) % IN_A_LINE == 0) << other->second;
                }
                // Has to come last, as the checks above need the command of the place before.
                before = pressed;
            }
        }
        EXPECT_EQ(values, 12);
    });
}

// The keypad drives a machine: what a digit has asked for lights that digit alone, while the machine does it. A still
// picture lights none.
TEST_P(EveryDelegation, LightsTheDigitOfWhatTheMachineDoes)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int MACHINES = 7, DIGITS = 10, STILL = 5;
        panelState().chosen.numPad[0].selected = MACHINES;
        look();
        int motions = 0;
        for (int digit = 0; digit < DIGITS; ++digit) {
            mainframe.takeCommands();
            press(padKey(digit));
            const std::string sent = mainframe.takeCommands();
            std::smatch parts;
            // Digits that don't ask for a motion are passed over, and so is the still picture.
            if (!std::regex_search(sent, parts, std::regex("set (\\w+) 65 = (\\d+)")) || digit == STILL)
                continue;
            // The mainframe of the test doesn't run a machine, so the motion that was asked for is
            // written to the object named in the command, as if the machine had obeyed.
            for (const TCmdDestObj object : mainframe.objects())
                if (CDataBase::GetInstance()->GetEntryMsgTarget(object)->GetName() == parts[1].str())
                    mainframe.set(object, CVqVtrDev::TapeMotion, static_cast<u8>(std::stoi(parts[2])));
            constexpr int SHORT = 4;
            taskDelay(SHORT);
            for (int other = 0; other < DIGITS; ++other)
                EXPECT_EQ(panelLamps().GetLamp(padKey(other)) != Dark, other == digit) << other << " after " << sent;
            ++motions;
        }
        // Makes sure that the digits were not simply passed over.
        EXPECT_EQ(motions, 7);
    });
}
