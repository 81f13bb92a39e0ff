/*
 * Checks when objects are drawn and what then stands on the screen. Patch counts its own drawings,
 * colorAt() reads single pixels back, and the scenes compare both after settle(). Requests to
 * redraw gather until a pass serves them, so several changes before one settle() count as one
 * drawing.
 */
#include "tests/platform/toolkit/menu.h"

#include "platform/graphics/screen.h"
#include "platform/toolkit/display.h"

#include <gtest/gtest.h>

namespace {

// One colour, and how often it was drawn.
class Patch : public ZafWindowObject {
public:
    Patch(int left, int top, int width, int height, u8 color) : ZafWindowObject(left, top, width, height)
    {
        SetBackgroundColor(color);
    }
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override
    {
        // Counted before during runs, so a function there sees the number of the drawing it is in,
        // starting with 1.
        ++drawn;
        if (during)
            during();
        return ZafWindowObject::Draw(event, code);
    }

    int drawn = 0;
    std::function<void()> during;
};

// Gives 0xRRGGBB from rows of three bytes a pixel. In a picture 640 wide, the point 10,10 starts
// at byte (10 * 640 + 10) * 3 = 19230. The point must lie inside the picture, as nothing checks
// it.
int colorAt(int x, int y)
{
    const screen::Picture picture = screen::picture();
    const u8* pixel = &picture.rgb[static_cast<std::size_t>(y * picture.width + x) * 3];
    return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
}

}  // namespace

TEST(Painting, OnlyWhatHasChanged)
{
    play([](ZafApplication& application) {
        auto* page = new ZafWindow(0, 0, 640, 480);
        auto* left = new Patch(0, 0, 100, 100, ZAF_CLR_LIGHTRED);
        auto* right = new Patch(300, 300, 100, 100, ZAF_CLR_LIGHTGREEN);
        page->Add(left);
        page->Add(right);
        application.windowManager->Add(page);
        settle();
        EXPECT_EQ(std::pair(left->drawn, right->drawn), std::pair(1, 1));
        const unsigned copies = screen::copies();

        // Each entry holds a change and how often left and right must be drawn for it. The entries
        // build on each other: right stays hidden after the last one.
        const std::tuple<const char*, std::function<void()>, int, int> changes[]{
            {"nothing", [] {}, 0, 0},
            {"the values they have",
             [&] {
                 left->SetBackgroundColor(ZAF_CLR_LIGHTRED);
                 left->SetVisible(true);
                 left->SetDisabled(false);
                 // Regions include their last row and column, so 0 to 99 is the 100 wide place it
                 // started from. Away and back before a pass counts as no change.
                 left->SetRegion({50, 0, 149, 99});
                 left->SetRegion({0, 0, 99, 99});
             },
             0, 0},
            {"ten changes",
             [&] {
                 for (u8 color = 0; color < 10; ++color)
                     left->SetBackgroundColor(color);
             },
             1, 0},
            {"two places",
             [&] {
                 // Asks for a drawing without any change of look. Both patches are drawn again,
                 // yet this adds nothing to the copies counted at the end.
                 left->Event(ZafEventStruct(S_REDISPLAY));
                 right->Event(ZafEventStruct(S_REDISPLAY));
             },
             1, 1},
            {"a hidden object",
             [&] {
                 // Right is not drawn any more, but the page has to fill the place it leaves,
                 // which makes one of the two copies.
                 right->SetVisible(false);
                 right->SetBackgroundColor(ZAF_CLR_RED);
             },
             0, 0},
        };
        for (const auto& [name, change, first, second] : changes) {
            SCOPED_TRACE(name);
            left->drawn = right->drawn = 0;
            change();
            settle();
            EXPECT_EQ(std::pair(left->drawn, right->drawn), std::pair(first, second));
        }
        EXPECT_EQ(screen::copies(), copies + 2);  // ten changes, and the object that went
        EXPECT_EQ(colorAt(350, 350), 0xFFFFFF);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Painting, BackToFrontThroughTransparentColours)
{
    play([](ZafApplication& application) {
        auto* page = new ZafWindow(0, 0, 640, 480);
        page->SetBackgroundColor(ZAF_CLR_LIGHTRED);
        auto* frame = new ZafGroup(100, 100, 200, 200, "Title");
        frame->SetBackgroundColor(ZAF_CLR_BACKGROUND);
        // Wider than its frame on purpose. Below the title's 21 rows it covers 121 to 170 down,
        // and across it would reach 499 but is cut at the frame's last column, 299.
        auto* patch = new Patch(0, 0, 400, 50, ZAF_CLR_LIGHTBLUE);
        frame->Add(patch);
        page->Add(frame);
        application.windowManager->Add(page);
        settle();
        EXPECT_EQ(colorAt(105, 180), 0xFF0000);  // the page, through the frame
        EXPECT_EQ(colorAt(100, 120), 0xFF0000);  // the title's strip
        EXPECT_EQ(colorAt(100, 121), 0x0000FF);  // children begin below it
        EXPECT_EQ(colorAt(299, 170), 0x0000FF);
        EXPECT_EQ(colorAt(300, 170), 0xFF0000);  // and end with their frame

        frame->SetRegion({0, 0, 199, 199});
        settle();
        EXPECT_EQ(colorAt(0, 21), 0x0000FF);
        // This point was blue while the frame stood at 100,100, so it shows that the place left
        // behind is painted again.
        EXPECT_EQ(colorAt(250, 150), 0xFF0000);
        delete application.windowManager->Subtract(page);
        settle();
    });
}

TEST(Painting, RequestsMadeWhileDrawing)
{
    play([](ZafApplication& application) {
        auto* page = new ZafWindow(0, 0, 640, 480);
        auto* patch = new Patch(0, 0, 100, 100, ZAF_CLR_LIGHTRED);
        page->Add(patch);
        application.windowManager->Add(page);
        // Set after Add and still in time for the first drawing, because that waits for settle().
        patch->during = [=] { patch->SetBackgroundColor(static_cast<u8>(patch->drawn)); };
        settle();
        EXPECT_EQ(patch->drawn, 1);  // drawing that changes its own look asks for nothing

        patch->drawn = 0;
        // A redisplay asked for while drawing is served by the next pass, not the current one.
        // Drawings 1 and 2 ask again and the third does not, so a single Pass() gives 1 and
        // settle() ends at 3. Without the limit settle() would run out of passes.
        patch->during = [=] {
            if (patch->drawn < 3)
                patch->Event(ZafEventStruct(S_REDISPLAY));
        };
        patch->Event(ZafEventStruct(S_REDISPLAY));
        application.Pass();
        EXPECT_EQ(patch->drawn, 1);
        settle();
        EXPECT_EQ(patch->drawn, 3);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Painting, DirectDrawingStaysBelowTheWindowsAbove)
{
    play([](ZafApplication& application) {
        auto* page = new ZafWindow(0, 0, 640, 480);
        auto* popup = new ZafWindow(100, 100, 100, 100);
        popup->SetBackgroundColor(ZAF_CLR_LIGHTGREEN);
        application.windowManager->Add(page);
        application.windowManager->Add(popup);
        settle();
        ZafRegionStruct region = page->BeginDraw();
        ZafWindowObject::display->SetBackground(ZAF_CLR_LIGHTRED);
        // Fills the whole page, the popup's place included. The popup at 100 to 199 must keep its
        // green, and the red must outlast settle(), as nothing asks the page to paint itself
        // again.
        ZafWindowObject::display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
        page->EndDraw();
        EXPECT_EQ(colorAt(10, 10), 0xFF0000);
        settle();
        EXPECT_EQ(colorAt(10, 10), 0xFF0000);
        EXPECT_EQ(colorAt(150, 150), 0x00FF00);
        delete application.windowManager->Subtract(popup);
        delete application.windowManager->Subtract(page);
    });
}
