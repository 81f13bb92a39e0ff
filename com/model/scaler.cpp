/*
 * Describes the scaler by a table of keywords over three records: the application's settings, the
 * operational values and a record of commands that lives in the object itself. Messages are worked
 * off by the table, with steps of their own for video standards, the default setting and the
 * limiter. The application's settings come in by another way: applicationLines tells which line of
 * the file fills which fields, and takeSettings hands new settings to the base class and then has
 * the state checked. The last part prints the records for the shell.
 */
#include "com/model/scaler.h"

#include "com/settings/parser.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CScaler::keywords()
{
    using A = TScalerApplication;
    using O = TScalerOperational;
    // u12 and s12 are the unsigned and the signed range of twelve bits. The reference offsets
    // accept the span of both, -2048 to 4095, and wrap at its ends.
    static constexpr Rule u12 = range(0, 4095), s12 = range(-2048, 2047), offset = range(-2048, 4095, wraps);
    // The list is neither sorted nor without gaps, so only membership counts. 258 doesn't fit into
    // a byte, which is why setStandard reads sixteen bits.
    static constexpr u32 standards[] = {0,  1,  2,  258, 37, 38, 36, 174, 172, 206, 204,
                                        45, 13, 46, 44,  14, 12, 10, 8,   77,  78,  76};
    // Shared by the input and the output standard. The row of the current input standard spells
    // out the same step, because it needs a letter besides.
    static constexpr Special standard{.actuate = call<&CScaler::setStandard>};
    // The limiter follows the application's: a message doesn't change it, and neither does a memory.
    static constexpr Special limiter{
        .manner = stays, .actuate = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {}, .letter = 'A'};
    // clang-format off
    static constexpr Keyword rows[] = {
        {InputVideoStandard,         AT(A, inputVideoStandard),         oneOf(standards), 0, standard},
        {CurrentInputVideoStandard,  AT(A, currentInputVideoStandard),  oneOf(standards), 0, {.actuate = call<&CScaler::setStandard>, .letter = '-'}},
        {OutputVideoStandard,        AT(A, outputVideoStandard),        oneOf(standards), 0, standard},
        {Bypass,                     AT(A, bypass),                     onOff},
        {DeInterlacerMode,           AT(O, deInterlacerMode),           range(0, 2), 0, {.letter = 'A'}},
        {DetailEnhancement,          AT(O, detailEnhancement),          u12, 0, {.letter = 'A'}},
        {DetailEnhancementThreshold, AT(O, detailEnhancementThreshold), u12, 0, {.letter = 'A'}},
        {DetailEnhancementOn,        AT(O, detailEnhancementOn),        onOff, 0, {.letter = 'A'}},
        {NoiseReduction,             AT(O, noiseReduction),             u12, 0, {.letter = 'A'}},
        {NoiseReductionOn,           AT(O, noiseReductionOn),           onOff, 0, {.letter = 'A'}},
        {Freeze,                     AT(O, freeze),                     onOff, 0, {.letter = 'A'}},
        {AspectRatioConversion,      AT(O, aspectRatioConversion),      range(0, 6), 0, {.alsoMarks = {Zoom, ZoomAspect,
                                     Pan, Tilt, PanoramaRight, PanoramaLeft, PanoramaTop, PanoramaBottom}, .letter = 'A'}},
        {Zoom,                       AT(O, zoom),                       u12},
        {ZoomAspect,                 AT(O, zoomAspect),                 s12},
        {Pan,                        AT(O, pan),                        s12},
        {Tilt,                       AT(O, tilt),                       s12},
        {Size,                       AT(O, size),                       u12},
        {Aspect,                     AT(O, aspect),                     s12},
        {HPosition,                  AT(O, hPosition),                  s12},
        {VPosition,                  AT(O, vPosition),                  s12},
        {VRefOffset,                 AT(A, vRefOffset),                 offset, 0, {.letter = '-'}},
        {HRefOffset,                 AT(A, hRefOffset),                 offset, 0, {.letter = '-'}},
        {PanoramaRight,              AT(O, panoramaRight),              u12},
        {PanoramaLeft,               AT(O, panoramaLeft),               u12},
        {PanoramaTop,                AT(O, panoramaTop),                u12},
        {PanoramaBottom,             AT(O, panoramaBottom),             u12},
        {Reset,                      AT(Commands, reset),               range(0, 2)},
        {CropRight,                  AT(O, cropRight),                  u12},
        {CropLeft,                   AT(O, cropLeft),                   u12},
        {CropTop,                    AT(O, cropTop),                    u12},
        {CropBottom,                 AT(O, cropBottom),                 u12},
        {CropOn,                     AT(O, cropOn),                     onOff},
        {ColorBGNDLimit,             AT(O, limit),                      u12, 4095, limiter},
        {ColorBGNDLimitOn,           AT(O, limitOn),                    onOff, 0, limiter},
        {ColorBGNDHue,               AT(O, hue),                        range(-2048, 2047, wraps), 0, {.letter = 'A'}},
        {ColorBGNDChroma,            AT(O, chroma),                     u12, 0, {.letter = 'A'}},
        {ColorBGNDLum,               AT(O, lum),                        u12, 0, {.letter = 'A'}},
        {ColorBGNDIllegal,           AT(O, illegal),                    range(0, 2), 0, {.letter = 'A'}},
        {DefaultSetting,             AT(Commands, defaultSetting),      range(0, 65535), 0, {.manner = unmarked,
                                     .actuate = call<&CScaler::setDefaultSetting>}},
    };
    // The general line for each keyword waits for trace level 6, the line with a keyword's name
    // comes from level 3 on.
    static constexpr TraceLine traces[] = {
        {eachKeyword, 6, "CScaler::ParseMessage() : co=0x%-2.2x kw=0x%-2.2x (max: %x)\n"},
        {InputVideoStandard, 3, "KwInputVideoStandard\n"}, {CurrentInputVideoStandard, 3, "KwCurrentInputVideoStandard\n"}, {OutputVideoStandard, 3, "KwOutputVideoStandard\n"},
        {Bypass, 3, "KwBypass\n"}, {DeInterlacerMode, 3, "KwDeInterlacerMode\n"}, {DetailEnhancement, 3, "KwDetailEnhancement\n"}, {DetailEnhancementThreshold, 3, "KwDetailEnhancementThreshold\n"},
        {DetailEnhancementOn, 3, "KwDetailEnhancementOn\n"}, {NoiseReduction, 3, "KwNoiseReduction\n"}, {NoiseReductionOn, 3, "KwNoiseReductionOn\n"}, {Freeze, 3, "KwFreeze\n"},
        {AspectRatioConversion, 3, "KwAspectRatioConversion\n"}, {Zoom, 3, "KwZoom\n"}, {ZoomAspect, 3, "KwZoomAspect\n"}, {Pan, 3, "KwPan\n"}, {Tilt, 3, "KwTilt\n"},
        {Size, 3, "KwSize\n"}, {Aspect, 3, "KwAspect\n"}, {HPosition, 3, "KwHPosition\n"}, {VPosition, 3, "KwVPosition\n"}, {VRefOffset, 3, "KwVRefOffset\n"},
        {HRefOffset, 3, "KwHRefOffset\n"}, {PanoramaRight, 3, "KwPanoramaRight\n"}, {PanoramaLeft, 3, "KwPanoramaLeft\n"}, {PanoramaTop, 3, "KwPanoramaTop\n"},
        {PanoramaBottom, 3, "KwPanoramaBottom\n"}, {Reset, 3, "KwReset\n"}, {CropRight, 3, "KwCropRight\n"}, {CropLeft, 3, "KwCropLeft\n"}, {CropTop, 3, "KwCropTop\n"},
        {CropBottom, 3, "KwCropBottom\n"}, {CropOn, 3, "KwCropOn\n"}, {ColorBGNDLimit, 3, "KwColorBGNDLimit\n"}, {ColorBGNDLimitOn, 3, "KwColorBGNDLimitOn\n"},
        {ColorBGNDHue, 3, "KwColorBGNDHue\n"}, {ColorBGNDChroma, 3, "KwColorBGNDChroma\n"}, {ColorBGNDLum, 3, "KwColorBGNDLum\n"}, {ColorBGNDIllegal, 3, "KwColorBGNDIllegal\n"},
        {SaveSetting, 3, "KwSaveSetting\n"}, {RecallSetting, 3, "KwRecallSetting\n"}, {DefaultSetting, 3, "KwDefaultSetting\n"},
        {0, 3, "CScaler::DriveState\n", TraceLine::driven},
    };
    // clang-format on
    static constexpr KeywordTable table(records<A, O, Commands>(), rows, 100, usual, byRecord, {}, traces);
    return table;
}

// The commands are a member and not one of the shared records, so the object itself has to bind
// their bytes as its own state; Reset and DefaultSetting are stored there. The base class gets a
// view of this very object's memory, not of a copy made for it. keywords() can be called before
// the base exists because it is static.
CScaler::CScaler() : CVideoObject(keywords()) { bind(State::own, {reinterpret_cast<u8*>(&commands), sizeof commands}); }

// There is no nearest video standard.
void CScaler::setStandard(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    // A second reader looks at the value, so that data still stands at the start when it goes to
    // apply. A step is let through, since it carries a distance and not a standard. As an absolute
    // value 258 is accepted, while 3 isn't in the list and is refused before the record is
    // touched.
    if (!msg.isStep() && !row.rule.allows(Reader(msg.data).take<u16>()))
        return msg.refuse();
    apply(row, msg, data);
}

// Lets an event set the value as an absolute message would: an event carrying 5 is applied like an
// absolute 5. Other argument classes go through unchanged.
void CScaler::setDefaultSetting(CVideoObjectMsg& msg, const Keyword& row)
{
    // The class is changed in a copy, so the message keeps the one it came with.
    CVideoObjectMsg plain = msg;
    if (msg.argumentClass == AC_EVENT)
        plain.argumentClass = AC_SET_ABSOLUTE;
    Reader data(msg.data);
    apply(row, plain, data);
}

// --- in the application's file -----------------------------------------------------------------------------------

std::span<const TextLine> CScaler::applicationLines(std::string_view file) const
{
    using A = TScalerApplication;
    // One line fills three fields, in the order given here: input standard, output standard,
    // bypass. Changing the order would change the meaning of files already written. The current
    // input standard and the reference offsets aren't part of the line.
    static constexpr Field carried[] = {AT(A, inputVideoStandard), AT(A, outputVideoStandard), AT(A, bypass)};
    // The caller gets a span onto these lines, so they have to be static; a local array would be
    // gone by the time it is read.
    static constexpr TextLine lines[] = {{"AppSettings = %i", carried, {.tooMany = "unknown keycode"}}};
    // For another file the span is empty. Its type is written out because span(lines) has a fixed
    // length of one, and the two branches meet in the type with a variable length.
    return file == "appli.ini" ? std::span(lines) : std::span<const TextLine>();
}

// Takes over new settings of the application and has the state checked against them.
void CScaler::takeSettings(std::span<const u8> settings)
{
    // The base class comes first, so that the trace and the check below find the new settings in
    // place.
    CVideoObject::takeSettings(settings);
    traceFrom(3, "%s:Application%x Settings changed: p=%p\n", GetName(), GetApplication(),
              static_cast<const void*>(record(State::application).data()));
    // The letter is the one that the limiter and other operational rows carry in the table.
    CheckStateData('A');
}

// Memories leave it as it is.
int CScaler::SaveExtra(std::span<u8> to) const
{
    // The buffer is left untouched and only its size is traced. The size is cast because %d
    // expects an int and not a size_t.
    traceFrom(3, "CScaler::SaveExtra (maxSize: %d) %s\nCScaler::SaveExtra NOT USED\n", static_cast<int>(to.size()),
              taskName(0));
    // A length of 0 tells the caller that nothing was written.
    return 0;
}

// --- for the shell -----------------------------------------------------------------------------------------------

void printScaler(const TScalerApplication& a, const TScalerOperational& o)
{
    // Any value other than 0 counts as on.
    const auto isOn = [](u8 flag) { return flag != 0 ? "on" : "off"; };
    // A negative value is widened to int on the way in, and without the mask it would print with
    // eight digits. Masked to sixteen bits, -2048 shows as 0xf800 and -1 as 0xffff.
    const auto hex = [](int value) { return static_cast<unsigned>(value) & 0xFFFF; };
    // Adding 0u makes unsigned integers of the standards, as %x expects. They are never negative,
    // so they need no mask.
    io::printf("input video standard         = 0x%04x\noutput video standard        = 0x%04x\n"
               "current input video standard = 0x%04x\nbypass                       = %s\n",
               a.inputVideoStandard + 0u, a.outputVideoStandard + 0u, a.currentInputVideoStandard + 0u, isOn(a.bypass));
    io::printf("reference offset             = h 0x%04x, v 0x%04x\n", hex(a.hRefOffset), hex(a.vRefOffset));
    io::printf("de-interlacer mode           = 0x%02x\ndetail enhancement           = %s 0x%04x, threshold 0x%04x\n"
               "noise reduction              = %s 0x%04x\nfreeze                       = %s\n"
               "aspect ratio conversion      = 0x%02x\n",
               o.deInterlacerMode, isOn(o.detailEnhancementOn), hex(o.detailEnhancement),
               hex(o.detailEnhancementThreshold), isOn(o.noiseReductionOn), hex(o.noiseReduction), isOn(o.freeze),
               o.aspectRatioConversion);
    // The text has two columns, so the arguments alternate: each zoom or position value is
    // followed by the panorama value on the same line. A change to the text needs the same change
    // in the arguments.
    io::printf("zoom                         = 0x%04x   panorama left   = 0x%04x\n"
               "zoom aspect                  = 0x%04x   panorama right  = 0x%04x\n"
               "pan                          = 0x%04x   panorama top    = 0x%04x\n"
               "tilt                         = 0x%04x   panorama bottom = 0x%04x\n",
               hex(o.zoom), hex(o.panoramaLeft), hex(o.zoomAspect), hex(o.panoramaRight), hex(o.pan),
               hex(o.panoramaTop), hex(o.tilt), hex(o.panoramaBottom));
    // The four crop values are printed even if cropping is off, so one can see what switching it
    // on would bring.
    io::printf(
        "size                         = 0x%04x, aspect 0x%04x\nposition                     = h 0x%04x, v 0x%04x\n"
        "cropping                     = %s, left 0x%04x, right 0x%04x, top 0x%04x, bottom 0x%04x\n",
        hex(o.size), hex(o.aspect), hex(o.hPosition), hex(o.vPosition), isOn(o.cropOn), hex(o.cropLeft),
        hex(o.cropRight), hex(o.cropTop), hex(o.cropBottom));
    // The limiter shown here can't have been set by its own keywords, whose step in the table does
    // nothing.
    io::printf("colour limiter               = %s 0x%04x\n"
               "background                   = hue 0x%04x, chroma 0x%04x, lum 0x%04x, illegal 0x%02x\n",
               isOn(o.limitOn), hex(o.limit), hex(o.hue), hex(o.chroma), hex(o.lum), o.illegal);
}

bool CScaler::OnShowState()
{
    // The four headings are printed together, and the values follow as one block that isn't split
    // by record.
    io::printf("******* CScaler *******\nVolatile :\nEnvironment :\nOperational :\nApplication :\n");
    // printScaler gets the records as arguments and needs no CScaler, so it can print any pair of
    // them.
    printScaler(record<TScalerApplication>(), record<TScalerOperational>());
    io::printf("**************************\n");
    return true;
}
