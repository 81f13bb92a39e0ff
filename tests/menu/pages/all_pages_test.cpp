// Every page of the menu, in the layouts that it comes to and with every group open: what can be touched lies apart and
// inside, and gets the touch; no text is cut off; knobs and positioner move what stands beside them. A new page joins by
// standing in the list of pages.
// CONTACT_SHEET=$PWD/pages.png ./test -R AllPages also draws them all into one picture.
#include "com/core/shared_numbers.h"
#include "com/core/video_standard.h"
#include "com/effects/channel.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "menu/controls/kinds.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/multi_button.h"
#include "menu/widgets/text.h"
#include "panel/areas/positioner/targets.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/display.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/rows.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace {

// The place is worked out once, when the object is collected, and in coordinates of the screen, so
// that objects with different parents can be compared.
struct Found {
    const ZafWindowObject* object;
    ZafRegionStruct place;
    std::string name() const
    {
        const auto* shown = dynamic_cast<const Shown*>(object);
        // The caption of a control goes first; an object that is no control, or has an empty
        // caption, is named by its own text.
        return std::string("'") + (shown && *shown->control.text ? shown->control.text : object->Text()) + "' at " +
               std::to_string(place.left) + "," + std::to_string(place.top);
    }
};

// An object's region counts from its parent, so the parent has to convert the corner. Right and
// bottom belong to the object: one that is 100 wide and starts at column 20 ends at 119.
ZafRegionStruct onScreen(const ZafWindowObject& object)
{
    const ZafRegionStruct& own = object.Region();
    const ZafPositionStruct corner = object.Parent()->ConvertToScreenPosition({own.left, own.top});
    return {corner.column, corner.line, corner.column + object.Region().Width() - 1,
            corner.line + object.Region().Height() - 1};
}

// As the edges are inclusive, 0 to 99 and 100 to 199 lie side by side, while 0 to 100 and 100 to
// 199 share a column and overlap.
bool overlap(const ZafRegionStruct& a, const ZafRegionStruct& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

// Sharing an edge still counts as inside, so a child may fill its parent completely.
bool liesIn(const ZafRegionStruct& inner, const ZafRegionStruct& outer)
{
    return outer.left <= inner.left && inner.right <= outer.right && outer.top <= inner.top &&
           inner.bottom <= outer.bottom;
}

// In the smaller letters that a button takes when it has to.
bool isCutOff(const CYMButton& button)
{
    constexpr int MARGIN = 3;
    ZafPaletteStruct palette;
    palette.font = GetFont(FONT_14);
    // The display is handed to the wrapping and the measuring below, so the smaller font must be
    // set on it before either.
    ZafWindowObject::display->SetPalette(palette);
    ZafStringData text(button.Text());
    // A text with line breaks of its own is measured as it stands. Any other is wrapped first, to
    // the width without the margins: 74 pixels for a button that is 80 wide.
    if (std::string_view(button.Text()).find('\n') == std::string_view::npos)
        WrapText(&text, button.Region().Width() - 2 * MARGIN, ZafWindowObject::display, true);
    int width = 0, height = 0;
    CalcTextSize(&text, width, height, ZafWindowObject::display);
    constexpr int LINES = 3;
    const std::string_view lines = text.Text();
    // Breaks are counted, not lines: two breaks make three lines and pass, a third break would
    // begin a fourth line and fails.
    return width > button.Region().Width() - 2 * MARGIN || std::ranges::count(lines, '\n') >= LINES;
}

// Unlike `isCutOff` this doesn't wrap: a label or the title of a frame has to fit with the breaks
// that it brings along. A text exactly as wide as the room still fits.
bool isTooWide(const char* text, int room)
{
    ZafPaletteStruct palette;
    palette.font = GetFont(FONT_14);
    ZafWindowObject::display->SetPalette(palette);
    ZafStringData lines(text);
    int width = 0, height = 0;
    CalcTextSize(&lines, width, height, ZafWindowObject::display);
    return width > room;
}

// What one walk through a page gathers for the checks that compare objects with each other. The
// pointers lead to the page's own widgets, so they hold only until the page is built anew.
struct Seen {
    std::vector<Found> touched;
    std::vector<const DigipotButton*> knobs;
    std::vector<const LineLabel*> lines;
};

// Checks each object by itself on the way down and leaves to `check` what needs several of them.
// The room shrinks with each level: a child is measured against its parent's place, not against
// the whole screen.
void collect(ZafWindow& window, const ZafRegionStruct& room, Seen& seen)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        const Found found{child, onScreen(*child)};
        EXPECT_TRUE(liesIn(found.place, room)) << found.name() << " sticks out";
        // A button with several values is a `CYMButton` too, as far as this cast goes, but its
        // text isn't measured here; the null pointer exempts it from the next check.
        const auto* button =
            dynamic_cast<const CYMMultiValueButton*>(child) ? nullptr : dynamic_cast<const CYMButton*>(child);
        EXPECT_FALSE(button && isCutOff(*button)) << found.name() << " has no room for its text";
        const auto* label = dynamic_cast<const CYMLabel*>(child);
        EXPECT_FALSE(label && isTooWide(label->Text(), label->Region().Width())) << found.name() << " is cut off";
        const auto* frame = dynamic_cast<const CYMFrame*>(child);
        EXPECT_FALSE(frame && isTooWide(frame->Text(), frame->Region().Width())) << found.name() << " is cut off";
        if (const auto* knob = dynamic_cast<const DigipotButton*>(child))
            seen.knobs.push_back(knob);
        if (const auto* line = dynamic_cast<const LineLabel*>(child))
            seen.lines.push_back(line);
        // The walk ends at whatever takes touches as a whole. If it went on inside, the parts of a
        // table would be reported as lying on the table itself.
        if (dynamic_cast<const CYMButtonBase*>(child) || dynamic_cast<const ZafTable*>(child))
            seen.touched.push_back(found);
        else if (auto* inner = dynamic_cast<ZafWindow*>(child))
            collect(*inner, found.place, seen);
    }
}

// Goes the way of a touch: starting at the page, each object is asked which of its children lies
// under the point, until the wanted one turns up or nobody answers. The point is converted anew at
// each level, because every object has its own coordinates. For columns 100 to 139 the middle is
// 119.
bool getsTouch(CYMMOMenu& page, const Found& found)
{
    const ZafPositionStruct middle{(found.place.left + found.place.right) / 2,
                                   (found.place.top + found.place.bottom) / 2};
    ZafWindowObject* hit = &page;
    while (hit && hit != found.object)
        hit = hit->FindMouseObject(hit->ConvertToObjectPosition(middle));
    return hit != nullptr;
}

// A control may name a separate parameter for its knob; without one the knob turns the value that
// the control shows.
Parm turnedBy(const DigipotButton& knob)
{
    const Control& control = knob.control;
    return control.turned.type != MOT_NONE ? control.turned : control.parm;
}

// Compares what the knobs on the page promise with what the panel's state has assigned to them.
// Therefore the page must be the one that is shown at the moment, which a forced layout doesn't
// guarantee.
void checkKnobs(const Seen& seen)
{
    const auto& digipots = panelState().now.digipots;
    for (const DigipotButton* knob : seen.knobs) {
        const CYMParameter value(turnedBy(*knob));
        const std::string name = std::string("knob '") + knob->control.text + "'";
        // A line and a knob with the same text describe the same value, so a grey line beside a
        // live knob is a contradiction. The reverse, a grey knob beside a live line, is accepted.
        for (const LineLabel* line : seen.lines)
            EXPECT_FALSE(line->look.disabled && !knob->look.disabled && line->control.text == knob->control.text)
                << name << " turns what can't be changed";
        // A grey knob, or one whose value the attached mainframe doesn't have, needs no
        // assignment.
        if (knob->look.disabled || !value)
            continue;
        const int number = knob->control.number;
        const TCmdDestObj turned{digipots.cd[number], digipots.co[number]};
        // Object and keyword have to agree; the element within the keyword isn't compared.
        EXPECT_TRUE(turned == value.GetAddress() && digipots.kw[number] == value.GetTurned().kw)
            << name << " turns something else";
    }
}

// What the positioner is given is one of its targets. Of an effect it moves the values that stand on the knobs.
void checkPositioner(const Page& page, const Seen& seen)
{
    for (const auto position : page.positions) {
        const TDelegation to = position ? position() : TDelegation{};
        if (!to.IsValid() || to.cd == CD_HALF_ME)  // where nothing can be moved
            continue;
        // All objects from the first global one on are looked up under that first one, so a single
        // target serves for them all. Lower objects keep their own number.
        const u8 co = to.co >= CTECommonVidObj::FIRST_GLOBAL ? u8{CTECommonVidObj::FIRST_GLOBAL} : to.co;
        int number = 0;
        const auto isMeant = [&](const Target& one) {
            return one.object == TCmdDestObj{to.cd, co} && one.keywords[AXIS_X] == to.keyword &&
                   one.option == to.option;
        };
        // Leaves the number of the first target that fits, or `TARGETS` when none does. Object,
        // keyword of the X axis and option must all agree.
        while (number < positioner::TARGETS && !isMeant(positioner::target(number)))
            ++number;
        if (number == positioner::TARGETS) {
            ADD_FAILURE() << "the positioner has no option " << int{to.option} << " of keyword " << int{to.keyword};
            continue;
        }
        // The keyword alone wouldn't do: a knob may turn another component of the same keyword.
        const auto isTurned = [&](u8 component) {
            return std::ranges::any_of(seen.knobs, [&](const DigipotButton* knob) {
                const Parm parm = turnedBy(*knob);
                return parm.kw == to.keyword && parm.index == component;
            });
        };
        // A shadow's opacity may have knobs of its own. The positioner moves the shadow then as well.
        constexpr u8 OPACITY = 4;
        const bool isOpacity = to.keyword == CTECommonVidObj::ShadowOffsetXOffsetYScaleOpac && isTurned(OPACITY);
        // A target that is no effect gets an array of zeros, and component 0 is passed over, so
        // nothing is demanded of it. An axis that an effect leaves at 0 is skipped in the same
        // way.
        for (const u8 component :
             positioner::isEffect(number) ? positioner::effectParameter(number).components : std::array<u8, AXES>{})
            EXPECT_TRUE(component == 0 || isOpacity || isTurned(component))
                << "the positioner moves " << positioner::nameOf(number) << ", which isn't on the knobs";
    }
}

// A real layout follows from the state that the panel is in. A forced one is a single bit set by
// the test while the state says something else, so what depends on the state can't be judged then.
enum class Layouts { real, forced };
void check(CYMMOMenu& page, Layouts layouts)
{
    Seen seen;
    // The whole screen of 640 by 480, with inclusive edges.
    collect(page, {0, 0, 639, 479}, seen);
    for (std::size_t one = 0; one < seen.touched.size(); ++one)
        for (std::size_t other = one + 1; other < seen.touched.size(); ++other)
            EXPECT_FALSE(overlap(seen.touched[one].place, seen.touched[other].place))
                << seen.touched[one].name() << " lies on " << seen.touched[other].name();
    // Room, text and overlap are done by now and hold for a forced layout too; knobs, positioner
    // and touches are left out.
    if (layouts == Layouts::forced)
        return;
    for (const Found& found : seen.touched)
        EXPECT_TRUE(getsTouch(page, found)) << found.name() << " lies below something that takes its touches";
    checkKnobs(seen);
    checkPositioner(page.GetPage(), seen);
}

// Gives each value that pages let one choose another one, and those of the installation that they look at: what their
// layouts depend on is among them.
void shuffle(std::mt19937& chance)
{
    taskDelay(1);  // a busy machine takes long for all pages, and a run in which nobody waits would end as a failure
    struct WorkedOn {
        Last kind;
        std::array<u8, 4> objects;
    };
    for (const auto& [kind, objects] :
         {WorkedOn{Last::ME, {CD_PP, CD_ME1, CD_ME2, CD_HALF_ME}}, WorkedOn{Last::WIPE, {16, 17, 24, 27}},
          WorkedOn{Last::COLOR_BACKGROUND, {1, 2, 3, 153}}})
        workOn(kind, objects[chance() % objects.size()]);
    PanelMenu::feedBack({CD_SYSTEM, 1}, CSystem::SetAmericanizedKey, {static_cast<u8>(chance() % 2)});
    const u8 standard = static_cast<u8>(chance() % 2 == 0 ? VS_625 : VS_625 + 0x10);
    PanelMenu::feedBack({CD_MAINFRAME, 1}, CMfEnvironment::CurrentStandard, {standard, 0});
    const auto change = [&](const Control& control) {
        // Controls with a function of their own for choosing are pressed, about half of the time,
        // since a value that is merely stored wouldn't run that function.
        if (control.kind == Kind::choice && control.behaviour && control.behaviour->choose && chance() % 2 == 0)
            choose(control, control.number);
        // Made after the choice above, so that it is resolved in the state that the choice has
        // left.
        const CYMParameter parameter(control.parm);
        CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(parameter.GetAddress());
        const Keyword* const row = parameter && object ? object->row(control.parm.kw) : nullptr;
        // Without an object, a row or a field with a size there is nowhere to store a value; what
        // doesn't exist at the moment is left alone.
        if (!row || row->field.size == 0 || !existsNow(control))
            return;
        Choices made;
        std::vector<int> values;
        for (const CYMPopupElement* each = offeredBy(control, made); each && each->text; ++each)
            values.push_back(each->value);
        if (control.kind == Kind::toggle)
            values = {0, 1};
        // Several choices may write the same value. If each of them stored its number, the last
        // row would win every time; with one in four, the earlier ones get their turn.
        if (control.kind == Kind::choice && chance() % 4 == 0)
            values = {control.number};
        // Controls that offer no list and are no toggle or choice come here with an empty list and
        // keep their value. Where the parameter is no array, element 0 is meant.
        if (!values.empty())
            object->store(row->field, parameter.IsArray() ? control.parm.index : 0, values[chance() % values.size()]);
    };
    // Goes through the rows of all pages, not just of the one under test, because a layout may
    // depend on a value that another page sets.
    for (const Page* page : allPages())
        forEachRow(*page, change);
}

// All pages at half their size, six in a row.
class ContactSheet {
public:
    // Expects a picture of 640 by 480, of which each square of two by two pixels becomes one. The
    // sheet grows by a row when the one before is full.
    void add(const screen::Picture& page)
    {
        // The eighth page has `count` 7: column 7 % 6 * 328 = 328, top 7 / 6 * 248 = 248. `column`
        // must come first, since `top` raises the count.
        const int column = count % ROW * (WIDTH + GAP), top = count++ / ROW * (HEIGHT + GAP);
        sheet.width = ROW * (WIDTH + GAP);
        sheet.height = top + HEIGHT + GAP;
        // The width stays at 1968, so the pages drawn so far keep their positions when the vector
        // grows; new bytes are zero, which leaves the gaps black.
        sheet.rgb.resize(static_cast<std::size_t>(sheet.width) * sheet.height * 3);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                for (int part = 0; part < 3; ++part) {
                    const auto at = [&](int dx, int dy) {
                        return page.rgb[(static_cast<std::size_t>(2 * y + dy) * page.width + 2 * x + dx) * 3 + part];
                    };
                    // The mean of four bytes is at most 255, so the cast loses nothing.
                    sheet.rgb[(static_cast<std::size_t>(top + y) * sheet.width + column + x) * 3 + part] =
                        static_cast<u8>((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) / 4);
                }
    }
    bool save(const char* file) const { return screen::save(sheet, file); }

private:
    static constexpr int ROW = 6, WIDTH = 320, HEIGHT = 240, GAP = 8;
    screen::Picture sheet;
    int count = 0;
};

}  // namespace

// The function that replaces a page's layout captures nothing and so reads the bit from here. It
// has to be set before the page is shown.
static int forcedLayout = 0;
// A page without a layout function has one layout, which counts as 0.
static int layoutOf(const Page& page) { return page.layout ? page.layout() : 0; }

// Works in two steps for each page. First chance puts the panel into many states, and each new
// pair of layout and group is shown and checked in full. Then the layout bits that some row asks
// for but no state has brought about are forced one by one, with the smaller set of checks.
TEST(AllPages, HaveRoomForEverything)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        const char* const file = std::getenv("CONTACT_SHEET");
        ContactSheet sheet;
        // A fixed seed: each run of the test goes through the same states, so a failure comes
        // again.
        std::mt19937 chance(1);
        std::set<std::string> drawn;
        // Answers the layout; 0: it doesn't have the group.
        const auto show = [&](const Page& page, int group, Layouts layouts) {
            menu.show(page, group);
            if (menu.page()->Outdated())
                menu.show(page, group);  // it has other controls with this group
            // A group of -1 stands for a page without groups and isn't compared. If another group
            // is open than the one asked for, 0 adds nothing to the layouts seen.
            if (group >= 0 && openGroup(page) != group)
                return 0;
            const int layout = layoutOf(page);
            SCOPED_TRACE(titleOf(page) + ", layout " + std::to_string(layout) + ", group " + std::to_string(group));
            check(*menu.page(), layouts);
            if (!file)
                return layout;
            // A page is drawn when its group appears for the first time, or when its layout has a
            // bit that wasn't on the sheet yet. Layout 5 enters bits 1 and 4; a later layout 4
            // with the same group is then nothing new. The loop also ends when the shift turns
            // `bit` negative.
            bool isNew = drawn.insert(std::to_string(page.id) + "/" + std::to_string(group)).second;
            for (int bit = 1; bit > 0 && bit <= layout; bit <<= 1)
                isNew |= layout & bit && drawn.insert(std::to_string(page.id) + ":" + std::to_string(bit)).second;
            if (isNew) {
                // Only now is time spent on drawing, as the picture is taken from the screen and
                // not from the widgets.
                taskDelay(10);
                settle(menu.application);
                sheet.add(screen::picture());
            }
            return layout;
        };
        for (const Page* page : allPages()) {
            // `used` gathers the layout bits that the rows name, `seen` those that came up by
            // themselves, under either mainframe.
            int used = 0, seen = 0;
            std::set<int> groups;
            for (const MainframeType mainframe : {NORVEX_SD_MAINFRAME, NORVEX_HD_MAINFRAME}) {
                attachTo(mainframe);
                forEachRow(*page, [&](const Control& control) {
                    used |= control.layouts;
                    if (control.kind == Kind::group)
                        groups.insert(control.number);
                });
                // Without this a page that has no groups would never be shown, as the loops below
                // go over the groups.
                if (groups.empty())
                    groups.insert(-1);
                // Begins empty for each mainframe, so a pair that was checked with the first is
                // checked again with the second.
                std::set<std::pair<int, int>> shown;
                // The first try takes the state as the previous page left it; the shuffle follows
                // each try. A pair that was met before is skipped, so most of the 60 tries may
                // cost no more than the shuffle.
                for (int tries = 0; tries < 60; ++tries, shuffle(chance))
                    for (const int group : groups)
                        if (shown.insert({layoutOf(*page), group}).second)
                            seen |= show(*page, group, Layouts::real);
            }
            // What needs a rarer state of the switcher: one condition at a time.
            for (int bit = 0; bit < 31; ++bit) {
                forcedLayout = 1 << bit;
                Page forced = *page;
                forced.layout = [] { return forcedLayout; };
                // With `used` 7 and `seen` 3 only bit 4 is forced; for the others the empty set
                // lets the loop do nothing. Bit 31, the sign, is left out.
                for (const int group : (used & ~seen & forcedLayout) != 0 ? groups : std::set<int>{})
                    show(forced, group, Layouts::forced);
            }
        }
        menu.open(MID_HOME);
        EXPECT_TRUE(!file || sheet.save(file)) << file;
    });
}

// With one mainframe or the other: a keyword may exist in only one of them.
TEST(AllPages, ShowValuesThatExist)
{
    onPanel([](PanelMenu&) {
        taskDelay(100);
        std::set<std::string> missing;
        for (const MainframeType mainframe : {NORVEX_SD_MAINFRAME, NORVEX_HD_MAINFRAME}) {
            attachTo(mainframe);
            std::set<std::string> now;
            for (const Page* page : allPages())
                forEachRow(*page, [&](const Control& control) {
                    const Parm& parm = control.parm;
                    if (parm.type != MOT_NONE && !CYMParameter(parm))
                        now.insert(titleOf(*page) + ": '" + control.text + "' of type " + std::to_string(parm.type) +
                                   ", keyword " + std::to_string(parm.kw) + ", element " + std::to_string(parm.index));
                });
            // The first mainframe's list is taken as it is, as there is nothing to intersect it
            // with. If it lacks A and B and the second lacks B and C, only B is reported: each
            // other value exists in one of them.
            std::set<std::string> both;
            std::ranges::set_intersection(missing, now, std::inserter(both, both.end()));
            missing = mainframe == NORVEX_SD_MAINFRAME ? now : both;
        }
        for (const std::string& each : missing)
            ADD_FAILURE() << each;
    });
}

// Only other mainframes than these have fewer choices than the pages offer.
TEST(AllPages, OfferWhatTheMainframeTakes)
{
    onPanel([](PanelMenu&) {
        taskDelay(100);
        // Attaches the mainframe before it asks, because the answers of `Takes` depend on it. The
        // texts serve as keys for the comparison below, so they must not name the mainframe.
        const auto refusedBy = [](MainframeType mainframe) {
            attachTo(mainframe);
            std::set<std::string> all;
            for (const Page* page : allPages())
                forEachRow(*page, [&](const Control& control) {
                    const CYMParameter parameter(control.parm);
                    // A control with its own function for choosing doesn't hand its number to the
                    // parameter as it is, so the parameter can't judge it.
                    const bool isWritten = !control.behaviour || !control.behaviour->choose;
                    const auto check = [&](int value) {
                        if (!parameter.Takes(value))
                            all.insert(titleOf(*page) + ": '" + control.text + "' " + std::to_string(value));
                    };
                    if (!isWritten || !parameter.HasFixedChoices())
                        return;
                    Choices made;
                    if (control.kind == Kind::choice)
                        check(control.number);
                    // A single choice was checked by its number; only a popup has a list to go
                    // through, and for other kinds the null pointer ends the loop at once.
                    for (auto each = control.kind == Kind::popup ? offeredBy(control, made) : nullptr;
                         each && each->text; ++each)
                        check(each->value);
                });
            return all;
        };
        const std::set<std::string> ofHD = refusedBy(NORVEX_HD_MAINFRAME), ofSD = refusedBy(NORVEX_SD_MAINFRAME);
        std::vector<std::string> always;
        // Both sets are sorted, which the intersection requires. A choice that just one of the two
        // refuses is in order.
        std::ranges::set_intersection(ofHD, ofSD, std::back_inserter(always));
        for (const std::string& each : always)
            ADD_FAILURE() << each << " is taken by no mainframe";
    });
}

// A page may withhold some choices for reasons of its own: then the others aren't all there either.
TEST(AllPages, WithholdWhatAnotherMainframeLacks)
{
    onPanel([](PanelMenu&) {
        taskDelay(100);
        attachTo(ANY_MAINFRAME);
        int withheld = 0;
        for (const Page* page : allPages())
            forEachRow(*page, [&](const Control& control) {
                const CYMParameter parameter(control.parm);
                if (control.kind != Kind::popup || !control.behaviour || control.behaviour->choose ||
                    !parameter.HasFixedChoices())
                    return;
                // Read after the mainframe was attached, since what is withheld depends on it.
                const Look look = lookOf(control);
                Choices made;
                for (auto each = offeredBy(control, made); each && each->text; ++each)
                    if (!parameter.Takes(each->value)) {
                        ++withheld;
                        EXPECT_TRUE(std::ranges::count(look.withheld, each->value))
                            << titleOf(*page) << ": " << each->text;
                    }
            });
        // Guards the test itself: if no choice were refused, the expectation above would never run
        // and the test would pass without a check.
        EXPECT_GT(withheld, 0);
    });
}

// Of some values the mainframe tells only who asks: choices that a device has, or the steps of a sequence.
TEST(AllPages, AskForWhatIsToldOnlyThen)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        int asked = 0;
        for (const Page* page : allPages()) {
            menu.open(MID_HOME);
            // Called to empty the record: what the way home has sent must not count as a question
            // of the page.
            menu.sent();
            menu.open(page->id);
            const std::string sent = menu.sent();
            // A page that can't be opened at the moment has nothing to ask.
            if (!menu.page())
                continue;
            const auto expectSent = [&](const std::string& wanted) {
                // A control that asks nothing yields an empty text. This is found in any other and
                // passes, but it isn't counted.
                asked += !wanted.empty();
                EXPECT_NE(sent.find(wanted), std::string::npos) << titleOf(*page) << " doesn't ask " << wanted;
            };
            // Lets the page repeat its questions by themselves, to learn how they read; the same
            // bytes must stand together in what opening the page has sent. The controls are
            // treated likewise below.
            menu.page()->AskSwitcher();
            expectSent(menu.sent());
            Seen seen;
            collect(*menu.page(), {0, 0, 639, 479}, seen);
            for (const Found& found : seen.touched)
                if (const auto* shown = dynamic_cast<const Shown*>(found.object)) {
                    CYMParameter(shown->control.parm).Ask();
                    expectSent(menu.sent());
                }
        }
        // At least five questions must have been compared, or the test has proved nothing.
        EXPECT_GT(asked, 4);
    });
}

// A tab to a page that isn't in the list of pages would be grey for good.
TEST(AllPages, LeadToPagesThatExist)
{
    onPanel([](PanelMenu& menu) {
        const auto expectPage = [&](const Page& page, int id, const char* text) {
            // The number may carry more than the page, so it is masked before it is looked up.
            EXPECT_TRUE(menu.home().HasPage(shownFor(id & MID_PAGE)))
                << titleOf(page) << ": '" << text << "' leads to 0x" << std::hex << id << ", which isn't in pages.cpp";
        };
        for (const Page* page : allPages())
            forEachRow(*page, [&](const Control& control) {
                if (control.kind == Kind::tab)
                    expectPage(*page, control.number, control.text);
                // Tabs of a list hold the number of an event, which is that of going to a menu
                // plus the page. Taking the first away leaves the page, in the form that a single
                // tab has at once.
                for (auto each = control.kind == Kind::tabs ? control.choices : nullptr; each && each->text; ++each)
                    expectPage(*page, each->value - static_cast<int>(YM_EVENT_GOTO_MENU), each->text);
            });
    });
}

TEST(AllPages, CanBeLeft)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        for (const Page* page : allPages()) {
            menu.open(page->id);
            // The dialog may have another number than the page that was asked for, as long as it
            // stands for it.
            EXPECT_TRUE(standsFor(page->id, menu.home().GetCurrentDlgID())) << titleOf(*page);
            CYMMsgDispatcher::GetInstance()->receiveMsg(PanelObject::ADDRESS, PanelObject::RightClick);
            // The message has to be handled before the dialog is asked for; afterwards the menu is
            // home again, where the next page starts.
            settle(menu.application);
            EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_HOME) << titleOf(*page);
        }
    });
}
