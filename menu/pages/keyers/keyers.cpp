/*
 * Gives the keyer pages their common name, delegation and tabs, and tells them which controls fit
 * the key that is worked on. keyModeNow turns the displayed key mode, and for a preset pattern its
 * source by way of sourceGroup, into one bit of a layout, against which the pages match their
 * controls. Modes and sources are read from the parameters at each call, so nothing has to be
 * reset here when the operator goes to another key.
 */
#include "menu/pages/keyers/keyers.h"

#include "com/system/system.h"
#include "menu/controls/behaviours.h"

std::string nameOfKeyer()
{
    return std::string(nameOfME()) + " Key " + std::to_string(workedOn(Last::KEY) - FIRST_KEYER + 1);
}

const CYMPopupElement s_popupKeyDel[]{
    {"Key 1", "Key 1", 0, 32}, {"Key 2", "Key 2", 0, 33}, {"Key 3", "Key 3", 0, 34}, {"Key 4", "Key 4", 0, 35}, {},
};

// A choice button is disabled when its key can't be worked on. The loop withholds all such keys as
// well, whatever the kind of control.
const Behaviour worksOnKeyer{
    .show =
        [](Look& look, const Control& control) {
            showWorkedOn(look, control, Last::KEY);
            look.disabled |= control.kind == Kind::choice && !canWorkOnKeyer(static_cast<u8>(control.number));
            for (u8 keyer = FIRST_KEYER; keyer <= LAST_KEYER; ++keyer)
                if (!canWorkOnKeyer(keyer))
                    look.withheld.push_back(keyer);
        },
    .choose = worksOn<Last::KEY>.choose,
};

bool isAmericanized() { return CSystem::GetInstance()->IsAmericanizedKey(); }
bool isStandard() { return !isAmericanized(); }

bool isPresetPattern()
{
    // Only the bits above the lower four decide, so the modes 0x60 to 0x6F all count: 0x62 >> 4 is
    // 6.
    constexpr int PATTERN = 6;
    return CYMParameter(key(CKey::KeyModeDisplay)).GetIntValue() >> 4 == PATTERN;
}

int keyModeNow()
{
    struct Mode {
        int display;
        EKeyModeGroup group;
        CKey::Kw levels;  // clip and gain, or clip high and low
    };
    constexpr Mode modes[]{
        {0x10, chroma, CKey::CDChromaKey},        {0x20, luminance, CKey::CDLuminanceKey},
        {0x22, linear, CKey::CDLuminanceKey},     {0x30, additive, CKey::CDAdditiveKey},
        {0x32, fixedLinear, CKey::CDAdditiveKey},
    };
    const int display = CYMParameter(key(CKey::KeyModeDisplay)).GetIntValue();
    // The whole code has to match. 0x20 gives luminance, which is 1, or 1 << 5 = 0x20 when its
    // levels are clip high and low. A code that isn't listed is a preset pattern or unnamed.
    for (const auto& [code, group, levels] : modes)
        if (code == display)
            return CYMParameter(key(levels)).GetBoolValue() ? highAndLow(group) : group;
    return isPresetPattern() ? sourceGroup(CYMParameter(key(CKey::PresetPatternType)).GetIntValue()) : unnamed;
}

int sourceGroup(int source)
{
    switch (source) {
    case 4:
        return keyerWipe;
    case 16:
        return mainWipe1;
    case 17:
        return mainWipe2;
    case 5:
    case 6:
        return utilityBus;
    default:
        return box;
    }
}

// clang-format off
const Page CYMenuEditKeyTabs{
    .titleNow = [] { return nameOfKeyer() + " - "; },
    .controls = {
        tab({10, 400}, "Mode", MID_KEY_MODE),
        tab({100, 400}, "Priority\nMisc", MID_KEY_PRIORITY_MISC),
        tab({190, 400}, "Mask", MID_KEY_MASK),
        tab({280, 400}, "Mattes", MID_KEY_MATTES),
        tab({370, 400}, "Freeze", MID_KEY_FREEZE),
    },
};

const Page CYMenuEditKeyBase{
    .base = &CYMenuEditKeyTabs,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupKeyDel).as(worksOnKeyer)}},
    },
};
