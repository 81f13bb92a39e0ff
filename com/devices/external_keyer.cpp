#include "com/devices/external_keyer.h"

#include "com/core/text.h"
#include "com/devices/device_port.h"
#include "platform/io/io.h"

#include <tuple>

const KeywordTable& CExternKey::keywords()
{
    using T = TExternKey;
    using E = TExternKeyEnvironment;
    static constexpr Rule level = range(0, 4095), around = range(-2048, 2047), hue = range(-32768, 32767, wraps),
                          auxBus = range(0, 48), returned = range(0, 96);
    static constexpr u32 keyModes[] = {1, 2, 3}, inputModes[] = {0, 1, 2, 4},
                         keyModeDisplays[] = {0x10, 0x11, 0x12, 0x20, 0x21, 0x22, 0x23, 0x30, 0x31, 0x40, 0x50, 0x60};
    static constexpr auto backgrounds = [] {  // the buses of the switcher, and its special ones
        std::array<u32, 47> all{};
        for (u32 i = 0; i < all.size(); ++i)
            all[i] = i < 39 ? i : i + 41;
        return all;
    }();
    // clang-format off
    static constexpr Keyword rows[] = {
        {0,                    noEffect('O')},
        {KeyMode,              AT(T, keyMode),              oneOf(keyModes, wraps).keptIn(15), 2},
        {FillSource,           AT(T, fillSource),           input()},
        {KeySource,            AT(T, keySource),            input()},
        {CoupledMode,          AT(T, coupledMode),          range(0, 2)},
        {ForegroundFade,       AT(T, fgdFade),              onOff},
        {KeyInvert,            AT(T, keyInvert),            onOff},
        {KeyOpacity,           AT(T, keyOpacity),           level, 4095},
        {FillMatteOn,          AT(T, fillMatte),            onOff},
        {KeyPreview,           AT(T, keyPreview),           range(0, 2, wraps)},
        {KeyModeDisplay,       AT(T, keyModeDisplay),       oneOf(keyModeDisplays), 0x20, {silent}},
        {Hue,                  AT(T, hue),                  hue},
        {Chroma,               AT(T, chroma),               level},
        {DynaLuminance,        AT(T, luminance),            level},
        {ClipAddKey,           AT(T, clip[0]),              level, 2048},
        {GainAddKey,           AT(T, gain[0]),              level},
        {ClipLumKey,           AT(T, clip[1]),              level, 2048},
        {GainLumKey,           AT(T, gain[1]),              level},
        {ClipChrKey,           AT(T, clip[2]),              level, 2048},
        {GainChrKey,           AT(T, gain[2]),              level},
        {KeyReset,             noEffect('O')},
        {ColFill1Hue,          AT(T, matteHue),             hue},
        {ColFill1Chroma,       AT(T, matteChroma),          level},
        {ColFill1Lum,          AT(T, matteLum),             level},
        {MaskOn,               AT(T, maskOn),               onOff},
        {MaskInvert,           AT(T, maskInvert),           onOff},
        {MaskPosH,             AT(T, maskPosH),             around},
        {MaskPosV,             AT(T, maskPosV),             around},
        {MaskLeft,             AT(T, maskLeft),             around},
        {MaskRight,            AT(T, maskRight),            around},
        {MaskTop,              AT(T, maskTop),              around},
        {MaskBottom,           AT(T, maskBottom),           around},
        {MaskBoxReset,         noEffect('O')},
        {MaskBoxCenter,        noEffect('O')},
        {PortNumber,           AT(E, portNumber),           range(0, 15, wraps)},
        {ExtKeyerType,         TEXT(E, type),               text(), "None", onlyProtocol},
        {AuxBusKey,            AT(E, auxBusKey),            auxBus},
        {AuxBusFill,           AT(E, auxBusFill),           auxBus},
        {BgdSource,            AT(E, bgdSource),            oneOf(backgrounds, wraps), 0, {silent}},
        {ReturnProgram,        AT(E, returnProgram),        returned},
        {ReturnPreset,         AT(E, returnPreset),         returned},
        {TallyExtern,          AT(E, tallyExtern),          onOff, 1},
        {OptionMask,           AT(E, optionMask),           onOff},
        {OptionWipe,           AT(E, optionWipe),           onOff},
        {OptionFillMatte,      AT(E, optionFillMatte),      onOff},
        {OptionChromaKey,      AT(E, optionChromaKey),      onOff},
        {OptionKeyOpacity,     AT(E, optionKeyOpacity),     onOff},
        {OptionFtbExtAutoOnly, AT(E, optionFtbExtAutoOnly), onOff, 1},
        {OptionKeyExtAutoOnly, AT(E, optionKeyExtAutoOnly), onOff},
        {Tkx208InpCfg,         AT(E, inputMode),            oneOf(inputModes, wraps)},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, E>(), rows, Tkx208InpCfg, usual, byRecord, refusedOnConsole);
    return table;
}

void CExternKey::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == 0 || msg.kw == KeyMode)
        traceFrom(3, "CExternKey::DriveLampKeyMode - Mode=%02x\n", record<TExternKey>().keyMode);
}

// A memory may be recalled without its crosspoints.
int CExternKey::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    constexpr unsigned WITHOUT_CROSSPOINTS = 2;
    TExternKey& key = record<TExternKey>();
    const auto [fill, source, coupled] = std::tuple(key.fillSource, key.keySource, key.coupledMode);
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    if ((modifiers & WITHOUT_CROSSPOINTS) != 0) {
        traceFrom(1, "xptDisabled\n");
        key.fillSource = fill;
        key.keySource = source;
        key.coupledMode = coupled;
    }
    return count;
}

bool CExternKey::OnShowState()
{
    const TExternKey& k = record<TExternKey>();
    const TExternKeyEnvironment& e = record<TExternKeyEnvironment>();
    const auto hex = [](int value) { return static_cast<unsigned>(value) & 0xFFFF; };
    io::printf("\n----------------- ExtDsk state ----------------------"
               "\n----------------- Operational -----------------------"
               "\n KeyMode = %02x, KeyModeDisp = %02x, Coupled   = %02x, Opac  =%04x"
               "\n Fill = %08x, Key = %08x, FgdFade = %02x, Invert = %02x, Preview = %02x",
               k.keyMode, k.keyModeDisplay, k.coupledMode, hex(k.keyOpacity), k.fillSource.number(),
               k.keySource.number(), k.fgdFade, k.keyInvert, k.keyPreview);
    io::printf(
        "\n Matte = %02x, Hue = %04x, Chroma = %04x, Lum = %04x\n ChromaKey Hue = %04x, Chroma = %04x, Lum = %04x"
        "\n Clip = %04x %04x %04x, Gain = %04x %04x %04x",
        k.fillMatte, hex(k.matteHue), hex(k.matteChroma), hex(k.matteLum), hex(k.hue), hex(k.chroma), hex(k.luminance),
        hex(k.clip[0]), hex(k.clip[1]), hex(k.clip[2]), hex(k.gain[0]), hex(k.gain[1]), hex(k.gain[2]));
    io::printf(
        "\n Mask = %02x, Invert = %02x, H = %04x, V = %04x, Left = %04x, Right = %04x, Top = %04x, Bottom = %04x",
        k.maskOn, k.maskInvert, hex(k.maskPosH), hex(k.maskPosV), hex(k.maskLeft), hex(k.maskRight), hex(k.maskTop),
        hex(k.maskBottom));
    const auto type = textIn(e.type);
    io::printf("\n\n----------------- Environment -----------------------\n Type = %.*s, Port = %02x, AuxKey = %02x, "
               "AuxFill = %02x\n BgdSource = %02x, ReturnPgm = %02x, ReturnPst = %02x, TallyExtern = %02x",
               static_cast<int>(type.size()), type.data(), e.portNumber, e.auxBusKey, e.auxBusFill, e.bgdSource,
               e.returnProgram, e.returnPreset, e.tallyExtern);
    io::printf("\n Options: Mask = %02x, Wipe = %02x, FillMatte = %02x, ChromaKey = %02x, KeyOpacity = %02x, "
               "FtbExtAutoOnly = %02x, KeyExtAutoOnly = %02x\n Tkx208InpCfg = %02x, tkx208KeyModeAuto = %02x\n",
               e.optionMask, e.optionWipe, e.optionFillMatte, e.optionChromaKey, e.optionKeyOpacity,
               e.optionFtbExtAutoOnly, e.optionKeyExtAutoOnly, e.inputMode, e.keyModeAuto);
    return true;
}
