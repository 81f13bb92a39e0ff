// The ports to other devices: which protocols the mainframe knows, and the options of the chosen one.

#include "com/core/text.h"
#include "com/devices/editor.h"
#include "com/devices/machine_port.h"
#include "com/devices/pbus.h"
#include "com/devices/router.h"
#include "com/devices/vtr_emulation.h"
#include "com/remote/aux_panel.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

namespace {

// Describes a run of objects that share cd: those from first.co up to first.co + count - 1. With
// first {CD_RECORDER, 1} and a count of 4 these are co 1 to 4. The other numbers are keywords of
// these objects.
struct Port {
    TCmdDestObj first;
    u8 count, type, optionList, setOption;  // 0: it has no options
    std::vector<std::string_view> protocols;
};
constexpr u8 NO_OPTIONS = 0;
const Port PORTS[] = {
    {{CD_RECORDER, 1}, 4, CVtrCtl::Type, CVtrCtl::OptionList, CVtrCtl::SetOption, {"None", "bvw", "amp"}},
    {{CD_VTR_EMULATION, 1}, 5, CVtrEmulation::Type, NO_OPTIONS, NO_OPTIONS, {"None", "bvw"}},
    {CExtAuxBus::ADDRESS, 1, CExtAuxBus::Type, CExtAuxBus::OptionList, CExtAuxBus::SetOption, {"None", "Router"}},
    {CXBar::ADDRESS, 1, CXBar::Type, CXBar::OptionList, CXBar::SetOption, {"None", "Router"}},
    {CExtPBus::ADDRESS, 1, CExtPBus::Type, NO_OPTIONS, NO_OPTIONS, {"None", "P-Bus"}},
    {{CD_DISK_RECORDER, 1}, 4, CVsdCtl::Type, CVsdCtl::OptionList, CVsdCtl::SetOption, {"None", "native", "hxl"}},
    {{CD_AUX_PANEL, 1}, 4, CAuxCp::Type, NO_OPTIONS, NO_OPTIONS, {"None", "MPK"}},
};

// Gives null for an object that is no port, which callers have to check since they also pass
// objects of other kinds.
const Port* portOf(TCmdDestObj object)
{
    for (const Port& port : PORTS)
        if (object.cd == port.first.cd && object.co >= port.first.co && object.co < port.first.co + port.count)
            return &port;
    return nullptr;
}

// Puts the given leading bytes first, then the number of texts in one byte, then the texts. For
// {LIST} and the recorder's protocols that is 1, 3 and the three names.
Bytes listOf(std::initializer_list<u8> first, const std::vector<std::string_view>& texts)
{
    Bytes data(first);
    data.push_back(static_cast<u8>(texts.size()));
    for (const std::string_view text : texts)
        putText(data, text);
    return data;
}

// An aux panel answers as soon as its protocol runs: it tells how many keys it has.
bool chooseAuxPanel(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    // Has to come first, because the protocol is then read back from the record to see whether a
    // panel is there.
    mainframe.carryOut(msg);
    const bool isThere = textIn(mainframe.unit(msg.destination).record<TAuxPanelEnvironment>().protocol) != "None";
    constexpr std::array<u8, 3> NONE{}, KEYS{32, 8, 16};  // inputs, delegations, inputs before the shift
    mainframe.set(msg.destination, CAuxCp::NoOfKeys, isThere ? KEYS : NONE);
    return true;
}

// A single option comes with its bit.
bool setOption(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Port* const port = portOf(msg.destination);
    // The rows below bring these keywords from objects of any kind, so the keyword has to be the
    // one that this object's own port uses for its options.
    if (port == nullptr || msg.kw != port->setOption || msg.data.size() != 2)
        return false;
    // The message names a bit and whether it is on, while the value that is set holds all 32 bits.
    // If bit 0 is on, {1, 1} makes 1 into 3, and {0, 0} then leaves 2. The mask keeps the shift
    // below 32, beyond which it would be undefined.
    const u32 bit = 1u << (msg.data[0] & 31), now = static_cast<u32>(mainframe.unit(msg.destination).value(msg.kw));
    mainframe.set(msg.destination, msg.kw, Stored<u32>(msg.data[1] != 0 ? now | bit : now & ~bit));
    return true;
}

// The objects know which protocols and options there are, and which devices an emulated machine may stand for.
void offerProtocols(Mainframe& mainframe)
{
    enum : u8 { LIST = 1 };
    // "none" takes place 0 and the search starts at 1, so a name's place in the list equals its
    // device index. The first index without a device ends the list.
    std::vector<std::string_view> devices{"none"};
    for (u8 device = 1; const auto* found = CVtrEmulation::GetDeviceByIndex(device); ++device)
        devices.push_back(found->name);
    // The leading 2 is the number of options that follow, each as its bit and its name, and has to
    // change with the list in the loop. The bits are the ones that setOption receives.
    Bytes options{2};
    for (const auto& [bit, name] : {std::pair<u8, std::string_view>{0, "Fast"}, {1, "Odd parity"}}) {
        options.push_back(bit);
        putText(options, name);
    }
    for (const TCmdDestObj object : mainframe.objects())
        if (const Port* const port = portOf(object); port != nullptr) {
            mainframe.change(object, port->type, listOf({LIST}, port->protocols));
            // Ports whose row has no option list are passed over, as 0 stands for the lack of a
            // keyword here.
            if (port->optionList != NO_OPTIONS)
                mainframe.change(object, port->optionList, options);
            if (object.cd == CD_VTR_EMULATION)
                mainframe.change(object, CVtrEmulation::DeviceNames, listOf({}, devices));
        }
}
const Beginning ports(offerProtocols);

// The files have only the protocol that was chosen.
void tellProtocols(const Mainframe& mainframe)
{
    // Goes through the same objects as offerProtocols and tells the same keyword, so a port added
    // to PORTS is covered by both.
    for (const TCmdDestObj object : mainframe.objects())
        if (const Port* const port = portOf(object); port != nullptr)
            mainframe.tell(object, port->type);
}
const Greeting protocols(tellProtocols);

constexpr TCmdDestObj ALL_FIRST{0, 0}, ALL_LAST{0xFF, 0xFF};
// The option rows span all addresses and leave it to setOption to find the port. The aux panels'
// row names its range itself, co 1 to 4, which has to agree with their entry in PORTS.
constexpr Behaviour rows[] = {
    {ALL_FIRST, ALL_LAST, CVtrCtl::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CExtAuxBus::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CXBar::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CVsdCtl::SetOption, setOption},
    {{CD_AUX_PANEL, 1}, {CD_AUX_PANEL, 4}, CAuxCp::Type, chooseAuxPanel},
};
const Behaviours options(rows);

}  // namespace

}  // namespace peer
