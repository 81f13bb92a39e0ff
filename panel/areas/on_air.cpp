#include "panel/areas/on_air.h"

#include "com/core/panel.h"
#include "com/messages/video_object.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/bus_rows/destinations.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

bool isLogoOnAir = false;

// --- what is known of the sources --------------------------------------------------------------------------------

static std::array<std::array<OnAirSource, ON_AIR_SOURCES>, CD_HALF_ME + 1> sources;

static bool isSource(int me, int source)
{
    return 0 <= me && me <= CD_HALF_ME && 0 < source && source < ON_AIR_SOURCES;
}

OnAirSource& onAirSource(int me, int source)
{
    static OnAirSource nowhere;
    return isSource(me, source) ? sources[me][source] : nowhere = {};
}

int keySignal(int fill)
{
    if (VC_KEY_1 <= fill && fill <= VC_KEY_4)
        return FIRST_KEY_SIGNAL + fill - VC_KEY_1;
    constexpr int KEYERS = VC_KEY_4 - VC_KEY_1 + 1;
    return VC_EXTERNAL_1 <= fill && fill <= VC_EXTERNAL_3 ? FIRST_KEY_SIGNAL + KEYERS + fill - VC_EXTERNAL_1 : 0;
}

bool hasKeyerVideo(int me, int component)
{
    const int key = keySignal(component);
    return key != 0 && (onAirSource(me, component).hasVideo || onAirSource(me, key).hasVideo);
}

// --- which source a lamp stands for ------------------------------------------------------------------------------

namespace {

struct Shown {
    int me = -1, source = 0;  // -1: dark
};
using Lamps = std::array<unsigned, 3>;
constexpr unsigned NO_LAMP = 0xFFFF;

// The on-air lamps by number, as test modes and bus strips count them.
enum Numbers { ROWS = 0, AUX = 15, KEYERS = 17, KEY_ROWS = 25, DELEGATIONS = 29, AUX_KEYS = 33, ALL = 65 };

// Of the program row there are three buses, of each M/E four.
constexpr int rowOf(int lamp) { return (lamp + 1) / 4; }
constexpr int busOf(int lamp) { return lamp < 3 ? lamp : (lamp + 1) % 4; }

constexpr Lamps lampsOf(int lamp)
{
    using electronics::addressOf;
    constexpr int KEYER_LAMPS[] = {0x07, 0x0A, 0x0D, 0x23, 0x10, 0x13, 0x16, 0x26};
    constexpr int DELEGATION_LAMPS[] = {0x16, 0x10, 0x12, 0x14};
    const auto pair = [](unsigned first) { return Lamps{first, first + 1, NO_LAMP}; };
    if (lamp < AUX) {
        const unsigned first = addressOf(electronics::BUSES, 0xF0 + 4 * busOf(lamp), rowOf(lamp));
        return {first, first + 1, first + 2};
    }
    if (lamp == AUX)
        return {addressOf(electronics::AUX, 0xF0), addressOf(electronics::AUX, 0xF1),
                addressOf(electronics::AUX, 0xF2)};
    if (lamp < KEYERS)
        return {NO_LAMP, NO_LAMP, NO_LAMP};
    if (lamp < KEY_ROWS)
        return pair(addressOf(electronics::DSK, KEYER_LAMPS[lamp - KEYERS]));
    if (lamp < DELEGATIONS)
        return pair(addressOf(electronics::KEYER, 0x1B, lamp - KEY_ROWS));
    if (lamp < AUX_KEYS)
        return pair(addressOf(electronics::DELEGATION, DELEGATION_LAMPS[lamp - DELEGATIONS]));
    const int key = lamp - AUX_KEYS;
    return {addressOf(electronics::AUX, 0x80 + key), addressOf(electronics::AUX, 0xA0 + key),
            addressOf(electronics::AUX, 0xC0 + key)};
}

Shown keyer(int me, int co)
{
    const TCmdDestObj keyer{static_cast<u8>(me), static_cast<u8>(co)};
    return FIRST_KEYER <= co && co < FIRST_KEYER + KEYERS_OF_ME ? Shown{me, componentOf(keyer)} : Shown{};
}

// Of a bus that isn't one of an M/E's rows, by the number that key rows remember. A DVE has two buses, and one source.
Shown routed(int destination)
{
    constexpr int FIRST_DVE = 0x34, DVES = 4, LAST = 0x52, BEFORE_AUX_1 = 15;
    if (destination < Destination::AUX_1 || destination > LAST)
        return {};
    const int farSides = std::clamp((destination - FIRST_DVE + 1) / 2, 0, DVES);
    return {OF_ALL_MES, BEFORE_AUX_1 + destination - farSides};
}

// The bus of a program/preset section that works for keys: it shows the keyer that its own keys are led to.
Shown keyRow(int row)
{
    const CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(row);
    if (keys != nullptr && panelState().maKE(row).isOn != 0)
        return routed(keys->GetMaKEMemoAuxDelegation());
    constexpr int FIRST_KEY = 0x9F;
    const TDelegation object = panelRouter().worksOn(electronics::addressOf(electronics::BUSES, FIRST_KEY, row));
    return keyer(object.cd, object.co);
}

Shown busRow(int lamp)
{
    const int row = rowOf(lamp), bus = busOf(lamp), me = GetBusME(row);
    if (bus >= 2 && hasKeyRow(row))
        return bus == 2 ? keyRow(row) : Shown{};
    if (bus >= 2) {
        const CXBarGroup* const rows = CXBarGroup::GetInstance(row);
        return {me, bus + (rows != nullptr && rows->isOn(key_functions::K34) ? 3 : 1)};
    }
    const bool isProgram = (bus == 0) != panelState().IsPstAbovePgm(row);
    return {me, (isProgram ? 1 : 2) + (row != 0 && CControlpanelState::IsLayered(me) ? 4 : 0)};
}

Shown auxBus(int target)
{
    if (CAUXGroup::keyers3.has(target))
        return {CD_ME1 + (target - CAUXGroup::KEY_3) / 2, VC_KEY_1 + 2};
    return target >= 0 ? routed(CAUXGroup::macroNumberOf(target)) : Shown{};
}

Shown dskKeyer(int button)
{
    const auto [me, co, component] = panelState().GetKeyTarget(0, panelState().shownME(0), button);
    const int key = keySignal(component);
    return key != 0 ? Shown{me, key} : Shown{};
}

Shown keyerOfRow(int row)
{
    const int keyer = keyerOfSection(row);
    return {keyer / KEYERS_OF_ME, FIRST_KEY_SIGNAL + keyer % KEYERS_OF_ME};
}

Shown shownBy(int lamp)
{
    if (lamp < AUX)
        return busRow(lamp);
    const CAUXGroup* const aux = CAUXGroup::GetInstance();
    if (lamp == AUX)
        return aux != nullptr ? auxBus(aux->target()) : Shown{};
    if (lamp < KEYERS)
        return {};
    if (lamp < KEY_ROWS)
        return dskKeyer(lamp - KEYERS);
    if (lamp < DELEGATIONS)
        return keyerOfRow(lamp - KEY_ROWS);
    if (lamp < AUX_KEYS)
        return {lamp - DELEGATIONS, 0x65};
    return aux != nullptr ? auxBus(aux->busBeside(CAUXGroup::CHOOSE + lamp - AUX_KEYS)) : Shown{};
}

// --- the lamps ---------------------------------------------------------------------------------------------------

// Red, yellow and green: on air, asynchronous or with a picture, uncalibrated.
std::array<Lamp, 3> statesOf(int lamp, const OnAirSource& source)
{
    const bool isUncalibrated = source.isUncalibratedYuv || source.isUncalibratedRgb;
    const Lamp blinks = source.isAsync ? Slow : Lit;
    if (DELEGATIONS <= lamp && lamp < AUX_KEYS)
        return {source.isOnAir ? Lit : Dark, Dark, Dark};
    if (KEYERS <= lamp && lamp < DELEGATIONS) {
        if (source.isOnAir)
            return {source.isBusActive ? blinks : Lit, Dark, Dark};
        if (source.isAsync)
            return {Dark, source.isBusActive ? Slow : Dark, Dark};
        return {Dark, Lamp(source.hasVideo), Dark};
    }
    const Lamp third = isNorvexPanel() && source.isAsync ? Slow : isUncalibrated ? Lit : Dark;
    return {source.isOnAir ? blinks : Dark, !source.isOnAir && source.isAsync ? Slow : Dark, third};
}

}  // namespace

static void drawOnAirLamp(int lamp)
{
    const Lamps places = lampsOf(lamp);
    const auto [me, source] = shownBy(lamp);
    std::array<Lamp, 3> states{};
    if (panelState().IsGroupEnabled(places[0] >> 8) && me >= 0) {
        const bool isInput = 16 <= source && source <= 93;
        states = statesOf(lamp, onAirSource(isInput ? OF_ALL_MES : me, source));
    }
    for (std::size_t i = 0; i < places.size(); ++i)
        panelLamps().SetLamp(places[i], states[i]);
    if (lamp < KEYERS)
        panelLamps().SetBusOnAirHighlight(lamp, panelLamps().isLit(states[0]));
}

void drawOnAirLamps()
{
    constexpr unsigned LOGO = electronics::addressOf(electronics::AUX, 0xF3),
                       LOGO_OF_SMALL_PANELS = electronics::addressOf(electronics::AUX, 0xF4);
    for (int lamp = 0; lamp < ALL; ++lamp)
        drawOnAirLamp(lamp);
    enum : u8 { OFF, ON, TALLY };
    const int mode = panelState().application->logoOnAir;
    const bool isLogoLit = mode == ON || (mode == TALLY && isLogoOnAir);
    panelLamps().SetLamp(panelKeys().sources > 28 ? LOGO : LOGO_OF_SMALL_PANELS, isLogoLit ? Lit : Dark);
}

void showOnAirState()
{
    io::printf("OnAir lamp status : ci<async,onair,video,bus,uncalYUV,uncalRGB>\n");
    for (int me = 0; me <= CD_HALF_ME; ++me) {
        io::printf("me=%d\n", me);
        for (int source = 0; source < ON_AIR_SOURCES; ++source) {
            const OnAirSource& known = sources[me][source];
            io::printf("0x%02x<%d,%d,%d,%d,%d,%d>\n", source, known.isAsync, known.isOnAir, known.hasVideo,
                       known.isBusActive, known.isUncalibratedYuv, known.isUncalibratedRgb);
        }
        io::printf("\n");
    }
    io::printf("OnAir lamp delegation :\n");
    for (int lamp = 0; lamp < ALL; ++lamp) {
        const auto [me, source] = shownBy(lamp);
        io::printf("  phys lamp idx=%d me=0x%-2.2x ci=0x%-2.2x %s\n", lamp, me & 0xFF, source,
                   me < 0 ? "disabled" : "");
    }
}
