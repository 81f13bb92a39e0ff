#include "com/settings/mainframe_environment.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/timecode.h"

#include <algorithm>

const KeywordTable& CMfEnvironment::keywords()
{
    using E = TMfEnvrnmEnvironment;
    using S = TMfEnvrnmStatus;
    static constexpr u32 standards[] = {0x000, 0x001, 0x002, 0x102, 0x025, 0x026, 0x024, 0x0AE, 0x0AC, 0x0CE, 0x0CC,
                                        0x02D, 0x00D, 0x02E, 0x02C, 0x00E, 0x00C, 0x00A, 0x008, 0x04D, 0x04E, 0x04C},
                         syncInputs[] = {0, 1, 2, 3}, replacements[] = {0, 1, 2, 3, 4};
    static constexpr Step setStandard = call<&CMfEnvironment::setStandard>;
    // clang-format off
    static constexpr Keyword rows[] = {
        {GenlockPhase,      AT(E, genlockPhase),         range(-32768, 32767), 0, {answered}},
        {Standard,          AT(E, standard),             oneOf(standards),     0, {.manner = answered, .actuate = setStandard}},
        {ExternRef,         AT(S, externalReference),    oneOf(standards),     0, {.manner = answered, .actuate = setStandard,
                            .check = unchecked, .letter = 'O'}},
        {Timing,            {.manner = answered, .actuate = call<&CMfEnvironment::setTiming>,
                            .answer = call<&CMfEnvironment::answerTiming>, .at = AT(S, timingVertical).each(2, 2), .letter = 'O'}},
        {WipGenInstall,     noEffect('E')},
        {SyncInputSelect,   AT(E, syncInputSelect),      oneOf(syncInputs),    0, {answered | marked}},
        {PhasingRange,      {.actuate = call<&CMfEnvironment::setPhasingRange>, .answer = answerAsItIs, .at = AT(S, pixelLow).each(5, 2), .letter = 'O'}},
        {InputSubstitution, AT(E, substitution[0]),      range(0, 15),         0, {.manner = answered | marked,
                            .alsoMarks = {InputSubstitutionArray}}},
        {InputPatchPanelActivate, AT(E, isPatchPanelActive), onOff},
        {InputPatchPanelSet, AT(E, patchPanel),          range(0, 96),         0, {.check = unchecked,
                            .then = call<&CMfEnvironment::keepBlack>}},
        {InputPatchPanelSetAll, AT(E, patchPanel),       range(0, 96),         {0, 1},
                            {.actuate = call<&CMfEnvironment::setPatchPanel>, .answer = call<&CMfEnvironment::answerPatchPanel>}},
        {SegmentedFrame,    AT(E, segmentedFrame),       onOff},
        {Enhanced525VBlanking, AT(E, enh525VBlanking),   onOff},
        {DigitalRefInputSDStandard, AT(E, digitalRefInput), range(1, 96),      1, {answered}},
        {CurrentStandard,   AT(S, currentStandard),      oneOf(standards),     0, {.manner = answered, .actuate = setStandard,
                            .check = unchecked, .letter = 'O'}},
        {InputSubstitutionArray, AT(E, substitution),    range(0, 16, wraps),  0, {.manner = answered | marked,
                            .actuate = call<&CMfEnvironment::setSubstitution>,
                            .check = call<&CMfEnvironment::checkSubstitution>, .alsoMarks = {InputSubstitution}}},
        {DigitalRefInputHDStandard, AT(E, digitalRefInputHDStd), range(1, 96), 1, {answered}},
        {AutoStandardPreselectIsHD, AT(E, autoStandardPreselectIsHD), onOff,   1},
        {SyncInputSelectMultiStandardHD, AT(E, syncInputSelectMultiStdHD), oneOf(syncInputs), 0, {answered | marked}},
        {WhiteMatteReplacement, AT(S, whiteMatteReplacement), oneOf(replacements), 0, {.manner = answered | marked, .letter = 'O'}},
        {SerialTallyOutAssignActive, AT(E, isTallyOutActive), onOff},
        {SerialTallyOutAssign, {.actuate = call<&CMfEnvironment::setTallyOut>, .at = AT(E, tallyOut)}},
        {SerialTallyOutAssignAll, AT(E, tallyOut[0]),    range(0, 511),        {0, 1},
                            {.actuate = call<&CMfEnvironment::setTallyOutColour>,
                            .check = call<&CMfEnvironment::checkTallyOut>, .answer = call<&CMfEnvironment::answerTally>}},
        {SerialTallyInAssignActive, AT(E, isTallyInActive), onOff},
        {SerialTallyInAssign, {.actuate = call<&CMfEnvironment::setTallyIn>, .at = AT(E, tallyIn)}},
        {SerialTallyInAssignAll, {.actuate = call<&CMfEnvironment::setTallyInColour>,
                            .check = call<&CMfEnvironment::checkTallyIn>, .answer = call<&CMfEnvironment::answerTally>, .letter = 'E'}},
    };
    static constexpr TraceLine traces[] = {
        {GenlockPhase,                   1, "genlockPhase %i \n",               TraceLine::driven},
        {Standard,                       1, "standard %x \n",                   TraceLine::driven},
        {ExternRef,                      1, "\nextRef=%04x",                    TraceLine::driven},
        {SyncInputSelect,                1, "snycInputSelect %x \n",            TraceLine::driven},
        {DigitalRefInputSDStandard,      1, "digitalRefInput %x \n",            TraceLine::driven},
        {CurrentStandard,                1, "\ncurrStd=%04x",                   TraceLine::driven},
        {DigitalRefInputHDStandard,      1, "digitalRefInputHDStd %x \n",       TraceLine::driven},
        {SyncInputSelectMultiStandardHD, 1, "syncInputSelectMultiStdHD %x \n",  TraceLine::driven},
        {WhiteMatteReplacement,          1, "m_WhiteMatteReplacement %x \n",    TraceLine::driven},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E, S>(), rows, SerialTallyInAssignAll, unmarked, byRecord,
                                        refusedOnConsole, traces);
    return table;
}

CMfEnvironment::CMfEnvironment() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live});
}

void CMfEnvironment::InitEnvironmentSettings()
{
    CVideoObject::InitEnvironmentSettings();
    TMfEnvrnmEnvironment& settings = record<TMfEnvrnmEnvironment>();
    std::ranges::fill(settings.ppWipeGeneratorMissing, u8{1});
    for (auto& colour : settings.tallyIn)
        for (u16 bit = 0; auto& tally : colour)
            tally = bit++;
}

int CMfEnvironment::RecallEnvironment(std::span<const u8> stored, unsigned version)
{
    const int taken = CVideoObject::RecallEnvironment(stored, version);
    record<TMfEnvrnmEnvironment>().patchPanel[0] = 0;
    driveStandard();
    return taken;
}

// --- standards and references --------------------------------------------------------------------------------------

// Older mainframes send a byte. A standard that isn't known changes nothing. A new one is in force at once: the times and
// areas that the mainframe tells next are meant for it.
void CMfEnvironment::setStandard(CVideoObjectMsg& msg, const Keyword& row)
{
    const u8 code[] = {msg.data.empty() ? u8{0} : msg.data[0], 0};
    Reader data(msg.data.size() == 1 ? std::span<const u8>(code) : msg.data);
    const u16 sent = Reader(data).take<u16>();
    if (msg.isStep() || row.rule.allows(sent))
        apply(row, msg, data);
    else
        msg.refuse();
    if (row.kw == CurrentStandard && msg.changed && !msg.bfd.inMainframe)
        driveStandard();
}

static bool isWhole(const CVideoObjectMsg& msg, std::size_t size)
{
    return (msg.argumentClass == AC_SET_ABSOLUTE || msg.argumentClass == AC_ANSWER) && msg.data.size() >= size;
}

static constexpr std::size_t TIMING_SIZE = 4, RANGE_SIZE = 10;

void CMfEnvironment::setTiming(CVideoObjectMsg& msg, const Keyword&)
{
    if (!isWhole(msg, TIMING_SIZE))
        return;
    std::memcpy(&live.timingVertical, msg.data.data(), TIMING_SIZE);
    traceFrom(1, "\naux1Timing:H:%i V:%i ", live.timingHorizontal + 0, live.timingVertical + 0);
}

void CMfEnvironment::answerTiming(CVideoObjectMsg& msg, const Keyword&)
{
    answer(msg, record(State::own).first(TIMING_SIZE));
}

void CMfEnvironment::setPhasingRange(CVideoObjectMsg& msg, const Keyword&)
{
    if (!isWhole(msg, RANGE_SIZE))
        return;
    std::ranges::copy(msg.data.first(RANGE_SIZE),
                      record(State::own).subspan(offsetof(TMfEnvrnmStatus, pixelLow)).begin());
    traceFrom(2, "\nphRange:PixLo=%i, PixHi=%i, LineLo=%i, LineHi:%i, PPL=%i", live.pixelLow + 0, live.pixelHigh + 0,
              live.lineLow + 0, live.lineHigh + 0, live.pixelsPerLine + 0);
}

void CMfEnvironment::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == Standard || msg.kw == CurrentStandard)
        driveStandard();
}

// All who count fields follow.
void CMfEnvironment::driveStandard()
{
    const VideoStandard* const standard = findVideoStandard(static_cast<EVideoStandard>(live.currentStandard + 0));
    if (standard == nullptr)
        live.currentStandard = VS_625;
    CEventManager::GetInstance()->TriggerEvent(EV_VIDEO_STANDARD, 1, live.currentStandard, 0);
    TBinaryTime::FieldsPerSecondInit(standard != nullptr && standard->timecodeFields > 0 ? standard->timecodeFields
                                                                                         : 50);
}

EVideoStandard GetCurrentStandard()
{
    const CMfEnvironment* const environment = CDataBase::GetInstance()->GetEntryVideoObject(CMfEnvironment::ADDRESS);
    if (environment != nullptr)
        return static_cast<EVideoStandard>(environment->status().currentStandard + 0);
    return sysClkRateGet() == 60 ? VS_AUTOMATIC : VS_625;
}
