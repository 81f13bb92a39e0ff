// The patterns of a wipe, as pictures on four pages.
#include "menu/controls/behaviours.h"
#include "menu/pages/wipes/wipes.h"
#include "menu/widgets/drawing.h"

#include <algorithm>

namespace {

constexpr int PLACES = 16;
// clang-format off
constexpr struct {
    const char* name;
    int patterns[PLACES];  // row by row; 0: none
} s_pages[PATTERN_PAGES]{
    {"Basic + ...",  {2, 1, 22, 21,  3, 4, 5, 6,  9, 101, 20, 0,  7, 47, 501, 502}},
    {"Circle + ...", {119, 122, 130, 0,  61, 64, 62, 63,  42, 41, 44, 261,  191, 0, 0, 0}},
    {"Stars + ...",  {107, 503, 127, 128,  504, 129, 505, 132,  103, 112, 113, 506,  72, 71, 507, 508}},
    {"Matrix",       {509, 86, 510, 80,  511, 301, 512, 302,  326, 323, 344, 345,  303, 87, 513, 85}},
};
// clang-format on

int pageWith(int pattern)
{
    for (int page = 0; page < PATTERN_PAGES; ++page)
        if (pattern != 0 && std::ranges::count(s_pages[page].patterns, pattern) > 0)
            return page;
    return 0;
}

// The operator looks through the pages while the wipe keeps its pattern, and a new pattern doesn't turn them under his
// finger. Another wipe begins with its own.
struct {
    TCmdDestObj wipe;
    int page = 0;
} shown;

int pageNow()
{
    const CYMParameter pattern(wipe(CWipe::PatternNo));
    if (shown.wipe != pattern.GetAddress())
        shown = {pattern.GetAddress(), pageWith(pattern.GetIntValue())};
    return shown.page;
}

int patternAt(const Control& place) { return s_pages[pageNow()].patterns[place.number]; }

constexpr Behaviour pattern{
    .show =
        [](Look& button, const Control& control) {
            button.text.clear();
            button.picture = GetWipePatternBMP(patternAt(control));
            button.pressed = button.value == patternAt(control);
        },
    .press = [](const Control& control) { CYMParameter(control.parm).SetIntValue(patternAt(control)); },
};

constexpr int notOn(int page) { return anyPatterns & ~patterns(page); }

}  // namespace

int patternsNow() { return patterns(pageNow()); }
void showOwnPattern() { shown = {}; }

const Behaviour choosesPatterns{
    .show = [](Look& button, const Control& control) { button.pressed = control.number == pageNow(); },
    .press = [](const Control& control) { shown.page = control.number; },
};

// clang-format off
const Page CYMSubmenuWipePattern{
    .place = {305, 40, 335, 350},
    .titleNow = [] { return std::string("Pattern Select - ") + s_pages[pageNow()].name; },
    .controls = {
        {frame({10, 5, 315, 335}, "Pattern"), {
            choice({10, 5, 70}, "", 0, wipe(CWipe::PatternNo)).as(pattern),
            choice({85, 5, 70}, "", 1, wipe(CWipe::PatternNo)).as(pattern),
            choice({160, 5, 70}, "", 2, wipe(CWipe::PatternNo)).as(pattern),
            choice({235, 5, 70}, "", 3, wipe(CWipe::PatternNo)).as(pattern).on(notOn(1)),
            choice({10, 80, 70}, "", 4, wipe(CWipe::PatternNo)).as(pattern),
            choice({85, 80, 70}, "", 5, wipe(CWipe::PatternNo)).as(pattern),
            choice({160, 80, 70}, "", 6, wipe(CWipe::PatternNo)).as(pattern),
            choice({235, 80, 70}, "", 7, wipe(CWipe::PatternNo)).as(pattern),
            choice({10, 155, 70}, "", 8, wipe(CWipe::PatternNo)).as(pattern),
            choice({85, 155, 70}, "", 9, wipe(CWipe::PatternNo)).as(pattern),
            choice({160, 155, 70}, "", 10, wipe(CWipe::PatternNo)).as(pattern),
            choice({235, 155, 70}, "", 11, wipe(CWipe::PatternNo)).as(pattern).on(notOn(0)),
            choice({10, 230, 70}, "", 12, wipe(CWipe::PatternNo)).as(pattern),
            choice({85, 230, 70}, "", 13, wipe(CWipe::PatternNo)).as(pattern).on(notOn(1)),
            choice({160, 230, 70}, "", 14, wipe(CWipe::PatternNo)).as(pattern).on(notOn(1)),
            choice({235, 230, 70}, "", 15, wipe(CWipe::PatternNo)).as(pattern).on(notOn(1)),
        }},
    },
};
