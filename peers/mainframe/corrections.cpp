// The colour corrections. A picture that isn't as it came is uncalibrated, and the panels are told so.

#include "com/model/bus_correction.h"
#include "com/model/input.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

namespace {

constexpr u8 CALIBRATED = 0, UNCALIBRATED = 3;  // with the panel's lamp

u8 flagsOf(const TYuvCorrection& now)
{
    const bool isChanged = now.brightness != 0 || now.contrast != 0 || now.saturation != 0 || now.balance != 0;
    return isChanged || now.colorOff != 0 ? UNCALIBRATED : CALIBRATED;
}
// A typed "100 %" is one more than what a reset leaves.
u8 flagsOf(const TRgbCorrection& now, int color)
{
    constexpr int WHITE = 1023, GAIN = 2047;
    const auto isFull = [](int value, int full) { return value == full || value == full + 1; };
    const bool isChanged = now.black[color] != 0 || !isFull(now.white[color], WHITE) ||
                           !isFull(now.gain[color], GAIN) || now.gamma[color] != 0;
    return isChanged && now.isOn[color] != 0 ? UNCALIBRATED : CALIBRATED;
}

// What is done to a colour is done to those that go along with it.
void changeColours(Mainframe& mainframe, const CVideoObjectMsg& msg, u8 firstKw, u8 goAlong)
{
    constexpr int A_COLOUR = CRgbBusCorrection::GreenReset - CRgbBusCorrection::RedReset;
    mainframe.carryOut(msg);
    const int colour = (msg.kw - firstKw) / A_COLOUR;
    for (int other = 0; other < 3; ++other)
        if (other != colour && (goAlong >> other & 1) != 0) {
            CVideoObjectMsg same = msg;
            same.kw = static_cast<u8>(msg.kw + (other - colour) * A_COLOUR);
            mainframe.carryOut(same);
        }
}

bool correctInput(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const TVideoInput& input = mainframe.unit(msg.destination).record<TVideoInput>();
    if (msg.kw >= CVideoInput::RgbCorrRedReset)
        changeColours(mainframe, msg, CVideoInput::RgbCorrRedReset, input.rgb.colorSyncMask);
    else
        mainframe.carryOut(msg);
    if (const u8 isUncalibrated = flagsOf(input.yuv) != 0; isUncalibrated != input.yuv.uncalibrated)
        mainframe.set(msg.destination, CVideoInput::Uncalibrate, isUncalibrated);
    for (int color = 0; color < 3; ++color)
        if (const u8 flags = flagsOf(input.rgb, color); flags != input.rgb.uncalibrated[color])
            mainframe.set(msg.destination, static_cast<u8>(CVideoInput::RgbCorrRedUncalibrate + 8 * color), flags);
    return true;
}

bool correctAux(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const TYuvCorrection& aux = mainframe.unit(msg.destination).record<TYuvCorrection>();
    if (const u8 flags = flagsOf(aux); flags != aux.uncalibrated)
        mainframe.set(msg.destination, CorrUncalibrate, flags);
    return true;
}

bool correctBuses(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const auto& buses = mainframe.unit(msg.destination).record<TBusCorrection>().buses;
    for (u8 bus = 0; bus < BUSES; ++bus)
        if (const u8 flags = flagsOf(buses[bus]); flags != buses[bus].uncalibrated)
            mainframe.set(msg.destination, CorrUncalibrate, bus, flags);
    return true;
}

bool correctBusesInRgb(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const auto& buses = mainframe.unit(msg.destination).record<TRgbBusCorrection>().buses;
    const std::size_t changed = msg.data.empty() ? std::size(buses) : msg.data[0];
    changeColours(mainframe, msg, CRgbBusCorrection::RedReset,
                  changed < std::size(buses) ? buses[changed].colorSyncMask : u8{0});
    for (u8 bus = 0; bus < BUSES; ++bus)
        for (int color = 0; color < 3; ++color)
            if (const u8 flags = flagsOf(buses[bus], color); flags != buses[bus].uncalibrated[color])
                mainframe.set(msg.destination, static_cast<u8>(CRgbBusCorrection::RedUncalibrate + 8 * color), bus,
                              flags);
    return true;
}

constexpr auto ROWS = [] {
    constexpr struct {
        TCmdDestObj first, last;
        u8 firstKw, lastKw;
        bool (*correct)(Mainframe&, const CVideoObjectMsg&);
    } ALL[] = {
        {{CD_PP, 2}, {CD_HALF_ME, 2}, CorrBrightness, CorrReset, correctBuses},
        {{CD_PP, 4}, {CD_ME3, 4}, CRgbBusCorrection::RedReset, CRgbBusCorrection::BlueLift, correctBusesInRgb},
        {{CD_AUX_CORRECTION, 1}, {CD_AUX_CORRECTION, 48}, CorrBrightness, CorrReset, correctAux},
        {{CD_INPUT, 0}, {CD_INPUT, 0xFF}, CVideoInput::CorrBrightness, CVideoInput::CorrReset, correctInput},
        {{CD_INPUT, 0}, {CD_INPUT, 0xFF}, CVideoInput::RgbCorrRedReset, CVideoInput::RgbCorrBlueLift, correctInput},
    };
    constexpr std::size_t COUNT = [=] {
        std::size_t count = 0;
        for (const auto& some : ALL)
            count += some.lastKw - some.firstKw + 1u;
        return count;
    }();
    std::array<Behaviour, COUNT> all{};
    std::size_t i = 0;
    for (const auto& [first, last, firstKw, lastKw, correct] : ALL)
        for (u8 kw = firstKw; kw <= lastKw; ++kw)
            all[i++] = {first, last, kw, correct};
    return all;
}();
const Behaviours corrections(ROWS);

}  // namespace

}  // namespace peer
