// How the switcher is installed: the mainframe, the system, the application's defaults and the diagnosis.
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/diagnosis.h"
#include "com/system/mainframe_misc.h"
#include "com/system/system.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"
#include "menu/params/tally.h"
#include "platform/net/net.h"

// clang-format off
namespace shown::mainframe {

using enum CMfEnvironment::Kw;

// The sources of the serial tally's bits, for red, green and yellow one after the other. There are more of them than a
// command's number in front could tell, so it names colour and bit.
constexpr int COLOURS = 3, BITS_OUT = 120, BITS_IN = 40;

template <int bits>
void setTally(const CYMParameter& value, int source)
{
    const int colour = value.GetParm().index / bits, bit = value.GetParm().index % bits;
    send(value, colour, bit, bit >> 8, source, source >> 8);
}
template <bool isOut>
const CYMPopupElement* allTallies(const CYMParameter&)
{
    static Choices sources;
    sources = isOut ? GetTallyOutBits(true) : GetTallyInBits(true, true);
    return sources.Elements();
}
constexpr Handling tallyOut{.set = setTally<BITS_OUT>, .choices = allTallies<true>};
constexpr Handling tallyIn{.set = setTally<BITS_IN>, .choices = allTallies<false>};

constexpr Row rows[]{
    number(GenlockPhase), choice(Standard, s_popupVideoStandard), choice(ExternRef, s_popupExtRef),
    number(Timing).of(2), event(LoadEnvironment), event(StoreEnvironment), choice(SyncInputSelect, s_popupSyncInput),
    number(PhasingRange).of(5), onOff(SegmentedFrame), choice(Enhanced525VBlanking, s_popup525VBlanking),
    input(DigitalRefInputSDStandard), choice(CurrentStandard, s_popupCurrentStandard),
    input(DigitalRefInputHDStandard), onOff(AutoStandardPreselectIsHD), number(SyncInputSelectMultiStandardHD),
    onOff(SerialTallyOutAssignActive), choice(SerialTallyOutAssign, nullptr).of(COLOURS * BITS_OUT).by(tallyOut),
    onOff(SerialTallyInAssignActive), choice(SerialTallyInAssign, nullptr).of(COLOURS * BITS_IN).by(tallyIn),
};

}  // namespace shown::mainframe

namespace shown::mainframeMisc {
using enum CMFMisc::Kw;
constexpr Row rows[]{
    event(DefineDefault).of(4),
};
}  // namespace shown::mainframeMisc

namespace shown::system {
using enum CSystem::Kw;
constexpr Row rows[]{
    onOff(SetAmericanizedKey), onOff(SetAmericanizedTMem),
};
}  // namespace shown::system

namespace shown::application {
using enum CAppSettings::Kw;
constexpr Row rows[]{
    text(ApplicationName), onOff(GpiEnable), onOff(EditEnable), onOff(VtrEnable), onOff(GpoEnable), onOff(AuxCPEnable),
    onOff(NorvexPolymixMode), choice(FieldDominance, s_popupFieldDom), choice(Format16To9, s_popup16by9),
    choice(AuxPvwBus, s_popupAuxPVWBus), onOff(AuxPvwMode), onOff(ReplaceAsync), onOff(KeyMemoryAutoSave),
    maskedBits(VIntervalBlackHD), choice(HalfMeCoupleMode, s_popupHalfMECoupleMode),
    choice(HalfMeCoupledTo, s_popupHalfMECoupledTo), real(ProductionCrop4To3Left), real(ProductionCrop4To3Right),
    real(ProductionCrop4To3Top), real(ProductionCrop4To3Bottom), real(ProductionCrop16To9Left),
    real(ProductionCrop16To9Right), real(ProductionCrop16To9Top), real(ProductionCrop16To9Bottom),
    event(ProductionCropUnity),
};
}  // namespace shown::application

namespace shown::diagnosis {

using enum CDiagnoseBase::Kw;

// In network order, as it is sent.
constexpr Handling networkAddress{
    .text = [](const CYMParameter& value) {
        const auto address = static_cast<unsigned>(value.GetIntValue());
        char text[16];
        std::snprintf(text, sizeof text, "%u.%u.%u.%u", address & 0xFF, address >> 8 & 0xFF, address >> 16 & 0xFF,
                      address >> 24);
        return std::string(text);
    },
    .setText = [](const CYMParameter& value, const char* text) {
        in_addr address{};
        if (net::inet_aton(text, &address) != 0)
            value.SetIntValue(static_cast<int>(address.s_addr));
    },
};

constexpr Row rows[]{
    onOff(DiagnosisEnable), text(TrapTargetIPAddress).of(4).by(networkAddress), text(TrapTargetCommunity).of(4),
};

}  // namespace shown::diagnosis
// clang-format on

constinit const Definitions s_mfEnvParms = shown::mainframe::rows, s_mfMiscParms = shown::mainframeMisc::rows,
                            s_systemParms = shown::system::rows, s_appSetParms = shown::application::rows,
                            s_diagnoseParms = shown::diagnosis::rows;
