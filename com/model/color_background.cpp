/*
 * Describes a colour generator to the message system and prints its state for the shell. The
 * constructor passes the table from keywords() to CVideoObject; a row ties a keyword to a field of
 * the TColorBackground record, the values it may take and where it starts. OnShowState reads the
 * same record directly, while CheckStateDataConsistence leaves it alone and reports success.
 */
#include "com/model/color_background.h"

#include "platform/io/io.h"

// The limiter stays as it is when a memory is recalled. The colours start apart from generator to generator.
const KeywordTable& CColorBackground::keywords()
{
    using T = TColorBackground;
    static constexpr u32 sources[] = {0, 1, 2, 3, 4, 5, 6}, outputModes[] = {0, 1, 2};
    // clang-format off
    static constexpr Keyword rows[] = {
        {Source,         AT(T, store.source),           oneOf(sources, wraps),     2, {silent}},
        {OutputMode,     AT(T, store.outputMode),       oneOf(outputModes, wraps), 0, {silent}},
        {Freeze,         AT(T, store.freeze),           onOff},
        {ColGenLimit,    AT(T, color.limit),            range(0, 4095),            4095, {stays}},
        {ColGenLimitOn,  AT(T, color.limitOn),          onOff,                     1, {stays}},
        {ColGenFloat,    AT(T, color.floating),         range(0, 3),               1},
        {ColGenSoft,     AT(T, color.soft),             range(0, 4095),            2560},
        {ColGenPosition, AT(T, color.position),         range(-2048, 2047)},
        {ColGenAngle,    AT(T, color.angle),            range(-2048, 2047, wraps), {-1536, 512}},
        {ColGen1Hue,     AT(T, color.tMatte[0].hue),    range(-2048, 2047, wraps), {-1792, 1024}},
        {ColGen1Chroma,  AT(T, color.tMatte[0].chroma), range(0, 4095),            2560},
        {ColGen1Lum,     AT(T, color.tMatte[0].lum),    range(0, 4095),            2048},
        {ColGen1Illegal, AT(T, color.illegal[0]),       range(0, 2)},
        {ColGen2Hue,     AT(T, color.tMatte[1].hue),    range(-2048, 2047, wraps), {-1280, 1024}},
        {ColGen2Chroma,  AT(T, color.tMatte[1].chroma), range(0, 4095),            2048},
        {ColGen2Lum,     AT(T, color.tMatte[1].lum),    range(0, 4095),            2560},
        {ColGen2Illegal, AT(T, color.illegal[1]),       range(0, 2)},
    };
    // The six colour values have a trace line; the other settings have none here. The h in the
    // format cuts the number to 16 bits, so a negative hue shows as its two's complement: -1792
    // appears as 0xf900.
    static constexpr TraceLine traces[] = {
        {ColGen1Hue,    1, "CColorBackground : hue1=0x%-4.4hx\n",    TraceLine::actuated},
        {ColGen1Chroma, 1, "CColorBackground : chroma1=0x%-4.4hx\n", TraceLine::actuated},
        {ColGen1Lum,    1, "CColorBackground : lum1=0x%-4.4hx\n",    TraceLine::actuated},
        {ColGen2Hue,    1, "CColorBackground : hue2=0x%-4.4hx\n",    TraceLine::actuated},
        {ColGen2Chroma, 1, "CColorBackground : chroma2=0x%-4.4hx\n", TraceLine::actuated},
        {ColGen2Lum,    1, "CColorBackground : lum2=0x%-4.4hx\n",    TraceLine::actuated},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, ColGen2Illegal, usual, allOperational, refusedOnConsole,
                                        traces);
    // keywords() is static and the table a constant, so the constructor can hand it to the base
    // class before the object itself exists.
    return table;
}

bool CColorBackground::CheckStateDataConsistence(bool andInit)
{
    traceFrom(1, "CColorBackground : CheckStateData ... (andInit=%s)\n", andInit ? "true" : "false");
    return true;
}

bool CColorBackground::OnShowState()
{
    // The names bind by position, so they must follow the order of the members in
    // TColorBackground.
    const auto& [color, store] = record<TColorBackground>();
    io::printf("CColorBackground : OnShowState()\n-----------------------------\nState :\n");
    for (int i = 0; i < 2; ++i) {
        // The value arrives as an int: the decimal keeps the sign, and the mask cuts the hex form
        // to the 16 bits that are stored. A hue of -1792 prints as 0xf900 (-1792).
        const auto print = [i](const char* name, int value) {
            io::printf("   color.tMatte[%d].%-6s = 0x%-4.4x (%d)\n", i, name, static_cast<unsigned>(value) & 0xFFFF,
                       value);
        };
        print("hue", color.tMatte[i].hue);
        print("chroma", color.tMatte[i].chroma);
        print("lum", color.tMatte[i].lum);
    }
    // digits sets both width and precision, so a limitOn of 1 prints as 0x01 with two digits. The
    // illegal flags are bytes as well but are shown with four.
    const auto print = [](const char* name, int value, int digits) {
        io::printf("   %-16s = 0x%-*.*x\n", name, digits, digits, static_cast<unsigned>(value) & 0xFFFF);
    };
    print("color.limit", color.limit, 4);
    print("color.soft", color.soft, 4);
    print("color.position", color.position, 4);
    print("color.angle", color.angle, 4);
    print("color.floating", color.floating, 2);
    print("color.limitOn", color.limitOn, 2);
    print("color.illegal[0]", color.illegal[0], 4);
    print("color.illegal[1]", color.illegal[1], 4);
    print("store.source", store.source, 2);
    print("store.outputMode", store.outputMode, 2);
    print("store.freeze", store.freeze, 2);
    return true;
}
