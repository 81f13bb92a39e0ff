#include "panel/hardware/model.h"

#include <algorithm>

static constexpr PanelKeys MODELS[] = {
    {16, 4, 32}, {17, 4, 24}, {18, 4, 32}, {19, 4, 24}, {20, 3, 32}, {21, 3, 24}, {22, 2, 32}, {23, 2, 24},
    {24, 2, 28}, {25, 2, 28}, {26, 1, 16}, {28, 2, 16}, {30, 2, 24}, {31, 3, 32}, {0, 4, 0},
};

const PanelKeys& panelKeys()
{
    const auto found = std::ranges::find(MODELS, panelModel(), &PanelKeys::model);
    return found != std::end(MODELS) ? *found : std::end(MODELS)[-1];
}
