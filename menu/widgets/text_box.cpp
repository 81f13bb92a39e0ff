#include "menu/widgets/text_box.h"

#include "menu/widgets/drawing.h"
#include "menu/widgets/scroll_bar.h"

CYMText::CYMText(int left, int top, int width, int height, const char* text, int maxLength)
    : ZafText(left, top, width, height, text, maxLength)
{
    constexpr int LINE_HEIGHT = 18;
    SetFont(GetFont(FONT_FIXED_14));
    const std::string_view characters = text ? text : "";
    const auto lines = 1 + std::count(characters.begin(), characters.end(), '\n');
    if (lines * LINE_HEIGHT > height)
        Add(new CYMScrollBar);
}
