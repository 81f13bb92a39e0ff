#include "panel/areas/section.h"

#include "com/core/database.h"
#include "com/messages/video_object.h"
#include "com/model/transition.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/matte/matte.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_attachments.h"
#include "panel/remote/satellite_panel.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

using electronics::Kind;

bool CControlAreaGroup::IsGroupEnabled() const { return panelState().IsGroupEnabled(GetGroupID()); }

// --- which row counts ----------------------------------------------------------------------------------------------

int CControlAreaGroup::find(const TDelegation& object, u8 me) const
{
    for (int delegation = 0; delegation < delegations; ++delegation)
        if (GetCdCoFromDelegation(delegation, me) == object)
            return delegation;
    return -1;
}

// The row that counts for a control, by the control's number or that of its function. Completes the control's place.
const Row* CControlAreaGroup::find(Rows rows, Place& place, int number) const
{
    const auto found = std::ranges::find_if(
        rows, [&](const Row& any) { return any.controls.has(number) && any.delegations.has(place.delegation); });
    if (found == rows.end())
        return nullptr;
    place.index = number - found->controls.first;
    place.argument = found->argument;
    place.function = number - FUNCTIONS;
    place.object = GetCdCoFromDelegation(place.delegation, GetMyCD());
    return &*found;
}

Rows CControlAreaGroup::rowsOf(Kind control) const
{
    return control == Kind::key       ? keys()
           : control == Kind::digipot ? digipots()
           : control == Kind::fader   ? faders()
                                      : lines();
}

// Each control once, however many rows speak of it.
static void forEachControl(std::initializer_list<Rows> tables, auto function)
{
    BitArray<FUNCTIONS> done;
    for (const Rows rows : tables)
        for (const Row& row : rows)
            for (int number = row.controls.first; number <= row.controls.last && number < FUNCTIONS; ++number)
                if (!done[number]) {
                    done.Set(number);
                    function(number);
                }
}

static Command commandOf(const Row& row, const CControlAreaGroup& section, const Place& place)
{
    Command command = row.sends != nullptr ? row.sends(section, place) : row.command;
    if (command && command.destination == TCmdDestObj{})
        command.destination = place.object.address();
    return command;
}

Command CControlAreaGroup::command(int key, int delegation) const
{
    Place place{key, delegation};
    const Row* const found = findKey(keys(), place);
    return found != nullptr ? commandOf(*found, *this, place) : Command{};
}

// --- keys in -------------------------------------------------------------------------------------------------------

void CControlAreaGroup::act(Kind control, Touch touch, const TDelegation* satellite)
{
    const bool isKey = control == Kind::key;
    const Row* const found = isKey ? findKey(keys(), touch) : find(rowsOf(control), touch, touch.number);
    if (found == nullptr)
        return;
    Held press{touch, satellite != nullptr ? *satellite : TDelegation{}, found, {}, false};
    if (found->first == nullptr || found->first(*this, touch) == goesOn) {
        press.sent = commandOf(*found, *this, touch);
        press.isDone = found->sends == nullptr || press.sent;
    }
    if (isKey)
        held.push_back(press);
    if (!press.isDone)
        return;
    send(press.sent, touch.value);
    if (found->calls != nullptr)
        found->calls(*this, touch);
    if (found->delegates != nullptr && mayDelegate(touch))
        found->delegates(*this, touch);
}

// A macro that is attached to the key plays before or after what the key does, or in place of it.
void CControlAreaGroup::press(const Touch& touch)
{
    CMaKEMemoAttachment& macros = *CMaKEMemoAttachment::GetInstance();
    const unsigned key = address(touch.number);
    const TDelegation name = worksOn(touch.number);
    macros.play(key, name, CMaKEMemoAttachment::BEFORE);
    if (!macros.replaces(key, name))
        act(Kind::key, touch);
    macros.play(key, name, CMaKEMemoAttachment::AFTER);
}

auto CControlAreaGroup::findHeld(int key, const TDelegation* satellite) -> std::vector<Held>::iterator
{
    return std::ranges::find_if(held, [=](const Held& any) {
        return any.touch.number == key && any.touch.isSatellite == (satellite != nullptr) &&
               (satellite == nullptr || any.satellite == *satellite);
    });
}

// While a source is held, another one may be tried on its bus: then the first one is selected again.
Command CControlAreaGroup::heldBefore(std::vector<Held>::const_iterator key) const
{
    const auto isOfItsBus = [=](const Held& any) {
        return any.row == key->row && !any.touch.isSatellite && any.isDone && any.sent.how == AC_SET_ABSOLUTE &&
               any.sent.kw == key->sent.kw && any.sent.destination == key->sent.destination;
    };
    if (!key->row->comesBack || !key->isDone || key->touch.isSatellite || !IsGroupEnabled())
        return {};
    const auto first = std::find_if(held.begin(), key, isOfItsBus);
    return first != key ? first->sent.by(TO_MAINFRAME_AND_MACRO) : Command{};
}

void CControlAreaGroup::release(int key, const TDelegation* satellite)
{
    const auto found = findHeld(key, satellite);
    if (found == held.end())
        return;
    const Command back = heldBefore(found);
    Held ended = *found;
    held.erase(found);
    ended.touch.value = 0;
    if (!ended.row->onRelease)
        return;
    if (ended.row->first != nullptr)
        ended.row->first(*this, ended.touch);
    if (!ended.isDone)
        return;
    if (ended.sent.tellsPress)
        send(ended.sent, 0);
    if (ended.row->calls != nullptr)
        ended.row->calls(*this, ended.touch);
    if (back) {
        CPAction();
        send(back, 1);
    }
}

// What the control of a satellite panel works on, while its touch is handled.
static const TDelegation* touchedThere = nullptr;

namespace {

class HandledTouch {
public:
    explicit HandledTouch(const TDelegation* satellite) : before(std::exchange(touchedThere, satellite)) {}
    ~HandledTouch() { touchedThere = before; }
    HandledTouch(const HandledTouch&) = delete;
    HandledTouch& operator=(const HandledTouch&) = delete;

private:
    const TDelegation* const before;
};

}  // namespace

void CControlAreaGroup::touch(Kind control, int number, int value, const TDelegation* satellite)
{
    const Rows all = rowsOf(control);
    const bool isKey = control == Kind::key;
    if (isKey && satellite != nullptr && IsGroupEnabled())
        traceFrom(1, "EvaluateButton(remote) : button=0x%-4.4x cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x lv=0x%-2.2x\n",
                  address(number), satellite->cd, satellite->co, satellite->keyword, satellite->level);
    if (isKey && value == 0) {
        const HandledTouch handled(satellite);
        return release(number, satellite);
    }
    if (!IsGroupEnabled() || std::ranges::none_of(all, [=](const Row& any) { return any.controls.has(number); }))
        return;
    if (isKey) {
        CPAction();
        if (const auto unheard = findHeld(number, satellite); unheard != held.end())  // its release never came
            held.erase(unheard);
    }
    const int delegation = satellite != nullptr ? find(*satellite, nameCD()) : GetDelegation(number);
    const Touch what{{number, delegation}, value, satellite != nullptr};
    if (delegation < 0)
        return;
    const HandledTouch handled(satellite);
    if (isKey && satellite == nullptr)
        press(what);
    else
        act(control, what, satellite);
}

TDelegation CControlAreaGroup::worksOn(int control) const
{
    return GetCdCoFromDelegation(GetDelegation(control), nameCD());
}

bool CControlAreaGroup::IsButtonPressed(int key) const { return panelRouter().IsButtonPressed(address(key)); }

bool CControlAreaGroup::isHeldWithTouch(int key) const
{
    return touchedThere != nullptr ? CSatPanel::isHeld(address(key), *touchedThere) : IsButtonPressed(key);
}

const Touch* CControlAreaGroup::pressOf(int key) const
{
    const auto isOfKey = [=](const Held& any) { return any.touch.number == key && !any.touch.isSatellite; };
    const auto found = std::ranges::find_if(held, isOfKey);
    return IsButtonPressed(key) && found != held.end() ? &found->touch : nullptr;
}

bool CControlAreaGroup::isFunctionHeld(int number) const
{
    bool isHeld = false;
    forEachControl({keys()}, [&](int key) { isHeld |= isHeldWithTouch(key) && programmed(key) == number; });
    return isHeld;
}

void CControlAreaGroup::flashAll(int key, Lamp speed) const
{
    forEachControl({keys()}, [&](int other) {
        if (programmed(other) == programmed(key))
            panelLamps().Flash(address(other), speed);
    });
}

const char* nameOfMe(u8 me)
{
    constexpr const char* NAMES[] = {"PP", "M/E 1", "M/E 2", "M/E 3", "HALF M/E"};
    return me < std::size(NAMES) ? NAMES[me] : "";
}

bool MagicButtonsPressed(EMagicButton which)
{
    const auto isHeld = [](CMatteGroup::Key key) {
        return panelRouter().IsButtonPressed(electronics::addressOf(electronics::MATTE, key));
    };
    return isHeld(CMatteGroup::UP) && isHeld(CMatteGroup::DOWN) &&
           (which == MAGIC_ARROWS ||
            isHeld(which == MAGIC_ARROWS_MATTE1 ? CMatteGroup::FIRST_COLOUR : CMatteGroup::SECOND_COLOUR));
}

bool mayDelegate(const Touch& touch)
{
    return !touch.isSatellite || panelState().personal->satPanelToCPDelegationEnabled != 0;
}

void CPAction()
{
    CCommandSender().Send(TO_SIDE_PANEL, AC_SET_ABSOLUTE, CMpSidePanel::ADDRESS, CMpSidePanel::CpAction, u32(0));
}

void Beep(int milliseconds)
{
    if (panelState().personal->beeperEnabled != 0)
        CControlpanelHardware::GetInstance()->Beep(milliseconds);
}

// --- commands ------------------------------------------------------------------------------------------------------

namespace {

struct Value {
    const CMessageTarget* object = nullptr;
    const Keyword* row = nullptr;  // null: the object holds no number there
    int index = 0;
    std::span<const u8> sent = {};  // after the index

    Number now() const { return object->value(row->field, index); }
};

Value valueOf(const Command& command)
{
    Value value{.object = CDataBase::GetInstance()->GetEntryMsgTarget(command.destination)};
    const Keyword* const row = value.object != nullptr ? value.object->row(command.kw) : nullptr;
    if (row == nullptr || row->field.size == 0 || row->rule.kind == Rule::text)
        return value;
    value.sent = std::span(command.data).first(command.size);
    if (row->field.count > 1 && !value.sent.empty()) {
        value.index = value.sent.front();
        value.sent = value.sent.subspan(1);
    }
    value.row = row;
    return value;
}

// Where a digipot brings a value. The operator hears its ends, and the middle.
Stored<s16> turned(const Command& command, int now, int steps)
{
    const int range = command.high - command.low + 1, middle = (command.low + command.high) / 2;
    int next = now + steps;
    const bool isBeyond = next < command.low || next > command.high;
    if (isBeyond)
        next = command.ends == stops ? std::clamp<int>(next, command.low, command.high)
                                     : command.low + ((next - command.low) % range + range) % range;
    if (isBeyond || (now < middle && middle < next) || (now > middle && middle > next))
        Beep(10);
    return static_cast<s16>(next);
}

}  // namespace

int valueOf(TCmdDestObj address, u8 kw, int index)
{
    const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(address);
    return object != nullptr ? static_cast<int>(object->value(kw, index)) : 0;
}

bool isSet(const Command& command)
{
    if (command.how != AC_SET_ABSOLUTE)
        return false;
    const Value value = valueOf(command);
    if (value.row == nullptr)
        return false;
    const Number now = value.now();
    if (command.toggles || value.row->rule.kind == Rule::onOff)
        return (now != 0) == (command.toggles || (!value.sent.empty() && value.sent.front() != 0));
    Number sent = 0;
    for (std::size_t i = 0; i < value.sent.size() && i < value.row->field.size; ++i)
        sent |= Number{value.sent[i]} << 8 * i;
    if (value.row->rule.kind == Rule::input)
        return TVideoInputNumber(static_cast<u32>(now)) == static_cast<u32>(sent);
    const Number mask = (Number{1} << 8 * value.row->field.size) - 1;
    return (now & mask) == sent;
}

void send(Command command, int value)
{
    if (!command)
        return;
    const bool isTurned = command.how == AC_SET_ABS_INTP && command.low != command.high;  // else the value is there
    if (command.toggles || isTurned) {
        const Value held = valueOf(command);
        if (held.row == nullptr)
            return;
        command.toggles ? command.append(held.now() == 0 ? 1 : 0)
                        : command.append(turned(command, static_cast<int>(held.now()), value));
    }
    if (command.how == AC_INCREMENT_INTP || command.how == AC_INCREMENT)
        command.append(Stored<s16>(static_cast<s16>(value)));
    if (command.tellsPress)
        command.append(value != 0 ? 1 : 0);
    panelState().chooseWhatStandsIn(command.destination);
    CCommandSender sender;
    sender.New(command.how, command.destination, command.kw);
    sender.Append(std::span<const u8>(command.data).first(command.size));
    sender.DoSend(command.way);
}

// --- lamps and displays out ----------------------------------------------------------------------------------------

Lamp CControlAreaGroup::GetLamp(int key, int delegation) const
{
    Place place{key, delegation};
    const Row* found = findKey(lamps(), place);
    if (found == nullptr)
        found = findKey(keys(), place);
    if (found == nullptr)
        return Dark;
    if (found->lit != nullptr)
        return found->lit(*this, place);
    return isSet(commandOf(*found, *this, place)) ? Lit : Dark;
}

Cell CControlAreaGroup::ReadDisplay(int display, int delegation) const
{
    Place place{display, delegation};
    const Row* const found = find(displays(), place, display);
    return found != nullptr && found->shows != nullptr ? found->shows(*this, place) : BLANK;
}

Lamp CControlAreaGroup::GetLamp(int key, const TDelegation& object) const
{
    const int delegation = find(object, nameCD());
    return delegation >= 0 ? GetLamp(key, delegation) : Dark;
}

Cell CControlAreaGroup::ReadDisplay(int display, const TDelegation& object) const
{
    const int delegation = find(object, nameCD());
    return delegation >= 0 ? ReadDisplay(display, delegation) : BLANK;
}

void CControlAreaGroup::draw()
{
    const bool isOn = IsGroupEnabled();
    forEachControl({keys(), lamps()}, [&](int key) {
        panelLamps().SetLamp(address(key), isOn ? GetLamp(key, GetDelegation(key)) : Dark);
    });
    forEachControl({displays()}, [&](int display) {
        panelDisplays().WriteDisplay(address(display),
                                     isOn ? ReadDisplay(display, GetDisplayDelegation(display)) : DASHES);
    });
    forEachControl({faders()}, [&](int fader) {
        Place place{fader, GetDelegation(fader)};
        const Row* const found = find(faders(), place, fader);
        if (found != nullptr && found->stands != nullptr)
            panelLamps().SetFaderLamps(address(fader), isOn ? found->stands(*this, place) : LampColumn{});
    });
}

// --- names ---------------------------------------------------------------------------------------------------------

std::string nameOf(const Cell& display)
{
    if (display == DASHES)
        return "";
    const std::string_view text(display.data(), display.size());
    const std::size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
    return first != text.npos ? std::string(text.substr(first, last + 1 - first)) : "";
}

static std::string nameAt(std::string_view names, int place)
{
    if (const std::size_t number = names.find('#'); number != names.npos)
        return std::string(names.substr(0, number)) + std::to_string(place + 1) + std::string(names.substr(number + 1));
    for (; place > 0 && !names.empty(); --place)
        names.remove_prefix(std::min(names.find('|'), names.size() - 1) + 1);
    return std::string(names.substr(0, names.find('|')));
}

std::string CControlAreaGroup::name(Kind kind, int number) const
{
    Place place{number, GetDelegation(number)};
    const Row* const found = find(rowsOf(kind), place, kind == Kind::key ? programmed(number) : number);
    if (found == nullptr)
        return "";
    return found->names != nullptr ? found->names(*this, place) : nameAt(found->name, place.index);
}

// A section that is off keeps its names: its lamps and displays tell that it is.
void CControlAreaGroup::drawNames() const
{
    electronics::FrontPanel& panel = electronics::frontPanel();
    for (const Kind kind : {Kind::key, Kind::digipot, Kind::fader, Kind::line})
        forEachControl({rowsOf(kind)}, [&](int number) {
            panel.setName(kind, static_cast<electronics::Address>(address(number)), name(kind, number));
        });
    panel.setName(Kind::section, static_cast<electronics::Address>(address(0)), shownMe());
}

std::string CMEControlAreaGroup::shownMe() const
{
    constexpr const char* NAMES[] = {"program/preset", "M/E 1", "M/E 2", "M/E 3", "half M/E"};
    const u8 me = GetMyCD();
    return me < std::size(NAMES) ? NAMES[me] : "no M/E";
}

bool CControlAreaGroup::OnShowState()
{
    io::printf("%s  %s\n", GetName(), IsGroupEnabled() ? "on" : "off");
    forEachControl({keys(), lamps()}, [&](int key) {
        const int delegation = GetDelegation(key);
        const TDelegation object = GetCdCoFromDelegation(delegation, GetMyCD());
        io::printf("  key 0x%-4.4x  delegation %3d  cd=0x%-2.2x co=0x%-2.2x  lamp %d\n", address(key), delegation,
                   object.cd, object.co, GetLamp(key, delegation));
    });
    return true;
}

// --- rows of the panel ---------------------------------------------------------------------------------------------

u8 CMEControlAreaGroup::GetMyCD() const { return panelState().meOf(GetGroupID()); }

bool CMEControlAreaGroup::IsLayeredMode() const { return IsGroupEnabled() && CControlpanelState::IsLayered(GetMyCD()); }

static const CTransi* transitionOf(u8 me)
{
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({me, CTransi::INSTANCE});
    return transition;
}

bool CMEControlAreaGroup::HasKey3() const
{
    const CTransi* const transition = IsGroupEnabled() ? transitionOf(GetMyCD()) : nullptr;
    return transition != nullptr && transition->Key3Active();
}

bool CMEControlAreaGroup::HasKey4() const
{
    const CTransi* const transition = IsGroupEnabled() ? transitionOf(GetMyCD()) : nullptr;
    return transition != nullptr && hasKeyer4(GetMyCD()) && transition->Key4Active();
}
