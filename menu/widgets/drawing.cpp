#include "menu/widgets/drawing.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/data.h"
#include "platform/toolkit/display.h"
#include "platform/toolkit/files.h"
#include "platform/toolkit/window.h"

#include <cstring>
#include <map>

// --- fonts and colours ---

namespace {

struct FontDef {
    const char* family;
    int pixels;
};
constexpr FontDef s_fontDef[]{
    {"Courier", 14}, {"Courier", 18}, {"Helvetica", 10}, {"Helvetica", 14}, {"Helvetica", 18}};

struct ColorDef {
    int red, green, blue;
};
constexpr ColorDef s_colorDef[]{{0, 128, 128}, {30, 106, 183}, {90, 159, 228}};

constexpr u8 PICK_COLOR = 254;
constexpr u8 NO_COLOR = 255;  // also a transparent pixel

int customColorCount = 0;  // highest entry that was made for a picture

// 5, 6 and 5 bits: what the screen can tell apart.
int colorKey(int red, int green, int blue) { return (red & 0xF8) << 8 | (green & 0xFC) << 3 | (blue & 0xFF) >> 3; }

std::vector<u8> baseColors(ZafDisplay& display)
{
    std::vector<u8> index(0x10000, NO_COLOR);
    for (int color = 0; color < 16; ++color) {
        int red = 0, green = 0, blue = 0;
        display.ColorInfo(static_cast<u8>(color), red, green, blue);
        index[colorKey(red, green, blue)] = static_cast<u8>(color);
    }
    return index;
}

void ColorCnt() { io::printf("Colors used: %d of 255\n", customColorCount); }
SHELL_COMMAND(ColorCnt);

}  // namespace

signed char GetFont(EFont font)
{
    static const auto g_font = [] {
        std::array<signed char, std::size(s_fontDef)> handles;
        for (std::size_t row = 0; row < handles.size(); ++row) {
            const auto& [family, pixels] = s_fontDef[row];
            handles[row] = ZafWindowObject::display->AddFont(-1, family, pixels, 1, 0, 0);
            if (handles[row] == -1)
                io::printf("Failed to register font %d (%s %d)\n", static_cast<int>(row), family, pixels);
        }
        return handles;
    }();
    return g_font[static_cast<unsigned>(font) < g_font.size() ? font : FONT_14];
}

u8 GetColor(EColor color)
{
    static const auto g_color = [] {
        std::array<u8, std::size(s_colorDef)> entries;
        for (std::size_t row = 0; row < entries.size(); ++row)
            entries[row] = ZafWindowObject::display->AddColor(PICK_COLOR, s_colorDef[row].red, s_colorDef[row].green,
                                                              s_colorDef[row].blue);
        return entries;
    }();
    return g_color[static_cast<unsigned>(color) < g_color.size() ? color : COLOR_PAGE];
}

u8 FindColor(int red, int green, int blue)
{
    static std::vector<u8> index = baseColors(*ZafWindowObject::display);
    u8& entry = index[colorKey(red & 0xFF, green & 0xFF, blue)];
    if (entry == NO_COLOR) {
        entry = ZafWindowObject::display->AddColor(PICK_COLOR, red & 0xFF, green & 0xFF, blue & 0xFF);
        customColorCount = std::max(customColorCount, static_cast<int>(entry));
    }
    return entry;
}

// --- pictures ---

namespace {

constexpr int FILE_HEADER = 14, INFO_HEADER = 40;
constexpr int MOST_PIXELS = 4096;  // each way

template <class T>
T field(const u8* bytes)
{
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

std::vector<u8> readRest(ZafDiskFile& file, long offset)
{
    std::vector<u8> data(static_cast<std::size_t>(std::max(file.Length() - offset, 0L)));
    file.Seek(offset, SEEK_SET);
    std::size_t done = 0;
    while (done < data.size()) {
        const int count = file.Read(&data[done], static_cast<int>(std::min<std::size_t>(data.size() - done, 8192)));
        if (count <= 0)
            break;
        done += static_cast<std::size_t>(count);
    }
    data.resize(done);
    return data;
}

// Rows of blue, green and red, the lowest first, each filled up to whole words.
u8* toPalette(const std::vector<u8>& data, int width, int height, std::size_t stride)
{
    auto* pixels = new u8[static_cast<std::size_t>(width) * height];
    const auto& [keyRed, keyGreen, keyBlue] = s_colorDef[COLOR_KEY];
    u8* next = pixels;
    for (int y = height - 1; y >= 0; --y) {
        const u8* from = &data[static_cast<std::size_t>(y) * stride];
        for (int x = 0; x < width; ++x, from += 3) {
            const bool isKey = from[2] == keyRed && from[1] == keyGreen && from[0] == keyBlue;
            *next++ = isKey ? NO_COLOR : FindColor(from[2], from[1], from[0]);
        }
    }
    return pixels;
}

}  // namespace

ZafBitmapStruct* ReadBMPFromFile(const char* name, u8 reportMissing)
{
    static std::map<std::string, ZafBitmapStruct, std::less<>> pictures;
    if (!name || !*name)
        return nullptr;
    if (const auto known = pictures.find(name); known != pictures.end())
        return &known->second;
    ZafDiskFile file((std::string("/bitmaps/") + name).c_str(), 0x21);
    if (file.Error()) {
        if (reportMissing)
            io::printf("Error reading bitmap file '%s'\n", name);
        return nullptr;
    }
    u8 header[FILE_HEADER + INFO_HEADER]{};
    const bool isWhole = file.Read(header, sizeof header) == sizeof header;
    const int bits = field<u16>(header + 28);
    const auto width = field<s32>(header + 18), height = field<s32>(header + 22);
    const std::size_t stride = (static_cast<std::size_t>(width) * 3 + 3) / 4 * 4;
    const bool isPicture = isWhole && header[0] == 'B' && header[1] == 'M';
    if (isPicture && bits != 24) {
        io::printf("Error reading bitmap file '%s': unsupported format (%d bit)\n", name, bits);
        return nullptr;
    }
    const bool isSound = isPicture && width > 0 && width <= MOST_PIXELS && height > 0 && height <= MOST_PIXELS;
    std::vector<u8> data;
    if (isSound)
        data = readRest(file, field<u32>(header + 10));
    if (!isSound || data.size() < stride * height) {
        io::printf("Error reading bitmap file '%s': wrong format\n", name);
        return nullptr;
    }
    ZafBitmapStruct& picture = pictures[name];
    picture = ZafBitmapStruct(width, height, toPalette(data, width, height, stride));
    picture.SetStaticHandle(true);
    ZafWindowObject::display->ConvertToOSBitmap(picture);
    return &picture;
}

ZafBitmapStruct* GetBgndBMP()
{
    static ZafBitmapStruct* const background = ReadBMPFromFile("bgnd.bmp", 1);
    return background;
}

ZafBitmapStruct* GetWipePatternBMP(int pattern)
{
    static constexpr int PATTERNS = 515;
    if (pattern < 0 || pattern >= PATTERNS)
        return nullptr;
    static const auto s_wipePatternBitmap = [] {
        std::array<ZafBitmapStruct*, PATTERNS> bitmaps;
        for (int number = 0; number < PATTERNS; ++number)
            bitmaps[number] = ReadBMPFromFile(("wipe" + std::to_string(number) + ".bmp").c_str(), 0);
        return bitmaps;
    }();
    return s_wipePatternBitmap[pattern];
}

// --- shapes ---

void RoundedRect(const ZafRegionStruct& region, ZafDisplay* display, int radius, int corners)
{
    const int left = region.left, top = region.top, right = region.right, bottom = region.bottom;
    const int across = 2 * radius - 3, down = 2 * radius - 5;
    const auto isRound = [&](int corner) { return (corners & corner) != 0; };
    if (isRound(2))
        display->Ellipse(right - across, top, right, top + down, 0, 90, 0, true);
    if (isRound(1))
        display->Ellipse(left, top, left + across, top + down, 90, 180, 0, true);
    if (isRound(4))
        display->Ellipse(left, bottom - down, left + across, bottom, 180, 270, 0, true);
    if (isRound(8))
        display->Ellipse(right - across, bottom - down, right, bottom, 270, 360, 0, true);
    const int inset = radius - 2;
    display->Rectangle(left + isRound(1) * inset, top, right - isRound(2) * inset, top + radius, 0, true);
    display->Rectangle(left, top + inset, right, bottom - inset, 0, true);
    display->Rectangle(left + isRound(4) * inset, bottom - radius, right - isRound(8) * inset, bottom, 0, true);
}

void DrawGround(const ZafWindowObject& object, const ZafRegionStruct& region, u8 color, int linesAbove)
{
    ZafDisplay* const display = ZafWindowObject::display;
    if (const ZafBitmapStruct* page = color == GetColor(COLOR_PAGE) ? GetBgndBMP() : nullptr) {
        const ZafPositionStruct place = object.ConvertToScreenPosition({region.left, region.top});
        const int top = place.line - linesAbove;
        const ZafRegionStruct part{place.column, top, place.column + region.Width() - 1, top + region.Height() - 1};
        display->Bitmap(region.left, region.top, *page, &part);
        return;
    }
    display->SetBackground(color);
    display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
}

ZafRegionStruct DrawBlackBorder(const ZafRegionStruct& region, ZafDisplay* display, EBorderType type, bool isFilled)
{
    const int left = region.left, top = region.top, right = region.right - 1, bottom = region.bottom - 1;
    const int width = type == BORDER_THIN ? 2 : 4;
    display->SetForeground(ZAF_CLR_BLACK);
    if (type == BORDER_THIN || type == BORDER_CLOSED) {
        display->Rectangle(left, top, right, bottom, width, isFilled);
        return {left + width, top + width, region.right - width, region.bottom - width};
    }
    if (isFilled)
        display->Rectangle(left, top, region.right, region.bottom, 0, true);
    if (type == BORDER_LEFT)
        display->Line(left, top, left, bottom, width);
    display->Line(left, top, right, top, width);
    display->Line(left, bottom, right, bottom, width);
    if (type == BORDER_RIGHT)
        display->Line(right, top, right, bottom, width);
    return region;
}

void DrawPanel(const ZafRegionStruct& region, ZafDisplay* display)
{
    constexpr int RIM = 4, ALL_CORNERS = 15;
    const ZafRegionStruct inside{region.left + RIM, region.top + RIM, region.right - RIM, region.bottom - RIM};
    display->SetForeground(ZAF_CLR_BLACK);
    display->SetBackground(ZAF_CLR_BLACK);
    RoundedRect(region, display, 12, ALL_CORNERS);
    display->SetForeground(GetColor(COLOR_FRAME));
    display->SetBackground(GetColor(COLOR_FRAME));
    RoundedRect(inside, display, 8, ALL_CORNERS);
}

void DrawFitted(const ZafRegionStruct& region, ZafDisplay* display, const ZafBitmapStruct& picture)
{
    const int width = std::min(region.Width(), picture.width), height = std::min(region.Height(), picture.height);
    const bool isNarrow = width < picture.width, isLow = height < picture.height;
    const int left = isNarrow ? width / 2 : width, top = isLow ? height / 2 : height;
    const auto piece = [&](int x, int y, int across, int down) {
        const ZafRegionStruct part{x, y, x + across - 1, y + down - 1};
        display->Bitmap(region.left + (x ? left : 0), region.top + (y ? top : 0), picture, &part);
    };
    piece(0, 0, left, top);
    if (isNarrow)
        piece(picture.width - width + left, 0, width - left, top);
    if (isLow)
        piece(0, picture.height - height + top, left, height - top);
    if (isNarrow && isLow)
        piece(picture.width - width + left, picture.height - height + top, width - left, height - top);
}
