#include "menu/widgets/picture.h"

#include "menu/widgets/drawing.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/table.h"
#include "tests/menu/menu.h"

namespace {

// '#' black, '.' white, '?' anything else: every tenth pixel of a line on the screen.
std::string line(int left, int right, int y)
{
    const screen::Picture picture = screen::picture();
    std::string text;
    for (int x = left; x <= right; x += 10) {
        const u8* pixel = &picture.rgb[static_cast<std::size_t>(y * picture.width + x) * 3];
        const int sum = pixel[0] + pixel[1] + pixel[2];
        text += sum == 0 ? '#' : sum == 3 * 255 ? '.' : '?';
    }
    return text;
}

}  // namespace

TEST(Picture, ThreeWithOpenBordersAreOneStrip)
{
    onMenu([](ZafApplication& application) {
        ZafWindow window(0, 0, 640, 480);
        CYMBitmap* pictures[3];
        for (int place = 0; place < 3; ++place) {
            auto* picture = pictures[place] = new CYMBitmap(100 + 40 * place, 100, 40, 40);
            picture->SetBackgroundColor(ZAF_CLR_WHITE);
            window.Add(picture);
        }
        application.windowManager->Add(&window);
        const auto shown = [&](int y) {
            while (application.Pass()) {
            }
            return line(101, 219, y);
        };
        EXPECT_EQ(shown(120), "............") << "no border, no picture";

        const EBorderType types[]{BORDER_LEFT, BORDER_MIDDLE, BORDER_RIGHT};
        for (int place = 0; place < 3; ++place) {
            pictures[place]->SetBorderOn(true);
            pictures[place]->SetBorderType(types[place]);
        }
        EXPECT_EQ(shown(101), "############");
        EXPECT_EQ(shown(138), "############");
        EXPECT_EQ(shown(120), "#...........");
        EXPECT_EQ(line(218, 218, 120), "#");

        pictures[1]->SetBorderType(BORDER_CLOSED);
        pictures[1]->SetBitmapData(new ZafBitmapData(*ReadBMPFromFile("bgnd.bmp", 1)));
        EXPECT_EQ(shown(120), "#...#???....") << "larger than its place: cut";
        application.windowManager->Subtract(&window);
    });
}
