#include "menu/widgets/drawing.h"

#include "platform/graphics/graphics.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/data.h"
#include "platform/toolkit/display.h"
#include "tests/menu/menu.h"

namespace {

void write(const std::string& path, std::string_view bytes)
{
    const io::Descriptor file(io::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC));
    io::write(file, bytes.data(), static_cast<int>(bytes.size()));
}

std::string formatted(const char* pattern, auto... numbers)
{
    char text[40];
    std::snprintf(text, sizeof text, pattern, numbers...);
    return text;
}

}  // namespace

TEST(Pictures, AreThereForEveryWidget)
{
    struct Size {
        int width, height;
    };
    std::map<std::string, Size> wanted{
        {"bgnd.bmp", {640, 480}},          {"warning.bmp", {32, 30}},        {"warningRed.bmp", {32, 30}},
        {"panel.bmp", {30, 30}},           {"frame.bmp", {30, 30}},          {"ramrec.bmp", {30, 30}},
        {"audio.bmp", {20, 30}},           {"scrollup.bmp", {24, 24}},       {"scrolldown.bmp", {24, 24}},
        {"scrollleft.bmp", {24, 24}},      {"scrollright.bmp", {24, 24}},    {"ybutton_enter0.bmp", {90, 230}},
        {"ybutton_enter1.bmp", {90, 230}}, {"ybutton_enterd.bmp", {90, 230}}};
    const Size buttons[]{{70, 70}, {90, 70}}, values[]{{70, 64}, {70, 82}, {70, 100}, {70, 46}},
        keys[]{{64, 64}, {128, 64}, {192, 64}};
    for (int pressed = 0; pressed < 2; ++pressed) {
        for (int type = 0; type < 4; ++type)
            for (int size = 0; size < 2; ++size) {
                wanted[formatted("ybutton%dd%d.bmp", type, size)] = buttons[size];
                for (int flag = 0; flag < 2; ++flag)
                    wanted[formatted("ybutton%d%d%d%d.bmp", type, pressed, flag, size)] = buttons[size];
            }
        for (int size = 0; size < 4; ++size) {
            wanted[formatted("ybutton_vd%d.bmp", size)] = values[size];
            for (int style = 0; style < 2; ++style)
                wanted[formatted("ybutton_v%d%d%d.bmp", pressed, style, size)] = values[size];
        }
        for (int type = 0; type < 3; ++type) {
            wanted[formatted("ybutton_kd%d.bmp", type)] = keys[type];
            wanted[formatted("ybutton_k%d%d.bmp", pressed, type)] = keys[type];
        }
    }
    onMenu([&](ZafApplication&) {
        for (const auto& [name, size] : wanted) {
            const ZafBitmapStruct* picture = ReadBMPFromFile(name.c_str(), 1);
            ASSERT_NE(picture, nullptr) << name;
            EXPECT_EQ(picture->width, size.width) << name;
            EXPECT_EQ(picture->height, size.height) << name;
        }
        const u8* corner = ReadBMPFromFile("ybutton0000.bmp", 1)->Pixels();
        EXPECT_EQ(corner[0], 255) << "round corners are transparent";
        EXPECT_NE(corner[35 * 70 + 35], 255);

        // The patterns that the wipe page offers.
        for (const int pattern : {1,   2,   3,   4,   5,   6,   7,   9,   20,  21,  22,  41,  42,  44,  47,  61,
                                  62,  63,  64,  71,  72,  80,  85,  86,  87,  101, 103, 107, 112, 113, 119, 122,
                                  127, 128, 129, 130, 132, 191, 261, 301, 302, 303, 323, 326, 344, 345, 501, 513})
            EXPECT_NE(GetWipePatternBMP(pattern), nullptr) << pattern;
        for (const int pattern : {-1, 0, 100, 515})
            EXPECT_EQ(GetWipePatternBMP(pattern), nullptr) << pattern;

        Printed printed;
        shellCall("ColorCnt");
        const std::string text = printed.take();
        int colors = 0;
        EXPECT_EQ(std::sscanf(text.c_str(), "Colors used: %d of 255", &colors), 1) << text;
        EXPECT_LT(colors, 220) << "pages need some of their own";
    });
}

TEST(Pictures, FaultyFilesAreRefused)
{
    std::string sound(54 + 16, '\0');
    sound.replace(0, 2, "BM");
    sound[10] = 54, sound[18] = 2, sound[22] = 2, sound[28] = 24;
    sound[54] = '\x80', sound[55] = '\x80';  // the lowest row begins with the transparent colour
    struct Case {
        const char* what;
        std::size_t at;
        char value;
        const char* message;
    };
    const Case cases[]{
        {"type", 0, 'X', "Error reading bitmap file 'a.bmp': wrong format\n"},
        {"bits", 28, 8, "Error reading bitmap file 'a.bmp': unsupported format (8 bit)\n"},
        {"no width", 18, 0, "Error reading bitmap file 'a.bmp': wrong format\n"},
        {"more rows than data", 22, 3, "Error reading bitmap file 'a.bmp': wrong format\n"},
        {"a negative height", 25, '\x80', "Error reading bitmap file 'a.bmp': wrong format\n"},
        {"data beyond the end", 11, 1, "Error reading bitmap file 'a.bmp': wrong format\n"},
    };
    onMenu([&](ZafApplication&) {
        Printed printed;
        for (const Case& each : cases) {
            std::string faulty = sound;
            faulty[each.at] = each.value;
            write("/bitmaps/a.bmp", faulty);
            EXPECT_EQ(ReadBMPFromFile("a.bmp", 1), nullptr) << each.what;
            EXPECT_EQ(printed.take(), each.message) << each.what;
        }
        EXPECT_EQ(ReadBMPFromFile("none.bmp", 1), nullptr);
        EXPECT_EQ(printed.take(), "Error reading bitmap file 'none.bmp'\n");
        EXPECT_EQ(ReadBMPFromFile("none.bmp", 0), nullptr);
        EXPECT_EQ(printed.take(), "");

        write("/bitmaps/a.bmp", sound);
        const ZafBitmapStruct* picture = ReadBMPFromFile("a.bmp", 1);
        ASSERT_NE(picture, nullptr);
        EXPECT_EQ(std::vector<u8>(picture->Pixels(), picture->Pixels() + 4), (std::vector<u8>{0, 0, 255, 0}));
    });
}

TEST(Drawing, FontsColorsAndCorners)
{
    onMenu([](ZafApplication&) {
        EXPECT_NE(GetFont(FONT_FIXED_14), GetFont(FONT_18));
        EXPECT_EQ(GetFont(static_cast<EFont>(9)), GetFont(FONT_14));
        EXPECT_EQ(GetColor(static_cast<EColor>(3)), GetColor(COLOR_PAGE));
        EXPECT_EQ(FindColor(255, 255, 0), ZAF_CLR_YELLOW);
        EXPECT_EQ(FindColor(250, 1, 6), FindColor(255, 0, 0)) << "the screen can't tell them apart";
        EXPECT_EQ(FindColor(10, 20, 30), FindColor(10, 20, 30));

        auto* display = static_cast<ZafScreenDisplay*>(ZafWindowObject::display);
        const std::unique_ptr<ugl_bitmap> page(display->CreateOSBitmap(640, 480));
        display->SetDrawBitmap(page.get());
        display->Push({100, 100}, {100, 100, 199, 199}, {100, 100, 199, 199});
        display->SetForeground(ZAF_CLR_WHITE, ZAF_MONO_NULL);
        display->SetBackground(ZAF_CLR_WHITE, ZAF_MONO_NULL);
        RoundedRect({0, 0, 99, 99}, display, 12, 1 | 8);
        const auto isFilled = [&](int x, int y) { return page->row(100 + y)[100 + x] == 0xFFFF; };
        EXPECT_FALSE(isFilled(0, 0));
        EXPECT_TRUE(isFilled(99, 0));
        EXPECT_TRUE(isFilled(0, 99));
        EXPECT_FALSE(isFilled(99, 99));
        EXPECT_TRUE(isFilled(12, 0) && isFilled(0, 12) && isFilled(50, 50)) << "no gaps";
        display->Pop();
    });
}
