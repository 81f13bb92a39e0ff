/*
 * Ties the keywords of a key to the fields of one TKey record and carries out those that a row
 * alone can't. Where a keyword has more than one row, the rows for a variant come before the
 * general one, so the same number can mean another field or range there. toggleFreeze and
 * matchSelectivity change the record directly, settleFloat and checkFloat correct a single value,
 * and confirmMemory passes the request to the panel. OnShowState prints the same record, first the
 * two colour generators as raw bytes and then the other fields by name.
 */
#include "com/model/keyer.h"

#include "com/core/panel.h"
#include "platform/io/io.h"

#include <algorithm>

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CKey::keywords()
{
    using T = TKey;
    // Most numbers in the table use one of these four rules. level is one-sided, from 0 to 4095,
    // and around is signed about zero. turning has the span of around but wraps, and is used for
    // angles and positions that have no end stop. hue is turning with a further limit on what is
    // kept, so a change to turning changes the hues too.
    static constexpr Rule level = range(0, 4095), around = range(-2048, 2047), turning = range(-2048, 2047, wraps),
                          hue = turning.keptUpTo(4095);
    // A starting value has to be in the list of its row. That is why 4 stands at the end of
    // norvexMasks, out of order: the norvex rows for the preset pattern, the mask and the inhibit
    // mask all start there. keyModeDisplays has gaps, for instance none between 0x23 and 0x30, so
    // it can't be replaced by a range.
    static constexpr u32 keyModes[] = {1, 2, 3, 4, 5, 6}, alignModes[] = {0, 1, 2, 3, 4, 5}, outputModes[] = {0, 1, 2},
                         washSources[] = {0, 1, 2}, masks[] = {0, 1, 2, 3, 4}, norvexMasks[] = {5, 6, 15, 16, 17, 4},
                         norvexFloats[] = {0, 5, 6, 16, 17, 4},
                         keyModeDisplays[] = {0x10, 0x11, 0x12, 0x20, 0x21, 0x22, 0x23,
                                              0x30, 0x31, 0x32, 0x33, 0x40, 0x50, 0x60};
    // norvex marks the rows of the whole variant, sd and hd those that depend on the format as
    // well. AutoCurSize needs all the distinctions: 63 to 263 starting at 263 for sd, 60 to 220
    // starting at 60 for hd, and 1 to 512 starting at 100 for other keys.
    static constexpr Special norvex{.on = NORVEX_MF}, sd{.on = NORVEX_SD}, hd{.on = NORVEX_HD};
    // Both colour generators use this for their general float row. The range there is 0 to 3 and
    // so lets a 2 in; settleFloat turns it into 1 once it is in the record, and checkFloat does
    // the same when the record is checked.
    static constexpr Special floating{.check = call<&CKey::checkFloat>, .then = call<&CKey::settleFloat>};
    // The secondary hue lies there, and has a check of its own.
    static constexpr Special sharesField{.on = NORVEX_MF, .check = unchecked};
    // clang-format off
    static constexpr Keyword rows[] = {
        {KeyMode,                AT(T, keyMode),                   oneOf(keyModes, wraps).keptIn(15), 2, {silent}},  // its variant is in the high bits
        {FillSource,             AT(T, fillSource),                input(plainInputs),        0,    {marked}},
        {KeySource,              AT(T, keySource),                 input(plainInputs),        0,    {marked}},
        {CoupledMode,            AT(T, coupledMode),               range(0, 2),               2},
        {ForegroundFade,         AT(T, fgdFade),                   onOff},
        {BorderOn,               AT(T, borderOn),                  onOff},
        {BorderType,             AT(T, borderType),                range(0, 4)},
        {BorderOpacity,          AT(T, borderOpacity),             level,                     4095},
        {BorderPosition,         AT(T, borderPosition),            turning},
        {ShadStorePosH,          AT(T, shadStorePosH),             around},
        {ShadStorePosV,          AT(T, shadStorePosV),             around},
        {KeyInvert,              AT(T, keyInvert),                 onOff},
        {KeyOpacity,             AT(T, keyOpacity),                level,                     4095},
        {FillMatte,              AT(T, fillMatte),                 onOff},
        {KeyColor3D,             AT(T, outputMode),                oneOf(outputModes, wraps), 0,    {silent, NORVEX_MF}},
        {KeyColor3D,             AT(T, keyColor3d),                onOff},
        {ColorCancel1,           AT(T, colorCancel1),              onOff,                     0,    norvex},
        {ColorCancel1,           AT(T, colorCancel1),              onOff,                     1},
        {ColorCancel2,           AT(T, colorCancel2),              onOff,                     0,    norvex},
        {ColorCancel2,           AT(T, colorCancel2),              onOff,                     1},
        {DynColorCancel,         AT(T, frameStoreReadoutMode),     range(0, 2, wraps),        0,    norvex},
        {DynColorCancel,         AT(T, dynColorCancel),            onOff},
        {KeyPreview,             AT(T, keyPreview),                range(0, 2, wraps)},
        {NoiseReductionOn, {.on = NORVEX_MF, .actuate = call<&CKey::toggleFreeze>}},
        {NoiseReductionOn,       AT(T, noiseReductionOn),          onOff,                     1},
        {DynThreshold,           AT(T, norvexThreshold),           hue,                       0,    norvex},
        {DynThreshold,           AT(T, dynThreshold),              level},
        {BorderWidth,            AT(T, borderWidth),               level,                     1024},
        {VideoInBorderOn,        AT(T, videoInBorderOn),           onOff},
        {SShapingMode,           AT(T, sShapingMode),              range(0, 2, wraps)},
        {KeyModeDisplay,         AT(T, keyModeDisplay),            oneOf(keyModeDisplays),    0x20},
        {Hue,                    AT(T, hue),                       hue},
        {Chroma,                 AT(T, chroma),                    level},
        {DynaLuminance,          AT(T, luminance[0]),              level},
        {FgdFadeLuminance,       AT(T, luminance[1]),              level},
        {CDAdditiveKey,          AT(T, cleanDens[0]),              onOff},
        {CleanupAddKey,          AT(T, cleanup[0]),                level},
        {DensityAddKey,          AT(T, density[0]),                level},
        {ClipAddKey,             AT(T, clip[0]),                   level,                     2048},
        {GainAddKey,             AT(T, gain[0]),                   level},
        {CDLuminanceKey,         AT(T, cleanDens[1]),              onOff},
        {CleanupLumKey,          AT(T, cleanup[1]),                level},
        {DensityLumKey,          AT(T, density[1]),                level},
        {ClipLumKey,             AT(T, clip[1]),                   level,                     2048},
        {GainLumKey,             AT(T, gain[1]),                   level},
        {CDChromaKey,            AT(T, cleanDens[2]),              onOff,                     1},
        {CleanupChrKey,          AT(T, cleanup[2]),                level},
        {DensityChrKey,          AT(T, density[2]),                level},
        {ClipChrKey,             AT(T, clip[2]),                   level,                     2048},
        {GainChrKey,             AT(T, gain[2]),                   level},
        {KeyColorSelY,           AT(T, keyColorSelY),              level,                     0,    norvex},
        {KeyColorSelY,           AT(T, keyColorSelY),              level,                     2048},
        {SelChroma,              AT(T, selChroma),                 level},
        {SelDuoOn,               AT(T, selDuoOn),                  onOff},
        {SelMatch, {.on = OTHER_MF, .actuate = call<&CKey::matchSelectivity>}},
        {MainSelLeft,            AT(T, selLeft[0]),                level},
        {MainSelRight,           AT(T, selRight[0]),               level},
        {MainSelY,               AT(T, selY[0]),                   level,                     0,    sharesField},
        {MainSelY,               AT(T, selY[0]),                   level},
        {InnerSelLeft,           AT(T, selLeft[1]),                level},
        {InnerSelRight,          AT(T, selRight[1]),               level},
        {InnerSelY,              AT(T, selY[1]),                   level},
        {OuterSelLeft,           AT(T, selLeft[2]),                level},
        {OuterSelRight,          AT(T, selRight[2]),               level},
        {OuterSelY,              AT(T, selY[2]),                   level},
        {PSSOn,                  AT(T, pssOn),                     onOff},
        {PSSPos,                 AT(T, pssPos),                    around},
        {PSSSize,                AT(T, pssSize),                   around},
        {PSSSoft,                AT(T, pssSoft),                   level},
        {PresetPatternType,      AT(T, presetPatternType),         oneOf(norvexMasks, wraps), 4,    norvex},
        {PresetPatternType,      AT(T, presetPatternType),         oneOf(masks, wraps),       4},
        {FlareSuppressionOn,     AT(T, flareSuppressionOn),        onOff,                     0,    norvex},
        {FlareSuppression,       AT(T, flareSuppression),          level,                     2048, norvex},
        {SecondaryHue,           AT(T, selY[0]),                   hue,                       0,    norvex},
        {SelectivityChromaSecondary, AT(T, selChromaSecondary),    level,                     0,    norvex},
        {ChromaSecondary,        AT(T, selY[1]),                   level,                     0,    norvex},
        {LumSecondary,           AT(T, selY[2]),                   level,                     0,    norvex},
        {KeyMemorySave, {.actuate = call<&CKey::confirmMemory>}},
        {KeyMemoryOn,            AT(T, keyMemoryOn),               onOff},
        {AnalogBlank,            AT(T, analogBlank),               onOff},
        {AutoAlign,              AT(T, autoAlign),                 oneOf(alignModes)},
        {AutoCurPosH,            AT(T, autoCurPosH),               around},
        {AutoCurPosV,            AT(T, autoCurPosV),               around},
        {AutoCurSize,            AT(T, autoCurSize),               range(63, 263),            263,  sd},
        {AutoCurSize,            AT(T, autoCurSize),               range(60, 220),            60,   hd},
        {AutoCurSize,            AT(T, autoCurSize),               range(1, 512),             100},
        {CoringOn,               AT(T, coringOn),                  onOff,                     0,    norvex},
        {Coring,                 AT(T, coring),                    level,                     2048, norvex},
        {FringeOn,               AT(T, noiseReductionOn),          onOff,                     0,    norvex},
        {Fringe,                 AT(T, fringe),                    level,                     2048, norvex},
        {ChromakeyShadowOn,      AT(T, shadowClipGainDensOn),      onOff},
        {ChromakeyShadowClip,    AT(T, selRight[0]),               level,                     2048, norvex},
        {ChromakeyShadowGain,    AT(T, selRight[1]),               level,                     2048, norvex},
        {ChromakeyShadowDensity, AT(T, selRight[2]),               level,                     2048, norvex},
        {PresetPatternSize,      AT(T, presetPatternSize),         level,                     1024, norvex},
        {PresetPatternBorderSoftSymmetry, AT(T, presetPatternBorderSoftSymmetry), around},
        {ColFillLimit,           AT(T, fillColGen.limit),          level,                     4095},
        {ColFillLimitOn,         AT(T, fillColGen.limitOn),        onOff,                     1},
        {ColFillFloat,           AT(T, fillColGen.floating),       oneOf(norvexFloats, wraps), 0,   norvex},
        {ColFillFloat,           AT(T, fillColGen.floating),       range(0, 3),               0,    floating},
        {ColFillSoft,            AT(T, fillColGen.soft),           level},
        {ColFillPosition,        AT(T, fillColGen.position),       around,                    256,  norvex},
        {ColFillPosition,        AT(T, fillColGen.position),       around},
        {ColFillAngle,           AT(T, fillColGen.angle),          turning},
        {ColFill1Hue,            AT(T, fillColGen.col1Hue),        hue,                       {-2048, 1024}},
        {ColFill1Chroma,         AT(T, fillColGen.col1Chroma),     level,                     2048},
        {ColFill1Lum,            AT(T, fillColGen.col1Lum),        level,                     1536},
        {ColFill1Illegal,        AT(T, fillColGen.col1Illegal),    range(0, 2)},
        {ColFill2Hue,            AT(T, fillColGen.col2Hue),        hue,                       {-1536, 1024}},
        {ColFill2Chroma,         AT(T, fillColGen.col2Chroma),     level,                     2048},
        {ColFill2Lum,            AT(T, fillColGen.col2Lum),        level,                     1536},
        {ColFill2Illegal,        AT(T, fillColGen.col2Illegal),    range(0, 2)},
        {ColBorderLimit,         AT(T, borderColGen.limit),        level,                     4095},
        {ColBorderLimitOn,       AT(T, borderColGen.limitOn),      onOff,                     1},
        {ColBorderFloat,         AT(T, borderColGen.floating),     oneOf(norvexFloats, wraps), 0,   norvex},
        {ColBorderFloat,         AT(T, borderColGen.floating),     range(0, 3),               0,    floating},
        {ColBorderSoft,          AT(T, borderColGen.soft),         level},
        {ColBorderPosition,      AT(T, borderColGen.position),     level,                     1024, norvex},
        {ColBorderPosition,      AT(T, borderColGen.position),     around},
        {ColBorderlAngle,        AT(T, borderColGen.angle),        around,                    0,    norvex},
        {ColBorderlAngle,        AT(T, borderColGen.angle),        turning},
        {ColBorder1Hue,          AT(T, borderColGen.col1Hue),      hue,                       {-2048, 1024}},
        {ColBorder1Chroma,       AT(T, borderColGen.col1Chroma),   level,                     1536},
        {ColBorder1Lum,          AT(T, borderColGen.col1Lum),      level,                     2048},
        {ColBorder1Illegal,      AT(T, borderColGen.col1Illegal),  range(0, 2)},
        {ColBorder2Hue,          AT(T, borderColGen.col2Hue),      hue,                       {-1536, 1024}},
        {ColBorder2Chroma,       AT(T, borderColGen.col2Chroma),   level,                     2560},
        {ColBorder2Lum,          AT(T, borderColGen.col2Lum),      level,                     512},
        {ColBorder2Illegal,      AT(T, borderColGen.col2Illegal),  range(0, 2)},
        {ColorBorderWashSource1, AT(T, borderColGen.washSource1),  oneOf(washSources, wraps)},
        {ColorBorderWashSource2, AT(T, borderColGen.washSource2),  oneOf(washSources, wraps)},
        {MaskOn,                 AT(T, maskOn),                    onOff},
        {MaskType,               AT(T, maskType),                  oneOf(norvexMasks),        4,    norvex},
        {MaskType,               AT(T, maskType),                  oneOf(masks),              1},
        {MaskInvert,             AT(T, maskInvert),                onOff},
        {MaskForcedFgd,          AT(T, forcedFgd),                 onOff},
        {MaskPreview,            AT(T, maskPreview),               onOff},
        {MaskPosH,               AT(T, maskPosH),                  around},
        {MaskPosV,               AT(T, maskPosV),                  around},
        {MaskLeft,               AT(T, maskLeft),                  around,                    -512},
        {MaskRight,              AT(T, maskRight),                 around,                    512},
        {MaskTop,                AT(T, maskTop),                   around,                    512},
        {MaskBottom,             AT(T, maskBottom),                around,                    -512},
        {MaskBoxSoftOn,          AT(T, maskBoxSoftOn),             onOff},
        {MaskBoxSoft,            AT(T, maskBoxSoft),               level},
        {ForceMaskOpacity,       AT(T, dynThreshold),              level,                     4095, norvex},
        {InhibitMaskOn,          AT(T, inhibitMaskOn),             onOff,                     0,    norvex},
        {InhibitMaskType,        AT(T, inhibitMaskType),           oneOf(norvexMasks),        4,    norvex},
        {InhibitMaskInvert,      AT(T, inhibitMaskInvert),         onOff,                     0,    norvex},
        {DpmOn,                  AT(T, dpmOn),                     onOff,                     0,    norvex},
        {UseDpmSource,           AT(T, useDpmSource),              onOff,                     0,    norvex},
        {InhibitMaskSoftOn,      AT(T, inhibitMaskSoftOn),         onOff,                     0,    norvex},
        {ForceMaskSoftOn,        AT(T, forceMaskSoftOn),           onOff,                     0,    norvex},
        {InhibitMaskSoft,        AT(T, selLeft[1]),                level,                     0,    norvex},
        {InhibitMaskOpacity,     AT(T, selLeft[2]),                level,                     4095, norvex},
        {ForceMaskSize,          AT(T, forceMaskSize),             level,                     0,    norvex},
        {InhibitMaskSize,        AT(T, selLeft[0]),                level,                     0,    norvex},
    };
    // clang-format on
    static constexpr Refusal refusal{Refusal::inLog, "Keyword not supported", "...%s \n  ...CD=0x%x CO=0x%x KW=0x%x\n"};
    // Several fields serve two keywords, so a change to one row's field or range has to be weighed
    // against the other. selLeft holds the left selectivities, and for norvex the size, softness
    // and opacity of the inhibit mask. selRight holds the right ones or the clip, gain and density
    // of the shadow, and selY[0] is MainSelY or SecondaryHue. dynThreshold also serves
    // ForceMaskOpacity, and noiseReductionOn also serves FringeOn. The refusal text takes a string
    // and three numbers, in that order.
    static constexpr KeywordTable table(records<T>(), rows, InhibitMaskSize, unmarked, allOperational, refusal);
    return table;
}

// --- special keywords --------------------------------------------------------------------------------------------

// Fill and key are frozen together, and released together.
void CKey::toggleFreeze(CVideoObjectMsg&, const Keyword&)
{
    // The message carries no wanted state that is looked at: each call goes on from what the
    // record holds. The two flags are those that the ColorCancel keywords set one by one, so they
    // may differ when this is called.
    TKey& key = record<TKey>();
    // The condition is worked out before either flag is written, and both get the same result. 0
    // and 0 become 1 and 1, a mixed 1 and 0 also becomes 1 and 1, and only 1 and 1 become 0 and 0.
    // So a key that is half frozen is frozen fully first.
    key.colorCancel1 = key.colorCancel2 = key.colorCancel1 == 0 || key.colorCancel2 == 0;
}

// The record isn't changed here, and neither the message nor the row is read; the panel does the
// rest.
void CKey::confirmMemory(CVideoObjectMsg&, const Keyword&) { thePanel->confirmKeyMemory(); }

// Copies the main selectivity to the inner one, the outer one, or both.
void CKey::matchSelectivity(CVideoObjectMsg& msg, const Keyword&)
{
    // The row for this step is limited to OTHER_MF, and that limit matters. In a norvex key the
    // inner and outer places of the same arrays hold values of the inhibit mask, the shadow and
    // the secondary colour, which the copy would overwrite.
    TKey& key = record<TKey>();
    u8 target = 0;
    // Without a target byte, or in a key mode other than chroma key, nothing is copied and no
    // feedback is marked. The message isn't refused in either case; it simply has no effect.
    if (!Reader(msg.data).take(target) || key.keyMode != CHROMA_KEY)
        return;
    // Place 1 is the inner selectivity and place 2 the outer one. Target 0 takes both, 1 the
    // inner, and everything from 2 up the outer, since min(7, 2) is 2. Place 0 is left out because
    // it is the main one, the source of the copy.
    for (const int place : {1, 2}) {
        if (target != 0 && std::min<int>(target, 2) != place)
            continue;
        // The list holds pointers to the arrays, so the assignment reaches the record and not a
        // copy. One pass sets left, right and Y of the same place from their main values.
        for (auto* const values : {&key.selLeft, &key.selRight, &key.selY})
            (*values)[place] = (*values)[0];
        // The copy goes past the keywords of the places it changes, so their feedback bits are set
        // by hand. The sum relies on the numbering: the inner keywords must lie 3 above the main
        // ones and the outer ones 6 above, in the order left, right, Y. A keyword put in between
        // would mark the wrong bits.
        for (const int kw : {MainSelLeft, MainSelRight, MainSelY})
            feedbackBits.Set(kw + 3 * place);
    }
}

// 2 is no state of the colour generator: it stands for 1. Memories may hold it.
void CKey::settleFloat(CVideoObjectMsg&, const Keyword& row)
{
    // The value is read back from the record, so it must have been stored before this runs. 0, 1
    // and 3 stay as they are, and a second call changes nothing more.
    if (value(row.field) == 2)
        store(row.field, 0, 1);
}

void CKey::checkFloat(CVideoObjectMsg& msg, const Keyword& row)
{
    // The ordinary check goes first, because with andInit it may change the value that the next
    // line tests. Its result stands unless a 2 has to be corrected. Since the row's range includes
    // 2, the range by itself gives no reason to object to it.
    msg.returnValue = check(row, msg.bfd.andInit);
    // In a memory the 2 is left where it is and the result of the ordinary check is returned.
    if (value(row.field) != 2 || msg.bfd.inMemory)
        return;
    // The correction is reported as CHK_NOK, in place of the result above, because the record no
    // longer holds what it held before the check. The next check finds 1 and leaves that result
    // alone.
    settleFloat(msg, row);
    msg.returnValue = CHK_NOK;
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void print(std::span<const u8> generator, const char* name)
{
    // A new line starts before every sixteenth byte, the first one included, so 20 bytes give a
    // line of 16 and one of 4. The name follows behind the last byte.
    for (std::size_t i = 0; i < generator.size(); ++i)
        io::printf("%s%02x ", i % 16 == 0 ? "\n" : "", generator[i]);
    io::printf(" %s\n", name);
}

// Prints the key in four parts: a heading, the values that some keywords accept, the two colour
// generators as bytes, and the named fields. What the list of names leaves out is added at the
// end. The record is only read.
bool CKey::OnShowState()
{
    using T = TKey;
    // A line needs no type of its own: the field knows its place, size and count, so one loop can
    // print bytes, words and arrays alike. A new member of TKey has to be entered in the list by
    // hand, or it doesn't appear.
    struct Line {
        Field field;
        const char* name;
    };
    // clang-format off
    static constexpr Line lines[] = {
        {AT(T, fillSource), "fillSource"},
        {AT(T, keySource), "keySource"},
        {AT(T, borderOpacity), "borderOpacity"},
        {AT(T, borderPosition), "borderPosition"},
        {AT(T, shadStorePosH), "shadStorePosH"},
        {AT(T, shadStorePosV), "shadStorePosV"},
        {AT(T, keyOpacity), "keyOpacity"},
        {AT(T, dynThreshold), "dynThreshold (YSD: force-mask opacity)"},
        {AT(T, hue), "hue (YSD: primary hue suppression)"},
        {AT(T, chroma), "chroma (YSD: primary chroma suppression)"},
        {AT(T, luminance[0]), "luminance[0] (YSD: primary luminance suppression)"},
        {AT(T, luminance[1]), "luminance[1] (YSD: spare)"},
        {AT(T, cleanup), "cleanup"},
        {AT(T, density), "density"},
        {AT(T, clip), "clip"},
        {AT(T, gain), "gain"},
        {AT(T, keyColorSelY), "keyColorSelY (YSD: force-mask soft)"},
        {AT(T, selChroma), "selChroma (YSD: primary selectivity chroma)"},
        {AT(T, selLeft), "selLeft (YSD: inhibit-mask size, soft, opacity)"},
        {AT(T, selRight), "selRight (YSD: chroma-key shadow clip, gain, density)"},
        {AT(T, selY), "selY (YSD: secondary hue, chroma, luminance)"},
        {AT(T, pssPos), "pssPos"},
        {AT(T, pssSize), "pssSize"},
        {AT(T, pssSoft), "pssSoft"},
        {AT(T, autoCurPosH), "autoCurPosH"},
        {AT(T, autoCurPosV), "autoCurPosV"},
        {AT(T, autoCurSize), "autoCurSize"},
        {AT(T, maskPosH), "maskPosH"},
        {AT(T, maskPosV), "maskPosV"},
        {AT(T, maskLeft), "maskLeft"},
        {AT(T, maskRight), "maskRight"},
        {AT(T, maskTop), "maskTop"},
        {AT(T, maskBottom), "maskBottom"},
        {AT(T, borderWidth), "borderWidth"},
        {AT(T, maskBoxSoft), "maskBoxSoft (YSD: preset-pattern softness)"},
        {AT(T, keyMode), "keyMode"},
        {AT(T, keyModeDisplay), "keyModeDisplay"},
        {AT(T, coupledMode), "coupledMode"},
        {AT(T, fgdFade), "fgdFade"},
        {AT(T, borderOn), "borderOn"},
        {AT(T, videoInBorderOn), "videoInBorderOn"},
        {AT(T, borderType), "borderType"},
        {AT(T, keyInvert), "keyInvert"},
        {AT(T, fillMatte), "fillMatte"},
        {AT(T, keyColor3d), "keyColor3d"},
        {AT(T, colorCancel1), "colorCancel1 (YSD: freeze fill)"},
        {AT(T, colorCancel2), "colorCancel2 (YSD: freeze key)"},
        {AT(T, dynColorCancel), "dynColorCancel"},
        {AT(T, keyPreview), "keyPreview"},
        {AT(T, noiseReductionOn), "noiseReductionOn (YSD: fringeOn)"},
        {AT(T, cleanDens), "cleanDens"},
        {AT(T, selDuoOn), "selDuoOn (YSD: secondary suppression on)"},
        {AT(T, pssOn), "pssOn"},
        {AT(T, keyMemoryOn), "keyMemoryOn"},
        {AT(T, analogBlank), "analogBlank"},
        {AT(T, autoAlign), "autoAlign"},
        {AT(T, colorCopyDest), "colorCopyDest"},
        {AT(T, maskOn), "maskOn (YSD: force mask on)"},
        {AT(T, maskType), "maskType (YSD: force-mask type)"},
        {AT(T, maskInvert), "maskInvert (YSD: force-mask invert)"},
        {AT(T, forcedFgd), "forcedFgd"},
        {AT(T, maskPreview), "maskPreview"},
        {AT(T, maskBoxSoftOn), "maskBoxSoftOn (YSD: preset-pattern soft on)"},
        {AT(T, videoInBorderOn), "videoInBorderOn"},
        {AT(T, sShapingMode), "sShapingMode"},
        {AT(T, presetPatternType), "presetPatternType"},
        {AT(T, flareSuppressionOn), "flareSuppressionOn"},
        {AT(T, coringOn), "coringOn"},
        {AT(T, outputMode), "outputMode"},
        {AT(T, shadowClipGainDensOn), "shadowClipGainDensOn"},
        {AT(T, inhibitMaskOn), "inhibitMaskOn"},
        {AT(T, inhibitMaskType), "inhibitMaskType"},
        {AT(T, inhibitMaskInvert), "inhibitMaskInvert"},
        {AT(T, dpmOn), "dpmOn"},
        {AT(T, useDpmSource), "useDpmSource"},
        {AT(T, frameStoreReadoutMode), "frameStoreReadoutMode"},
        {AT(T, flareSuppression), "flareSuppression"},
        {AT(T, presetPatternSize), "presetPatternSize"},
        {AT(T, presetPatternBorderSoftSymmetry), "presetPatternBorderSoftSymmetry"},
        {AT(T, selChromaSecondary), "selChromaSecondary"},
        {AT(T, coring), "coring"},
        {AT(T, fringe), "fringe"},
        {AT(T, forceMaskSize), "forceMaskSize"},
    };
    // clang-format on
    address.cd == CD_PP ? io::printf("\n-----PP/KEY%x STATE", number() + 1)
                        : io::printf("\n-----ME%x/KEY%x STATE", address.cd, number() + 1);
    io::printf("---this=%p-------------------------------------\nactuate ranges:\n", static_cast<const void*>(this));
    // Prints the values from the row's rule, not the current setting. The row is asked for through
    // the object and not taken from the table directly. kw must have a row, as the result of row()
    // is used without a test.
    const auto showRange = [this](const char* name, u8 kw) {
        io::printf("\n%s: ", name);
        for (const auto number : row(kw)->rule.values)
            io::printf("%02x ", number);
    };
    // These four keywords have their values in lists, which is what the loop above goes through.
    // AutoAlign, for one, prints 00 01 02 03 04 05.
    showRange("maskType", MaskType);
    showRange("AKAModes", AutoAlign);
    showRange("keyModes", KeyMode);
    showRange("keyModeD", KeyModeDisplay);
    io::printf("\n\nOperational State\n");
    // Asked for by its state, the record comes as plain bytes, which can be cut into pieces by
    // size; the typed form is fetched further down.
    const auto key = record(State::operational);
    // This and the next line take it that TKey begins with fillColGen and that borderColGen
    // follows at once. Another member put before or between them would shift the dump, and the
    // names printed behind the bytes would no longer fit.
    print(key.first(sizeof(TKeyColGen)), "fillColGen");
    print(key.subspan(sizeof(TKeyColGen), sizeof(TKeyColGen)), "borderColGen");
    for (const auto& [field, name] : lines) {
        // An array prints its elements in one row, each with two digits per byte. value() gives a
        // signed int, so the mask keeps only the bytes of the field: for size 2 it is ~0u >> 16,
        // or 0xffff, and -512 prints as fe00. For size 1 the shift is 24 and the mask 0xff. A size
        // of 0 would shift by 32, which isn't allowed, so a field in the list must have at least
        // one byte.
        for (int i = 0; i < field.count; ++i)
            io::printf("%0*x ", 2 * field.size,
                       static_cast<unsigned>(value(field, i)) & (~0u >> (32 - 8 * field.size)));
        io::printf("%s\n", name);
    }
    // this-> is needed because the new variable has the name of the member function and already
    // hides it in its own initializer. From here on, a plain record means the typed reference.
    const T& record = this->record<T>();
    // These members aren't in the list above. The two soft flags are bytes but share one word,
    // with the inhibit mask in the low byte and the force mask in the high one: both on gives
    // 0101, the force mask alone 0100. The signed threshold is masked to 16 bits, so that a
    // negative hue keeps to four digits.
    io::printf("%04x %04x %04x spareW\n%04x %04x  spareB2[0],[1]\n", record.norvexThreshold & 0xFFFF,
               record.reserved1 & 0xFFFF, record.inhibitMaskSoftOn | record.forceMaskSoftOn << 8, record.reserved2[0],
               record.reserved2[1]);
    return true;
}
