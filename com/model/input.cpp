/*
 * Ties the keywords of a video input to its operational, application and environment records, and
 * does the work that a row can't describe. Messages go through the base class first; ParseMessage
 * then takes the correction back for two of the inputs. The getters choose a name from four text
 * fields by priority. setCommand, checkCommand and answerCommand share one stored message whose
 * first byte gives its length, and the application's settings are found through the PLACES table.
 */
#include "com/model/input.h"

#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "platform/io/io.h"

#include <algorithm>

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CVideoInput::keywords()
{
    using T = TVideoInput;
    using A = TVideoInputApplication;
    using E = TVideoInputEnvironment;
    static constexpr Step router = call<&CVideoInput::setRouterNumber>;
    // The number is answered as two bytes with the second always 0, since setRouterNumber takes
    // nothing above 255.
    static constexpr Step routerNumber = [](CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row) {
        object.answer(msg, std::array<u8, 2>{static_cast<u8>(object.value(row.field)), 0});
    };
    // These keywords stand twice in the table: the row for internal inputs, with this special,
    // comes before the general row. Keep the pairs together when a range changes, as both describe
    // the same field.
    static constexpr Special startsAnew{.manner = resets, .on = INTERNAL};
    // The two unused places are zeros and end the list for resetCorrection, which stops one mark
    // before the end. So the first five values go back to their start, and Uncalibrate, the last
    // mark, is left as it is.
    static constexpr std::array<u8, 8> yuv = {CorrBrightness, CorrContrast, CorrSaturation,
                                              CorrBalance,    CorrOff,      Uncalibrate};
    static constexpr u32 patterns[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    // The count stays 1, so a reset reads no bus byte. The block begins at byte 16 of the record;
    // black of green, colour 1, lies at 16 + 0 + 1 * 2 = 18.
    static constexpr CorrectionPlace rgb{offsetof(T, rgb)};
    // clang-format off
    static constexpr auto front = std::to_array<Keyword>({
        {CorrBrightness,     AT(T, yuv.brightness),    aroundZero, 0, startsAnew},
        {CorrBrightness,     AT(T, yuv.brightness),    aroundZero},
        {CorrContrast,       AT(T, yuv.contrast),      aroundZero, 0, startsAnew},
        {CorrContrast,       AT(T, yuv.contrast),      aroundZero},
        {CorrSaturation,     AT(T, yuv.saturation),    aroundZero, 0, startsAnew},
        {CorrSaturation,     AT(T, yuv.saturation),    aroundZero},
        {CorrBalance,        AT(T, yuv.balance),       aroundZero, 0, startsAnew},
        {CorrBalance,        AT(T, yuv.balance),       aroundZero},
        {CorrOff,            AT(T, yuv.colorOff),      onOff,    0, startsAnew},
        {CorrOff,            AT(T, yuv.colorOff),      onOff},
        {CorrReset,          {.actuate = resetCorrection, .alsoMarks = yuv, .letter = 'O'}},
        {VideoIdent,         TEXT(A, shortIdent),      text(),             "",     {marked}},
        {KeyCoupled,         AT(A, coupledKey),        input(plainInputs), NO_KEY, {marked}},
        {LongVideoIdent,     TEXT(A, longIdent),       text(),             "",     {marked}},
        {RealInput,          AT(A, realInput),         input(plainInputs, stops), 0, {.on = VIRTUAL,
                             .check = call<&CVideoInput::repairRealInput>, .then = call<&CVideoInput::repairRealInput>}},
        {RealInput,          AT(A, realInput),         range(0, 0)},
        {PrerollDuration,    AT(E, prerollDuration),   range(0, 255),      0,      {marked}},
        {TriggerCommand,     {.manner = marked, .actuate = call<&CVideoInput::setCommand>,
                             .check = call<&CVideoInput::checkCommand>, .answer = call<&CVideoInput::answerCommand>, .letter = 'E'}},
        {IdentXBarOutput,    AT(E, identXBarOutput),   range(0, 255),      0,      {.manner = silent, .actuate = router, .answer = routerNumber}},
        {IdentXBarActive,    AT(E, identXBarActive),   onOff},
        {Uncalibrate,        AT(T, yuv.uncalibrated),  onOff,              0,      startsAnew},
        {Uncalibrate,        AT(T, yuv.uncalibrated),  onOff},
        {IdentXBarLevel,     AT(E, identXBarLevel),    range(0, 255),      0,      {.manner = silent, .actuate = router, .answer = routerNumber}},
        {EnvShortVideoIdent, TEXT(E, videoIdent),      text(neverBlank),   0,      {marked}},
        {EnvLongVideoIdent,  TEXT(E, longIdent),       text(),             0,      {marked}},
        {EnvKeyCoupled,      AT(E, keyCoupled),        input(plainInputs), NO_KEY, {marked}},
        {EnvKeyKnown,        AT(E, keyKnown),          onOff},
        {EnvShapedVideo,     AT(E, shapedVideo),       onOff},
        {EnvClipHi,          AT(E, clipHi),            range(1792, 2304),  2048},
        {EnvClipLo,          AT(E, clipLo),            range(1792, 2304),  2048},
        {PatternNumber,      AT(T, pattern),           oneOf(patterns),    0,      {.on = PATTERN, .letter = '-'}},
        {EnvSetClipLoHiUnity, noEffect('E')},
    });
    // Stands apart so that the numbers rise through the joined table: front ends at 32, the three
    // colours take 33 to 56, and this row is 57.
    static constexpr auto back = std::to_array<Keyword>({
        {RgbCorrSyncMask,    AT(T, rgb.colorSyncMask), range(0, 7).keptIn(7)},
    });
    // clang-format on
    static constexpr auto rows = joined(front, rgbRows(RgbCorrRedReset, 0, rgb), rgbRows(RgbCorrGreenReset, 1, rgb),
                                        rgbRows(RgbCorrBlueReset, 2, rgb), back);
    // clang-format off
    static constexpr TraceLine traces[] = {
        {RgbCorrRedBlack, 1, "KwRgbCorrRedBlack\n"}, {RgbCorrRedWhite, 1, "KwRgbCorrRedWhite\n"}, {RgbCorrRedGain, 1, "KwRgbCorrRedGain\n"}, {RgbCorrRedLift, 1, "KwRgbCorrRedLift\n"},
        {RgbCorrGreenBlack, 1, "KwRgbCorrGreenBlack\n"}, {RgbCorrGreenWhite, 1, "KwRgbCorrGreenWhite\n"}, {RgbCorrGreenGain, 1, "KwRgbCorrGreenGain\n"}, {RgbCorrGreenLift, 1, "KwRgbCorrGreenLift\n"},
        {RgbCorrBlueBlack, 1, "KwRgbCorrBlueBlack\n"}, {RgbCorrBlueWhite, 1, "KwRgbCorrBlueWhite\n"}, {RgbCorrBlueGain, 1, "KwRgbCorrBlueGain\n"}, {RgbCorrBlueLift, 1, "KwRgbCorrBlueLift\n"},
        {RgbCorrSyncMask, 1, "KwRgbCorrSyncMask\n"},
        {RgbCorrSyncMask, 3, "KwRgbCorrSyncMask colorSyncMask=%02x\n", TraceLine::actuated},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, A, E>(), rows, RgbCorrSyncMask, unmarked, byRecord,
                                        {Refusal::inTrace}, traces);
    return table;
}

// The switcher's own sources from the test pattern on are corrected for the moment only: each check takes it back.
u8 CVideoInput::variant() const
{
    // 0x98 is an ordinary input and 0x99 an internal one. 0xE5 is virtual only, because the
    // virtual range is taken out of the internal one, and 0xF0 is internal again.
    const u8 input = address.co;
    const bool isInternal = input == 0 || (input > 0x98 && !isVirtual(input));
    return static_cast<u8>((isInternal ? INTERNAL : 0) | (isVirtual(input) ? VIRTUAL : 0));
}

// Black and white stay as they are.
void CVideoInput::ParseMessage(CVideoObjectMsg& msg)
{
    CVideoObject::ParseMessage(msg);
    if ((address.co != 0 && address.co != 0xF0) || !has<TVideoInput>())
        return;
    // This comes after the base class has handled the message, so a correction that was just
    // stored doesn't last. The RGB levels keep their values; clearing isOn switches them off
    // instead.
    auto& [yuv, remoteEnable, pattern, spare, rgb] = record<TVideoInput>();
    yuv.brightness = yuv.contrast = yuv.saturation = yuv.balance = 0;
    yuv.colorOff = 0;
    std::ranges::fill(rgb.isOn, u8{0});
}

// --- names -------------------------------------------------------------------------------------------------------

std::string_view CVideoInput::GetIdent() const
{
    const auto own = textValue(VideoIdent);
    return !own.empty() ? own : textValue(EnvShortVideoIdent);
}

std::string_view CVideoInput::GetLongIdent() const
{
    // The application's short name goes before the installation's long one. With no long name of
    // its own, a short name CAM1 and CAMERA 1 from the installation, the input is called CAM1.
    for (const u8 kw : {LongVideoIdent, VideoIdent, EnvLongVideoIdent})
        if (const auto name = textValue(kw); !name.empty())
            return name;
    return textValue(EnvShortVideoIdent);
}

std::string_view CVideoInput::GetCurrentIdent() const
{
    return value(IdentXBarActive) != 0 ? GetIdent() : GetLongIdent();
}

// --- settings ----------------------------------------------------------------------------------------------------

static constexpr struct {
    // index is the place of first, and the rest of the range follows on: 0xCA gives 119 + 0xCA -
    // 0xC8 = 121. The ranges don't overlap, and together they fill the places 0 to 177 once each,
    // though not in the order of the inputs. A new range must take places that are still free.
    u8 first, last, index;
} PLACES[] = {
    {0x00, 0x5A, 0},   {0x5B, 0x60, 172}, {0x80, 0x8C, 91},  {0x8D, 0x8E, 163}, {0x90, 0x92, 104}, {0x98, 0x98, 107},
    {0x99, 0x99, 162}, {0xA0, 0xA3, 108}, {0xA4, 0xA4, 165}, {0xB0, 0xB3, 112}, {0xB4, 0xB4, 166}, {0xB8, 0xBD, 155},
    {0xC0, 0xC0, 167}, {0xC1, 0xC3, 116}, {0xC4, 0xC7, 168}, {0xC8, 0xCB, 119}, {0xD0, 0xEF, 123}, {0xF0, 0xF0, 161},
};

u8 GetInputIndexForTAppset(u8 input)
{
    for (const auto& [first, last, index] : PLACES)
        if (input >= first && input <= last)
            return static_cast<u8>(index + input - first);
    return std::size(TAppSet{}.inputs) - 1;
}

void CVideoInput::InitEnvironmentSettings()
{
    // The base class goes first, so that the long name is empty afterwards whatever was set there.
    CVideoObject::InitEnvironmentSettings();
    std::ranges::fill(record<TVideoInputEnvironment>().longIdent, u8{0});
}

// A virtual input that stood for another one might lead round in a circle.
void CVideoInput::repairRealInput(CVideoObjectMsg& msg, const Keyword&)
{
    u8& real = record<TVideoInputApplication>().realInput;
    // The result is taken before the repair, which would hide the fault: 0xE3 gives CHK_NOK and
    // becomes 0, while 0x12 gives CHK_OK and stays.
    msg.returnValue = isVirtual(real) ? CHK_NOK : CHK_OK;
    if (isVirtual(real))
        real = 0;
}

// A number that the router can't have is ignored.
void CVideoInput::setRouterNumber(CVideoObjectMsg& msg, const Keyword& row)
{
    Stored<u16> number;
    // A message that is too short fails in take(), so number is compared only after it was read.
    // 255 is stored, 256 refused.
    if (Reader(msg.data).take(number) && number <= 255)
        store(row.field, 0, number);
    else
        msg.refuse();
}

// --- the message that the source may send when it is selected ------------------------------------------------------

static std::size_t lengthOf(std::span<const u8> command) { return (command[0] & 31u) + 1; }

// The low five bits of the first byte say how many bytes follow it: 0x43 stands for 3 + 1 = 4
// bytes in all. A message without data has length 0 and deletes the stored command.
void CVideoInput::setCommand(CVideoObjectMsg& msg, const Keyword&)
{
    auto& command = record<TVideoInputEnvironment>().command;
    const std::size_t length = msg.data.empty() ? 0 : lengthOf(msg.data);
    traceFrom(1, "\n CVideoInput::ActuateCommand: bytecount = %#x\n", static_cast<unsigned>(msg.data.size() + 3));
    if (length == 0)
        traceFrom(1, "\n CVideoInput::ActuateCommand: arguments missing -> create NULL-Command\n");
    else
        traceFrom(1, "\n CVideoInput::ActuateCommand: bytes to store = %#x\n", static_cast<unsigned>(length));
    // The length must fit the 11 bytes of the field and the data that really came. A first byte of
    // 0x0A asks for 11 and can pass; 0x0B asks for 12 and is refused, with the old command still
    // in place.
    if (!asserted(length <= std::size(command) && length <= msg.data.size(), "FALSE"))
        return msg.refuse();
    // Without this, a shorter command would leave the tail of the old one behind it. With length 0
    // nothing is copied, and the zeros mean no command.
    std::ranges::fill(command, u8{0});
    std::ranges::copy(msg.data.first(length), command);
    if (length != 0 && traces(TRACE_STEPS))
        DebugPrint("\n CVideoInput::ActuateCommand: copy %#x bytes%s\n", static_cast<unsigned>(length),
                   std::string(length, '#').c_str());
}

void CVideoInput::checkCommand(CVideoObjectMsg& msg, const Keyword&)
{
    auto& command = record<TVideoInputEnvironment>().command;
    // Zeros count as length 1 and so are sound. The verdict is formed before the clearing, because
    // andInit clears a sound command too and the result has to tell what was found.
    const bool isSound = lengthOf(command) <= std::size(command);
    if (!isSound || msg.bfd.andInit)
        std::ranges::fill(command, u8{0});
    msg.returnValue = checkResult(msg, isSound);
}

void CVideoInput::answerCommand(CVideoObjectMsg& msg, const Keyword&)
{
    // The limit matters for a record that hasn't been checked yet: a first byte of 0x1F claims 32
    // bytes, but 11 are sent. An empty command is answered with a single zero byte.
    const std::span command(record<TVideoInputEnvironment>().command);
    answer(msg, command.first(std::min(lengthOf(command), command.size())));
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void printName(const char* title, std::span<const u8> field)
{
    io::printf("\n%s=%d ", title, field[0]);
    for (const u8 character : field.subspan(1))
        io::printf("%c", character);
}

bool CVideoInput::OnShowState()
{
    const auto& [yuv, remoteEnable, pattern, spare, rgb] = record<TVideoInput>();
    // Adding 0 turns a stored value into a plain int, which a function with variable arguments
    // such as printf can take.
    io::printf("\n----------------- %s state ----------------------\nYUV-Correction:\n%10s %10s %10s %10s %10s\n"
               "%10d %10d %10d %10d %10d\nRGB-Correction:\n%10s %10s %10s %10s %10s %10s %10s",
               GetName(), "Brightness", "Contrast", "Saturation", "Balance", "ColorOff", yuv.brightness + 0,
               yuv.contrast + 0, yuv.saturation + 0, yuv.balance + 0, yuv.colorOff, "", "On", "Uncal", "Lift", "Gain",
               "White", "Gamma");
    // i runs beside the colour names, so their order must be that of the arrays: red, green, blue.
    // The column Lift shows black, the field that the Lift keywords store to.
    for (int i = 0; const char* color : {"RED", "GREEN", "BLUE"}) {
        io::printf("\n%10s %10x %10x %10x %10x %10x %10x", color, rgb.isOn[i], rgb.uncalibrated[i], rgb.black[i] + 0,
                   rgb.gain[i] + 0, rgb.white[i] + 0, rgb.gamma[i] + 0);
        ++i;
    }
    io::printf("\nremoteEnable=%#x; spare = %#x, %#x, %#x", remoteEnable, spare[0], spare[1], rgb.black[0] & 0xFF);

    const TVideoInputApplication& a = record<TVideoInputApplication>();
    io::printf("\n----------------- Application ----------------------\nApplication location %p",
               static_cast<const void*>(&a));
    printName("Name", a.shortIdent);
    printName("Long Name", a.longIdent);
    io::printf("\ncoupled Key=%3d. real Input=%d", a.coupledKey, a.realInput);

    const TVideoInputEnvironment& e = record<TVideoInputEnvironment>();
    io::printf("\n----------------- Environment ----------------------\nPreroll Duration=%x \n"
               "IdentXBar_Output=%hu; IdentXBar_Level=%#x; IdentXBar_Active=%#x\nCommand= ",
               e.prerollDuration + 0, static_cast<unsigned short>(e.identXBarOutput), e.identXBarLevel + 0,
               e.identXBarActive);
    for (const u8 byte : e.command)
        io::printf("%#x ", byte);
    io::printf("\n\nAmericanized key params:\nkeyCoupled=0x%x%s%s ClipHi=0x%04x, ClipLo=0x%4x", e.keyCoupled,
               e.keyKnown ? " KEY_SRC_KNOWN" : " KEY_SRC_UNKNOWN", e.shapedVideo ? " SHAPED" : " UNSHAPED",
               e.clipHi + 0, e.clipLo + 0);
    printName("Name", e.videoIdent);
    printName("Long Name", e.longIdent);
    // The first byte of the field is its length and is skipped. The precision stops the output
    // after four characters, so the name needs no zero at its end.
    io::printf("\n\napp#%d : ptr=%p  index %#x ident=\"%.4s\"\n", 0, static_cast<const void*>(&a), settingsIndex(),
               reinterpret_cast<const char*>(a.shortIdent) + 1);
    return true;
}

bool CVideoInputPattern::OnShowState()
{
    CVideoInput::OnShowState();
    io::printf("\npatternNumber=%#x; lineRate %#x\n", record<TVideoInput>().pattern, 0);
    return true;
}
