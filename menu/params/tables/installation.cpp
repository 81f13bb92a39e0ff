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

// Splits the index into colour and bit. With 120 bits per colour, index 250 is colour 250 / 120 =
// 2, yellow, and bit 250 % 120 = 10; with 40 bits, index 50 is colour 1, green, and bit 10. Bit
// and source are sent in two parts, the upper one shifted down by 8.
template <int bits>
void setTally(const CYMParameter& value, int source)
{
    const int colour = value.GetParm().index / bits, bit = value.GetParm().index % bits;
    send(value, colour, bit, bit >> 8, source, source >> 8);
}
// Each direction gets its own instance of the template and so its own static list; filling the one
// for outputs leaves the one for inputs alone.
template <bool isOut>
const CYMPopupElement* allTallies(const CYMParameter&)
{
    // It must outlive the call, as the caller gets a pointer into it.
    static Choices sources;
    sources = isOut ? GetTallyOutBits(true) : GetTallyInBits(true, true);
    return sources.Elements();
}
// The template argument has to match the count of the row, 3 * 120 = 360 here and 3 * 40 = 120 for
// tallyIn; otherwise the index would be split into the wrong colour and bit.
constexpr Handling tallyOut{.set = setTally<BITS_OUT>, .choices = allTallies<true>};
constexpr Handling tallyIn{.set = setTally<BITS_IN>, .choices = allTallies<false>};

// 525/60Hz stands here under 2 and under 258, so a text does not lead back to one value.
constexpr CYMPopupElement s_popupExtRef[]{
    is(0, "None"), is(1, "625/50Hz"), is(2, "525/60Hz"), is(258, "525/60Hz"), is(37, "720/50p"), is(38, "720/59p"),
    is(36, "720/60p"), is(174, "1080/23p"), is(172, "1080/24p"), is(206, "1080/23sF"), is(204, "1080/24sF"),
    is(45, "1080/25p"), is(13, "1080/50i"), is(46, "1080/29p"), is(44, "1080/30p"), is(14, "1080/59i"),
    is(12, "1080/60i"), is(10, "1035/59i"), is(8, "1035/60i"), is(77, "1080/25sF"), is(78, "1080/29sF"),
    is(76, "1080/30sF"), {},
};
// Holds the same numbers and texts as s_popupExtRef, with a last number added to most entries; a
// standard added to one list may be needed in the other.
constexpr CYMPopupElement s_popupCurrentStandard[]{
    is(0, "None"), is(1, "625/50Hz"), is(2, "525/60Hz"), is(258, "525/60Hz"), is(37, "720/50p", nullptr, 1),
    is(38, "720/59p", nullptr, 1), is(36, "720/60p", nullptr, 1), is(174, "1080/23p", nullptr, 1),
    is(172, "1080/24p", nullptr, 1), is(206, "1080/23sF", nullptr, 1), is(204, "1080/24sF", nullptr, 2),
    is(45, "1080/25p", nullptr, 2), is(13, "1080/50i", nullptr, 2), is(46, "1080/29p", nullptr, 2),
    is(44, "1080/30p", nullptr, 2), is(14, "1080/59i", nullptr, 2), is(12, "1080/60i", nullptr, 3),
    is(10, "1035/59i", nullptr, 3), is(8, "1035/60i", nullptr, 3), is(77, "1080/25sF", nullptr, 3),
    is(78, "1080/29sF", nullptr, 3), is(76, "1080/30sF", nullptr, 3), {},
};
// There is no entry for 1, so the value is not the position in the list.
constexpr CYMPopupElement s_popupSyncInput[]{is(0, "Analog"), is(2, "Digital"), {}};
constexpr CYMPopupElement s_popup525VBlanking[]{is(0, "9 Lines"), is(1, "19 Lines"), {}};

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
constexpr CYMPopupElement s_popupFieldDom[]{is(0, "Any\nField", "Any"), is(1, "Field 1"), is(2, "Field 2"), {}};
constexpr CYMPopupElement s_popup16by9[]{is(0, "4 : 3", "4:3"), is(1, "16 : 9", "16:9"), {}};
constexpr CYMPopupElement s_popupHalfMECoupleMode[]{is(0, "Not coupled"), is(1, "DSK"), {}};
// 0 is already PP, so None is 255, unlike in s_popupHalfMECoupleMode, where 0 means not coupled.
constexpr CYMPopupElement s_popupHalfMECoupledTo[]{
    is(255, "None"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), {},
};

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
        // Unsigned, because address >> 24 of a negative int would be filled up with ones and print
        // far too large a number.
        const auto address = static_cast<unsigned>(value.GetIntValue());
        // Just enough for the longest address: four times three digits, three dots and the closing
        // zero make 16.
        char text[16];
        // The first number lies in the lowest byte, so 0x0A there makes the text begin with 10.
        // This fits s_addr as a little-endian machine reads it.
        std::snprintf(text, sizeof text, "%u.%u.%u.%u", address & 0xFF, address >> 8 & 0xFF, address >> 16 & 0xFF,
                      address >> 24);
        return std::string(text);
    },
    .setText = [](const CYMParameter& value, const char* text) {
        in_addr address{};
        // inet_aton answers 0 for a text that is no address; then nothing is sent and the value
        // stays.
        if (net::inet_aton(text, &address) != 0)
            value.SetIntValue(static_cast<int>(address.s_addr));
    },
};

// The address is kept as a number but has a text row, as networkAddress turns one into the other.
// Address and community have four values each.
constexpr Row rows[]{
    onOff(DiagnosisEnable), text(TrapTargetIPAddress).of(4).by(networkAddress), text(TrapTargetCommunity).of(4),
};

}  // namespace shown::diagnosis
// clang-format on

constinit const Definitions s_mfEnvParms = shown::mainframe::rows, s_mfMiscParms = shown::mainframeMisc::rows,
                            s_systemParms = shown::system::rows, s_appSetParms = shown::application::rows,
                            s_diagnoseParms = shown::diagnosis::rows;
