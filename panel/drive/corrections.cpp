#include "com/model/bus_correction.h"
#include "panel/areas/on_air.h"

// The on-air lamps tell which sources are shown uncalibrated.

static constexpr u8 LAMP = 2;  // of the flags
static constexpr int AUX = 15, SPECIAL = 80;

static OnAirSource& sourceOf(u8 me, int bus)
{
    return bus < BUS_SPEC1 ? onAirSource(me, bus + 1) : onAirSource(OF_ALL_MES, SPECIAL + 4 * (bus - BUS_SPEC1) + me);
}

// The half M/E has no special buses.
static int busesOf(u8 me) { return me == CD_HALF_ME ? BUS_SPEC1 : BUSES; }

void CBusCorrection::drive(const CVideoObjectMsg& msg)
{
    const auto& buses = record<TBusCorrection>().buses;
    for (int bus = 0; bus < busesOf(address.cd) && (msg.kw == 0 || msg.kw == CorrUncalibrate); ++bus)
        sourceOf(address.cd, bus).isUncalibratedYuv = (buses[bus].uncalibrated & LAMP) != 0;
}

void CAuxBusCorrection::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == 0 || msg.kw == CorrUncalibrate)
        onAirSource(OF_ALL_MES, AUX + address.co).isUncalibratedYuv = (record<TYuvCorrection>().uncalibrated & LAMP) != 0;
}

void CRgbBusCorrection::drive(const CVideoObjectMsg& msg)
{
    const bool isFlag = msg.kw == RedUncalibrate || msg.kw == GreenUncalibrate || msg.kw == BlueUncalibrate;
    const auto& buses = record<TRgbBusCorrection>().buses;
    for (int bus = 0; bus < BUS_SPEC2 && (msg.kw == 0 || isFlag); ++bus) {
        const auto& [red, green, blue] = buses[bus].uncalibrated;
        sourceOf(address.cd, bus).isUncalibratedRgb = ((red | green | blue) & LAMP) != 0;
    }
}
