// On the touch screen, what is shown is what is changed. Somebody touches pages, keys and knobs in any order, a colleague
// changes the same values, and the mainframe goes and comes. Meanwhile:
//
// - a page that nobody has touched stays as it is when it is opened anew, and each control looks as its value is,
// - a knob turns the value beside it, and the positioner the thing that the page is at,
// - a key that leads the touch screen to an object leads the page there,
// - a line that somebody has chosen stays chosen, whatever the colleague chooses,
// - a button that looks as before, on a page that names the same object, sends what it would have sent before the
//   colleague did something,
// - a touch that comes just after a colleague has done something does what it would have done before, or nothing.
//
// What is otherwise is shrunk to the steps that matter.
//
//     ./test -R PagePromises                                on each model of panel with a touch screen
//     LIVES=1000 FAMILY=7 SEED=3 ./test -R PagePromises/0   many lives with one of the 17 families of pages, on one

#include "com/core/shared_numbers.h"
#include "com/memory/memory.h"
#include "com/messages/keywords.h"
#include "com/messages/video_object.h"
#include "com/model/wipe.h"
#include "menu/controls/kinds.h"
#include "menu/pages/home/home.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/changes.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/rows.h"
#include "panel/hardware/router.h"
#include "panel/state/in_use.h"
#include "panel/state/panel_state.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/application.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/rows.h"
#include "tests/panel/random_hands.h"
#include "tests/places.h"
#include "tests/ticks.h"

#include <regex>
#include <set>
#include <sstream>

namespace {

constexpr int SHORT = 50;
constexpr Address MENU_LOCK = 0x5C01;

struct Deed {
    enum Act { OPEN, TOUCH, KEY, TELL, AWAY, LOOK, AIM, REACH } act;
    unsigned what = 0;
};

// Hears where the panel's keys lead the touch screen, before the home window does.
class Lead : public CYMSubscriber {
public:
    Lead()
    {
        CYMMsgDispatcher::GetInstance()->subscribe(
            this, CYMMsgDispatcher::key(PanelObject::ADDRESS, PanelObject::MenuDelegation));
    }
    void receiveAd(EPublisherType, unsigned) override
    {
        if (std::exchange(isPassedOn, !isPassedOn))
            return;
        to = CAutoDelegation::GetAndResetYMenuDelegation();
        CAutoDelegation::DelegateToYMenu(to);
    }
    bool isFollowed() const
    {
        constexpr Range KEYERS{0x20, 0x23}, CHANNELS{0xA1, 0xA4}, PLAYERS{1, 4};
        const LookAside aside;
        const bool isME = to.cd <= CD_HALF_ME;
        if (to.cd != CD_RECORDER && to.cd != CD_COLOR_BACKGROUND && !isME)
            return true;
        const Last kind = !isME && to.cd == CD_COLOR_BACKGROUND ? Last::COLOR_BACKGROUND
                          : !isME && PLAYERS.has(to.co)         ? Last::MACHINE
                          : !isME                               ? Last::RECORDER_CHANNEL
                          : KEYERS.has(to.co)                   ? Last::KEY
                          : CHANNELS.has(to.co)                 ? Last::TRANSFORM_CHANNEL
                                                                : Last::ME;
        const u8 object = inUse({to.cd, to.co}).co;  // another one may stand in for it
        return workedOn(kind) == (kind == Last::ME ? to.cd : object) && (!isME || workedOn(Last::ME) == to.cd);
    }
    CAutoDelegation::MenuPage to;

private:
    bool isPassedOn = false;
};

class PagePromises : public RandomHands, public testing::WithParamInterface<std::pair<int, u8>> {
protected:
    PagePromises() : RandomHands(GetParam().first, static_cast<unsigned>(setting("SEED", 1)))
    {
        setup.type = GetParam().second;
        setup.report = [](const std::string&) {};  // a colleague may choose anything
    }

    static CYMenuHome& home() { return *CYMenuHome::GetInstance(); }
    static ZafWindowObject* front() { return ZafWindowObject::windowManager->Last(); }
    static bool isPage() { return home().GetPage() != nullptr && front() == home().GetWindow(); }
    static std::string title() { return isPage() ? home().GetPage()->GetDlgTitle() : ""; }

    std::string screenNow()
    {
        takeConsole();
        shellCall("page");
        return takeConsole();
    }

    void open(int page) const
    {
        home().GotoDialogDelayed(page);
        taskDelay(SHORT);
    }

    void fail(const std::string& kind, const std::string& text)  // only the first one of a life counts
    {
        if (fault.empty() && !known.contains(kind + home().GetPage()->GetPage().title))
            fault = kind + home().GetPage()->GetPage().title + '\n' + title() + ": " + text;
    }

    // Those that open nothing else than a page of rows. Most of a life is about one family of them.
    std::vector<const Page*> pages(unsigned what) const
    {
        std::map<int, std::vector<const Page*>> families;
        for (const Page* const page : allPages())
            if ((page->id & MID_FAMILY) != 0 && page->id != MID_INSTALL_CALIBRATION)
                families[page->id & MID_FAMILY].push_back(page);
        const unsigned wanted = what % 8 == 0 ? what / 8 : family;
        return std::next(families.begin(), static_cast<int>(wanted % families.size()))->second;
    }

    // What opens is answered.
    std::string touchSomething(unsigned what)
    {
        std::mt19937 its(what);
        std::string text = "touch";
        isUntouched = false;
        for (int touches = 0; touches == 0 || (touches < 4 && !isPage()); ++touches) {
            std::vector<ZafWindowObject*> places;
            std::ranges::copy(hand::all<CYMButtonBase>(), std::back_inserter(places));
            std::ranges::copy(hand::all<CYMTable::CYMTableRecord>(), std::back_inserter(places));
            if (places.empty())
                break;
            const ZafWindowObject& place = *places[its() % places.size()];
            const ZafRegionStruct region = place.VisibleRegion();
            text += " \"" + place.InWords().text + '"';
            screen::tap((region.left + region.right) / 2, (region.top + region.bottom) / 2);
            taskDelay(SHORT);
        }
        return text;
    }

    static std::string chosenLines()
    {
        std::string text;
        for (const ControlTable* const table : hand::all<ControlTable>())
            if (table->HasSelected())
                text += ' ' + std::to_string(table->At(table->GetSelection()).value);
        return text;
    }

    static int chosenUserWipe()
    {
        for (const Shown* const shown : hand::all<Shown>())
            if (const Control& control = shown->control;
                control.kind == Kind::choice && control.parm.kw == CWipe::PatternNoUser && shown->look.pressed)
                return control.number;
        return 0;
    }

    // A colleague chooses another register.
    static std::string preselect(unsigned what, peer::Mainframe& mainframe)
    {
        const LookAside aside;
        const auto number = static_cast<u8>(what / 32 % 100);
        mainframe.set(CYMParameter({MOT_EMEM, CMemo::Operation}).GetAddress(), CMemo::Select, u8{CMemo::PRESET},
                      number);
        taskDelay(SHORT);
        return "a colleague chooses register " + std::to_string(number);
    }

    // A colleague chooses another value of something that a page shows.
    std::string tellSomething(unsigned what, peer::Mainframe& mainframe) const
    {
        std::mt19937 its(what);
        std::vector<CYMParameter> values;
        const Page& any = *pages(what)[its() % pages(what).size()];
        taskLock();
        forEachRow(its() % 2 == 0 && isPage() ? home().GetPage()->GetPage() : any, [&](const Control& row) {
            const CYMParameter value(row.parm);
            const Keyword* const keyword = value && !value.IsLocal() ? value.GetObject()->row(row.parm.kw) : nullptr;
            const bool isNumber = keyword && keyword->rule.kind != Rule::text && keyword->rule.kind != Rule::parts;
            if (isNumber && Range(1, 4).has(keyword->field.size) && keyword->field.count == 1)
                values.push_back(value);
        });
        taskUnlock();
        if (values.empty() || !mainframe.waitForPanel(0))
            return "nothing";
        const CYMParameter& value = values[its() % values.size()];
        const u8 kw = value.GetParm().kw;
        const Rule& rule = value.GetObject()->row(kw)->rule;
        const Number number = rule.kind == Rule::onOff   ? its() % 2
                              : rule.kind == Rule::input ? 1 + its() % 30
                              : rule.kind == Rule::list  ? Number{rule.values[its() % rule.values.size()]}
                                                         : rule.low + its() % (rule.high - rule.low + 1);
        peer::Bytes data(value.GetObject()->row(kw)->field.size);
        std::memcpy(data.data(), &number, data.size());
        mainframe.change(value.GetAddress(), kw, data);
        taskDelay(SHORT);
        return "a colleague sets " + std::string(value.GetObject()->GetName()) + ' ' + std::to_string(kw) + " = " +
               std::to_string(number);
    }

    // What a touch asks of the mainframe, which doesn't do it. Questions are confirmed, but for a number or a name: there
    // the present one is shown.
    static std::string sentBy(const ZafRegionStruct& button, peer::Mainframe& mainframe)
    {
        mainframe.refusesCommands = true;
        mainframe.takeCommands();
        screen::tap((button.left + button.right) / 2, (button.top + button.bottom) / 2);
        taskDelay(SHORT);
        for (int questions = 0; questions < 2 && !isPage() && hand::canTouch("OK") && !hand::sees("BS"); ++questions)
            hand::touch("OK");
        mainframe.refusesCommands = false;
        std::istringstream sent(mainframe.takeCommands());
        std::string commands;
        for (std::string line; std::getline(sent, line);)
            if (!line.starts_with("answer") && !line.starts_with("read"))
                commands += line + "; ";
        // An effect runs as a whole, and has one global transformation, whichever channel is told.
        static const std::regex ofAll(R"((TE_CHAN)\d(?= 65 = )|(TE_GLOBAL)\d)");
        return std::regex_replace(commands, ofAll, "$1$2");
    }

    // Somebody has seen a button and reaches for it, while a colleague does something. He looks again before he touches,
    // or his finger is there already.
    std::string aim(unsigned what, peer::Mainframe& mainframe, bool looksAgain)
    {
        using Button = std::pair<ZafRegionStruct, Look>;
        const auto buttons = [] {
            std::vector<Button> all;
            for (const Shown* const shown : hand::all<Shown>())
                if (shown->control.kind == Kind::event || shown->control.kind == Kind::choice)
                    all.emplace_back(dynamic_cast<const ZafWindowObject*>(shown)->VisibleRegion(), shown->look);
            return all;
        };
        std::mt19937 its(what);
        isUntouched = false;
        const CYMWindowBase* const page = home().GetWindow();
        const std::size_t count = isPage() ? buttons().size() : 0, aimed = count != 0 ? its() % count : 0;
        const auto isThere = [&] { return isPage() && home().GetWindow() == page && buttons().size() == count; };
        if (count == 0 || !mainframe.waitForPanel(0))
            return "aim at nothing";
        const ZafRegionStruct place = buttons()[aimed].first;
        const std::string first = sentBy(place, mainframe), usual = isThere() ? sentBy(place, mainframe) : "";
        if (usual.empty() || usual != first || !isThere())
            return "aim in vain";  // it does something else each time
        // What stands beside the groups of a page belongs to the one that looks open. What goes on does so in the direction
        // that "Reverse" beside it shows, and what is done with a user wipe is done with the one that looks chosen.
        const auto look = [&] {
            const bool isReverse = std::ranges::any_of(hand::all<Shown>(), [](const Shown* shown) {
                return shown->look.text == "Reverse" && shown->look.pressed;
            });
            const Look button = buttons()[aimed].second;
            const int slot = button.text == "Recall" || button.text == "Delete" ? chosenUserWipe() : 0;
            return std::tuple(button, openGroup(home().GetPage()->GetPage()), title(), isReverse, slot);
        };
        const auto seen = look();
        const std::string name = std::get<Look>(seen).text;
        std::string text = "aim at \"" + name + "\": ";
        for (int acts = looksAgain ? 4 : 1; acts > 0; --acts)
            text += tellSomething(static_cast<unsigned>(its()), mainframe) + ", ";
        if (looksAgain) {
            taskDelay(SECOND);
            if (!isThere() || look() != seen)
                return text + "it looks different";
        }
        const std::string now = sentBy(place, mainframe);
        if (now.empty() && !looksAgain)
            return text + "touch in vain";
        if (!looksAgain && now.starts_with("set ") &&
            text.find("sets " + now.substr(4, now.find(" = ") - 4) + " = ") != std::string::npos)
            return text + "touch what he has set";  // both switch the same thing, and the last one counts
        const bool isRepeated =                     // it changes nothing
            now.starts_with("set ") && text.find("sets " + now.substr(4, now.find(';') - 4) + ',') != std::string::npos;
        if (now != usual && !isRepeated)
            fail("a colleague changes what a touch does: ", name + " sends " + now + "in place of " + usual);
        return text + "touch it";
    }

    std::string carryOut(const Deed& deed, peer::Mainframe& mainframe)
    {
        const auto [act, what] = deed;
        const auto& some = what / 4 % 2 == 0 ? leading : keys;
        const Address control = some[what / 8 % some.size()];
        std::ostringstream text;
        switch (act) {
        case Deed::OPEN: {
            const int page = pages(what)[what / 8 % pages(what).size()]->id;
            const int before = home().GetCurrentDlgID();
            open(page);
            isUntouched |= home().GetCurrentDlgID() != before;  // a page can have parts, with numbers of their own
            text << "open 0x" << std::hex << page << ' ' << title();
            break;
        }
        case Deed::TOUCH:
            return touchSomething(what);
        case Deed::KEY:
            text << "press 0x" << std::hex << control << ' ' << frontPanel().name(electronics::Kind::key, control);
            lead->to = {};
            for (unsigned times = 1 + what / keys.size() % 3; times > 0; --times)
                press(control);
            taskDelay(SHORT);
            if (isPage() && !isLit(MENU_LOCK) && !lead->isFollowed())
                fail("a key leads elsewhere: ",
                     "led to " + std::to_string(lead->to.cd) + '/' + std::to_string(lead->to.co));
            break;
        case Deed::TELL: {
            const CYMWindowBase* const page = home().GetWindow();
            const std::string lines = isPage() ? chosenLines() : "";
            const bool isMemory = (home().GetCurrentDlgID() & MID_FAMILY) == MID_EMEM && mainframe.waitForPanel(0);
            text << (isMemory && what % 2 == 0 ? preselect(what, mainframe) : tellSomething(what, mainframe));
            if (isPage() && page == home().GetWindow() && !lines.empty() && chosenLines() != lines)
                fail("a colleague chooses a line: ", lines + " ->" + chosenLines() + " when " + text.str());
            break;
        }
        case Deed::AWAY:
            mainframe.plug(false);
            taskDelay(10 * SECOND);
            mainframe.plug(true);
            mainframe.restart();
            mainframe.waitForPanel(60 * SECOND);
            taskDelay(3 * SECOND);
            return "the mainframe goes and comes";
        case Deed::LOOK:
            look(mainframe);
            return "look at " + title();
        case Deed::AIM:
        case Deed::REACH:
            return aim(what, mainframe, act == Deed::AIM);
        }
        return text.str();
    }

    void lookAtChannel()
    {
        lookAtPositioner([](TDelegation its, TDelegation now) {
            constexpr Range CHANNELS{0xA1, 0xB4};  // of the effects
            const bool isSameKind = its.cd == now.cd && CHANNELS.has(its.co) && CHANNELS.has(now.co);
            return !isSameKind || its.address() == now.address();
        });
    }

    void look(peer::Mainframe& mainframe)
    {
        taskDelay(SHORT);
        const std::string before = screenNow();
        taskDelay(SHORT);
        if (!isPage() || operationPhase != OP_NORMAL || screenNow() != before)
            return;  // or something moves by itself
        {
            const LookAside aside;
            for (const Shown* const shown : hand::all<Shown>())
                if (const Kind kind = shown->control.kind;
                    kind != Kind::table && kind != Kind::modify && kind != Kind::own)
                    if (lookOf(shown->control) != shown->look)
                        fail("an old value: ", shown->control.text + (' ' + shown->look.text));
        }
        const int page = home().GetCurrentDlgID();
        // They keep what the operator looks at, or begin with what is on air.
        const bool hasOwnView = std::set{MID_WIPES, MID_DPM_SAVE_RECALL, MID_EMEM_SAVE_RECALL}.contains(EYMenuID(page));
        open(MID_HOME);
        open(page);
        if (isUntouched && !hasOwnView && screenNow() != before)
            fail("opened anew: ", '\n' + before + "->\n" + screenNow());
        isUntouched = true;
        lookAtKnobs(mainframe);
        lookAtPositioner([](TDelegation its, TDelegation now) { return its == now; });
    }

    void lookAtPositioner(bool (*isRight)(TDelegation its, TDelegation now))
    {
        const TControlPanel& chosen = panelState().chosen;
        const bool isElsewhere =
            chosen.positionerDelegationLocked || chosen.positionerCursorDelegation || chosen.positionerMenu;
        if (!isPage() || !home().GetPage()->GetPage().leadsPositioner || isElsewhere)
            return;
        const LookAside aside;
        const TDelegation its = home().GetPage()->GetPage().positions[0](),
                          now = panelRouter().worksOn(addressOf(electronics::POSITIONER, 0));
        if (its.IsValid() && !isRight(its, now))
            fail("the positioner is elsewhere: ", std::to_string(now.cd) + '/' + std::to_string(now.co));
    }

    void lookAtKnobs(peer::Mainframe& mainframe)
    {
        for (const DigipotButton* const button : hand::all<DigipotButton>()) {
            const Control control = button->control;
            const CYMParameter value(control.turned.type != MOT_NONE ? control.turned : control.parm);
            const Address knob = addressOf(electronics::MENU, control.number);
            if (button->look.disabled || value.IsLocal() || std::ranges::count(digipots, knob) == 0)
                continue;
            const std::string wanted = value.GetObject()->GetName() + (' ' + std::to_string(value.GetTurned().kw));
            mainframe.takeCommands();
            turn(knob, 3);
            taskDelay(SECOND / 2);
            const std::string sent = mainframe.takeCommands();
            if (!sent.empty() && sent.find(' ' + wanted + ' ') == sent.npos &&
                sent.find(' ' + wanted + '[') == sent.npos)
                return fail("a knob turns something else: ", control.text + (", " + wanted) + ": " + sent);
        }
    }

    Deed anyDeed()
    {
        constexpr Deed::Act ACTS[] = {Deed::OPEN,  Deed::OPEN, Deed::TOUCH, Deed::TOUCH, Deed::TOUCH,
                                      Deed::TOUCH, Deed::TELL, Deed::TELL,  Deed::KEY,   Deed::KEY,
                                      Deed::KEY,   Deed::LOOK, Deed::AIM,   Deed::AIM,   Deed::REACH};
        return {oneOf(500) ? Deed::AWAY : any(ACTS), static_cast<unsigned>(chance())};
    }

    // From the first start. The deeds end where a promise is broken. Answers its kind.
    std::string live(std::vector<Deed>& deeds)
    {
        const std::filesystem::path report = folder + ".broken";
        for (const auto& each : std::filesystem::directory_iterator(folder))
            if (each.path().filename() != "board.ini")
                std::filesystem::remove_all(each.path());
        std::ofstream(report) << "0\n";
        work([&](peer::Mainframe& mainframe) {
            mainframe.restart();  // from now on its values are those of its kind
            ASSERT_TRUE(mainframe.waitForPanel(20 * SECOND));
            std::filesystem::copy(PICTURES, io::hostPath("/flash"), std::filesystem::copy_options::overwrite_existing);
            lead = new Lead;
            shellCall("BelvaneMenu");
            ASSERT_TRUE(hand::waitFor("Home"));
            lookAround();
            std::erase_if(keys, [](Address key) { return (key >> 8 & 0xF) == electronics::BUSES && (key & 7) != 0; });
            std::ranges::copy_if(keys, std::back_inserter(leading), [](Address key) {
                using enum electronics::Section;
                return std::set<int>{KEYER, POSITIONER, MACHINES}.contains(key >> 8 & 0xFF);
            });
            story.clear();
            for (std::size_t i = 0; i < deeds.size() && fault.empty(); ++i) {
                story += "    " + carryOut(deeds[i], mainframe) + '\n';
                lookAtChannel();
                if (!fault.empty())
                    std::ofstream(report) << i + 1 << '\n' << fault << '\n' << story;
            }
        });
        std::ifstream told(report);
        std::string count, kind;
        std::getline(told, count);
        std::getline(told, kind);
        std::getline(told, story, '\0');
        std::filesystem::remove(report);
        if (!kind.empty())
            deeds.resize(std::stoul(count));
        return kind;
    }

    Lead* lead = nullptr;
    std::vector<Address> leading;  // keys that lead the touch screen, and what goes with it
    bool isUntouched = false;      // the page, since it was opened
    unsigned family = 0;           // of pages, that the life is about
    std::string fault, story;
    std::set<std::string> known;
};

INSTANTIATE_TEST_SUITE_P(On, PagePromises,
                         testing::Values(std::pair{30, u8{0x84}}, std::pair{31, u8{0x84}}, std::pair{26, u8{0x74}},
                                         std::pair{30, u8{0x74}}));

}  // namespace

TEST_P(PagePromises, AreKept)
{
    constexpr int LONG = 40;
    const int wanted = setting("FAMILY", -1);
    for (int life = setting("LIVES", 4); life > 0; --life) {
        family = static_cast<unsigned>(wanted < 0 ? chance() % 1000 : wanted);
        std::vector<Deed> deeds = {{Deed::OPEN, static_cast<unsigned>(chance()) / 8 * 8 + 1}};
        std::generate_n(std::back_inserter(deeds), LONG, [this] { return anyDeed(); });
        deeds.push_back({Deed::LOOK});
        const std::string kind = live(deeds);
        std::string text = story;
        if (kind.empty())
            continue;
        shorten(deeds, [&](std::vector<Deed>& fewer) {
            const bool isStill = live(fewer) == kind;
            text = isStill ? story : text;
            return isStill;
        });
        if (known.insert(kind).second)
            ADD_FAILURE() << kind << '\n' << text;
    }
}
