// What is connected to the switcher: contacts, editors, aux panels, displays under the monitors, routers, tally boxes.
#include "com/core/database.h"
#include "com/devices/editor.h"
#include "com/devices/pbus.h"
#include "com/devices/router.h"
#include "com/remote/aux_panel.h"
#include "com/remote/monitor_displays.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "com/tally/tally.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"

// clang-format off
namespace shown::gpi {

using enum CGPI::Kw;

// What the contact sends: a whole message, or a zero for nothing.
constexpr Handling wholeCommand{
    .text = [](const CYMParameter& value) {
        // The row knows where the command lies in the object's record. Building the string from
        // both ends of the bytes keeps zeros inside the message, which a plain C string would cut
        // off.
        const auto bytes = value.GetObject()->bytes(value.GetObject()->row(Command)->place());
        return std::string(bytes.begin(), bytes.end());
    },
    .setText = [](const CYMParameter& value, const char* message) {
        // The message carries its own length: the low five bits of the first byte count the bytes
        // after it, so 0x23 gives 1 + 3 = 4 bytes. A first byte of zero is sent alone. Zeros may
        // follow further on, so strlen can't find the length, and the caller must supply as many
        // bytes as the header promises.
        const u8 header = static_cast<u8>(*message);
        const std::span whole(reinterpret_cast<const u8*>(message), header == 0 ? 1u : 1u + (header & 31));
        value.Send(AC_SET_ABSOLUTE, Command, whole);
    },
};

// Each M/E has a block of 256 numbers, PP from 256, ME1 from 512 and so on, with the same function
// at the same distance from its start: ME2 Key 1 is 768 + 3 = 771. The external DSKs stand only in
// the PP block. The empty element ends the list and must stay last.
constexpr CYMPopupElement s_popupFunction[]{
    is(0, "None"), is(256, "PP All Sel.", "Auto Trans"), is(259, "PP Key 1", "Auto Trans"),
    is(260, "PP Key 2", "Auto Trans"), is(261, "PP Key 3", "Auto Trans"), is(262, "PP Key 4", "Auto Trans"),
    is(269, "PP Misc. 1", "Auto Trans"), is(270, "PP Misc. 2", "Auto Trans"),
    is(263, "PP Fade To Black", "Auto Trans"), is(264, "Ext. DSK 1", "Auto Trans"),
    is(265, "Ext. DSK 2", "Auto Trans"), is(266, "Ext. DSK 3", "Auto Trans"), is(512, "ME1 All Sel.", "Auto Trans"),
    is(515, "ME1 Key 1", "Auto Trans"), is(516, "ME1 Key 2", "Auto Trans"), is(517, "ME1 Key 3", "Auto Trans"),
    is(518, "ME1 Key 4", "Auto Trans"), is(525, "ME1 Misc. 1", "Auto Trans"), is(526, "ME1 Misc. 2", "Auto Trans"),
    is(519, "ME1 Fade To Black", "Auto Trans"), is(768, "ME2 All Sel.", "Auto Trans"),
    is(771, "ME2 Key 1", "Auto Trans"), is(772, "ME2 Key 2", "Auto Trans"), is(773, "ME2 Key 3", "Auto Trans"),
    is(774, "ME2 Key 4", "Auto Trans"), is(781, "ME2 Misc. 1", "Auto Trans"), is(782, "ME2 Misc. 2", "Auto Trans"),
    is(775, "ME2 Fade To Black", "Auto Trans"), is(1024, "ME3 All Sel.", "Auto Trans"),
    is(1027, "ME3 Key 1", "Auto Trans"), is(1028, "ME3 Key 2", "Auto Trans"), is(1029, "ME3 Key 3", "Auto Trans"),
    is(1030, "ME3 Key 4", "Auto Trans"), is(1037, "ME3 Misc. 1", "Auto Trans"),
    is(1038, "ME3 Misc. 2", "Auto Trans"), is(1031, "ME3 Fade To Black", "Auto Trans"),
    is(1280, "MEh All Sel.", "Auto Trans"), is(1283, "MEh Key 1", "Auto Trans"), is(1284, "MEh Key 2", "Auto Trans"),
    is(1285, "MEh Key 3", "Auto Trans"), is(1286, "MEh Key 4", "Auto Trans"), is(1293, "MEh Misc. 1", "Auto Trans"),
    is(1294, "MEh Misc. 2", "Auto Trans"), is(1287, "MEh Fade To Black", "Auto Trans"),
    is(4112, "E-Mem", "Auto Trans"), {},
};
constexpr CYMPopupElement s_popupEdge[]{is(0, "rising"), is(1, "falling"), is(2, "either edges", "either"), {}};

constexpr Row rows[]{
    choice(Function, s_popupFunction), choice(Edge, s_popupEdge), text(Command).by(wholeCommand),
};

}  // namespace shown::gpi

namespace shown::gpo {

using enum CGPO::Kw;

// What closes the contact: an event of an object, with two values. A command carries all of it.
enum EventPart { CODE, CLASS_CODE, INSTANCE, VALUE_1, VALUE_2 };

// The order of the array is that of EventPart, because triggerEvent picks the parts by those
// numbers; a change to one needs the same change in the other.
std::array<int, 5> eventOf(const CYMParameter& value)
{
    const UCdCoPlus& event = value.GetObject()->record<TGPOApplication>().trigger;
    return {event.code, event.source.cd, event.source.co, event.value1, event.value2};
}

// The index picks the part to show or change. The remainder keeps the access inside the five
// elements, so 7 would land on 2, the INSTANCE.
constexpr Handling triggerEvent{
    .get = [](const CYMParameter& value) { return eventOf(value)[value.GetParm().index % 5]; },
    .set = [](const CYMParameter& value, int number) {
        // The four parts that stay as they are come from the record, since the command replaces
        // the whole event.
        auto event = eventOf(value);
        event[value.GetParm().index % 5] = number;
        // Code, class code and instance go as one argument each, the two values as two, with the
        // upper part second: for 300 that is 300 >> 8 = 1.
        send(value, event[CODE], event[CLASS_CODE], event[INSTANCE], event[VALUE_1], event[VALUE_1] >> 8,
             event[VALUE_2], event[VALUE_2] >> 8);
    },
};

constexpr CYMPopupElement s_popupShape[]{is(0, "Pulse"), is(1, "Static"), {}};
constexpr CYMPopupElement s_popupIState[]{is(0, "open"), is(1, "closed"), {}};

constexpr Row rows[]{
    number(TriggerEvent).of(5).by(triggerEvent), choice(Shape, s_popupShape), choice(IdleState, s_popupIState),
    number(PulseDuration),
};

}  // namespace shown::gpo

namespace shown::editor {
using enum CVsdCtl::Kw;
constexpr CYMPopupElement s_popupMEMapping[]{is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {}};

constexpr Row rows[]{
    port(Port), protocol(Type), options(SetOption), choice(MeMapping, s_popupMEMapping).of(5),
    choice(AuxBusMapping, s_popupAuxMapping).of(48).fromOne(), choice(HxlDskMapping, s_popupMEMapping),
};
}  // namespace shown::editor

namespace shown::auxPanel {
using enum CAuxCp::Kw;
constexpr Row rows[]{
    port(Port), protocol(Type), hex(MpkAddr).of(2), event(DelegationFunct).of(10), event(NoOfKeys),
};
}  // namespace shown::auxPanel

namespace shown::displays {
using enum CUmd::Kw;
constexpr CYMPopupElement s_popupTallyMode[]{
    is(0, "red / red", "rd-rd"), is(1, "red / yellow", "rd-y"), is(2, "red / off", "rd-off"), {},
};

constexpr Row rows[]{
    port(Port), hex(Addr).of(32), choice(Assign, s_popupAssign).of(96), event(ResetAssign).of(2),
    text(String).of(96), onOff(EnableTally), choice(TallyMode, s_popupTallyMode),
};
}  // namespace shown::displays

namespace shown::router {

using enum CExtAuxBusCom::Kw;

// Another object knows the names of the inputs; the first one has none.
std::string inputText(const CYMParameter& value, int number)
{
    const CExtAuxBusName* const names = CDataBase::GetInstance()->GetEntry(CExtAuxBusName::ADDRESS);
    // Names are asked for by the bus's distance from the first one, so the bus at FIRST_ROUTER_BUS
    // is 0.
    const int bus = value.GetAddress().co - FIRST_ROUTER_BUS;
    // Inputs count from 1 but their names from 0, so input 7 takes name 6. Without the object of
    // names the text is the bare number.
    const std::string_view name = names && number > 0 ? names->GetInputName(bus, number - 1) : "";
    // Numbers below ten get a zero in front: input 7 called CAM becomes "07 - CAM", an unnamed
    // input 12 just "12".
    std::string text = std::string(number < 10 ? "0" : "") + std::to_string(number);
    if (!name.empty())
        text.append(" - ").append(name);
    return text;
}

constexpr Handling routerInput{
    .text = [](const CYMParameter& value) { return inputText(value, value.GetIntValue()); },
    .choices = [](const CYMParameter& value) {
        // The caller gets a pointer into this list, so it must outlive the call. All router buses
        // share it and the texts depend on the bus, so it is filled anew each time, and a list
        // fetched earlier does not stay valid.
        static Choices inputs;
        inputs = {};
        // Both ends belong to the list, which makes ROUTER_SOURCES + 1 entries.
        for (int number = 0; number <= ROUTER_SOURCES; ++number) {
            const std::string text = inputText(value, number);
            inputs.Add(text, text, number);
        }
        return inputs.Elements();
    },
};

constexpr Row rows[]{
    choice(SetRouter, nullptr).by(routerInput),
};

}  // namespace shown::router

namespace shown::routerBuses {
using enum CExtAuxBus::Kw;
constexpr Row rows[]{
    port(Port), protocol(Type), number(Output).of(15).ofThing(), number(Level).of(15), number(OutputCount),
    number(LevelCount), options(SetOption),
};
}  // namespace shown::routerBuses

namespace shown::xbarIdent {
using enum CXBar::Kw;
constexpr Row rows[]{
    port(Port), protocol(Type), options(SetOption),
};
}  // namespace shown::xbarIdent

namespace shown::tally {
using enum CTally::Kw;
constexpr Row rows[]{
    port(ControllerPort), hex(TallyBoxes).of(9), number(TallyInIndex).of(6), port(TributaryPort),
    hex(SimulatedTallyBoxes).of(9),
};
}  // namespace shown::tally

namespace shown::pbus {

using enum CExtPBus::Kw;

// One text holds all names, with commas between them.
constexpr Handling list{.text = [](const CYMParameter& value) {
    // The keyword comes from the value itself, so the same handling serves Trigger and
    // TriggerName.
    std::string_view rest = value.GetObject()->textValue(value.GetParm().kw);
    // Each round drops one name and its comma. With "A,B,C" and index 2 the rest goes from "B,C"
    // to "C".
    for (int skipped = 0; skipped < value.GetParm().index; ++skipped) {
        const std::size_t comma = rest.find(',');
        // Too few names leave an empty rest, which stays empty in further rounds, so the value
        // shows no text instead of a wrong name.
        rest = comma == std::string_view::npos ? "" : rest.substr(comma + 1);
    }
    return std::string(rest.substr(0, rest.find(',')));
}};

constexpr Row rows[]{
    port(Port), protocol(Type), text(Machine).of(24), text(Trigger).of(16).by(list), bits(Activate), bits(Enable),
    text(TriggerName).of(16).by(list),
};

}  // namespace shown::pbus
// clang-format on

constinit const Definitions s_GPIParms = shown::gpi::rows, s_GPOParms = shown::gpo::rows,
                            s_EditorParms = shown::editor::rows, s_AuxCPParms = shown::auxPanel::rows,
                            s_UMDParms = shown::displays::rows, s_ExtAuxParms = shown::router::rows,
                            s_ExtAuxBusParms = shown::routerBuses::rows, s_xbarIdentParms = shown::xbarIdent::rows,
                            s_tallyParms = shown::tally::rows, s_pbusParms = shown::pbus::rows;
