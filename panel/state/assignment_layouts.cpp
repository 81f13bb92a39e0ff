// The layouts of source keys that a panel starts with.

#include "com/system/system.h"
#include "panel/hardware/model.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"

#include <algorithm>

static constexpr int KEYS = TAssignTable::KEYS;
static constexpr u8 BLACK = 0, WHITE = 0xF0, NO_INPUT = TAssignTable::NO_INPUT;

// --- panels with a menu panel: a layout for each number of shift keys -----------------------------------------------

namespace {

// Inputs from first to last, both included. The constructor for one value isn't explicit, so a
// table can mix single inputs with ranges; places left over in a level become empty runs.
struct Run {
    u8 first = 1, last = 0;  // empty

    constexpr Run() = default;
    constexpr Run(u8 one) : Run(one, one) {}
    constexpr Run(u8 newFirst, u8 newLast) : first(newFirst), last(newLast) {}
};

// A level may not list more inputs than the panel has source keys, since layOutFixed copies them
// without a test. The lists get shorter by one with each shift key: the first level of model 26
// has 16, 15 and 14 inputs.
struct Layout {
    int model, shiftKeys;
    std::array<std::array<Run, 10>, TAssignTable::LEVELS> levels;  // with black on the left
};

// clang-format off
constexpr Layout LAYOUTS[] = {
    {26, 0, {{{{{0x00, 0x0B}, 0x90, 0xF0, 0xB0, 0xA0}}}}},
    {26, 1, {{{{{0x00, 0x0C}, {0x89, 0x8A}}},
              {{0xF0, {0x0D, 0x10}, 0xA0, 0xB0, 0xD0, 0xD8, 0xFF, {0x90, 0x92}, {0x8B, 0x8C}}}}}},
    {26, 2, {{{{{0x00, 0x08}, {0x89, 0x8A}, 0x90, 0xA1, 0xA0}},
              {{0xF0, {0x09, 0x10}, {0x8B, 0x8C}, 0x91, 0xB1, 0xB0}},
              {{0x99, {0x11, 0x18}, {0x8D, 0x8E}, 0x92, 0xD1, 0xD0}}}}},
    {30, 0, {{{{{0x00, 0x11}, {0x90, 0x92}, 0xF0, 0xB0, 0xA0}}}}},
    {30, 1, {{{{{0x00, 0x12}, {0x89, 0x8A}, 0xA1, 0xA0}},
              {{0xF0, {0x13, 0x20}, 0xD0, {0x90, 0x92}, {0x8B, 0x8C}, 0xB1, 0xB0}}}}},
    {30, 2, {{{{{0x00, 0x0C}, 0xE0, {0x89, 0x8A}, 0x90, {0xA1, 0xA3}, 0xA0, 0xA4}},
              {{0xF0, {0x0D, 0x18}, 0xE1, {0x8B, 0x8C}, 0x91, {0xB1, 0xB3}, 0xB0, 0xB4}},
              {{0x99, {0x19, 0x24}, 0xE2, {0x8D, 0x8E}, 0x92, {0xD1, 0xD3}, 0xD0, 0xD4}}}}},
    {31, 0, {{{{{0x00, 0x14}, {0x90, 0x92}, 0xF0, 0xD0, 0xB1, 0xA1, 0xB2, 0xA2, 0xB0, 0xA0}}}}},
    {31, 1, {{{{{0x00, 0x17}, {0x89, 0x8C}, {0xA1, 0xA2}, 0xA0}},
              {{0xF0, {0x18, 0x2E}, {0x90, 0x92}, 0xD0, {0xB1, 0xB2}, 0xB0}}}}},
    {31, 2, {{{{{0x00, 0x14}, 0xE0, {0x89, 0x8A}, 0x90, {0xA1, 0xA3}, 0xA0, 0xA4}},
              {{0xF0, {0x15, 0x28}, 0xE1, {0x8B, 0x8C}, 0x91, {0xB1, 0xB3}, 0xB0, 0xB4}},
              {{0x99, {0x29, 0x3C}, 0xE2, {0x8D, 0x8E}, 0x92, {0xD1, 0xD3}, 0xD0, 0xD4}}}}},
};
// clang-format on

}  // namespace

static void layOutFixed(std::span<u8> row, bool isBlackLeft)
{
    constexpr u8 PREVIEW_OF_SD = 0xD4, PREVIEW_OF_HD = 0xD8;
    const auto layout = std::ranges::find_if(LAYOUTS, [](const Layout& any) {
        return any.model == panelModel() && any.shiftKeys == panelState().environment->numShiftButtons;
    });
    // The row then stays as layOut filled it, with NO_INPUT throughout.
    if (layout == std::end(LAYOUTS))
        return;
    for (const auto& runs : layout->levels) {
        std::vector<u8> inputs;
        // The counter is an int because a run may end at 0xFF: a u8 would wrap to 0 there and the
        // loop would not end.
        for (const Run& run : runs)
            for (int input = run.first; input <= run.last; ++input)
                inputs.push_back(static_cast<u8>(input));
        if (CSystem::GetInstance()->IsNorvexMF_SD())
            std::ranges::replace(inputs, PREVIEW_OF_HD, PREVIEW_OF_SD);
        // The first input moves to the right end and the others go one key to the left. Levels
        // that a layout doesn't use are empty and have no begin() + 1.
        if (!isBlackLeft && !inputs.empty())
            std::ranges::rotate(inputs, inputs.begin() + 1);
        // The inputs start at the panel's first key: with 16 keys at place 16 of the level. If
        // there are fewer inputs than keys, the last keys keep NO_INPUT.
        std::ranges::copy(inputs, row.first(KEYS).last(panelKeys().sources).begin());
        row = row.subspan(KEYS);
    }
}

// --- the others: as many inputs as there is room for ---------------------------------------------------------------

// Black, the inputs, then the switcher's own sources at the right end, and white.
static void layOutCounted(std::span<u8> row, bool isBlackLeft, bool isAux)
{
    constexpr int LAST = KEYS - 1, LAST_INPUT = 48, RECORDERS = 16;
    constexpr u8 COLM = 0x98, COL1 = 0x90, RECORDER = 0xE0, CLEAN = 0xD0;
    const u8 mainframe = CSystem::GetInstance()->GetSOVecIdx(HardwareOptions::MF_TYPE);
    const bool isHD = (mainframe >> 4 == 5 || mainframe >> 4 == 6) && (mainframe & 15) < 4;
    CAssign::GetInstance()->traceFrom(1, "CreateDefaultAssignment() : isHD=%d\n", isHD);
    const int keys = panelKeys().sources;
    // Counts on through the levels, so each one continues where the last one stopped.
    u8 input = 1;
    for (int level = 0; level < TAssignTable::LEVELS; ++level, row = row.subspan(KEYS)) {
        int key = KEYS - keys;
        const auto put = [&](std::initializer_list<int> sources) {
            // Sources that find no more room are dropped, which keeps a level from running into
            // the next.
            for (const int source : sources)
                if (key <= LAST)
                    row[key++] = static_cast<u8>(source);
        };
        const auto putInputs = [&](int count) {
            for (; count > 0; --count)
                put({input++});
        };
        if (isBlackLeft)
            put({BLACK});
        if (level == 0) {
            // The 5 are black, white and the three sources that follow. With 24 keys and black on
            // the left, black is at place 8, inputs 1 to 19 at 9 to 27, the three at 28 to 30 and
            // white at 31.
            putInputs(keys - 5);
            // AssignLegal refuses COLM for aux buses. NO_INPUT holds its place there, so that COL1
            // is on the same key for both kinds of bus.
            isHD ? put({NO_INPUT, isAux ? NO_INPUT : COLM, COL1}) : put({COL1, COL1 + 1, COL1 + 2});
        } else if (level == 1) {
            putInputs(keys - 11);
            put({NO_INPUT, RECORDER, RECORDER + 1, RECORDER + 2, RECORDER + 3, CLEAN, isHD ? NO_INPUT : 0x80, 0x81,
                 0x82});
        } else {
            putInputs(std::min(LAST_INPUT + 1 - input, KEYS - key));
            put({NO_INPUT});
            // The last place that white and black leave free. With 32 keys and black on the left,
            // it is 30: the recorders take 2 to 17, and the sources below are set from 30
            // downwards. With 24 keys the recorders reach 29, and none of those sources fits.
            int end = isBlackLeft ? LAST - 1 : LAST - 2;
            for (int recorder = 0; recorder < RECORDERS && key < end; ++recorder)
                put({RECORDER + recorder});
            constexpr u8 OF_SD[] = {0x92, 0x91, 0x90, 0x82, 0x81, 0x80}, OF_HD[] = {0x90, COLM, 0x82, 0x81};
            for (const u8 source : isHD ? std::span<const u8>(OF_HD) : OF_SD)
                if (end > key)
                    row[end--] = source;
        }
        // Set last, because put() may have used these places too.
        row[LAST] = isBlackLeft ? WHITE : BLACK;
        if (!isBlackLeft)
            row[LAST - 1] = WHITE;
    }
}

void CAssign::layOut(std::span<u8> row, bool isBlackLeft, bool isAux)
{
    // Both layouts leave gaps, so old entries have to go first.
    std::ranges::fill(row, NO_INPUT);
    isNorvexPanel() ? layOutFixed(row, isBlackLeft) : layOutCounted(row, isBlackLeft, isAux);
}
