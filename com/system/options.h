// What hardware the mainframe has, as it told when the panel attached: a byte for each option, which is a flag, a
// count, or a bit for each unit of a group. Until then the panel offers everything.
//
//     if (CSystem::GetInstance()->MEAvailable(me)) ...

#pragma once

#include "com/core/types.h"

enum EVideoStandard : u32;

struct SystemOption {
    u8 entry, start;
    const char* name;
};
std::span<const SystemOption> sysOptionList();  // those with a meaning

class HardwareOptions {
public:
    static constexpr std::size_t COUNT = 130;

    // clang-format off
    enum Entry : u8 {
        MNTG_PROC = 9, VID_STORE = 13, PP_PRSNT = 24, MF_TYPE = 28, NUM_INPUT = 29, VRSET_ME1 = 32, AUX_1_8 = 36,
        COLBGD_1_8 = 41, COLBGD_ME = 42, KFMATTE_PP = 43, KCLNDNS_PP = 47, DVX_CHANNEL = 51, RAMREC_CHANNEL = 52,
        KEY3_FB = 54, KEY4_FB = 55, VID_STAND_1 = 57, MAX_AUX = 70, SPEC_BUS = 103, HD_KEY4 = 113,
        INPUT_SCALER_1_8 = 116, OUTPUT_SCALER_1_8 = 120, AUX_41_48 = 126,
    };
    // clang-format on

    HardwareOptions();

    u8 GetSOVecIdx(unsigned entry) const { return entry < COUNT ? sysOptions[entry] : u8{0}; }

    // --- the mainframe and its M/Es: 0 is program/preset, 4 the half M/E, which is always there ---

    bool IsNorvexMF_SD() const { return sysOptions[MF_TYPE] >> 4 == 7; }
    bool IsNorvexVO_DI() const { return sysOptions[MF_TYPE] >> 4 == 8; }  // the HD one
    bool IsNorvexMF() const { return IsNorvexMF_SD() || IsNorvexVO_DI(); }
    bool MEAvailable(u8 me) const;
    bool GetSysOptionVideoStandard(EVideoStandard standard) const;

    // --- keyers, counted from 0 ---

    bool GetSysOptionKeyFullblown(u8 me, u8 key) const
    {
        return key < 2 || (key < 4 && has(key == 2 ? KEY3_FB : KEY4_FB, me));
    }
    bool GetSysOptionHDKey4(u8 me) const { return has(HD_KEY4, me); }
    bool GetSysOptionKeyFillMatte(u8 me, u8 key) const { return has(KFMATTE_PP + me, key); }

    // --- inputs, buses and channels, counted from 0 ---

    bool GetSysOptionInput(u8 n) const { return n < sysOptions[NUM_INPUT]; }
    u8 GetSysOptionMaxAux() const { return sysOptions[MAX_AUX] < 48 ? sysOptions[MAX_AUX] : u8{48}; }
    bool GetSysOptionAuxBus(u8 n) const { return n < 40 ? has(AUX_1_8 + n / 8, n) : has(AUX_41_48 + n / 8 - 5, n); }
    bool GetSysOptionSpecBus(u8 n) const { return has(SPEC_BUS, n & 1); }
    bool GetSysOptionColbgd(u8 n) const { return has(COLBGD_1_8, n); }
    bool GetSysOptionColbgdME(u8 me) const { return has(COLBGD_ME, me); }
    bool GetSysOptionDVxChannel(u8 channel) const { return has(DVX_CHANNEL, channel); }
    bool GetSysOptionRamRecChannel(u8 channel) const { return has(RAMREC_CHANNEL, channel); }

protected:
    std::array<u8, COUNT> sysOptions{};

private:
    bool has(int entry, int unit) const { return (GetSOVecIdx(static_cast<unsigned>(entry)) >> (unit & 7) & 1) != 0; }
};
