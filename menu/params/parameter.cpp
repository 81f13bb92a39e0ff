#include "menu/params/parameter.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/devices/panel_menu.h"
#include "com/messages/keywords.h"
#include "com/system/system.h"
#include "menu/params/choices.h"
#include "menu/params/definitions.h"
#include "menu/params/inputs.h"
#include "menu/params/times.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/command.h"
#include "menu/widgets/drawing.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <strings.h>

namespace {

const CYMParameterDef* find(std::span<const CYMParameterDef> table, u16 number)
{
    const auto found = std::ranges::lower_bound(table, number, {}, &CYMParameterDef::kw);
    return found != table.end() && found->kw == number ? &*found : nullptr;
}

template <class... Values>
std::string format(const char* pattern, Values... values)
{
    char text[64];
    std::snprintf(text, sizeof text, pattern, values...);
    return text;
}

constexpr CYMPopupElement s_popupOnOff[]{{"off", "off", 0, 0}, {"on", "on", 0, 1}, {}};

constexpr const char* s_unitTexts[]{"", " %", " \260", " \260"};

// Without a unit as many significant digits as the value's definition says.
std::string formatReal(double value, Unit unit, int digits)
{
    if (unit != Unit::none)
        return format("%.1f%s", value, s_unitTexts[static_cast<int>(unit)]);
    int decimals = digits - 1;
    for (double rest = std::abs(value); rest >= 10; rest /= 10)
        --decimals;
    return decimals < 0 ? format("%g", value) : format("%.*f", decimals, value);
}

bool hasBits(Form form) { return form == Form::bits || form == Form::maskedBits || form == Form::options; }

// The protocols that can run on the device's port, and the options of the one that does. A protocol's number belongs to its
// name, wherever that stands in the list: the operator may be choosing while the device sends it in another order.
Choices protocolsOf(const CMessageTarget* device)
{
    Choices choices;
    if (const auto* const port = dynamic_cast<const CPanelMenuIfc*>(device))
        for (const std::string& name : port->GetProtocolList())
            choices.Add(name, name, static_cast<int>(std::hash<std::string>()(name) >> 33));
    return choices;
}

Choices optionsOf(const CMessageTarget* device)
{
    Choices choices;
    if (const auto* const port = dynamic_cast<const CPanelMenuIfc*>(device))
        for (const auto& [bit, name] : port->GetProtocolOptionInfo())
            choices.Add(name, name, bit);
    return choices;
}

// The device keeps the name, not the number.
int protocolNamed(std::string_view name, const CMessageTarget* device)
{
    const Choices protocols = protocolsOf(device);
    for (const auto& protocol : protocols)
        if (strncasecmp(protocol.text.c_str(), name.data(), name.size()) == 0)
            return protocol.value;
    return protocols.size() > 0 ? protocols.begin()->value : 0;
}

}  // namespace

CYMParameter::CYMParameter(Parm parm) : m_parm(parm)
{
    if (parm.type >= MOT_NONE)
        return;
    if (parm.element)
        m_parm.index = parm.element();
    m_parm.element = nullptr;
    const CYMMOTypeEntry& type = s_moParameterList[parm.type];
    m_address = type.current();
    if (parm.co == Parm::ofKeyer)
        m_address.co = static_cast<u8>(workedOn(Last::KEY) - 8);
    else if (parm.co != Parm::theLast)
        m_address.co = parm.co;
    if (parm.cd != Parm::theLast)
        m_address.cd = parm.cd;
    m_object = CDataBase::GetInstance()->GetEntryMsgTarget(m_address);
    m_row = m_object ? m_object->row(parm.kw) : nullptr;
    m_isLocal = type.isLocal || (m_object && m_object->isOfPanel());
    m_shown = find(type.table, parm.kw);
    m_isArray = m_shown && m_shown->count > 1;
    m_isPart = m_shown && !m_shown->parts.empty();
    const int place = m_shown ? m_parm.index - m_shown->first : 0;
    if (m_isPart)
        m_shown = find(m_shown->parts, m_parm.index);
    else if (m_isArray && (place < 0 || place >= m_shown->count))
        m_shown = nullptr;
}

CYMParameter::operator bool() const { return m_object && m_shown && (m_row || m_shown->form == Form::event); }

Form CYMParameter::GetForm() const { return m_shown ? m_shown->form : Form::event; }

const Handling& CYMParameter::GetHandling() const
{
    static constexpr Handling none;
    return m_shown && m_shown->handling ? *m_shown->handling : none;
}

Unit CYMParameter::GetUnit() const
{
    if (!m_shown)
        return Unit::none;
    const std::size_t place = m_isPart ? 0 : static_cast<std::size_t>(m_parm.index - m_shown->first);
    return m_shown->units[std::min(place, m_shown->units.size() - 1)];
}

Turned CYMParameter::GetTurned() const
{
    const Turned& turned = GetHandling().turned;
    return turned.kw ? turned : Turned{m_parm.kw};
}

// --- reading ---

int CYMParameter::GetStoredValue() const
{
    if (!m_row)
        return 0;
    if (!m_isPart)
        return static_cast<int>(m_object->value(m_parm.kw, m_isArray ? m_parm.index - m_shown->first : 0));
    const std::span<const u8> record = m_object->bytes(m_row->place());
    Stored<u32> number = 0u;
    const std::size_t size = Size();
    if (m_shown->offset + size <= record.size())
        std::memcpy(&number, record.data() + m_shown->offset, size);
    return static_cast<int>(static_cast<u32>(number));
}

// Of the value alone, in a record and in a command.
std::size_t CYMParameter::Size() const
{
    const Form form = m_shown->form;
    if (form == Form::real || form == Form::effectTime || (m_isPart && form == Form::timecode))
        return sizeof(u32);
    const std::size_t size = !m_isPart ? m_row->place().size : form == Form::scaled ? sizeof(u16) : sizeof(u8);
    return std::clamp(size, sizeof(u8), sizeof(u32));
}

int CYMParameter::GetIntValue() const
{
    if (!*this)
        return 0;
    if (GetHandling().get)
        return GetHandling().get(*this);
    return m_shown->form == Form::protocol ? protocolNamed(m_object->textValue(m_parm.kw), m_object) : GetStoredValue();
}

// The numbers that the ends of the scale stand for. Without any, the value is shown as it is.
std::pair<double, double> CYMParameter::Scale() const
{
    if (m_shown && m_shown->lowest != m_shown->highest)
        return {m_shown->lowest, m_shown->highest};
    return m_row ? std::pair{static_cast<double>(m_row->rule.low), static_cast<double>(m_row->rule.high)}
                 : std::pair{0., 0.};
}

static bool isReal(Form form) { return form == Form::real || form == Form::effectTime; }

double CYMParameter::AsShown(double number) const
{
    if (isReal(GetForm()))
        return GetUnit() == Unit::percent                   ? number * 100
               : GetUnit() == Unit::degrees && number > 180 ? number - 360
                                                            : number;
    const auto [lowest, highest] = Scale();
    if (GetForm() != Form::scaled || highest == lowest)
        return number;
    return m_shown->low + (m_shown->high - m_shown->low) * (number - lowest) / (highest - lowest);
}

double CYMParameter::GetFloatValue() const
{
    const int stored = GetIntValue();
    return AsShown(isReal(GetForm()) ? std::bit_cast<float>(stored) : stored);
}

int CYMParameter::GetEditPrecision() const { return GetForm() == Form::real ? 5 : GetForm() == Form::scaled ? 1 : 0; }

// The scale may be longer or shorter than what the object takes.
NumberRange CYMParameter::GetRange() const
{
    const Form form = GetForm();
    if (!*this || (form != Form::number && form != Form::scaled && form != Form::real))
        return {};
    if (form == Form::number && m_shown->lowest != m_shown->highest)
        return {static_cast<double>(m_shown->lowest), static_cast<double>(m_shown->highest), m_shown->isOfThing};
    if (GetHandling().get || GetHandling().set)
        return {};
    const auto [low, high] = m_object->limits(*m_row, m_isPart ? m_shown->kw : m_parm.index);
    if (form == Form::real && GetUnit() == Unit::degrees)
        return {-180, 180};
    if (low < high)
        return {AsShown(low), AsShown(high), m_shown->isOfThing};
    if (form == Form::scaled)
        return {m_shown->low, m_shown->high};
    return form == Form::number ? NumberRange{0, std::exp2(8 * Size()) - 1} : NumberRange{};
}

// clang-format off
constexpr CYMPopupElement s_popupPanelPorts[]{is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), {}};
constexpr CYMPopupElement s_popupPortsHD[]{
    is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), is(3, "Port 3", nullptr, 1),
    is(4, "Port 4", nullptr, 1), is(5, "Port 5", nullptr, 2), is(6, "Port 6", nullptr, 2),
    is(7, "Port 7", nullptr, 2), is(8, "Port 8", nullptr, 2), {},
};
constexpr CYMPopupElement s_popupPortsSD[]{
    is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), is(3, "Port 3", nullptr, 1),
    is(4, "Port 4", nullptr, 2), is(5, "Port 5", nullptr, 2), is(6, "Port 6", nullptr, 2), {},
};
// clang-format on

const CYMPopupElement* CYMParameter::GetEnumTexts() const
{
    static Choices madeNow;  // of the widget that asked last, which copies or shows it at once
    if (GetHandling().choices)
        return GetHandling().choices(*this);
    switch (GetForm()) {
    case Form::bit:
        return m_shown->choices ? m_shown->choices : s_popupOnOff;
    case Form::port:
        return m_isLocal                                 ? s_popupPanelPorts
               : CSystem::GetInstance()->IsNorvexVO_DI() ? s_popupPortsHD
                                                         : s_popupPortsSD;
    case Form::input:
        madeNow = GetInputList(m_shown->inputs);
        return madeNow.Elements();
    case Form::protocol:
        madeNow = protocolsOf(m_object);
        return madeNow.size() > 0 ? madeNow.Elements() : nullptr;
    case Form::options:
        madeNow = optionsOf(m_object);
        return madeNow.size() > 0 ? madeNow.Elements() : nullptr;
    default:
        return m_shown ? m_shown->choices : nullptr;
    }
}

const ZafBitmapStruct* CYMParameter::GetBitmap() const
{
    return GetForm() == Form::pattern ? GetWipePatternBMP(GetIntValue()) : nullptr;
}

bool CYMParameter::GetBoolValue() const { return hasBits(GetForm()) ? GetBit(m_parm.index) : GetIntValue() != 0; }

bool CYMParameter::GetBit(int bit) const
{
    constexpr int WORD = 32;
    if (GetForm() == Form::maskedBits)
        return *this && m_object->value(m_parm.kw, bit / WORD) >> bit % WORD & 1;
    return bit >= 0 && bit < WORD && static_cast<unsigned>(GetIntValue()) >> bit & 1;
}

bool CYMParameter::HasFixedChoices() const
{
    return *this && (m_shown->form == Form::choice || m_shown->form == Form::bit) && !GetHandling().choices;
}

// What is shown otherwise than it is stored, or set by a function, has no limits in its row.
bool CYMParameter::Takes(int value) const
{
    const Handling& handling = GetHandling();
    if (!m_row || m_isPart || handling.get || handling.set || m_row->field.size == 0 || m_row->special.actuate)
        return true;
    const Rule& rule = m_row->rule;
    return rule.allows(rule.kind == Rule::list ? value & rule.keptBits : value);
}

const char* CYMParameter::ChosenText(const char* CYMPopupElement::*text) const
{
    const CYMPopupElement* const chosen = elementOf(GetEnumTexts(), GetIntValue());
    return chosen ? chosen->*text : "???";
}

std::string CYMParameter::GetTextValue() const
{
    if (!m_shown)
        return "";
    if (GetHandling().text)
        return *this ? GetHandling().text(*this) : "";
    const int value = GetIntValue();
    switch (m_shown->form) {
    case Form::bit:
        return value ? "on" : "off";
    case Form::hex:
        return format(Size() == 1 ? "%02x" : "%x", value);
    case Form::megabytes:
        return format("%.2f MB", value / 1048576.0);
    case Form::scaled:
        return format("%.1f%s", GetFloatValue(), s_unitTexts[static_cast<int>(GetUnit())]);
    case Form::real:
        return formatReal(GetFloatValue(), GetUnit(), m_shown->digits);
    case Form::choice:
    case Form::port:
    case Form::protocol:
        return ChosenText(&CYMPopupElement::text);
    case Form::text:
        return m_row ? std::string(m_object->textValue(m_parm.kw, m_isArray ? m_parm.index : 0)) : "";
    case Form::time:
    case Form::timecode:
        return formatTC(static_cast<unsigned>(value), m_shown->form == Form::timecode, 1);
    case Form::effectTime:
        return formatTLTime(GetFloatValue(), true);
    case Form::input:
        return GetVideoInputName(TVideoInputNumber(static_cast<u32>(value)));
    case Form::number:
    case Form::pattern:
    case Form::bits:
    case Form::options:
        return format("%d", value);
    case Form::event:
    case Form::maskedBits:
        break;
    }
    return "";
}

std::string CYMParameter::GetShortTextValue() const
{
    return m_shown && m_shown->form == Form::choice ? ChosenText(&CYMPopupElement::shortText) : GetTextValue();
}

// --- writing ---

void CYMParameter::Send(EArgClass argumentClass, u8 kw, std::span<const u8> data) const
{
    CYMCommand command(argumentClass, m_address, kw);
    for (const u8 byte : data)
        command.put(byte);
    const bool isStep = argumentClass == AC_INCREMENT || argumentClass == AC_INCREMENT_INTP;
    command.Send(m_isLocal ? TO_SELF : isStep ? TO_MAINFRAME : TO_MAINFRAME_AND_MACRO);
}

// Of several values, the number comes first.
void CYMParameter::SendValue(EArgClass argumentClass, std::span<const u8> value) const
{
    std::vector<u8> data;
    if (m_isArray)
        data.push_back(static_cast<u8>(m_parm.index));
    data.insert(data.end(), value.begin(), value.end());
    Send(argumentClass, m_parm.kw, data);
}

void CYMParameter::SendNumber(EArgClass argumentClass, int number) const
{
    const Stored<u32> bytes = static_cast<u32>(number);
    SendValue(argumentClass, std::span(reinterpret_cast<const u8*>(&bytes), Size()));
}

void CYMParameter::SetBoolValue(bool isOn) const
{
    hasBits(GetForm()) ? SetBit(m_parm.index, isOn) : SetIntValue(isOn);
}

void CYMParameter::Ask() const
{
    if (*this && GetHandling().ask)
        GetHandling().ask(*this);
    else if (*this && m_shown->form == Form::protocol)
        Send(AC_READ, m_parm.kw, std::array{u8{1}});
    else if (*this && m_shown->form == Form::options)
        Send(AC_READ, static_cast<u8>(m_parm.kw - 1), {});  // the list of options always has the keyword before
}

void CYMParameter::SetIntValue(int value) const
{
    if (!*this || m_shown->form == Form::event)
        return;
    if (GetHandling().set)
        return GetHandling().set(*this, value);
    if (m_shown->form != Form::protocol)
        return SendNumber(AC_SET_ABSOLUTE, value);
    Choices protocols = protocolsOf(m_object);
    if (const CYMPopupElement* const protocol = elementOf(protocols.Elements(), value))
        CYMCommand(AC_SET_ABSOLUTE, m_address, m_parm.kw)
            .put(u8{0})
            .put(u8{1})
            .appendString(protocol->text)
            .Send(m_isLocal ? TO_SELF : TO_MAINFRAME_AND_MACRO);
}

void CYMParameter::SetFloatValue(double value) const
{
    const std::optional<double> taken = GetRange().taken(value);
    if (!*this || !taken)
        return;
    value = *taken;
    if (isReal(m_shown->form)) {
        const double real = GetUnit() == Unit::percent                ? value / 100
                            : GetUnit() == Unit::degrees && value < 0 ? value + 360
                                                                      : value;
        return SetIntValue(std::bit_cast<int>(static_cast<float>(real)));
    }
    const auto [lowest, highest] = Scale();
    if (m_shown->form == Form::scaled && m_shown->high != m_shown->low)
        value = lowest + (value - m_shown->low) / (m_shown->high - m_shown->low) * (highest - lowest);
    SetIntValue(static_cast<int>(static_cast<s64>(std::clamp(std::floor(value + 0.5), -0x1p31, 0x1p32 - 1))));
}

void CYMParameter::SetTextValue(const char* text) const
{
    if (!*this || !text)
        return;
    if (GetHandling().setText)
        return GetHandling().setText(*this, text);
    if (m_shown->form == Form::time || m_shown->form == Form::timecode)
        return SetIntValue(static_cast<int>(scanTC(text, m_shown->form == Form::timecode)));
    if (m_shown->form == Form::effectTime)
        return SetFloatValue(scanTLTime(text));
    if (m_shown->form != Form::text) {
        const auto number = numberIn(text, m_shown->form == Form::hex ? Digits::HEXADECIMAL : Digits::DECIMAL);
        // One that doesn't fit would become another one.
        const bool fits = number && u64{*number} >> 8 * Size() == 0;
        return fits ? SetIntValue(static_cast<int>(*number)) : void();
    }
    // One byte of the field holds the text's length.
    const u16 size = m_row->place().size;
    std::vector<u8> bytes;
    putText(bytes, std::string_view(text).substr(0, size > 1 ? size - 1u : 255));
    SendValue(AC_SET_ABSOLUTE, bytes);
}

// Of a byte, of 64 bits and of a port's options only the changed bit is sent; words go whole.
void CYMParameter::SetBit(int bit, bool isOn) const
{
    constexpr int WORD = 32;
    if (!*this || bit < 0 || bit >= (m_shown->form == Form::maskedBits ? 2 * WORD : WORD))
        return;
    if (m_shown->form == Form::maskedBits) {
        const u64 mask = u64{1} << bit, bits = isOn ? mask : 0;
        std::array<u8, 2 * sizeof mask> data;
        std::memcpy(data.data(), &mask, sizeof mask);
        std::memcpy(data.data() + sizeof mask, &bits, sizeof bits);
        return Send(AC_SET_ABSOLUTE, m_parm.kw, data);
    }
    if (m_shown->form == Form::options || m_row->place().size == 1)
        return Send(AC_SET_ABSOLUTE, m_parm.kw, std::array{static_cast<u8>(bit), static_cast<u8>(isOn)});
    const unsigned mask = 1u << bit, others = static_cast<unsigned>(GetIntValue()) & ~mask;
    SetIntValue(static_cast<int>(isOn ? others | mask : others));
}

void CYMParameter::Trigger() const
{
    if (*this)
        SendValue(AC_EVENT, {});
}

void CYMParameter::Increment(int steps) const
{
    if (!*this)
        return;
    if (GetHandling().step)
        return GetHandling().step(*this, steps);
    if (!m_isArray && m_row)
        SendNumber(AC_INCREMENT_INTP, steps);
}
