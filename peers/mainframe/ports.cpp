// The ports to other devices: which protocols the mainframe knows, and the options of the chosen one.

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/devices/editor.h"
#include "com/devices/machine_port.h"
#include "com/devices/pbus.h"
#include "com/devices/router.h"
#include "com/devices/vtr_emulation.h"
#include "com/remote/aux_panel.h"
#include "com/remote/monitor_displays.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

namespace {

struct Port {
    TCmdDestObj first;
    u8 count, type, optionList, setOption;  // 0: it has no options
    std::initializer_list<std::string_view> protocols;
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

const Port* portOf(TCmdDestObj object)
{
    for (const Port& port : PORTS)
        if (object.cd == port.first.cd && object.co >= port.first.co && object.co < port.first.co + port.count)
            return &port;
    return nullptr;
}

Bytes listOf(u8 first, const std::initializer_list<std::string_view>& texts)
{
    Bytes data{first, static_cast<u8>(texts.size())};
    for (const std::string_view text : texts)
        appendText(data, text);
    return data;
}

// An aux panel answers as soon as its protocol runs: it tells how many keys it has.
void findAuxPanel(Mainframe& mainframe, TCmdDestObj panel)
{
    const bool isThere = textIn(mainframe.unit(panel).record<TAuxPanelEnvironment>().protocol) != "None";
    constexpr std::array<u8, 3> NONE{}, KEYS{32, 8, 16};  // inputs, delegations, inputs before the shift
    mainframe.set(panel, CAuxCp::NoOfKeys, isThere ? KEYS : NONE);
}

// The chosen protocol stands after a zero and a byte without a meaning.
bool choose(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Port* const port = portOf(msg.destination);
    if (port == nullptr || msg.kw != port->type)
        return false;
    Reader data(msg.data);
    data.take<u16>();
    constexpr std::size_t NAME_SIZE = 32;  // in front of all settings
    storeText(mainframe.unit(msg.destination).record(State::environment).first(NAME_SIZE), data.takeText());
    mainframe.tell(msg.destination, msg.kw, msg.data);
    if (msg.destination.cd == CD_AUX_PANEL)
        findAuxPanel(mainframe, msg.destination);
    return true;
}

// A single option comes with its bit.
bool setOption(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Port* const port = portOf(msg.destination);
    if (port == nullptr || msg.kw != port->setOption || msg.data.size() != 2)
        return false;
    const u32 bit = 1u << (msg.data[0] & 31), now = static_cast<u32>(mainframe.unit(msg.destination).value(msg.kw));
    mainframe.set(msg.destination, msg.kw, Stored<u32>(msg.data[1] != 0 ? now | bit : now & ~bit));
    return true;
}

bool tellPanel(Mainframe& mainframe, const CVideoObjectMsg&)
{
    enum : u8 { LIST = 1 };
    const auto say = [&](TCmdDestObj object, u8 kw, const Bytes& data) {
        mainframe.unit(object).keep(kw, data);
        mainframe.tell(object, kw, data);
    };
    for (const Port& port : PORTS)
        for (u8 i = 0; i < port.count; ++i) {
            const TCmdDestObj object{port.first.cd, static_cast<u8>(port.first.co + i)};
            if (CDataBase::GetInstance()->GetEntryMsgTarget(object) == nullptr)
                continue;
            say(object, port.type, listOf(LIST, port.protocols));
            Bytes options{2};
            for (const auto& [bit, name] : {std::pair<u8, std::string_view>{0, "Fast"}, {1, "Odd parity"}}) {
                options.push_back(bit);
                appendText(options, name);
            }
            if (port.optionList != NO_OPTIONS)
                say(object, port.optionList, options);
            if (port.first.cd == CD_VTR_EMULATION) {
                Bytes names{1};
                appendText(names, "none");
                for (u8 device = 1; const auto* found = CVtrEmulation::GetDeviceByIndex(device); ++device) {
                    appendText(names, found->name);
                    names[0] = device + 1;
                }
                say(object, CVtrEmulation::DeviceNames, names);
            }
        }
    return false;
}

// --- the keys of aux panels ----------------------------------------------------------------------------------------

TAuxPanelApplication& keysOf(Mainframe& mainframe, TCmdDestObj panel)
{
    return mainframe.unit(panel).record<TAuxPanelApplication>();
}

bool beginWithUsualKeys(Mainframe& mainframe, const CVideoObjectMsg&)
{
    for (u8 panel = 1; panel <= 4; ++panel)
        if (auto& inputs = keysOf(mainframe, {CD_AUX_PANEL, panel}).inputs;
            std::ranges::count(inputs, 0) == std::ssize(inputs))
            std::ranges::copy(CAuxCp::usualInputs(), inputs);
    return false;
}

// All as usual, or none with a source.
bool resetKeys(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 USUAL = 0;
    auto& inputs = keysOf(mainframe, msg.destination).inputs;
    if (Reader(msg.data).take<u8>() == USUAL)
        std::ranges::copy(CAuxCp::usualInputs(), inputs);
    else
        std::ranges::fill(inputs, TAuxPanelApplication::NO_INPUT);
    for (const Bytes& data : mainframe.unit(msg.destination).answers(CAuxCp::Assign))
        mainframe.tell(msg.destination, CAuxCp::Assign, data);
    return true;
}

bool resetDisplays(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    for (u8 display = 0; display < TUmdEnvironment::DISPLAYS; ++display)
        mainframe.set(msg.destination, CUmd::Assign, display, static_cast<u16>(display + 1));  // each has its input
    return true;
}

bool delegateKey(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u8 key = data.take<u8>();
    const TAuxPanelDelegation delegation{data.take<u8>(), data.take<u8>(), data.take<u8>(), data.take<u8>(), {}};
    if (key >= TAuxPanelApplication::DELEGATIONS || msg.data.size() < (delegation.function < TO_BUS ? 2 : 5))
        return false;
    keysOf(mainframe, msg.destination).delegations[key] = delegation;
    mainframe.tell(msg.destination, msg.kw, msg.data);
    return true;
}

constexpr TCmdDestObj ALL_FIRST{0, 0}, ALL_LAST{0xFF, 0xFF};
constexpr Behaviour rows[] = {
    {ALL_FIRST, ALL_LAST, CVtrCtl::Type, choose},
    {ALL_FIRST, ALL_LAST, CExtAuxBus::Type, choose},
    {ALL_FIRST, ALL_LAST, CVtrCtl::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CExtAuxBus::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CXBar::SetOption, setOption},
    {ALL_FIRST, ALL_LAST, CVsdCtl::SetOption, setOption},
    {{CD_AUX_PANEL, 1}, {CD_AUX_PANEL, 4}, CAuxCp::ResetAssign, resetKeys},
    {{CD_AUX_PANEL, 1}, {CD_AUX_PANEL, 4}, CAuxCp::DelegationFunct, delegateKey},
    {{CD_UMD, 1}, {CD_UMD, 1}, CUmd::ResetAssign, resetDisplays},
    {PANEL_ATTACHED, PANEL_ATTACHED, PANEL_COMES, beginWithUsualKeys},
    {PANEL_ATTACHED, PANEL_ATTACHED, NORMAL_OPERATION, tellPanel},
};
const Behaviours ports(rows);

}  // namespace

}  // namespace peer
