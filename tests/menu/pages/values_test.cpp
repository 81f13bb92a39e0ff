// What the touch screen says of a value is so. Somebody opens page after page, and on each he tries the keypads, lists and
// popups, while a colleague changes what they show:
//
// - a keypad takes the numbers that it says, ends and middle; one outside becomes the nearest end, or names nothing,
// - what is shown for a value can be typed again,
// - a popup or a list opens on the present value, and who chooses that again changes nothing,
// - a text that is no number is none,
// - and what the page shows then, the mainframe holds.
//
//     VALUES=100000 ./test -R PromisedValues                 all values of all pages
//     VALUES=500 PAGE=0x241 SEED=7 ./test -R PromisedValues  on one page

#include "com/core/shared_numbers.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/messages/keywords.h"
#include "menu/controls/kinds.h"
#include "menu/controls/timecode_pad.h"
#include "menu/pages/pages.h"
#include "menu/params/definitions.h"
#include "menu/params/enum_table.h"
#include "menu/params/inputs.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/dialog.h"
#include "menu/widgets/keyboard.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/application.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/setting.h"

#include <cmath>
#include <random>
#include <set>

namespace {

// Both are waited with taskDelay: SHORT after a tap, ANSWER where a new value has to reach the
// other side before it is compared.
constexpr int SHORT = 12, ANSWER = 60;

// The number that a text begins with, as the operator would type it.
std::string numberIn(std::string_view text)
{
    // Without a foreign character find_first_not_of gives npos and the whole text is taken; with
    // one in front the result is empty, which callers read as "no number". "12.5 %" gives "12.5",
    // "off" gives "".
    return std::string(text.substr(0, text.find_first_not_of("-0123456789.")));
}

// Runs the menu against the mainframe type given as parameter. One random engine, started from
// SEED, decides the order of pages, the colleague's changes and what is typed, so the same seed
// draws the same sequence.
class PromisedValues : public RunningMenu, public testing::WithParamInterface<int> {
protected:
    PromisedValues() : RunningMenu(static_cast<Mainframe>(GetParam())), chance(setting("SEED", 1u))
    {
        setup.report = [](const std::string&) {};  // a colleague may choose anything
    }

    std::size_t below(std::size_t limit) { return chance() % limit; }

    // --- the screen ---

    static ZafWindowObject* front() { return ZafWindowObject::windowManager->Last(); }
    static bool isPage() { return home().GetPage() != nullptr && front() == home().GetWindow(); }

    static void tap(const ZafWindowObject& object)
    {
        const ZafRegionStruct region = object.VisibleRegion();
        screen::tap((region.left + region.right) / 2, (region.top + region.bottom) / 2);
        taskDelay(SHORT);
    }
    static bool tap(std::string_view text)
    {
        for (const CYMButtonBase* const button : hand::all<CYMButtonBase>())
            if (button->Text() == text && !button->Disabled()) {
                tap(*button);
                return true;
            }
        return false;
    }
    static void leave()
    {
        // The words stand in this order so that a window is given up where it can be and confirmed
        // as the last resort. One tap may uncover another window, so isPage() is asked again after
        // it; the limit of five ends the loop if no word helps.
        for (int windows = 0; windows < 5 && !isPage(); ++windows)
            for (const char* const way : {"Cancel", "No", "Close", "OK"})
                if (tap(way))
                    break;
    }
    static void type(const std::string& number)
    {
        // CE comes first so that digits already on the pad don't join the new ones. The minus is
        // tapped as +/- after the digits: "-12.5" becomes CE 1 2 . 5 +/- OK.
        tap("CE");
        for (const char digit : number)
            if (digit != '-')
                tap(std::string(1, digit));
        if (number.starts_with('-'))
            tap("+/-");
        tap("OK");
        taskDelay(ANSWER);
    }

    // --- a control and its value ---

    struct Subject {
        Control control;
        const ZafWindowObject* button;
    };
    static std::vector<Subject> subjects()
    {
        std::vector<Subject> found;
        const auto tables = hand::all<ControlTable>();
        for (const CYMButtonBase* const button : hand::all<CYMButtonBase>())
            if (const auto* const shown = dynamic_cast<const Shown*>(button); shown && !button->Disabled()) {
                Control control = shown->control;
                // A modify button without choices works on the selected cell of the table, so that
                // cell's control stands for it. Unless there is exactly one table, with a
                // selection, the control keeps its kind and is left out below.
                const bool isOfTable = control.kind == Kind::modify && !control.choices;
                if (isOfTable && tables.size() == 1 && tables[0]->HasSelected())
                    control = tables[0]->SelectedCell(control.number);
                const bool opens = control.kind != Kind::toggle && control.kind != Kind::choice &&
                                   control.kind != Kind::event && control.kind != Kind::tab &&
                                   control.kind != Kind::tabs && control.kind != Kind::group &&
                                   control.kind != Kind::modify && control.kind != Kind::own;
                if (opens && CYMParameter(control.parm))
                    found.push_back({control, button});
            }
        return found;
    }
    // The look of the control counts if its text begins with a number, since that can be typed
    // again; otherwise, and for a list, the parameter gives its own text.
    static std::string shownFor(const Control& control)
    {
        const LookAside aside;
        const std::string text = control.kind == Kind::list ? "" : lookOf(control).text;
        return !numberIn(text).empty() ? text : CYMParameter(control.parm).GetTextValue();
    }
    using Told = std::vector<std::vector<u8>>;
    static Told toldOf(const Control& control)
    {
        const TCmdDestObj address = CYMParameter(control.parm).GetAddress();
        return CDataBase::GetInstance()->GetEntryMsgTarget(address)->answers(control.parm.kw);
    }
    static void expectSame(const Control& control, peer::Mainframe& mainframe)
    {
        const CYMParameter value(control.parm);
        // A local value passes without asking the mainframe.
        EXPECT_TRUE(value.IsLocal() || mainframe.unit(value.GetAddress()).answers(control.parm.kw) == toldOf(control))
            << "the mainframe holds something else";
    }

    // A colleague chooses another value: one that is offered, or any number that the object may hold.
    void change(const Control& control, peer::Mainframe& mainframe)
    {
        const CYMParameter value(control.parm);
        const Keyword* const row = value.GetObject()->row(control.parm.kw);
        Choices made;
        // A list that is made for the value has all that it may be.
        const bool isWhole = value.GetForm() == Form::choice && !value.HasFixedChoices();
        // An offered value is set through the parameter. Without an offer, or if the control has a
        // behaviour, the mainframe changes the value itself, provided that the keyword has a range
        // and a stored field. The variable made stays in scope while offered is read.
        if (const CYMPopupElement* const offered = isWhole ? nullptr : offeredBy(control, made);
            offered && !control.behaviour) {
            std::size_t count = 0;
            while (offered[count].text)
                ++count;
            const int chosen = count > 0 ? offered[below(count)].value : 0;
            if (count > 0 && value.Takes(chosen))
                value.SetIntValue(chosen);
        } else if (row && !value.IsLocal() && row->rule.kind == Rule::range && row->rule.high > row->rule.low &&
                   row->field.size != 0 && !row->special.actuate) {
            // Both ends can be drawn: a range of 0 to 8 calls below(9). The condition above has
            // made sure that high is above low, so below() doesn't divide by 0.
            const Number number = row->rule.low + Number(below(std::size_t(row->rule.high - row->rule.low + 1)));
            // A keyword with several fields has its index as first byte; the comparison serves as
            // the count, 1 or 0. The value follows with its lowest byte first: 0x0102 in two bytes
            // goes as 02 01.
            peer::Bytes data(row->field.count > 1, static_cast<u8>(control.parm.index));
            for (int byte = 0; byte < row->field.size; ++byte)
                data.push_back(static_cast<u8>(number >> 8 * byte));
            mainframe.change(value.GetAddress(), control.parm.kw, data);
        }
        taskDelay(ANSWER);
    }

    // --- what opens ---

    void tryNumbers(const Control& control, const std::string& before, peer::Mainframe& mainframe)
    {
        std::string range;
        for (const CYMLabel* const label : hand::all<CYMLabel>())
            if (std::string_view(label->Text()).find(" to ") != std::string_view::npos)
                range = label->Text();
        // A label "-50.0 to 50.0 %" gives low "-50.0" and, four characters after the start of " to
        // ", high "50.0". Without such a label both are empty, and the search has to be skipped,
        // as substr() would throw.
        const std::string low = numberIn(range),
                          high = range.empty() ? "" : numberIn(std::string_view(range).substr(range.find(" to ") + 4));
        const double from = std::atof(low.c_str()), to = std::atof(high.c_str());
        const bool hasDecimals = low.find('.') != low.npos;
        char middle[40];
        // The hundredth drawn is 0 to 99, so between -50.0 and 50.0 a 75 gives "25.0". The
        // decimals follow the low limit, so that a pad for whole numbers gets no point.
        std::snprintf(middle, sizeof middle, hasDecimals ? "%.1f" : "%.0f",
                      from + (to - from) * double(below(100)) / 100);
        const bool areNames = CYMParameter(control.parm).GetRange().areNames;
        // Cutting off decimals moves a limit by less than 1, so a distance of 5 is surely outside:
        // 99.9 gives 104, -50.0 gives -55.
        const std::string past = std::to_string(static_cast<int>(to) + 5),
                          under = std::to_string(static_cast<int>(from) - 5);
        // What is typed, and what must be shown then. Where numbers are names, one outside names
        // nothing and the value before stays. Without a range the first pair is taken, and if the
        // value shown is no number, nothing is typed.
        const std::pair<std::string, std::string> cases[]{{numberIn(before), numberIn(before)},
                                                          {low, low},
                                                          {high, high},
                                                          {middle, middle},
                                                          {past, areNames ? numberIn(before) : high},
                                                          {under, areNames ? numberIn(before) : low}};
        const auto& [typed, wanted] = cases[range.empty() ? 0 : below(std::size(cases))];
        if (typed.empty())
            return;
        type(typed);
        if (control.parm.type == MOT_RAMREC && control.parm.kw == CRamRecChannel::RecordClip)
            return;  // the page doesn't show it
        const std::string now = numberIn(shownFor(control));
        const double difference = std::abs(std::atof(now.c_str()) - std::atof(wanted.c_str()));
        // A difference of 360 passes too, because an angle typed as 360 may be shown as 0.
        EXPECT_TRUE(difference < 1e-4 || (std::abs(difference - 360) < 1e-4))
            << "typed " << typed << " (" << range << "), but it shows " << shownFor(control) << ", before " << before;
        expectSame(control, mainframe);
    }

    void tryTime(const Control& control, const std::string& before, peer::Mainframe& mainframe)
    {
        std::string digits;
        // Separators are left out: "01:02:03:04" is typed as 01020304, and the full text must be
        // shown again.
        std::ranges::copy_if(before, std::back_inserter(digits), [](char each) { return each >= '0' && each <= '9'; });
        type(digits);
        const std::string now = shownFor(control);
        EXPECT_EQ(now, before) << "typed again";
        expectSame(control, mainframe);
    }

    void tryPopup(const Control& control)
    {
        const CYMRadioButton* pressed = nullptr;
        for (const CYMRadioButton* const button : hand::all<CYMRadioButton>())
            if (button->InWords().isPressed)
                pressed = button;
        const LookAside aside;
        // With another kind, or a behaviour of its own, the popup is just opened and left; its
        // buttons aren't compared with the parameter.
        if (control.kind != Kind::popup || control.behaviour)
            return;
        const int value = CYMParameter(control.parm).GetIntValue();
        EXPECT_TRUE(pressed && pressed->GetValue() == value)
            << "opens on " << (pressed ? pressed->Text() : "nothing") << " while the value is " << value;
        if (!pressed)
            return;
        tap(*pressed);
        taskDelay(ANSWER);
        EXPECT_EQ(CYMParameter(control.parm).GetIntValue(), value) << "chosen again";
    }

    void tryList(const Control& control)
    {
        const auto tables = hand::all<CYMEnumTable>();
        if (tables.empty() || control.behaviour)
            return;
        const int value = CYMParameter(control.parm).GetIntValue();
        // HasSelected() is asked first, so a table without a selection isn't asked for its value;
        // the message then shows -1000.
        EXPECT_TRUE(tables[0]->HasSelected() && tables[0]->GetSelectedValue() == value)
            << "opens on " << (tables[0]->HasSelected() ? tables[0]->GetSelectedValue() : -1000)
            << " while the value is " << value << " (" << CYMParameter(control.parm).GetTextValue() << ')';
        tap("OK");
        taskDelay(ANSWER);
        EXPECT_EQ(CYMParameter(control.parm).GetIntValue(), value) << "chosen again";
    }

    void tryText(const Control& control, const std::string& before, peer::Mainframe& mainframe)
    {
        const CYMParameter value(control.parm);
        if (value.GetForm() != Form::hex)
            return;
        // "1f" is a hexadecimal number and must be shown; in "1o" the second character is the
        // letter o, so the text before must stay.
        const bool isNumber = below(2) == 0;
        hand::type(isNumber ? "1f" : "1o");
        taskDelay(ANSWER);
        EXPECT_EQ(value.GetTextValue(), isNumber ? "1f" : before);
        expectSame(control, mainframe);
    }

    void tryOut(const Subject& subject, peer::Mainframe& mainframe)
    {
        const Control control = subject.control;
        SCOPED_TRACE(title() + ": \"" + control.text + "\" type " + std::to_string(control.parm.type) + " kw " +
                     std::to_string(control.parm.kw) + " index " + std::to_string(control.parm.index));
        const std::string before = shownFor(control);
        tap(*subject.button);
        taskDelay(SHORT);
        // The window in front tells which try fits. The time pad is asked for before the number
        // pad, so that it gets tryTime() even if it is a number pad too. If nothing has opened,
        // the page is still in front and leave() has nothing to do.
        if (dynamic_cast<CYMTCNumpad*>(front()))
            tryTime(control, before, mainframe);
        else if (dynamic_cast<CYMNumpad*>(front()))
            tryNumbers(control, before, mainframe);
        else if (dynamic_cast<CYMKeyboard*>(front()))
            tryText(control, before, mainframe);
        else if (dynamic_cast<CYMPopupWindow*>(front()))
            tryPopup(control);
        else if (dynamic_cast<CYMDialogBase*>(front()))
            tryList(control);
        leave();
    }

    // All that the page has, with each of its groups open.
    void tryPage(const Page& page, int& left, peer::Mainframe& mainframe)
    {
        open(page.id);
        std::size_t groups = 0;
        // Asked anew at each use, because opening a group may replace the buttons that an earlier
        // call has found.
        const auto groupsNow = [] {
            std::vector<const ZafWindowObject*> found;
            for (const CYMButtonBase* const button : hand::all<CYMButtonBase>())
                if (!button->Disabled() &&
                    (dynamic_cast<const GroupButton*>(button) || dynamic_cast<const SubpageButton*>(button)))
                    found.push_back(button);
            return found;
        };
        do {
            if (const auto now = groupsNow(); groups < now.size())
                tap(*now[groups]);
            // left is shared by the pages and counts down to the end of the whole run. isPage()
            // ends the loop if leave() couldn't get back to the page.
            for (std::size_t place = 0; left > 0 && isPage(); ++place) {
                if (const auto found = subjects(); place < found.size())
                    change(found[place].control, mainframe);
                const auto found = subjects();  // there may be others now
                if (place >= found.size())
                    break;
                tryOut(found[place], mainframe);
                --left;
            }
        } while (left > 0 && ++groups < groupsNow().size());
    }

    std::mt19937 chance;
};
INSTANTIATE_TEST_SUITE_P(Of, PromisedValues, testing::Values(0x74, 0x84));

}  // namespace

TEST_P(PromisedValues, AreKept)
{
    operate([&](peer::Mainframe& mainframe) {
        const int only = setting("PAGE", 0);
        int left = setting("VALUES", 100);
        std::vector<const Page*> pages;
        // Without PAGE, pages with a family in their id are taken, except the calibration; with
        // it, just the page of that id, be it one that is left out otherwise.
        for (const Page* const page : allPages())
            if (only == 0 ? (page->id & MID_FAMILY) != 0 && page->id != MID_INSTALL_CALIBRATION : page->id == only)
                pages.push_back(page);
        // Passes go on, in a new order each time, until the number of values is used up. Comparing
        // with before ends the loop after a pass that tried nothing, as on a page without fitting
        // controls; it would run forever otherwise.
        for (int before = 0; left > 0 && left != before;) {
            before = left;
            std::ranges::shuffle(pages, chance);
            for (const Page* const page : pages)
                if (left > 0)
                    tryPage(*page, left, mainframe);
            std::printf("%d values tried\n", before - left);
        }
    });
}
