#include "com/system/options.h"

#include "com/core/video_standard.h"

#include <algorithm>

std::span<const SystemOption> sysOptionList()
{
    // clang-format off
    static constexpr SystemOption list[] = {
        {0, 1, "PP_WIPE1"}, {1, 1, "PP_WIPE2"}, {2, 1, "ME1_WIPE1"}, {3, 1, "ME1_WIPE2"}, {4, 1, "ME2_WIPE1"},
        {5, 1, "ME2_WIPE2"}, {6, 1, "ME3_WIPE1"}, {7, 1, "ME3_WIPE2"}, {8, 1, "INP_EXTEN"}, {9, 1, "MNTG_PROC"},
        {10, 1, "UNUSED1"}, {11, 1, "UNUSED2"}, {12, 1, "UNUSED3"}, {13, 1, "VID_STORE"}, {14, 1, "TXT_STORE"},
        {15, 1, "CKEY1_PP"}, {16, 1, "CKEY1_ME1"}, {17, 1, "CKEY1_ME2"}, {18, 1, "CKEY1_ME3"}, {19, 1, "UNUSED4"},
        {20, 1, "CKEY2_PP"}, {21, 1, "CKEY2_ME1"}, {22, 1, "CKEY2_ME2"}, {23, 1, "CKEY2_ME3"}, {24, 1, "PP__PRSNT"},
        {25, 1, "ME1_PRSNT"}, {26, 1, "ME2_PRSNT"}, {27, 1, "ME3_PRSNT"}, {28, 0, "MF_TYPE"}, {29, 90, "NUM_INPUT"},
        {30, 1, "TALLY"}, {31, 1, "ATL"}, {32, 1, "VRSET_ME1"}, {33, 1, "VRSET_ME2"}, {34, 1, "VRSET_ME3"},
        {35, 1, "ME_COUPLE"}, {36, 255, "AUX_1_8"}, {37, 255, "AUX_9_16"}, {38, 255, "AUX_17_24"},
        {39, 255, "AUX_25_32"}, {40, 255, "AUX_33_40"}, {41, 7, "COLBGD_1_8"}, {42, 15, "COLBGD_ME"},
        {43, 15, "KFMATTE_PP"}, {44, 15, "KFMATTE_ME1"}, {45, 15, "KFMATTE_ME2"}, {46, 15, "KFMATTE_ME3"},
        {47, 15, "KCLNDNS_PP"}, {48, 15, "KCLNDNS_ME1"}, {49, 15, "KCLNDNS_ME2"}, {50, 15, "KCLNDNS_ME3"},
        {51, 15, "DVX_CHANNEL"}, {52, 63, "RAMREC_CHANNEL"}, {53, 14, "SHADOW_STORE"}, {54, 15, "KEY3_FB"},
        {55, 15, "KEY4_FB"}, {56, 15, "KEY5_RETURN"}, {57, 255, "VID_STAND_1"}, {58, 255, "VID_STAND_2"},
        {59, 255, "VID_STAND_3"}, {60, 255, "VID_STAND_4"}, {61, 15, "FORMAT_4_3"}, {62, 1, "GENLOCK_INP_AD"},
        {63, 1, "TITLE_CCROSS"}, {64, 255, "PHAS_BYP_1_8"}, {65, 255, "PHAS_BYP_9_16"}, {66, 255, "PHAS_BYP_17_24"},
        {67, 255, "PHAS_BYP_25_32"}, {68, 255, "PHAS_BYP_33_40"}, {69, 1, "AUX_BUS_CORR"}, {70, 48, "MAX_AUX"},
        {71, 1, "AUX_OUT_8BIT"}, {72, 15, "ME_OUT_8BIT"}, {73, 1, "OFFSET_TRANSI"}, {74, 1, "BOX_SOFTNESS"},
        {75, 1, "AUX_BLANKING"}, {95, 1, "LAYERED_MODE"}, {96, 1, "ME_OUTPUT_CONFIG"}, {98, 1, "TRANS_BORDER"},
        {103, 1, "SPEC_BUS"}, {113, 0, "HD_KEY4"}, {116, 255, "INPUT_SCALER_1_8"}, {117, 255, "INPUT_SCALER_9_16"},
        {118, 255, "INPUT_SCALER_17_24"}, {119, 255, "INPUT_SCALER_25_32"}, {120, 255, "OUTPUT_SCALER_1_8"},
        {121, 255, "OUTPUT_SCALER_9_16"}, {126, 255, "AUX_41_48"}, {127, 255, "PHAS_BYP_41_48"},
    };
    // clang-format on
    return list;
}

HardwareOptions::HardwareOptions()
{
    for (const SystemOption& option : sysOptionList())
        sysOptions[option.entry] = option.start;
}

bool HardwareOptions::MEAvailable(u8 me) const
{
    const int sections = sysOptions[MF_TYPE] & 15;
    if (me >= CD_HALF_ME)
        return me == CD_HALF_ME;
    return me < (sections == 0 ? 4 : sections) && sysOptions[PP_PRSNT + me] != 0;
}

// A bit for each standard, in this order.
bool HardwareOptions::GetSysOptionVideoStandard(EVideoStandard standard) const
{
    static constexpr u32 BITS[] = {0,  1,  2,  37, 38, 36, 174, 206, 172, 204, 45,
                                   77, 46, 78, 44, 76, 13, 14,  12,  10,  8,   258};
    const auto place = static_cast<int>(std::ranges::find(BITS, u32{standard}) - BITS);
    return place < std::ssize(BITS) && has(VID_STAND_1 + place / 8, place);
}
