/*
 * Describes the colour corrections as keyword tables and leaves the handling of messages to the
 * base class. yuvRows builds the same rows for the eight buses of an M/E and for the single one of
 * an aux bus, while the RGB table joins a group of rows for each colour. Only the reset of blue
 * has a method of its own here. The OnShowState methods read the values back by keyword, so they
 * depend on the numbering of the keywords.
 */
#include "com/model/bus_correction.h"

#include "platform/io/io.h"

// --- rows --------------------------------------------------------------------------------------------------------

static constexpr auto yuvRows(u16 count)
{
    using T = TYuvCorrection;
    // The field recurs count times, one TYuvCorrection apart, so one row serves all buses of the
    // record.
    const auto at = [count](Field field) { return CorrectionPlace{0, count}(field, sizeof(T)); };
    // A reset changes each of these values, so it marks them too. CorrReset isn't among them, as
    // its row has no field; the last two places stay 0.
    constexpr std::array<u8, 8> all = {CorrBrightness, CorrContrast, CorrSaturation,
                                       CorrBalance,    CorrColOff,   CorrUncalibrate};
    // clang-format off
    return std::to_array<Keyword>({
        {CorrBrightness,  at(AT(T, brightness)),   aroundZero},
        {CorrContrast,    at(AT(T, contrast)),     aroundZero},
        {CorrSaturation,  at(AT(T, saturation)),   aroundZero},
        {CorrBalance,     at(AT(T, balance)),      aroundZero},
        {CorrColOff,      at(AT(T, colorOff)),     onOff},
        {CorrReset,       {.actuate = resetCorrection, .alsoMarks = all}},
        {CorrUncalibrate, at(AT(T, uncalibrated)), uncalibratedFlags},
    });
    // clang-format on
}

const KeywordTable& CBusCorrection::keywords()
{
    static constexpr auto rows = yuvRows(BUSES);
    static constexpr TraceLine traces[] = {{0, 1, "void CBusCorrection::DriveState ()\n", TraceLine::driven}};
    static constexpr KeywordTable table(records<TBusCorrection>(), rows, CorrUncalibrate, unmarked | atOnce,
                                        allOperational, {}, traces);
    return table;
}

const KeywordTable& CAuxBusCorrection::keywords()
{
    // An aux bus has one correction, so the count is 1 and the record is a bare TYuvCorrection,
    // not an array of eight. Unlike the table of the M/E buses, this one is without atOnce.
    static constexpr auto rows = yuvRows(1);
    static constexpr TraceLine traces[] = {{0, 1, "void CAuxBusCorrection::DriveState ()\n", TraceLine::driven}};
    static constexpr KeywordTable table(records<TYuvCorrection>(), rows, CorrUncalibrate, unmarked, allOperational, {},
                                        traces);
    return table;
}

const KeywordTable& CRgbBusCorrection::keywords()
{
    static constexpr CorrectionPlace place{0, BUSES};
    // Each group gets its first keyword, 1, 9 or 17, and the index of its colour. The colours must
    // keep their eight keywords in the same order, because OnShowState reckons with that.
    // ColorSyncMask is one value for the whole bus, three bits, hence 0 to 7.
    static constexpr auto rows =
        joined(rgbRows(RedReset, 0, place), rgbRows(GreenReset, 1, place),
               rgbRows(BlueReset, 2, place, call<&CRgbBusCorrection::resetBlue>),
               std::to_array<Keyword>({{ColorSyncMask, place(AT(TRgbCorrection, colorSyncMask), sizeof(TRgbCorrection)),
                                        range(0, 7).keptIn(7)}}));
    static constexpr TraceLine traces[] = {{0, 1, "void CRgbBusCorrection::DriveState ()\n", TraceLine::driven}};
    static constexpr KeywordTable table(records<TRgbBusCorrection>(), rows, ColorSyncMask, unmarked | atOnce,
                                        allOperational, {}, traces);
    return table;
}

// Blue of all buses goes off with it; a single one, and the other colours, stay on.
void CRgbBusCorrection::resetBlue(CVideoObjectMsg& msg, const Keyword& row)
{
    // The usual reset runs first, so that the switching off below has the last word on isOn.
    resetCorrection(*this, msg, row);
    if (!msg.actuates() || msg.data[0] != ALL_BUSES)
        return;
    for (TRgbCorrection& bus : record<TRgbBusCorrection>().buses)
        bus.isOn[2] = 0;
    // The loop writes to the record directly and not through a row, so the change of BlueOn has to
    // be marked by hand.
    feedbackBits.Set(BlueOn);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CBusCorrection::OnShowState()
{
    io::printf("\n\n-----CBusCorrection    this = %p--------------------------------\n"
               "******** PGM    PST    FILL1  FILL2  FILL3  FILL4 Spec  Spec2\n",
               static_cast<const void*>(this));
    // Value and gap make seven characters in both forms, 4 + 3 and 2 + 5, which keeps the columns
    // under the heading. The mask cuts negative values to 16 bits: -1 prints as ffff.
    const auto print = [this](const char* title, u8 kw, const char* form, const char* gap) {
        io::printf("%s", title);
        for (int bus = 0; bus < BUSES; ++bus) {
            io::printf(form, static_cast<unsigned>(value(kw, bus)) & 0xFFFF);
            io::printf("%s", bus + 1 < BUSES ? gap : "\n");
        }
    };
    print("bright   ", CorrBrightness, "%04x", "   ");
    print("contr    ", CorrContrast, "%04x", "   ");
    print("sat      ", CorrSaturation, "%04x", "   ");
    print("balance  ", CorrBalance, "%04x", "   ");
    print("off      ", CorrColOff, "%02x", "     ");
    print("uncal    ", CorrUncalibrate, "%02x", "     ");
    return true;
}

bool CAuxBusCorrection::OnShowState()
{
    // With a single correction, value needs no bus number.
    const auto shown = [this](u8 kw) { return static_cast<unsigned>(value(kw)) & 0xFFFF; };
    io::printf("\n\n-----CAuxBusCorrection AUX %d (this = %p)-------------------------------------------\n"
               "brightness:  %04x\ncontrast:    %04x\nsaturation:  %04x\nbalance:     %04x\noff:         %04x\n"
               "uncalibrate: %04x\n",
               address.co, static_cast<const void*>(this), shown(CorrBrightness), shown(CorrContrast),
               shown(CorrSaturation), shown(CorrBalance), shown(CorrColOff), shown(CorrUncalibrate));
    return true;
}

bool CRgbBusCorrection::OnShowState()
{
    static constexpr const char *COLORS[] = {"**RED***", "**GREEN*", "**BLUE**"}, *SHORT[] = {"Red", "Grn", "Blu"};
    static constexpr struct {
        const char* name;
        // Counted from the reset keyword of the colour: Lift of blue is 1 + 8 * 2 + 7 = 24,
        // BlueLift. Rows 2 and 3, black and white, aren't printed.
        int row;
    } VALUES[] = {{"On    ", 1}, {"Uncal ", 6}, {"Lift  ", 7}, {"Gain  ", 4}, {"Gamma ", 5}};
    io::printf("\n\n-----CRgbBusCorrection    this = %p--------------------------------\n",
               static_cast<const void*>(this));
    for (int color = 0; color < 3; ++color) {
        io::printf("\n%s   PGM    PST    FILL1  FILL2  FILL3  FILL4  UTIL1", COLORS[color]);
        for (const auto& [name, row] : VALUES) {
            io::printf("\n%s%s", SHORT[color], name);
            for (int bus = 0; bus < BUSES; ++bus)
                io::printf("   %04x",
                           static_cast<unsigned>(value(static_cast<u8>(RedReset + 8 * color + row), bus)) & 0xFFFF);
        }
    }
    return true;
}
