/*
 * Decides which lamps of a keyer's key group are lit, and what its three digipots send and show.
 * Each lamp row pairs a key with a predicate on a place, or with a plain toggle or set where the
 * lamp follows the value its key sends. The digipots all ask the section for its digipotMode, and
 * names, commands and traces are chosen from that one answer. Before a digipot sends, switchOff()
 * may take the turn; the row's flag digipotGroupEnabled, which it clears, also turns the names
 * into dashes.
 */
#include "panel/areas/keyer/keyer.h"

#include "com/core/panel.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/displays.h"

using Section = CKeyGroup;

static bool isExternal(const Place& place) { return isExternalKeyer(place.object.address()); }
static bool isAmericanized() { return CSystem::GetInstance()->IsAmericanizedKey(); }

// --- lamps that say more than what their key sends -------------------------------------------------------------------

static bool isBorderOn(const Place& place)
{
    // An MF counts the border in mask key mode alone, so a BorderOn left set under another key
    // mode keeps the lamp dark there. Other systems take the flag in any mode.
    const bool isUsed = !CSystem::GetInstance()->IsNorvexMF() || valueAt(place, CKey::KeyMode) == CKey::MASK_KEY;
    return isUsed && valueAt(place, CKey::BorderOn) != 0;
}

static bool hasCursor(const Place& place) { return hasAlignmentCursor(place.object.address()); }
// Values 0 and 1 both leave the lamp dark; it lights from 2 upwards.
static bool isAligning(const Place& place) { return valueAt(place, CKey::AutoAlign) > 1; }

static bool isFading(const Place& place) { return fadesForeground(place) && valueAt(place, CKey::ForegroundFade) != 0; }

// The keyer lies over all others of its M/E. Of equal ones the first does.
static bool isOnTop(const Place& place)
{
    // The priorities are kept by the transition of the same M/E, not by the keyers.
    const TCmdDestObj keyer = place.object.address(), transition{keyer.cd, CTransi::INSTANCE};
    // An external keyer has no lamp here, and orderOf() isn't asked about it.
    if (isExternal(place))
        return false;
    const auto [kw, own, places] = orderOf(keyer);
    int highest = 0;
    // The strict comparison lets the first of equal ones win: with priorities 2, 5, 5 highest goes
    // from 0 to 1 and stays there, so the keyer at place 1 is lit and the one at 2 is dark.
    for (int other = 1; other < places; ++other)
        if (valueOf(transition, kw, other) > valueOf(transition, kw, highest))
            highest = other;
    return own == highest;
}
// With the Americanized key this lamp repeats the foreground fade, and the priorities don't
// matter.
static bool isOver(const Place& place) { return isAmericanized() ? isFading(place) : isOnTop(place); }

// The table below has to write ::selectsChroma, because inside CKeyGroup the plain name finds the
// member.
static bool selectsChroma(const Section& section, const Place& place) { return section.selectsChroma(place); }

static bool isInverted(const Place& place)
{
    // Here it is the other way round from the border: a mask key hides the inversion except on an
    // MF, where KeyInvert counts in each mode.
    const bool isMask = valueAt(place, CKey::KeyMode) == CKey::MASK_KEY && !CSystem::GetInstance()->IsNorvexMF();
    return !isMask && valueAt(place, CKey::KeyInvert) != 0;
}

static bool isMasked(const Place& place)  // argument: which mask
{
    // An external keyer shows its mask on the MASK_ON key alone. FORCE_MASK passes the same
    // keyword but stays dark for it, which is why the key's number is tested and not the argument.
    const bool hasMask = isExternal(place)
                             ? place.number == Section::MASK_ON
                             : Range(CKey::CHROMA_KEY, CKey::ADDITIVE_KEY).has(valueAt(place, CKey::KeyMode));
    return hasMask && valueAt(place, static_cast<u8>(place.argument)) != 0;
}

static bool isMode(const Place& place) { return valueAt(place, CKey::KeyMode) == place.argument; }

// The styles make a difference for the switcher's own keyers alone.
static bool isAdditive(const Place& place)
{
    constexpr Range withAdditive{0x22, 0x23};
    const int display = valueAt(place, CKey::KeyModeDisplay);
    // With KeyMode at LUMINANCE_KEY and a display value of 0x23, one of the switcher's own keyers
    // lights this lamp unless the key is Americanized, while an external one needs exactly 0x22.
    // The luminance lamp is lit as well then, since isLuminance() finds its own mode.
    const bool isWith =
        isExternal(place) ? display == withAdditive.first : !isAmericanized() && withAdditive.has(display);
    return isMode(place) || (isWith && valueAt(place, CKey::KeyMode) == CKey::LUMINANCE_KEY);
}
static bool isLuminance(const Place& place)
{
    constexpr Range withLuminance{0x30, 0x31};
    // The mirror image of isAdditive(): in additive mode, display values 0x30 and 0x31 light this
    // lamp beside the additive one, but for Americanized keys of own keyers.
    return isMode(place) ||
           (isAmericanized() && !isExternal(place) && valueAt(place, CKey::KeyMode) == CKey::ADDITIVE_KEY &&
            withLuminance.has(valueAt(place, CKey::KeyModeDisplay)));
}

static bool isKeyBus(const Place& place)
{
    const int coupling = valueAt(place, CKey::CoupledMode);
    // FILL_IS_KEY spreads over two lamps, so this condition and the one in isSplit() must be
    // changed together. For an own keyer on a Norvex panel both KEY_BUS and SPLIT are lit, or
    // neither if the key is Americanized; in all other cases SPLIT is lit alone.
    const bool isWith = isNorvexPanel() && !isAmericanized() && !isExternal(place);
    return coupling == KEY_SOURCE || (coupling == FILL_IS_KEY && isWith);
}
static bool isSplit(const Place& place)
{
    const int coupling = valueAt(place, CKey::CoupledMode);
    const bool isWithout = isNorvexPanel() && isAmericanized() && !isExternal(place);
    return coupling == SEPARATE || (coupling == FILL_IS_KEY && !isWithout);
}

// The keyer itself, or what the M/E's preview shows.
static bool isInPreview(const Place& place)
{
    constexpr int WHOLE_PREVIEW = 0x13;
    const TCmdDestObj keyer = place.object.address();
    // Counts from 0 for the first keyer, as shows() expects.
    const int number = keyer.co - FIRST_KEYER, shown = valueOf({keyer.cd, CTransi::INSTANCE}, CTransi::PVWMode);
    const bool isOwn = valueAt(place, CKey::KeyPreview) != 0;
    // An external keyer goes by its own KeyPreview alone. One of the M/E's keyers that isn't in
    // use stays dark, even if its flag is still set.
    if (isExternal(place) || !isKeyerInUse(keyer))
        return isExternal(place) && isOwn;
    // Each keyer has two preview values: 3 and 4 for keyer 0, 7 and 8 for keyer 1, up to 15 and 16
    // for keyer 3.
    const auto shows = [shown](int which) { return shown == 4 * which + 3 || shown == 4 * which + 4; };
    if (defaultPreviewOf(keyer.cd) == 0)
        return isOwn || shows(number);
    // With any other default preview the keyer's own flag is ignored, and all keyers in use on
    // this M/E light together.
    return shown == WHOLE_PREVIEW || shows(0) || shows(1) || shows(2) || shows(3);
}

static bool hasVideo(const Place& place) { return hasKeyerVideo(place.object.cd, componentOf(place.object.address())); }

static bool isSecondLevel(const Place&) { return panelState().IsKeyDelegationShifted(0); }

// While the preview key is held, the keys may show what is always in the preview. Where the M/E has no fourth keyer,
// the last key of older panels starts the keyer's transition.
static bool isChosen(const Section& section, const Place& place)
{
    constexpr int LAST = 3;
    const int button = section.buttonOf(place.number);
    const TCmdDestObj keyer = section.keyerOn(button);
    const TDelegation now = section.GetCdCoFromDelegation(section.GetDelegation(0), 0);
    // This test comes first, because there is no keyer behind that key to compare with. The lamp
    // then tells whether the chosen keyer has video, and only while keyDel1234 is 0.
    if (section.row != 0 && button == LAST && !section.IsLayeredMode() && !hasKeyer4(keyer.cd))
        return panelState().environment->keyDel1234 == 0 && hasKeyerVideo(now.cd, componentOf(now.address()));
    if (!section.IsButtonPressed(Section::PREVIEW) || defaultPreviewOf(now.cd) != 1)
        return keyer == now.address();
    // Bit n of the permanent preview stands for the keyer FIRST_KEYER + n: a value of 5 lights the
    // keys of the first and the third, if those are in use on the chosen M/E.
    return keyer.cd == now.cd && !isExternalKeyer(keyer) && isKeyerInUse(keyer) &&
           (permanentPreviewOf(now.cd) >> (keyer.co - FIRST_KEYER) & 1) != 0;
}

Rows CKeyGroup::lamps() const
{
    // The last column reaches the predicate as place.argument, and what it means depends on that
    // predicate: isMasked() reads a keyword, isMode() a key mode.
    static constexpr auto all = rows<CKeyGroup>({
        {BORDER, lit<isBorderOn>},
        {CURSOR, lit<hasCursor>},
        {ALIGN, lit<isAligning>},
        {FOREGROUND_FADE, lit<isFading>},
        {CHROMA_SELECT, lit<::selectsChroma>},
        {KEY_OVER, lit<isOver>},
        {INVERT, lit<isInverted>},
        {MASK_ON, lit<isMasked>, CKey::MaskOn},
        {MASK_KEY, lit<isMode>, CKey::MASK_KEY},
        {PREVIEW, lit<isInPreview>},
        {MATTE, toggle(CKey::FillMatte)},
        {COUPLED, set(CKey::CoupledMode, SEPARATE)},
        {KEY_BUS, lit<isKeyBus>},
        {SPLIT, lit<isSplit>},
        {ADDITIVE, lit<isAdditive>, CKey::ADDITIVE_KEY},
        {LUMINANCE, lit<isLuminance>, CKey::LUMINANCE_KEY},
        {CHROMA, lit<isMode>, CKey::CHROMA_KEY},
        {PATTERN_1, lit<isMode>, CKey::PATTERN_KEY_1},
        {PATTERN_2, lit<isMode>, CKey::PATTERN_KEY_2},
        {MEMORY, toggle(CKey::KeyMemoryOn)},
        {INHIBIT_MASK, lit<isMasked>, CKey::InhibitMaskOn},
        {FORCE_MASK, lit<isMasked>, CKey::MaskOn},
        {FUNCTIONS + CUT, lit<hasVideo>},
        {FUNCTIONS + SECOND_LEVEL, lit<isSecondLevel>},
        {FUNCTIONS + CHOOSE_KEYER, lit<isChosen>},
    });
    return all;
}

// --- digipots and displays -------------------------------------------------------------------------------------------

// Both arrows of the matte section and a turn switch the row's digipots off, until a keyer is chosen.
static Press switchOff(const Section& section, const Touch& touch)
{
    u8& isOn = panelState().now.digipotGroupEnabled[section.row];
    // Traced before the arrows are looked at, so the turn that switches the row off is traced too.
    if (touch.number == 0 && isOn != 0 && section.traces(Section::TRACE_STEPS)) {
        constexpr int NO_MODE = 0xFFFF;  // engineers know one mode of selectivity
        const Section::DigipotMode mode = section.digipotMode(touch);
        // From CHROMA_ALONE on, the traced mode is one lower than the enum's value, so
        // CHROMA_ALONE shares its number with the mode before it.
        section.traceFrom(1, "CKeyGroup::Opacity del=%d digidel=%d value=%d\n", touch.delegation,
                          mode == Section::NOTHING ? NO_MODE : mode - (mode >= Section::CHROMA_ALONE), touch.value);
    }
    // The turn that switches off is itself taken and sends nothing, as are all later ones while
    // the flag is 0.
    if (isOn != 0 && MagicButtonsPressed(MAGIC_ARROWS))
        isOn = 0;
    else if (isOn != 0)
        return goesOn;
    return isTaken;
}

// Those of the additive, luminance and chroma key stand five apart.
static u8 keywordFor(const Place& place, int additive)
{
    const int mode = valueAt(place, CKey::KeyMode);
    const int step = mode == CKey::CHROMA_KEY ? 2 : mode == CKey::LUMINANCE_KEY ? 1 : 0;
    // The step is measured on the gain keywords but added to clip, cleanup and density as well, so
    // all four families need the same spacing. Modes other than luminance and chroma get step 0,
    // the additive keyword.
    return static_cast<u8>(additive + step * (CKey::GainLumKey - CKey::GainAddKey));
}

static Command CmdFunc_Opacity(const Section& section, const Place& place)
{
    const Section::DigipotMode mode = section.digipotMode(place);
    const bool isSelectivity = mode == Section::SELECTIVITY || mode == Section::CHROMA_ALONE;
    // An empty command means that the turn has nothing to send.
    return mode == Section::NOTHING ? Command{} : increment(isSelectivity ? CKey::SelChroma : CKey::KeyOpacity);
}

static Command CmdFunc_Gain(const Section& section, const Place& place)
{
    switch (section.digipotMode(place)) {
    case Section::CLIP_AND_GAIN:
        return increment(keywordFor(place, CKey::GainAddKey));
    case Section::CLEANUP_AND_DENSITY:
        return increment(keywordFor(place, CKey::DensityAddKey));
    case Section::SELECTIVITY:
        // With SelDuoOn set the left side of the outer selectivity is turned, otherwise that of
        // the main one. CmdFunc_Clip() makes the same choice for the right side.
        return increment(valueAt(place, CKey::SelDuoOn) != 0 ? CKey::OuterSelLeft : CKey::MainSelLeft);
    default:
        return {};
    }
}

// The size belongs to the pattern's generator. The half M/E has none.
static Command patternSize(const Place& place)
{
    const int mode = valueAt(place, CKey::KeyMode);
    if (mode == CKey::MASK_KEY && CSystem::GetInstance()->IsNorvexMF())
        return increment(CKey::PresetPatternSize);
    // Expects a pattern key, or a mask key with a pattern as its mask. A MaskType one above
    // MASK_PATTERN_1 gives 1, and so the generator FIRST_WIPE + 1 of this M/E.
    const int pattern =
        mode == CKey::MASK_KEY ? valueAt(place, CKey::MaskType) - CKey::MASK_PATTERN_1 : mode - CKey::PATTERN_KEY_1;
    const u8 me = place.object.cd;
    return me != CD_HALF_ME ? increment(CWipe::Size).to({me, static_cast<u8>(FIRST_WIPE + pattern)}) : Command{};
}

static Command CmdFunc_Clip(const Section& section, const Place& place)
{
    switch (section.digipotMode(place)) {
    case Section::CLIP_AND_GAIN:
        return increment(keywordFor(place, CKey::ClipAddKey));
    case Section::CLEANUP_AND_DENSITY:
        return increment(keywordFor(place, CKey::CleanupAddKey));
    case Section::SELECTIVITY:
        return increment(valueAt(place, CKey::SelDuoOn) != 0 ? CKey::OuterSelRight : CKey::MainSelRight);
    case Section::PATTERN_SIZE:
        return patternSize(place);
    default:
        return {};
    }
}

static Press turnClip(const Section& section, const Touch& touch)
{
    const Press press = switchOff(section, touch);
    // The trace is skipped when switchOff() has taken the turn, as no command follows then.
    if (press == goesOn && section.traces(Section::TRACE_STEPS) && section.digipotMode(touch) != Section::NOTHING) {
        const Command clip = CmdFunc_Clip(section, touch);
        // Most commands name no destination and go to the touched keyer; a pattern size names its
        // wipe generator, which is traced instead.
        const TCmdDestObj object = clip.destination == TCmdDestObj{} ? touch.object.address() : clip.destination;
        section.traceFrom(1, "Clip : cd=%-2.2x co=%-2.2x kw=%-2.2x\n", object.cd, object.co, clip.kw);
    }
    return press;
}

// On the display above it as well.
static Cell digipotName(const Section& section, const Place& place)
{
    // Indexed by DigipotMode, then by digipot, so the rows must follow the order of that enum.
    // Blank names stand where the digipot's command is empty.
    constexpr std::string_view NAMES[][3] = {
        {"OPAC", "GAIN", "CLIP"}, {"OPAC", "DENS", "CLEA"}, {"SELC", "SELL", "SELR"}, {"SELC", "    ", "    "},
        {"OPAC", "    ", "SIZE"}, {"OPAC", "    ", "    "}, {"    ", "    ", "    "}};
    return panelState().now.digipotGroupEnabled[section.row] != 0
               ? cellOf(NAMES[section.digipotMode(place)][place.number])
               : DASHES;
}

Rows CKeyGroup::digipots() const
{
    // The first step runs before the command is sent and can stop it. Digipot 2 has turnClip(),
    // which calls switchOff() itself.
    static constexpr auto all = rows<CKeyGroup>({
        {0, names<digipotName>, first<switchOff>, sends<CmdFunc_Opacity>},
        {1, names<digipotName>, first<switchOff>, sends<CmdFunc_Gain>},
        {2, names<digipotName>, first<turnClip>, sends<CmdFunc_Clip>},
    });
    return all;
}

Rows CKeyGroup::displays() const
{
    static constexpr auto all = rows<CKeyGroup>({{{0, 2}, shows<digipotName>}});
    return all;
}
