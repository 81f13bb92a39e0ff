// The operator works on one thing. The keyer section and the key row of a row of the panel are at it together. Beside a menu
// panel it is one thing for all rows that show its M/E, for the positioner and for the touch screen. Lamps and titles say
// so, and each row, or each M/E, comes back with its keyer: whatever he, a colleague, the installer and the mainframe do,
// after a restart too, and with an application of another model of panel. What is otherwise is shrunk to the steps that
// matter.
//
//     ./test -R ServedKeyer                                 a short run on each model of panel
//     ROUNDS=3000 SEED=7 ./test -R ServedKeyer/13           a long one

#include "com/core/tasks.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "menu/pages/home/home.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "tests/menu/hand.h"
#include "tests/panel/random_hands.h"
#include "tests/places.h"
#include "tests/studio/production.h"
#include "tests/ticks.h"

#include <map>
#include <regex>
#include <sstream>

namespace {

using namespace electronics;

constexpr const char* MES[] = {"PP", "ME1", "ME2", "ME3", "MEh"};
constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;
constexpr Address MENU_LOCK = 0x5C01, MENU_KEYS = 0x5C08, POSITIONER_LOCK = 0x5704;

// clang-format off
struct Deed {
    enum Act {
        LEAD, OVERLAP, PAGE, COLLEAGUE, ROWS, MAINFRAME,
        KEYER, KEY, TOUCH, INSTALLER,  // may choose another keyer
        RESTART, OTHER_PANEL           // begin another life
    } act;
    unsigned dice;
};
// clang-format on
using Deeds = std::vector<Deed>;

class ServedKeyer : public RandomHands, public testing::WithParamInterface<int> {
protected:
    ServedKeyer() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1)))
    {
        setup.report = [](const std::string&) {};  // a colleague may choose anything
    }

    std::string play(Deeds& deeds);
    std::string carryOut(const Deed& deed, peer::Mainframe& mainframe);
    void saveOther(unsigned dice);
    void compare(bool mayHaveChosen);
    void expect(const std::string& what, const std::string& now, const std::string& other)
    {
        if (now != other && fault.empty())
            fault = what + ": " + now + ", and not " + other;
    }
    void powerOn(int newModel, unsigned dice, const std::function<void(peer::Mainframe&)>& life);

    std::vector<Address> mes, choices;         // keys that choose an M/E, or what is worked on there
    std::array<int, std::size(MES)> chosen{};  // the keyer of each row and the pages, or of each M/E, if it is known
    std::string fault, story;
};
INSTANTIATE_TEST_SUITE_P(On, ServedKeyer, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

std::string name(TCmdDestObj keyer)
{
    return MES[std::min<int>(keyer.cd, CD_HALF_ME)] + (" Key " + std::to_string(keyer.co - FIRST_KEYER + 1));
}

u8 numberOf(const std::string& key)  // that chooses an M/E
{
    const std::string name = std::regex_replace(key, std::regex("M/E "), "ME");
    return static_cast<u8>(std::ranges::find(MES, name) - MES);
}

TDelegation worksOn(unsigned control) { return panelRouter().worksOn(control); }

// --- what happens ----------------------------------------------------------------------------------------------------

void ServedKeyer::powerOn(int newModel, unsigned dice, const std::function<void(peer::Mainframe&)>& life)
{
    constexpr u8 SMALLEST = 2, LARGEST = 4;
    build(newModel, JOYSTICK | EXTENDED_AUX);
    setup.type = static_cast<u8>((newModel == 26 || newModel >= 30 ? 0x80 : 0) | (dice % 3 == 0 ? SMALLEST : LARGEST));
    live([&](peer::Mainframe& mainframe) {
        lookAround();
        std::erase_if(keys, [](Address key) { return key == MENU_LOCK || key == POSITIONER_LOCK; });
        mes = choices = {};
        for (const Address key : keys) {
            const int section = withoutRow(key >> 8), number = key & 0xFF;
            if (section == DELEGATION || (section == MENU && key >= MENU_KEYS))
                mes.push_back(key);
            else if ((section == KEYER && Range(CKeyGroup::FIRST_CHOICE, CKeyGroup::LAST_CHOICE).has(number)) ||
                     (section == BUSES && Range(0xB0, 0xB3).has(number)) || section == POSITIONER)
                choices.push_back(key);
        }
        life(mainframe);
    });
}

// Somebody at a panel of another model saves what he has chosen there.
void ServedKeyer::saveOther(unsigned dice)
{
    constexpr int MODELS[] = {16, 18, 20, 24, 26, 30, 31};
    powerOn(MODELS[dice % std::size(MODELS)], 1, [&](peer::Mainframe& mainframe) {
        for (const unsigned which : {dice / 8, dice / 128})
            for (const auto act : {Deed::LEAD, Deed::KEYER})
                carryOut({act, which}, mainframe);
        production::plugStick(folder);
        EXPECT_EQ(production::save("OTHER"), "");
    });
}

std::string ServedKeyer::carryOut(const Deed& deed, peer::Mainframe& mainframe)
{
    static constexpr int FAMILIES[] = {MID_KEYERS, MID_KEYERS, MID_ME, MID_WIPES, MID_DPM, MID_EMEM};
    const auto [act, dice] = deed;
    const u8 me = static_cast<u8>(dice / 4 % 4), isOn = dice % 2, place = dice / 4 % 8, choice = dice / 32 % 24;
    const auto install = [](u8 kw, auto... values) {
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpCpEnvironment::ADDRESS, kw, values...);
    };
    std::ostringstream told;
    const auto touch = [&](const std::vector<Address>& some, unsigned which, void (*how)(Address) = press) {
        if (some.empty())
            return;
        const Address key = some[which % some.size()];
        told << (how == hold      ? "hold 0x"
                 : how == release ? "release 0x"
                                  : "press 0x")
             << std::hex << key << ' ' << frontPanel().name(Kind::key, key) << ' ';
        how(key);
    };
    switch (act) {
    case Deed::LEAD:
        touch(mes, dice);
        break;
    case Deed::OVERLAP:  // the next finger is down before the last one is up
        for (const auto how : {hold, release})
            for (const unsigned which : {dice, dice / 16})
                touch(mes, which, how);
        break;
    case Deed::KEYER:
        touch(choices, dice);
        break;
    case Deed::KEY:
        touch(keys, dice);
        break;
    case Deed::PAGE: {
        const int page = FAMILIES[dice / 8 % std::size(FAMILIES)] + static_cast<int>(dice % 8);
        CYMenuHome::GetInstance()->GotoDialogDelayed(page);
        told << "page 0x" << std::hex << page;
        break;
    }
    case Deed::TOUCH:
        told << hand::touchAny(dice);
        break;
    case Deed::COLLEAGUE: {
        constexpr u8 SWITCHES[] = {CTransi::Key4NonReturn, CTransi::NonLayeredKey3};
        mainframe.set({me, CTransi::INSTANCE}, SWITCHES[dice / 16 % 2], isOn);
        told << "a colleague sets key " << 4 - dice / 16 % 2 << " of " << MES[me] << " to " << int{isOn};
        break;
    }
    case Deed::ROWS:
        panelState().application->meDelEnableMask = dice | 1;
        CMpControlPanel::find()->CheckMEDelegation();
        told << "M/Es of the rows: 0x" << std::hex << (dice | 1);
        break;
    case Deed::MAINFRAME:
        mainframe.hardware = peer::Mainframe::hardwareOf(static_cast<u8>((setup.type & 0xF0) | (1 + me)));
        mainframe.restart();
        taskDelay(SECOND / 2);
        EXPECT_TRUE(mainframe.waitForPanel(30 * SECOND));
        told << "a mainframe with " << 1 + me << " M/Es";
        break;
    case Deed::INSTALLER:
        install(CMpCpEnvironment::EnableDskDelegation, isOn);
        install(CMpCpEnvironment::DskDelegation, place, choice);
        told << "DSK delegation " << int{isOn} << ", of key " << int{place} << " for " << int{choice};
        break;
    default:
        told << (act == Deed::RESTART ? "start" : "load an application of another panel") << " with "
             << int{setup.type} % 16 << " M/Es";
    }
    taskDelay(SECOND / 4);
    return told.str();
}

// --- what the operator sees ------------------------------------------------------------------------------------------

void ServedKeyer::compare(bool mayHaveChosen)
{
    constexpr u8 NONE = 0xFF;
    look();
    const ModelLock lock;
    if (operationPhase != OP_NORMAL || panelState().now.isLocked)
        return;
    const auto isFitted = [&](unsigned key) { return std::ranges::count(keys, key) != 0; };
    u8 me = hasMenuPanel() ? CD_HALF_ME : CD_PP;  // of the touch screen
    for (const Address key : mes)
        if (key >= MENU_KEYS && isLit(key))
            me = numberOf(frontPanel().name(Kind::key, key));

    const auto chosenAt = [&](int place) {
        return TCmdDestObj{static_cast<u8>(chosen[place] >> 8), static_cast<u8>(chosen[place])};
    };
    // Another keyer that is installed on the first key stands in there for a missing one, but not on the pages.
    const auto standsInOnFirstKey = [&](int place, TCmdDestObj keyer) {
        const auto onFirstKey = panelState().GetKeyTarget(0, keyer.cd, 0);
        return !isKeyerInUse(chosenAt(place)) && keyer.co != FIRST_KEYER &&
               keyer == TCmdDestObj{onFirstKey.cd, onFirstKey.co};
    };

    // Whoever works on a keyer of its own M/E, and not on one downstream.
    std::map<int, std::pair<std::string, TCmdDestObj>> served;
    const auto works = [&](const std::string& who, int row, int ownMe, TCmdDestObj keyer) {
        const int place = hasMenuPanel() ? ownMe : row;
        const bool isOwn = ownMe == keyer.cd && !standsInOnFirstKey(place, keyer);
        if (!isOwn)
            chosen[place] = 0;  // a key that stands for a keyer of another M/E takes its place
        if (!isOwn || !Range(FIRST_KEYER, LAST_KEYER).has(keyer.co))
            return;
        const auto& [other, its] = served.try_emplace(place, who, keyer).first->second;
        expect(who + " beside " + other, name(keyer), name(its));
    };
    for (int row = 0; row < 4; ++row) {
        const unsigned first = addressOf(KEYER, 0, row), source = addressOf(BUSES, 0x80 + 20, row);
        const CKeyGroup& section = *CKeyGroup::GetInstance(row);
        if (isFitted(first + CKeyGroup::KEY_BUS) && section.IsGroupEnabled()) {
            const TCmdDestObj keyer = worksOn(first + CKeyGroup::KEY_BUS).address();
            for (int key = CKeyGroup::FIRST_CHOICE; key <= CKeyGroup::LAST_CHOICE; ++key)
                if (const TCmdDestObj its = section.keyerOn(section.buttonOf(key));
                    its.co != NONE && isLit(static_cast<Address>(first + key)))
                    expect("lit key of section " + std::to_string(row), name(its), name(keyer));
            if (hasMenuPanel())
                expect("M/E of the keyer section", MES[section.GetMyCD()], MES[me]);
            works("keyer section " + std::to_string(row), row, section.GetMyCD(), keyer);
        }
        if (const TDelegation bus = isFitted(source) && hasKeyRow(row) ? worksOn(source) : TDelegation{};
            bus.keyword == CKey::FillSource || bus.keyword == CKey::KeySource) {
            if (panelState().shownME(row) == CKeyGroup::GetInstance(0)->GetMyCD())
                expect("key row " + std::to_string(row), name(bus.address()),
                       name(worksOn(addressOf(KEYER, CKeyGroup::KEY_BUS)).address()));
            works("key row " + std::to_string(row), row, panelState().shownME(row), bus.address());
        }
    }

    const TDelegation moved = worksOn(addressOf(POSITIONER, 0));
    TDelegation same = moved;
    same.cd = me;
    const u8 keyersMe = worksOn(addressOf(KEYER, CKeyGroup::KEY_BUS)).cd;  // a key may stand for a keyer of another M/E
    // A row may lead it to an M/E that the menu can't show.
    if (hasMenuPanel() && moved.cd <= CD_ME3 && panelState().IsMEDelEnabled(MENU_PANEL, moved.cd) &&
        moved.cd != keyersMe && moved.keyword != CKey::AutoCurPosH &&
        CTrackballGroup::GetInstance()->GetDelegationFromCdCo(same) >= 0)
        expect("M/E of the positioner", MES[moved.cd], MES[me]);

    CYMWindowBase* const page = CYMenuHome::GetInstance()->GetWindow();
    const std::string title = page != nullptr ? page->GetDlgTitle() : "";
    if (std::smatch words; std::regex_search(title, words, std::regex("^(PP|ME\\d|MEh)( Key (\\d))?"))) {
        expect("M/E of the page", words[1], MES[me]);
        if (words[2].matched)
            works("the page", MENU_PANEL, me, {me, static_cast<u8>(FIRST_KEYER + std::stoi(words[3]) - 1)});
    }

    for (const auto& [place, one] : served) {
        const auto& [who, keyer] = one;
        int& known = chosen[place];
        const TCmdDestObj before = chosenAt(place);
        const bool isThere = before.cd == keyer.cd && isKeyerInUse(before);
        if (mayHaveChosen)  // nobody can tell whether he has chosen what stands in for another one
            known = isThere || keyer.co != FIRST_KEYER ? keyer.cd << 8 | keyer.co : 0;
        else if (isThere)
            expect("comes back at " + who, name(keyer), name(before));
    }
}

// From the first start. The deeds end where something is wrong; answers its kind.
std::string ServedKeyer::play(Deeds& deeds)
{
    const std::filesystem::path report = folder + ".report";
    for (const auto& each : std::filesystem::directory_iterator(folder))
        std::filesystem::remove_all(each.path());
    chosen = {};
    story.clear();
    fault.clear();
    std::size_t done = 0;
    while (done < deeds.size() && fault.empty()) {
        const Deed first = deeds[done];
        if (first.act == Deed::OTHER_PANEL)
            saveOther(first.dice);
        std::ofstream(report) << deeds.size() << " 0 0 0 0 0\nno life\n";
        powerOn(model, first.dice, [&](peer::Mainframe& mainframe) {
            std::filesystem::copy(PICTURES, io::hostPath("/flash"), std::filesystem::copy_options::overwrite_existing);
            shellCall("BelvaneMenu");
            ASSERT_TRUE(hand::waitFor("Home"));
            if (first.act == Deed::OTHER_PANEL) {
                production::plugStick(folder);
                EXPECT_EQ(production::load("OTHER"), "");
                chosen = {};
            }
            do {
                const Deed& deed = deeds[done++];
                story += "    " + carryOut(deed, mainframe) + '\n';
                compare(Range(Deed::KEYER, Deed::INSTALLER).has(deed.act));
            } while (done < deeds.size() && deeds[done].act < Deed::RESTART && fault.empty());
            std::ofstream out(report);
            out << done;
            for (const int keyer : chosen)
                out << ' ' << keyer;
            out << '\n' << fault << '\n' << story;
        });
        std::ifstream told(report);
        told >> done;
        for (int& keyer : chosen)
            told >> keyer;
        std::getline(told, fault);
        std::getline(told, fault);
        std::getline(told, story, '\0');
    }
    std::filesystem::remove(report);
    deeds.resize(done);
    return fault.substr(0, fault.find(':'));
}

}  // namespace

TEST_P(ServedKeyer, IsTheOneThatAllWorkOn)
{
    constexpr int SHORT_RUN = 60, STORY = 60;
    using enum Deed::Act;
    constexpr Deed::Act ACTS[] = {LEAD, LEAD,  LEAD,  LEAD,  OVERLAP, KEYER, KEYER,     KEYER, KEY,
                                  KEY,  TOUCH, TOUCH, TOUCH, PAGE,    PAGE,  COLLEAGUE, ROWS,  INSTALLER};
    for (int left = setting("ROUNDS", SHORT_RUN); left > 0 && !HasFailure(); left -= STORY) {
        Deeds deeds = {{RESTART, 1}};
        while (std::ssize(deeds) < STORY)
            deeds.push_back({oneOf(60)   ? OTHER_PANEL
                             : oneOf(20) ? RESTART
                             : oneOf(40) ? MAINFRAME
                                         : any(ACTS),
                             static_cast<unsigned>(chance())});
        const std::string kind = play(deeds);
        if (kind.empty())
            continue;
        std::string text = fault + '\n' + story;
        shorten(deeds, [&](Deeds& fewer) {
            const bool isStill = fewer.front().act == Deed::RESTART && play(fewer) == kind;
            text = isStill ? fault + '\n' + story : text;
            return isStill;
        });
        ADD_FAILURE() << text;
    }
}
