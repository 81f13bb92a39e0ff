// What a control of the touch screen chooses reaches its object in the mainframe, and comes back on the control. Every
// row of every page is tried; a new page joins by standing in the list of pages.
#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/messages/keywords.h"
#include "menu/pages/pages.h"
#include "menu/params/definitions.h"
#include "menu/params/inputs.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/numpad.h"
#include "platform/graphics/screen.h"
#include "tests/menu/pages/rows.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/setting.h"

#include <cmath>
#include <random>
#include <set>

namespace {

// The longest that a control may take to show what was chosen, in the unit of `waitFor`.
constexpr int ANSWER_TICKS = 40;

// Runs each test once for every mainframe that is listed at the instantiation. The helpers take a
// single control: `tryOut` sorts out what can't be tried and picks the way by the kind; the others
// choose, wait for the answer and compare.
class Answers : public RunningMenu, public testing::WithParamInterface<int> {
protected:
    Answers() : RunningMenu(static_cast<Mainframe>(GetParam())) {}

    // Chooses first and then looks repeatedly, since the answer takes its time. The look is read
    // afresh each time, also for the message, which therefore tells what stood there after the
    // wait.
    static void expectAfter(const Control& control, double value, const std::function<bool(const Look&)>& isShown)
    {
        choose(control, value);
        EXPECT_TRUE(waitFor(ANSWER_TICKS, [&] { return isShown(lookOf(control)); }))
            << "chose " << value << ", but it shows " << lookOf(control).value << " '" << lookOf(control).text << "'";
    }

    static void tryChoices(const Control& control)
    {
        Choices made;
        std::vector<int> values;
        for (const CYMPopupElement* each = offeredBy(control, made); each && each->text; ++each)
            if (std::string_view(each->text) != "Default")  // becomes what it stands for
                values.push_back(each->value);
        const Look before = lookOf(control);
        if (before.disabled)
            return;
        EXPECT_TRUE(control.makeChoices || before.text.find("???") == std::string::npos)
            << "shows none of its choices, but " << before.value;
        // Tries at most ten of the values, spread over the list: 25 of them give steps of 3, from
        // 0 to 24, which are nine. Up to nine values are all tried. What the mainframe lacks is
        // passed over.
        for (std::size_t at = 0; at < values.size(); at += 1 + values.size() / 10)
            if (std::ranges::count(before.withheld, values[at]) == 0)
                expectAfter(control, values[at], [&](const Look& now) { return now.value == values[at]; });
        // Puts the old value back, so that the controls that follow don't depend on the last one
        // tried.
        choose(control, before.value);
    }

    static void tryNumber(const Control& control)
    {
        const CYMParameter parameter(control.parm);
        const Keyword* const row = parameter.GetObject()->row(control.parm.kw);
        // Only scaled numbers have a range from which a value can be worked out.
        if (lookOf(control).disabled || parameter.GetForm() != Form::scaled || !row)
            return;
        const double before = parameter.GetFloatValue();
        for (const double share : {0.25, 0.5}) {
            // In a range from -100 to 100 the shares give -50 and 0. The answer may be less than 2
            // away, a hundredth of the range, because the scaling may round. The range is read
            // again for the second value.
            const NumberRange range = parameter.GetRange();
            const double value = range.low + share * (range.high - range.low);
            parameter.SetFloatValue(value);
            EXPECT_TRUE(
                waitFor(ANSWER_TICKS,
                        [&] { return std::abs(parameter.GetFloatValue() - value) < (range.high - range.low) / 100; }))
                << "typed " << value << ", but it shows " << parameter.GetTextValue();
        }
        parameter.SetFloatValue(before);
    }

    static void tryOut(const Control& control)
    {
        if (control.parm.type == MOT_NONE || !existsNow(control))
            return;
        // The stand-in's memories don't take some of the objects yet: recorder, machines and the corrections of inputs.
        // And who saves or discards a sequence ends its editing: nothing shows the choice.
        if (control.parm.type == MOT_EMEM && (control.parm.kw == CMemo::DefineMemo || control.kind == Kind::popup))
            return;
        SCOPED_TRACE("'" + std::string(control.text) + "' type " + std::to_string(control.parm.type) + " kw " +
                     std::to_string(control.parm.kw) + " index " + std::to_string(control.parm.index));
        // What does something at a press, rather than hold a value, has nothing that could come
        // back.
        if (!CYMParameter(control.parm) || CYMParameter(control.parm).GetForm() == Form::event ||
            (control.behaviour && control.behaviour->press))
            return;
        switch (control.kind) {
        case Kind::toggle:
            // Both states are read before the first choice: the opposite of the present one, then
            // the present one. So a toggle ends as it began, unless it becomes disabled in
            // between, which the next line looks after.
            for (const bool isOn : {!lookOf(control).pressed, lookOf(control).pressed})
                if (!lookOf(control).disabled)
                    expectAfter(control, isOn, [&](const Look& now) { return now.pressed == isOn; });
            return;
        case Kind::choice:
            // Can only be chosen, not released, so its own number is the one thing to try. It
            // stays chosen afterwards.
            return expectAfter(control, control.number, [](const Look& now) { return now.pressed; });
        case Kind::popup:
        case Kind::list:
            return tryChoices(control);
        case Kind::line:
        case Kind::digipot:
        case Kind::number:
            return tryNumber(control);
        case Kind::text: {
            if (lookOf(control).disabled)
                return;
            Parm parm = control.parm;
            const bool isNumber = CYMParameter(parm).GetForm() == Form::hex;
            parm.index += CYMParameter(parm).IsArray() && !isNumber ? 1 : 0;
            const CYMParameter text(parm);
            // What stands there decides what is typed, because an address wouldn't take letters.
            // The text must come back exactly as it was typed.
            const bool isAddress = text.GetTextValue() == "0.0.0.0";
            const char* const typed = isNumber ? "1f" : isAddress ? "10.0.0.7" : "Abc";
            text.SetTextValue(typed);
            EXPECT_TRUE(waitFor(ANSWER_TICKS, [&] { return text.GetTextValue() == typed; })) << text.GetTextValue();
            return;
        }
        default:
            return;
        }
    }
};
INSTANTIATE_TEST_SUITE_P(From, Answers, testing::Values(0x74, 0x84));

}  // namespace

TEST_P(Answers, ComeBackOnEachControl)
{
    operate([](peer::Mainframe&) {
        workOn(Last::INPUT, 1);  // black has no corrections
        for (const Page* page : allPages()) {
            SCOPED_TRACE(titleOf(*page));
            // Rows that agree in kind, object type, keyword, object and element are tried once per
            // page. The number of a choice isn't part of the key: of several choices for one
            // element the first stands for all.
            std::set<std::array<int, 5>> tried;
            forEachRow(*page, [&](const Control& control) {
                const Parm& parm = control.parm;
                if (tried.insert({static_cast<int>(control.kind), parm.type, parm.kw, parm.co, parm.index}).second)
                    tryOut(control);
            });
        }
    });
}

// With SEED=n only this one. Whatever is pressed, touched and reported: once the mainframe has answered, the screen
// shows what it shows when the page is built and drawn anew.
TEST_P(Answers, LeaveNothingToDrawAnew)
{
    for (const unsigned seed : seedsOf(2)) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        operate([&](peer::Mainframe& mainframe) {
            std::mt19937 chance(seed);
            const auto below = [&](std::size_t limit) { return static_cast<int>(chance() % limit); };
            const auto keys = electronics::frontPanel().fitted(electronics::Kind::key);
            const auto pages = allPages();
            for (int round = 0; round < 40; ++round) {
                open(pages[static_cast<std::size_t>(below(pages.size()))]->id);
                for (int touches = 0; touches < 20; ++touches) {
                    screen::tap(below(640), below(480));
                    const auto key = keys[static_cast<std::size_t>(below(keys.size()))];
                    // The key goes down in one case of three, but its release is always sent, so
                    // none stays pressed. `below` is drawn both times, which keeps the sequence
                    // for a seed the same.
                    for (const bool isDown : {true, false})
                        if (below(3) == 0 || !isDown)
                            electronics::frontPanel().key(key, isDown), taskDelay(10);
                    const auto known = mainframe.objects();
                    const TCmdDestObj object = known[static_cast<std::size_t>(below(known.size()))];
                    const CMessageTarget* const target = CDataBase::GetInstance()->GetEntryMsgTarget(object);
                    const u8 kw = static_cast<u8>(below(200));
                    const Keyword* const row = target ? target->row(kw) : nullptr;
                    // Only a single byte that is on or off is reported, so 0 and 1 are both valid
                    // for it. Anything else that chance picks is skipped.
                    if (object.cd <= CD_HALF_ME && row && row->rule.kind == Rule::onOff && row->field.size == 1 &&
                        row->field.count == 1)
                        mainframe.set(object, kw, static_cast<u8>(below(2)));
                }
                // A machine that runs would change the screen between the two pictures. The wait
                // after it lets the last answers arrive.
                stopMachines(mainframe);
                taskDelay(100);
                if (ZafWindowObject::windowManager->Last() != home().GetWindow())
                    continue;  // a popup, a keypad or a dialog lies above it
                const screen::Picture before = screen::picture();
                const int page = home().GetCurrentDlgID();
                // Builds the page again from the values as they are now; a difference means that
                // some change never reached the screen.
                home().ReInitCurrentDialog(BY_PANEL);
                taskDelay(40);
                const screen::Picture after = screen::picture();
                if (before == after)
                    continue;
                screen::save(before, "before.png");
                screen::save(after, "after.png");
                // Leaves only the body for this seed. The next seed still runs, and if it fails
                // too, its pictures replace these.
                FAIL() << "page " << std::hex << page << " was out of date: see before.png and after.png";
            }
        });
    }
}
