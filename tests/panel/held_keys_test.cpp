// Keys that are held while others are tapped, from any state of the panel. When all are let go, each value is one that the
// keys would have left when tapped one after the other, in some order; and a release sends nothing new. What is otherwise
// is shrunk to the steps that matter, and to the choices, settings and values before them.
//
//     ./test -R HeldKeys                                    a short run on each model of panel
//     ROUNDS=5000 SEED=7 ./test -R HeldKeys/13              a long one
//     SECTIONS="40 5b" ./test -R HeldKeys/13                only keys of these sections

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/core/tasks.h"
#include "com/devices/transport.h"
#include "com/messages/video_object.h"
#include "com/model/transition.h"
#include "panel/areas/rows.h"
#include "panel/hardware/router.h"
#include "panel/memory/macros.h"
#include "panel/state/fields.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"
#include "tests/panel/random_hands.h"

#include <regex>
#include <set>
#include <sstream>

namespace {

// What keys do together, by their names. A source is called "source".
constexpr struct {
    const char *held, *tapped;
} TOGETHER[] = {
    {"KEY PVW", ".*(KEY|DSK) .|2ND"},
    {"ADD KEY|LUM KEY", "ADD KEY|LUM KEY"},
    {"SPLIT", "source"},
    {"MACRO|MACRO REC|MACRO DEL", ".*"},
    {"MEMO", "MACRO"},
    {"DVX.|MPR.", "source"},
    {"source|(PP|M.)[ P].", "AU?X.+|DVX.|RAM.|VST.|M.F3|MSK.|PPU.|M.U.|EX.+"},
    {"PGM|PST|FIL.|KEY.|AU?X.+|DVX.|MPR.|RAM.|VST.", "PGM|PST|FIL.|KEY."},
    {"MENU", "[HV] LOCK|MOUSE ."},
    {"SET UP", ".*"},
    {"2ND", "AUTO (FTB|PP|ME).*"},
    {"DUR", ".*"},
    {"KEY PRIO|FADE PRIO", ".*(KEY|DSK) ."},
    {"TAPE .", "TAPE ."},
};

struct Touched {
    Address key;
    bool isPress;
};
using Steps = std::vector<Touched>;  // the first key is held through all of them

Steps tapped(const std::vector<Address>& keys)
{
    Steps all;
    for (const Address key : keys)
        all.insert(all.end(), {{key, true}, {key, false}});
    return all;
}

std::vector<Address> pressed(const Steps& steps)
{
    std::vector<Address> keys;
    for (const auto& [key, isPress] : steps)
        if (isPress)
            keys.push_back(key);
    return keys;
}

class KeyWorld : public RandomHands {
protected:
    explicit KeyWorld(int newModel, int auxPanel = EXTENDED_AUX)
        : RandomHands(newModel, static_cast<unsigned>(setting("SEED", 1)), auxPanel)
    {
        setup.type = newModel == 26 || newModel >= 30 ? 0x84 : 0x04;
    }

    // What the operator has chosen, the settings, and the switcher's values.
    enum { CHOSEN, PERSONAL, ENVIRONMENT, SWITCHER };
    struct Area {
        std::string name;
        std::vector<std::span<u8>> places;  // of the same bytes: in the mainframe and in the panel
    };
    using World = std::vector<peer::Bytes>;  // by area

    void findAreas();
    void change();
    void put(const World& world);
    World see() const;
    World after(const World& before, const Steps& steps, std::vector<std::string>* sent = nullptr);

    std::set<std::string> wrong(const World& before, const Steps& steps);
    std::set<std::string> sentByReleases(const World& before, const Steps& steps);
    void shrink(World& before, Steps& steps, const std::string& fault);
    std::string told(const World& before, const Steps& steps);

    void lookAround();
    Address anyKey(int ofSection = -1);
    std::string nameOf(std::size_t area, std::size_t byte) const;
    static bool isSource(Address key)
    {
        return (key >> 8 & 0xF) == 0 && (key & 0x3F) <= 0x22 && (key >> 8 != 0x40 || key < 0x4029);
    }
    static bool belongTogether(const Steps& steps);

    std::vector<Area> areas;
    World first;
    peer::Mainframe* switcher = nullptr;
};

// --- the world -------------------------------------------------------------------------------------------------------

void KeyWorld::findAreas()
{
    const auto bytes = [](auto& record) { return std::span(reinterpret_cast<u8*>(&record), sizeof record); };
    areas = {{"chosen", {bytes(panelState().chosen)}},
             {"personal", {bytes(*panelState().personal)}},
             {"environment", {bytes(*panelState().environment)}}};
    for (const TCmdDestObj address : switcher->objects()) {
        const CMessageTarget* const own = CDataBase::GetInstance()->GetEntryMsgTarget(address);
        const auto its = switcher->unit(address).record(State::operational), mirrored = own->record(State::operational);
        const bool isMoving = address.co == CTransi::INSTANCE || dynamic_cast<const CVqVtrDev*>(own) != nullptr;
        if (!own->isOfPanel() && !isMoving && !its.empty() && mirrored.size() == its.size())
            areas.push_back({own->GetName(), {its, mirrored}});
    }
    first = see();
}

// Whatever changes what keys do.
void KeyWorld::change()
{
    put(first);
    TCpPersonalSettings& likes = *panelState().personal;
    TCpEnvironment& built = *panelState().environment;
    likes.momentaryMode = static_cast<u8>(chance() % 3);
    likes.busLevelDelAssignment[24] = oneOf(2) ? 0xFF : TO_SECOND_LEVEL;
    for (u8* const isSo :
         {&likes.shiftButtonsPerBusRow, &likes.sourceHuntingEnabled, &likes.macroEditButtons,
          &likes.xbarToAUXDelegationEnabled, &likes.ppKeyLevelFollowBgdLevelEnabled, &likes.pgmPstLevelSwitchEnabled,
          &built.pgmPstMode, &built.keyDel1234, &built.keyDelPPShiftable, &built.enableDskDelegation})
        *isSo = oneOf(2);
    for (u8& keyer : built.dskDelegation)
        keyer = static_cast<u8>(chance() % 24);
    for (auto& row : built.upkFunctions)
        for (u8& function : row)  // but for simulcast, which takes the panel from its mainframe
            if (function = static_cast<u8>(chance() % 136);
                function > key_functions::LAST || Range(key_functions::S_M, key_functions::S_S).has(function))
                function = key_functions::DEF;
    std::ranges::fill(built.xbarMemoEnabled, u8{1});
    for (int touches = 0; touches < 12; ++touches)
        after(see(), tapped({anyKey()}));
}

KeyWorld::World KeyWorld::see() const
{
    World world;
    for (const Area& area : areas)
        world.emplace_back(area.places[0].begin(), area.places[0].end());
    return world;
}

void KeyWorld::put(const World& world)
{
    for (std::size_t i = 0; i < areas.size(); ++i)
        for (const auto place : areas[i].places)
            std::ranges::copy(world[i], place.begin());
}

KeyWorld::World KeyWorld::after(const World& before, const Steps& steps, std::vector<std::string>* sent)
{
    constexpr int ANSWER_TICKS = 8;
    if (CMaKEMemo& macros = *CMaKEMemo::GetInstance(); macros.IsRecordOn()) {  // it would play sooner or later
        macros.ForgetRecording();
        macros.DeleteAllMaKEMemoFiles();
    }
    put(before);
    switcher->takeCommands();
    for (const auto& [key, isPress] : steps) {
        frontPanel().key(key, isPress);
        taskDelay(ANSWER_TICKS);
        if (sent != nullptr)
            sent->push_back(switcher->takeCommands());
    }
    return see();
}

// --- what none of the keys does alone --------------------------------------------------------------------------------

std::set<std::string> KeyWorld::wrong(const World& before, const Steps& steps)
{
    const std::vector<Address> all = pressed(steps), others(all.begin() + 1, all.end());
    const World now = after(before, steps);
    std::map<std::pair<std::size_t, std::size_t>, std::string> open;
    for (std::size_t area = 0; area < areas.size(); ++area)
        for (std::size_t i = 0; i < now[area].size(); ++i)
            if (now[area][i] != before[area][i])
                open.emplace(std::pair{area, i}, nameOf(area, i));
    // But for levels that a key has shifted in the meantime.
    const auto explain = [&](const World& world, const std::vector<Address>& order, const World& shifted = {}) {
        const World other = open.empty() ? World{} : after(world, tapped(order));
        std::erase_if(open, [&](const auto& one) {
            const auto& [place, name] = one;
            const auto valueIn = [&](const World& some) { return some[place.first][place.second]; };
            return valueIn(other) == valueIn(now) &&
                   (shifted.empty() || name.find("Level") == name.npos || valueIn(shifted) == valueIn(world));
        });
    };
    explain(before, others);
    for (std::size_t place = 0; place <= others.size(); ++place) {
        std::vector<Address> order = others;
        order.insert(order.begin() + static_cast<std::ptrdiff_t>(place), all.front());
        explain(before, order);
    }
    constexpr Range SIGNAL_KEYS{0x4060, 0x406F};
    // A source comes back to its bus, whatever level the row has by then.
    if (isSource(all.front()) || SIGNAL_KEYS.has(all.front()))
        explain(before, {all.front()});
    World latching = before;  // a shift key that is held does its work with the other keys, or with each of them
    latching[PERSONAL][offsetof(TCpPersonalSettings, momentaryMode)] = 0;
    const World shifted = open.empty() ? latching : after(latching, tapped({all.front()}));
    explain(latching, all, shifted);
    for (const Address other : others)
        explain(latching, {all.front(), other}, shifted);

    std::set<std::string> faults = sentByReleases(before, steps);
    for (const auto& [place, name] : open)
        if (!name.starts_with("ymenu"))
            faults.insert(name);
    return faults;
}

// A release may send what it sends when the keys are tapped, and once more what a press has sent: a source that is still
// held comes back to its bus.
std::set<std::string> KeyWorld::sentByReleases(const World& before, const Steps& steps)
{
    const auto forEachLine = [](const std::string& text, auto function) {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
            if (!line.ends_with(" released"))
                function(line, line.substr(0, line.find(" = ")));
    };
    std::set<std::string> allowed, faults;
    std::vector<Address> order = pressed(steps);
    for (int turn = 0; turn < 2; ++turn) {  // the one that was held, and then the others
        std::vector<std::string> sentAlone;
        after(before, tapped(order), &sentAlone);
        for (std::size_t i = 1; i < sentAlone.size(); i += 2)
            forEachLine(sentAlone[i], [&](const auto&, const std::string& what) { allowed.insert(what); });
        std::ranges::rotate(order, order.begin() + 1);
    }
    std::vector<std::string> sent;
    after(before, steps, &sent);
    const bool isSelected = isSource(steps[0].key) && sent[0].empty();  // it isn't sent again, but comes back
    for (std::size_t i = 0; i < steps.size() && !isSelected; ++i)
        forEachLine(sent[i], [&](const std::string& line, const std::string& what) {
            if (steps[i].isPress)
                allowed.insert(line);
            else if (!allowed.contains(line) && !allowed.contains(what))
                faults.insert("what a release sends: " + what);
        });
    return faults;
}

void KeyWorld::shrink(World& before, Steps& steps, const std::string& fault)
{
    const auto isStill = [&](const World& world, const Steps& fewer) { return wrong(world, fewer).contains(fault); };
    for (std::size_t i = 1; i + 1 < steps.size();) {
        Steps fewer = steps;
        fewer.erase(fewer.begin() + static_cast<std::ptrdiff_t>(i), fewer.begin() + static_cast<std::ptrdiff_t>(i) + 2);
        isStill(before, fewer) ? void(steps = fewer) : void(i += 2);
    }
    World simple = before;
    std::copy(first.begin() + SWITCHER, first.end(), simple.begin() + SWITCHER);
    if (isStill(simple, steps))
        before = simple;
    for (std::size_t area = 0; area < SWITCHER; ++area)
        for (std::size_t i = 0; i < before[area].size(); ++i)
            if (simple = before;
                std::exchange(simple[area][i], first[area][i]) != first[area][i] && isStill(simple, steps))
                before = simple;
}

// --- which keys, and how it is told ----------------------------------------------------------------------------------

// Keypads are left out: what is typed on them lies in no world.
void KeyWorld::lookAround()
{
    RandomHands::lookAround();
    const char* const chosen = std::getenv("SECTIONS");
    const std::string sections = chosen != nullptr ? chosen : "00 01 02 04 40 53 54 55 56 57 58 59 5a 5b";
    std::erase_if(keys, [&](Address key) {
        char section[3];
        std::snprintf(section, sizeof section, "%02x", electronics::withoutRow(key >> 8));
        return sections.find(section) == std::string::npos;
    });
    ASSERT_FALSE(keys.empty()) << "this panel has none of the sections " << sections;
}

// Of the many keys for sources a few do.
Address KeyWorld::anyKey(int ofSection)
{
    for (;;) {
        const Address key = any(keys);
        if ((ofSection < 0 || ofSection == key >> 8) && (!isSource(key) || (key & 7) == 0 || oneOf(16)))
            return key;
    }
}

std::string KeyWorld::nameOf(std::size_t area, std::size_t byte) const
{
    return area == CHOSEN     ? std::string(panelFields()[byte].name)
           : area == PERSONAL ? std::string(personalFields()[byte].name)
                              : areas[area].name + (area == ENVIRONMENT ? ' ' + std::to_string(byte) : "");
}

std::string KeyWorld::told(const World& before, const Steps& steps)
{
    put(before);
    const ModelLock lock;
    panelRouter().drawNames();
    std::ostringstream text;
    for (std::size_t area = 0; area < areas.size(); ++area)
        for (std::size_t i = 0; i < before[area].size(); ++i)
            if (before[area][i] != first[area][i])
                text << "    with " << nameOf(area, i) << " = " << int{before[area][i]} << '\n';
    for (const auto& [key, isPress] : steps)
        text << (isPress ? "    hold 0x" : "    release 0x") << std::hex << key << "  "
             << electronics::sectionName(frontPanel(), key >> 8) << ": "
             << frontPanel().name(electronics::Kind::key, key) << '\n';
    return text.str();
}

bool KeyWorld::belongTogether(const Steps& steps)
{
    const ModelLock lock;
    panelRouter().drawNames();
    const auto is = [](Address key, const char* names) {
        return std::regex_match(isSource(key) ? "source" : frontPanel().name(electronics::Kind::key, key),
                                std::regex(names));
    };
    return std::ranges::any_of(TOGETHER, [&](const auto& pair) {
        return is(steps[0].key, pair.held) && std::ranges::any_of(steps, [&](const Touched& one) {
                   return one.key != steps[0].key && is(one.key, pair.tapped);
               });
    });
}

// --- what once went wrong ----------------------------------------------------------------------------------------------

// Keys by their hexadecimal numbers: one with a plus is held from there on, one with a minus let go, another one tapped.
struct Case {
    const char* name;
    int model;
    const char* steps;
    const char* taps;  // leave the same
    void (*prepare)() = [] {};
};

void shiftByOwnKeys()
{
    TCpPersonalSettings& likes = *panelState().personal;
    likes.shiftButtonsPerBusRow = likes.momentaryMode = 1;
    likes.busLevelDelAssignment[30] = TO_SECOND_LEVEL;
}

void showThirdPage()
{
    panelState().personal->momentaryMode = 1;
    panelState().chosen.auxMemoDelegation = 2;
}

void showNamesOfThirdLevel()
{
    shiftByOwnKeys();
    panelState().chosen.xBarInputLevel[3] = 2;
}

void chooseAux19() { panelState().chosen.auxBusDelegation = 18; }
void keepMenus() { panelState().personal->transiMEToSPDelegationEnabled = 0; }

std::ostream& operator<<(std::ostream& out, const Case& one) { return out << one.name; }

constexpr Case CASES[] = {
    {"SourceWhoseRowTurnsToAnotherMe", 31, "+2009 5b0a 2008 -2009", "2009 5b0a 2008"},
    {"SourceWhoseRowServesAnotherAux", 31, "b6 +89 b7 88 -89", "b6 89 b7 88"},
    {"SourceOfAnAuxBusAndAPage", 16, "+4003 40ee 4005 -4003", "4003 40ee 4005"},
    {"SourceOfAnAuxBusAndARouter", 16, "+4003 40ec 4005 -4003", "4003 40ec 4005"},
    {"SourceOfAnotherLevel", 16, "+4003 40ea 4007 -4003", "40ea 4007 40ea 4003 40ea"},
    {"FarSideAndAPage", 16, "+4042 40ee -4042 40ee", "4042 40ee 40ee"},
    {"FarSideAndARouter", 16, "+4042 40ec -4042 40ec", "4042 40ec 40ec"},
    {"FarSideAndALevel", 16, "+4044 40eb -4044", "4044 40eb", shiftByOwnKeys},
    {"ShiftKeyOfARowAndThatOfTheNames", 18, "+30de 30ea -30de", "30ea", showNamesOfThirdLevel},
    {"SplitAndAPage", 16, "+020e 4043 40ee -020e 40ee", "020e 4043 40ee 40ee"},
    {"SplitAndAnotherKeyer", 16, "1217 4043 +120e 1218 -120e", "1217 4043 120e 1218"},
    {"LoopOfARowThatTurnsToAnotherMe", 31, "+2107 5b0a -2107", "2107 5b0a", keepMenus},
    {"ShiftKeyOfMacrosAndPauses", 31, "be +9e +af -9e -af", "be", shiftByOwnKeys},
    {"ShiftKeyOfAKeyerAndMacros", 31, "b0 +9e be -9e b0", "b0 be b0", shiftByOwnKeys},
    {"MacroKeyThatStandsForASignalNow", 24, "+4066 4074 4062 -4066", "4066 4074 4062", chooseAux19},
    {"PageOfMemoryKeysThatServeSomethingElse", 31, "+407a 4071 -407a", "4071", showThirdPage},
};

class HeldKey : public KeyWorld, public testing::WithParamInterface<Case> {
protected:
    HeldKey() : KeyWorld(GetParam().model) {}

    static Steps parse(const char* text)
    {
        Steps steps;
        std::istringstream words(text);
        for (std::string word; words >> word;) {
            const bool isTap = word[0] != '+' && word[0] != '-';
            const auto key = static_cast<Address>(std::stoi(word.substr(isTap ? 0 : 1), nullptr, 16));
            if (word[0] != '-')
                steps.push_back({key, true});
            if (word[0] != '+')
                steps.push_back({key, false});
        }
        return steps;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, HeldKey, testing::ValuesIn(CASES));

class HeldKeys : public KeyWorld, public testing::WithParamInterface<int> {
protected:
    HeldKeys() : KeyWorld(GetParam(), AUX_PANELS[GetParam() % 3]) {}
    static constexpr int AUX_PANELS[] = {EXTENDED_AUX, STANDARD_AUX, MIXED_AUX};
};
INSTANTIATE_TEST_SUITE_P(On, HeldKeys, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(HeldKey, EndsWhatItsPressBegan)
{
    work([&](peer::Mainframe& mainframe) {
        switcher = &mainframe;
        GetParam().prepare();
        findAreas();
        const World now = after(first, parse(GetParam().steps)), other = after(first, parse(GetParam().taps));
        for (std::size_t area = 0; area < areas.size(); ++area)
            for (std::size_t i = 0; i < now[area].size(); ++i)
                EXPECT_EQ(int{now[area][i]}, int{other[area][i]}) << nameOf(area, i);
    });
}

TEST_P(HeldKeys, DoNothingThatNoneOfThemDoesAlone)
{
    constexpr int SHORT_RUN = 30, ROUNDS_OF_A_WORLD = 10;
    work([&](peer::Mainframe& mainframe) {
        switcher = &mainframe;
        lookAround();
        if (HasFatalFailure())
            return;
        findAreas();
        std::set<std::string> known;
        for (int round = 0; round < setting("ROUNDS", SHORT_RUN); ++round) {
            if (round % ROUNDS_OF_A_WORLD == 0)
                change();
            World before = see();
            const Address one = anyKey();
            Steps steps = {{one, true}, {one, false}};
            for (int taps = oneOf(2) ? 1 : 2; taps > 0; --taps)
                if (const Address key = anyKey(oneOf(3) ? -1 : one >> 8); key != one)
                    steps.insert(steps.end() - 1, {{key, true}, {key, false}});
            for (const std::string& fault : wrong(before, steps)) {
                if (!known.insert(fault).second || !wrong(before, steps).contains(fault))
                    continue;  // or it moves by itself
                World least = before;
                Steps few = steps;
                shrink(least, few, fault);
                if (few.size() == 2)
                    continue;  // one key alone: it moves by itself after all
                const std::string text = told(least, few);
                bool areKnown = belongTogether(few);
                if (!areKnown) {  // the first key may give the others their names
                    after(least, tapped({few.front().key}));
                    areKnown = belongTogether(few);
                }
                areKnown ? void(known.erase(fault)) : void(ADD_FAILURE() << fault << '\n' << text);
            }
            after(before, tapped({anyKey()}));
        }
        put(first);
    });
}
