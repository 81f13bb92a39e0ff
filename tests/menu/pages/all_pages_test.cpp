// Every page of the menu, in the layouts that it comes to and with every group open: what can be touched lies apart and
// inside, and no text is cut off. A new page joins by standing in the list of pages.
// CONTACT_SHEET=$PWD/pages.png ./test -R AllPages also draws them all into one picture.
#include "com/core/shared_numbers.h"
#include "com/core/video_standard.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/multi_button.h"
#include "menu/widgets/text.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/display.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/rows.h"

#include <random>
#include <set>

namespace {

struct Found {
    const ZafWindowObject* object;
    ZafRegionStruct place;
    std::string name() const
    {
        const auto* shown = dynamic_cast<const Shown*>(object);
        return std::string("'") + (shown && *shown->control.text ? shown->control.text : object->Text()) + "' at " +
               std::to_string(place.left) + "," + std::to_string(place.top);
    }
};

ZafRegionStruct onScreen(const ZafWindowObject& object)
{
    const ZafRegionStruct& own = object.Region();
    const ZafPositionStruct corner = object.Parent()->ConvertToScreenPosition({own.left, own.top});
    return {corner.column, corner.line, corner.column + object.Region().Width() - 1,
            corner.line + object.Region().Height() - 1};
}

bool overlap(const ZafRegionStruct& a, const ZafRegionStruct& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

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
    ZafWindowObject::display->SetPalette(palette);
    ZafStringData text(button.Text());
    if (std::string_view(button.Text()).find('\n') == std::string_view::npos)
        WrapText(&text, button.Region().Width() - 2 * MARGIN, ZafWindowObject::display, true);
    int width = 0, height = 0;
    CalcTextSize(&text, width, height, ZafWindowObject::display);
    constexpr int LINES = 3;
    const std::string_view lines = text.Text();
    return width > button.Region().Width() - 2 * MARGIN || std::ranges::count(lines, '\n') >= LINES;
}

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

void collect(ZafWindow& window, const ZafRegionStruct& room, std::vector<Found>& touched)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        const Found found{child, onScreen(*child)};
        EXPECT_TRUE(liesIn(found.place, room)) << found.name() << " sticks out";
        const auto* button = dynamic_cast<const CYMMultiValueButton*>(child) ? nullptr : dynamic_cast<const CYMButton*>(child);
        EXPECT_FALSE(button && isCutOff(*button)) << found.name() << " has no room for its text";
        const auto* label = dynamic_cast<const CYMLabel*>(child);
        EXPECT_FALSE(label && isTooWide(label->Text(), label->Region().Width())) << found.name() << " is cut off";
        const auto* frame = dynamic_cast<const CYMFrame*>(child);
        EXPECT_FALSE(frame && isTooWide(frame->Text(), frame->Region().Width())) << found.name() << " is cut off";
        if (dynamic_cast<const CYMButtonBase*>(child) || dynamic_cast<const ZafTable*>(child))
            touched.push_back(found);
        else if (auto* inner = dynamic_cast<ZafWindow*>(child))
            collect(*inner, found.place, touched);
    }
}

void check(CYMMOMenu& page)
{
    std::vector<Found> touched;
    collect(page, {0, 0, 639, 479}, touched);
    for (std::size_t one = 0; one < touched.size(); ++one)
        for (std::size_t other = one + 1; other < touched.size(); ++other)
            EXPECT_FALSE(overlap(touched[one].place, touched[other].place))
                << touched[one].name() << " lies on " << touched[other].name();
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
    for (const auto& [kind, objects] : {WorkedOn{Last::ME, {CD_PP, CD_ME1, CD_ME2, CD_HALF_ME}},
                                        WorkedOn{Last::WIPE, {16, 17, 24, 27}},
                                        WorkedOn{Last::COLOR_BACKGROUND, {1, 2, 3, 153}}})
        workOn(kind, objects[chance() % objects.size()]);
    PanelMenu::feedBack({CD_SYSTEM, 1}, CSystem::SetAmericanizedKey, {static_cast<u8>(chance() % 2)});
    const u8 standard = static_cast<u8>(chance() % 2 == 0 ? VS_625 : VS_625 + 0x10);
    PanelMenu::feedBack({CD_MAINFRAME, 1}, CMfEnvironment::CurrentStandard, {standard, 0});
    const auto change = [&](const Control& control) {
        if (control.kind == Kind::choice && control.behaviour && control.behaviour->choose && chance() % 2 == 0)
            choose(control, control.number);
        const CYMParameter parameter(control.parm);
        CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(parameter.GetAddress());
        const Keyword* const row = parameter && object ? object->row(control.parm.kw) : nullptr;
        if (!row || row->field.size == 0 || !existsNow(control))
            return;
        Choices made;
        std::vector<int> values;
        for (const CYMPopupElement* each = offeredBy(control, made); each && each->text; ++each)
            values.push_back(each->value);
        if (control.kind == Kind::toggle)
            values = {0, 1};
        if (control.kind == Kind::choice && chance() % 4 == 0)
            values = {control.number};
        if (!values.empty())
            object->store(row->field, parameter.IsArray() ? control.parm.index : 0, values[chance() % values.size()]);
    };
    for (const Page* page : allPages())
        forEachRow(*page, change);
}

// All pages at half their size, six in a row.
class ContactSheet {
public:
    void add(const screen::Picture& page)
    {
        const int column = count % ROW * (WIDTH + GAP), top = count++ / ROW * (HEIGHT + GAP);
        sheet.width = ROW * (WIDTH + GAP);
        sheet.height = top + HEIGHT + GAP;
        sheet.rgb.resize(static_cast<std::size_t>(sheet.width) * sheet.height * 3);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                for (int part = 0; part < 3; ++part) {
                    const auto at = [&](int dx, int dy) {
                        return page.rgb[(static_cast<std::size_t>(2 * y + dy) * page.width + 2 * x + dx) * 3 + part];
                    };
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

static int forcedLayout = 0;
static int layoutOf(const Page& page) { return page.layout ? page.layout() : 0; }

TEST(AllPages, HaveRoomForEverything)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        const char* const file = std::getenv("CONTACT_SHEET");
        ContactSheet sheet;
        std::mt19937 chance(1);
        std::set<std::string> drawn;
        // Answers the layout; 0: it doesn't have the group.
        const auto show = [&](const Page& page, int group) {
            menu.show(page, group);
            if (menu.page()->Outdated())
                menu.show(page, group);  // it has other controls with this group
            if (group >= 0 && openGroup(page) != group)
                return 0;
            const int layout = layoutOf(page);
            SCOPED_TRACE(titleOf(page) + ", layout " + std::to_string(layout) + ", group " + std::to_string(group));
            check(*menu.page());
            if (!file)
                return layout;
            bool isNew = drawn.insert(std::to_string(page.id) + "/" + std::to_string(group)).second;
            for (int bit = 1; bit > 0 && bit <= layout; bit <<= 1)
                isNew |= layout & bit && drawn.insert(std::to_string(page.id) + ":" + std::to_string(bit)).second;
            if (isNew) {
                taskDelay(10);
                settle(menu.application);
                sheet.add(screen::picture());
            }
            return layout;
        };
        for (const Page* page : allPages()) {
            int used = 0, seen = 0;
            std::set<int> groups;
            for (const MainframeType mainframe : {NORVEX_SD_MAINFRAME, NORVEX_HD_MAINFRAME}) {
                attachTo(mainframe);
                forEachRow(*page, [&](const Control& control) {
                    used |= control.layouts;
                    if (control.kind == Kind::group)
                        groups.insert(control.number);
                });
                if (groups.empty())
                    groups.insert(-1);
                std::set<std::pair<int, int>> shown;
                for (int tries = 0; tries < 60; ++tries, shuffle(chance))
                    for (const int group : groups)
                        if (shown.insert({layoutOf(*page), group}).second)
                            seen |= show(*page, group);
            }
            // What needs a rarer state of the switcher: one condition at a time.
            for (int bit = 0; bit < 31; ++bit) {
                forcedLayout = 1 << bit;
                Page forced = *page;
                forced.layout = [] { return forcedLayout; };
                for (const int group : (used & ~seen & forcedLayout) != 0 ? groups : std::set<int>{})
                    show(forced, group);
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
            std::set<std::string> both;
            std::ranges::set_intersection(missing, now, std::inserter(both, both.end()));
            missing = mainframe == NORVEX_SD_MAINFRAME ? now : both;
        }
        for (const std::string& each : missing)
            ADD_FAILURE() << each;
    });
}

TEST(AllPages, CanBeLeft)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        for (const Page* page : allPages()) {
            menu.open(page->id);
            EXPECT_EQ(menu.home().GetCurrentDlgID(), page->id) << titleOf(*page);
            CYMMsgDispatcher::GetInstance()->receiveMsg(PanelObject::ADDRESS, PanelObject::RightClick);
            settle(menu.application);
            EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_HOME) << titleOf(*page);
        }
    });
}
