#include "panel/drive/drive.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/devices/external_dve.h"
#include "com/devices/montage_processor.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/devices/router.h"
#include "com/devices/video_store.h"
#include "com/effects/dve_channel.h"
#include "com/effects/dve_effects.h"
#include "com/memory/memory.h"
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/keyer.h"
#include "com/model/mainframe.h"
#include "com/model/mask_bus.h"
#include "com/model/me_settings.h"
#include "com/model/special_bus.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/tally/tally.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/register_entry.h"
#include "panel/areas/matte/matte.h"
#include "panel/areas/on_air.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"

#include <algorithm>

namespace {

// --- on air: it lights the lamps beside the buses, and the logo ------------------------------------------------------

struct SourceBits {
    int source, first, last;  // on air when one of these bits is set
};

// In each M/E, counted from the first bit of its block.
constexpr SourceBits OF_MES[] = {
    {0x65, 0x00, 0x01}, {0x01, 0x04, 0x04}, {0x02, 0x05, 0x05}, {0x03, 0x0A, 0x0B},
    {0x5E, 0x06, 0x06}, {0x04, 0x0C, 0x0D}, {0x5F, 0x07, 0x07}, {0x05, 0x0E, 0x0F},
    {0x60, 0x08, 0x08}, {0x06, 0x10, 0x11}, {0x61, 0x09, 0x09},
};
constexpr int FURTHER_OUTPUTS[] = {0x14, 0x15, 0x16, 0x19};  // they count for the M/E as a whole, too

constexpr SourceBits OF_PROGRAM[] = {
    {0x08, 0x48, 0x49}, {0x62, 0x48, 0x49}, {0x09, 0x4B, 0x4C},
    {0x63, 0x4B, 0x4C}, {0x0A, 0x4E, 0x4F}, {0x64, 0x4E, 0x4F},
};

// Rows of places and bits that run side by side.
constexpr struct {
    int source, bit, count, step = 1;
} OF_SWITCHER[] = {
    {0x10, TALLY_AUX + 1, 47}, {0x3F, TALLY_AUX_48, 1}, {0x40, 0xF1, 1}, {0x58, 0xE0, 6},
    {0x41, 0xF3, 2, 2},        {0x4D, 0x112, 3, 0x40},  {0x43, 0xB0, 4}, {0x47, TALLY_RECORDER, 6},
    {0x50, 0xDA, 4, 0x40},     {0x54, 0xDB, 4, 0x40},
};

// The logo is lit while something of the programme is seen, whichever way it goes out.
constexpr struct {
    int first, last;
} OF_LOGO[] = {
    {0xC1, 0xC1},   {0xC4, 0xC8},   {0xCA, 0xD1},   {0xDA, 0xDB},   {0x48, 0x49},   {0x4B, 0x4C},   {0x4E, 0x4F},
    {0x104, 0x105}, {0x10A, 0x111}, {0x144, 0x145}, {0x14A, 0x151}, {0x184, 0x185}, {0x18A, 0x191}, {0x81, 0xA6},
    {0xF1, 0xF1},   {0xF3, 0xF3},   {0xF5, 0xF5},   {0x112, 0x112}, {0x152, 0x152}, {0x192, 0x192},
};

bool isAnyOnAir(const CTally& tally, int first, int last)
{
    for (int bit = first; bit <= last; ++bit)
        if (tally.isOnAir(bit))
            return true;
    return false;
}

void drive(const CTally& tally, u8 kw)
{
    if (tally.GetCmdDestObj() != CTally::OVERALL || (kw != 0 && kw != CTally::TallyOut))
        return;
    for (int me = CD_PP; me <= CD_HALF_ME; ++me) {
        const int block = tallyBlockOf(me);
        for (const auto& [source, first, last] : OF_MES)
            onAirSource(me, source).isOnAir = isAnyOnAir(tally, block + first, block + last);
        for (const int output : FURTHER_OUTPUTS)
            onAirSource(me, 0x65).isOnAir |= me != CD_HALF_ME && tally.isOnAir(block + output);
    }
    onAirSource(CD_PP, 0x01).isOnAir |= tally.isOnAir(tallyBlockOf(CD_PP) + TALLY_OUTPUT_B);
    for (const auto& [source, first, last] : OF_PROGRAM)
        onAirSource(CD_PP, source).isOnAir = isAnyOnAir(tally, first, last);
    for (const auto& [source, bit, count, step] : OF_SWITCHER)
        for (int i = 0; i < count; ++i)
            onAirSource(OF_ALL_MES, source + i).isOnAir = tally.isOnAir(bit + i * step);
    isLogoOnAir =
        std::ranges::any_of(OF_LOGO, [&](const auto& bits) { return isAnyOnAir(tally, bits.first, bits.last); });
}

// --- the on-air lamps also tell which sources are asynchronous, uncalibrated or without a picture --------------------

void drive(const CAsyncDetector& detector, u8)
{
    const bool isShown = panelState().personal->asyncEnabled != 0;
    for (int me = 0; me <= CD_HALF_ME; ++me)
        for (int source = 1; source < ON_AIR_SOURCES; ++source)
            onAirSource(me, source).isAsync = isShown && detector.isFaulty(me, source);
}

constexpr u8 LAMP = 2;  // of the flags of a correction

OnAirSource& sourceOf(u8 me, int bus)
{
    constexpr int SPECIAL = 80;
    return bus < BUS_SPEC1 ? onAirSource(me, bus + 1) : onAirSource(OF_ALL_MES, SPECIAL + 4 * (bus - BUS_SPEC1) + me);
}

// The half M/E has no special buses.
int busesOf(u8 me) { return me == CD_HALF_ME ? BUS_SPEC1 : BUSES; }

void drive(const CBusCorrection& correction, u8 kw)
{
    const u8 me = correction.GetCmdDestObj().cd;
    const auto& buses = correction.record<TBusCorrection>().buses;
    for (int bus = 0; bus < busesOf(me) && (kw == 0 || kw == CorrUncalibrate); ++bus)
        sourceOf(me, bus).isUncalibratedYuv = (buses[bus].uncalibrated & LAMP) != 0;
}

void drive(const CAuxBusCorrection& correction, u8 kw)
{
    constexpr int AUX = 15;
    if (kw == 0 || kw == CorrUncalibrate)
        onAirSource(OF_ALL_MES, AUX + correction.GetCmdDestObj().co).isUncalibratedYuv =
            (correction.record<TYuvCorrection>().uncalibrated & LAMP) != 0;
}

void drive(const CRgbBusCorrection& correction, u8 kw)
{
    using C = CRgbBusCorrection;
    const bool isFlag = kw == C::RedUncalibrate || kw == C::GreenUncalibrate || kw == C::BlueUncalibrate;
    const auto& buses = correction.record<TRgbBusCorrection>().buses;
    for (int bus = 0; bus < BUS_SPEC2 && (kw == 0 || isFlag); ++bus) {
        const auto& [red, green, blue] = buses[bus].uncalibrated;
        sourceOf(correction.GetCmdDestObj().cd, bus).isUncalibratedRgb = ((red | green | blue) & LAMP) != 0;
    }
}

// Sections read the mode whenever they draw. Only a traced one of this M/E tells that it has changed.
static void traceLayered(u8 me, bool isOn)
{
    static constexpr struct {
        electronics::Section kind;
        const char* name;
    } SECTIONS[] = {{electronics::BUSES, "CXBarGroup"},
                    {electronics::KEYER, "CKeyGroup"},
                    {electronics::TRANSITION, "CTransiGroup"}};
    for (int row = 0; row < PANEL_ROWS; ++row)
        for (const auto& [kind, name] : SECTIONS)
            if (const CPanelSection* const section =
                    panelRouter().GetGroupFromLogAddr(electronics::addressOf(kind, 0, row));
                section != nullptr && panelState().IsGroupEnabled(section->GetGroupID()) &&
                (kind == electronics::KEYER || panelState().meOf(section->GetGroupID()) == me))
                section->traceFrom(1, "%s::EvLayered() : me=%d, on=%d\n", name, me, isOn);
}

// Keyers are visible on their fill and key lamps alike. The sections that show other keys in layered mode hear of a
// change.
void drive(const CTransi& transition, u8 kw)
{
    constexpr int LAST_KNOWN = 13;
    const u8 me = transition.GetCmdDestObj().cd;
    const bool tellsVisible = mainframeKind() != OTHER_MF;  // as a Norvex mainframe does itself
    for (int component = VC_BGND; component < VID_COMP_COUNT; ++component) {
        const bool isOn = tellsVisible && component <= LAST_KNOWN
                              ? (transition.record<TLever>().visibleComponents >> component & 1) != 0
                              : transition.isVisible(component);
        onAirSource(me, component).hasVideo = isOn;
        if (const int key = keySignal(component); key != 0)
            onAirSource(me, key).hasVideo = isOn;
    }
    const TTransi& now = transition.record<TTransi>();
    if (kw == 0 || kw == CTransi::Layered || kw == CTransi::NonLayeredKey3) {
        traceLayered(me, now.layered != 0);
        CEventManager::GetInstance()->TriggerEvent(EV_PANEL_LAYERED, me, now.layered, now.nonLayeredKey3);
    }
}

// --- the aux section turns to the M/E whose signal one of its buses has got ------------------------------------------

void drive(const CVideoObject& bus, u8 kw) { followSignalME(bus.GetCmdDestObj(), kw); }

// --- keyers ----------------------------------------------------------------------------------------------------------

void drive(const CKey& keyer, u8 kw)
{
    // The alignment's cursor is over: the positioner moves again what it moved before.
    const TCmdDestObj address = keyer.GetCmdDestObj();
    u8& cursor = panelState().chosen.positionerCursorDelegation;
    if (const CTrackballGroup* const positioner = CTrackballGroup::GetInstance();
        positioner != nullptr && kw == CKey::AutoAlign)
        positioner->traceFrom(1, "TriggerAKACursor : cd=0x%-2.2x co=0x%-2.2x on=%d\n", address.cd, address.co,
                              hasAlignmentCursor(address));
    if ((kw == 0 || kw == CKey::AutoAlign) && !hasAlignmentCursor(address) &&
        cursor == 4 * address.cd + keyer.number() + 1)
        cursor = 0;

    if (kw == 0 || kw == CKey::ColFillFloat || kw == CKey::ColBorderFloat)
        followMatteType(address, kw);
    if (kw == 0 || kw == CKey::KeyMode) {
        keyer.traceFrom(3, "CKey::DriveLampKeyMode - Mode=%02x\n", keyer.record<TKey>().keyMode);
        followKeyMode(address);
    }
    followSignalME(address, kw);

    // The on-air lamps tell whether it uses its key signal: a pattern or a mask filled with a colour does without.
    const TKey& key = keyer.record<TKey>();
    const bool usesBus = key.fillMatte == 0 || key.keyMode < CKey::PATTERN_KEY_1;
    const int fill = VC_KEY_1 + keyer.number();
    for (const int source : {fill, keySignal(fill)})
        onAirSource(address.cd, source).isBusActive = usesBus;
}

void drive(const CMeMisc& settings, u8 kw)
{
    if (kw == CMeMisc::DefaultPreview)
        followDefaultPreview(settings.GetCmdDestObj().cd);
}

// --- the matte section shows another type of colour ------------------------------------------------------------------

void drive(const CColorBackground& background, u8 kw)
{
    if (kw == 0 || kw == CColorBackground::ColGenFloat)
        followMatteType(background.GetCmdDestObj(), kw);
}

void drive(const CMpMontProc& processor, u8 kw)
{
    if (kw == 0 || kw == CMpMontProc::ColGenFloat)
        followMatteType(processor.GetCmdDestObj(), kw);
    followSignalME(processor.GetCmdDestObj(), kw);
}

// --- the tricks of the wipe section turn to the pattern or effect that is chosen -------------------------------------

void drive(const CWipe& wipe, u8 kw)
{
    if (kw == CWipe::PatternNo || kw == CWipe::PatternNoUser) {
        followUserWipe(wipe.GetCmdDestObj(), UserWipe{kw == CWipe::PatternNoUser});
        followPattern(wipe.GetCmdDestObj(), kw);
    }
    if (kw == 0 || kw == CWipe::ColBorderFloat)
        followMatteType(wipe.GetCmdDestObj(), kw);
}

void drive(const CExtDve& dve, u8 kw)
{
    if (kw == CExtDve::EffectNo)
        followPattern(dve.GetCmdDestObj());
}

void drive(const CDVxCommon&, u8 kw)
{
    if (kw == CDVxCommon::CurrentEffects)
        for (int channel = 0; channel < CDVxEffect::CHANNEL_LINES; ++channel)
            followPattern({CD_DVE, static_cast<u8>(CDVxChannel::FIRST + channel)});
}

// --- the keypads follow the register that runs; an entry ends when the mainframe has done what it asked for ----------

void drive(const CMemo& memory, u8 kw)
{
    if (RegisterEntry* const entry = registerEntry(memory.GetCmdDestObj()); entry != nullptr)
        entry->follow(kw);
}

// --- which of them: a class with a function above is named below, or the compiler tells ------------------------------

template <class... Classes>
void driveByClass(const CMessageTarget& object, u8 kw)
{
    const std::type_info& itsClass = typeid(object);
    static_cast<void>(((itsClass == typeid(Classes) && (drive(static_cast<const Classes&>(object), kw), true)) || ...));
}

}  // namespace

void driveVisible()
{
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        if (const CTransi* const transition = CDataBase::GetInstance()->GetEntry({me, CTransi::INSTANCE}))
            drive(*transition, CTransi::VisibleComponente);
}

void driveFrom(const CMessageTarget& object, u8 kw)
{
    driveByClass<CTally, CAsyncDetector, CBusCorrection, CAuxBusCorrection, CRgbBusCorrection, CTransi, CKey, CMeMisc,
                 CColorBackground, CMpMontProc, CWipe, CExtDve, CDVxCommon, CMemo, CAuxCrosspoint, CDVxChannel,
                 CMaskBus, CSpecBus, CMpVideoStore, CVideoStoreChannel, CRamRecChannel, CExtAuxBus>(object, kw);
}
