// Every page of the menu in every layout and with every group open: what can be touched lies apart and inside, and no
// text is cut off. A new page joins by standing in the list of pages.
// CONTACT_SHEET=$PWD/pages.png ./test -R AllPages also draws them all into one picture.
#include "com/system/system.h"
#include "menu/pages/pages.h"
#include "menu/widgets/multi_button.h"
#include "menu/widgets/text.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/display.h"
#include "tests/menu/pages/panel_menu.h"

#include <set>

namespace {

int layoutNow = 0;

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

void collect(ZafWindow& window, const ZafRegionStruct& room, std::vector<Found>& touched)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        const Found found{child, onScreen(*child)};
        EXPECT_TRUE(liesIn(found.place, room)) << found.name() << " sticks out";
        const auto* button = dynamic_cast<const CYMMultiValueButton*>(child) ? nullptr : dynamic_cast<const CYMButton*>(child);
        EXPECT_FALSE(button && isCutOff(*button)) << found.name() << " has no room for its text";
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

void gather(Layout items, int& layouts, std::set<int>& groups)
{
    for (const Item& item : items) {
        layouts |= item.control.layouts;
        if (item.control.kind == Kind::group)
            groups.insert(item.control.number);
        gather(item.inside, layouts, groups);
    }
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

TEST(AllPages, HaveRoomForEverything)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        const char* const file = std::getenv("CONTACT_SHEET");
        ContactSheet sheet;
        for (const Page* page : allPages()) {
            int layouts = 0;
            std::set<int> groups;
            for (const Page* part = page; part; part = part->base)
                gather(part->controls, layouts, groups);
            if (groups.empty())
                groups.insert(-1);
            for (int bit = 0; bit < 31; ++bit) {
                layoutNow = 1 << bit;
                if (layouts ? !(layouts & layoutNow) : bit > 0)
                    continue;
                std::set<int> seen;
                for (const int group : groups) {
                    Page forced = *page;
                    forced.layout = [] { return layoutNow; };
                    forced.instead = nullptr;
                    menu.show(forced, group);
                    if (!seen.insert(openGroup(forced)).second)
                        continue;  // this layout doesn't have the group
                    SCOPED_TRACE(titleOf(*page) + ", layout " + std::to_string(layoutNow) + ", group " +
                                 std::to_string(openGroup(forced)));
                    check(*menu.page());
                    if (file) {
                        taskDelay(10);
                        settle(menu.application);
                        sheet.add(screen::picture());
                    }
                }
            }
        }
        menu.open(MID_HOME);
        EXPECT_TRUE(!file || sheet.save(file)) << file;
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
            CYMMsgDispatcher::GetInstance()->receiveMsg(RIGHT_CLICK_OBJECT, RIGHT_CLICK);
            settle(menu.application);
            EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_HOME) << titleOf(*page);
        }
    });
}
