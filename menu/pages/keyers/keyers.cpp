#include "menu/pages/keyers/keyers.h"

#include "menu/controls/behaviours.h"
#include "menu/pages/home/identifiers.h"
#include "menu/widgets/popup.h"

namespace {

constexpr int HALF_ME = 4;

constexpr CYMPopupElement s_popupKeyDel[]{
    {"Key 1", "Key 1", 0, 32}, {"Key 2", "Key 2", 0, 33}, {"Key 3", "Key 3", 0, 34}, {"Key 4", "Key 4", 0, 35}, {},
};

std::string keyerName()
{
    constexpr const char* s_meNames[]{"PP", "ME1", "ME2", "ME3", "MEh"};
    return std::string(s_meNames[workedOn(Last::ME)]) + " Key " + std::to_string(workedOn(Last::KEY) - 31) + " - ";
}

constexpr Behaviour notOnMEh{.show = [](Look& tab, const Control&) { tab.disabled |= workedOn(Last::ME) == HALF_ME; }};
constexpr Behaviour notForPatterns{.show = [](Look& tab, const Control&) {
    constexpr int PATTERN = 6;
    tab.disabled |=
        workedOn(Last::ME) == HALF_ME || CYMParameter(key(CKey::KeyModeDisplay)).GetIntValue() >> 4 == PATTERN;
}};

}  // namespace

// clang-format off
const Page CYMenuEditKeyBase{
    .titleNow = keyerName,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupKeyDel).as(worksOn<Last::KEY>)}},
        tab({10, 400}, "Mode", MID_KEY_MODE),
        tab({100, 400}, "Priority\nMisc", MID_KEY_PRIORITY_MISC),
        tab({190, 400}, "Mask", MID_KEY_MASK).as(notForPatterns),
        tab({280, 400}, "Mattes", MID_KEY_MATTES),
        tab({370, 400}, "Freeze", MID_KEY_FREEZE).as(notOnMEh),
    },
};
