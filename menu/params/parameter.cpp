#include "menu/params/parameter.h"

#include "com/core/database.h"
#include "com/messages/keywords.h"
#include "com/system/system.h"
#include "menu/params/choices.h"
#include "menu/params/definitions.h"
#include "menu/params/inputs.h"
#include "menu/params/times.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/command.h"
#include "menu/widgets/drawing.h"
#include "menu/widgets/text.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

const CYMParameterDef* definitionOf(Parm parm)
{
    const std::span<const CYMParameterDef> table = s_moParameterList[parm.type].table;
    const auto found = std::ranges::lower_bound(table, parm.kw, {}, &CYMParameterDef::kw);
    return found != table.end() && found->kw == parm.kw ? &*found : nullptr;
}

template <class... Values>
std::string format(const char* pattern, Values... values)
{
    char text[64];
    std::snprintf(text, sizeof text, pattern, values...);
    return text;
}

constexpr CYMPopupElement s_popupOnOff[]{{"off", "off", 0, 0}, {"on", "on", 0, 1}, {}};

}  // namespace

CYMParameter::CYMParameter(Parm parm) : m_parm(parm)
{
    if (parm.type >= MOT_NONE)
        return;
    const CYMMOTypeEntry& type = s_moParameterList[parm.type];
    m_address = type.current();
    if (parm.co == Parm::ofKeyer)
        m_address.co = static_cast<u8>(workedOn(Last::KEY) - 8);
    else if (parm.co != Parm::theLast)
        m_address.co = parm.co;
    m_isLocal = type.isLocal;
    m_shown = definitionOf(parm);
    m_object = CDataBase::GetInstance()->GetEntryMsgTarget(m_address);
    m_row = m_object ? m_object->row(parm.kw) : nullptr;
}

CYMParameter::operator bool() const
{
    return m_object && m_shown && m_shown->form != Form::own && (m_row || m_shown->form == Form::event);
}

bool CYMParameter::IsArray() const { return m_row && m_row->field.count > 1; }

// --- reading ---

int CYMParameter::GetIntValue() const
{
    const int stored = m_row ? static_cast<int>(m_object->value(m_parm.kw, m_parm.index)) : 0;
    return m_shown && m_shown->get ? m_shown->get(stored) : stored;
}

double CYMParameter::GetFloatValue() const
{
    const int stored = GetIntValue();
    if (GetForm() == Form::real || GetForm() == Form::effectTime)
        return std::bit_cast<float>(stored);
    if (!m_shown || !m_row || m_shown->form != Form::scaled || m_row->rule.high == m_row->rule.low)
        return stored;
    const auto low = static_cast<double>(m_row->rule.low), high = static_cast<double>(m_row->rule.high);
    return m_shown->low + (m_shown->high - m_shown->low) * (stored - low) / (high - low);
}

int CYMParameter::GetEditPrecision() const
{
    return m_shown && (m_shown->form == Form::scaled || m_shown->form == Form::real) ? 1 : 0;
}

const CYMPopupElement* CYMParameter::GetEnumTexts() const
{
    static Choices inputs;  // of the widget that asked last, which copies or shows it at once
    switch (GetForm()) {
    case Form::bit:
        return s_popupOnOff;
    case Form::port:
        return m_isLocal                                 ? s_popupPanelPorts
               : CSystem::GetInstance()->IsNorvexVO_DI() ? s_popupPortsHD
                                                         : s_popupPortsSD;
    case Form::input:
        inputs = GetInputList(m_shown->inputs);
        return inputs.Elements();
    default:
        return m_shown ? m_shown->choices : nullptr;
    }
}

const ZafBitmapStruct* CYMParameter::GetBitmap() const
{
    return GetForm() == Form::pattern ? GetWipePatternBMP(GetIntValue()) : nullptr;
}

bool CYMParameter::GetBit(int bit) const { return static_cast<unsigned>(GetIntValue()) >> bit & 1; }

Form CYMParameter::GetForm() const { return m_shown ? m_shown->form : Form::own; }

const char* CYMParameter::ChosenText(const char* CYMPopupElement::*text) const
{
    const int value = GetIntValue();
    for (const CYMPopupElement* element = GetEnumTexts(); element && element->text; ++element)
        if (element->value == value)
            return element->*text;
    return "???";
}

std::string CYMParameter::GetTextValue() const
{
    if (!m_shown)
        return "";
    const int value = GetIntValue();
    switch (m_shown->form) {
    case Form::bit:
        return value ? "on" : "off";
    case Form::hex:
        return format("%x", value);
    case Form::megabytes:
        return format("%.2f MB", value / 1048576.0);
    case Form::scaled:
    case Form::real:
        return format("%.*f%s", GetEditPrecision(), GetFloatValue(), m_shown->unit);
    case Form::choice:
    case Form::port:
        return ChosenText(&CYMPopupElement::text);
    case Form::text:
        return m_row ? std::string(m_object->textValue(m_parm.kw, m_parm.index)) : "";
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
        return format("%d", value);
    case Form::event:
    case Form::own:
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

/// Of several values, the index comes first.
void CYMParameter::Send(EArgClass argumentClass, std::span<const u8> value) const
{
    std::vector<u8> data;
    if (IsArray())
        data.push_back(m_parm.index);
    data.insert(data.end(), value.begin(), value.end());
    Send(argumentClass, m_parm.kw, data);
}

void CYMParameter::SetIntValue(int value) const
{
    if (!*this)
        return;
    if (m_shown->set)
        return m_shown->set(*this, value);
    const Stored<u32> bytes = static_cast<u32>(value);
    const auto* first = reinterpret_cast<const u8*>(&bytes);
    Send(AC_SET_ABSOLUTE, std::span(first, m_row ? m_row->field.size : 1));
}

void CYMParameter::SetFloatValue(double value) const
{
    if (!*this)
        return;
    if (m_shown->form == Form::real || m_shown->form == Form::effectTime)
        return SetIntValue(std::bit_cast<int>(static_cast<float>(value)));
    if (m_row) {
        const auto low = static_cast<double>(m_row->rule.low), high = static_cast<double>(m_row->rule.high);
        if (m_shown->form == Form::scaled && m_shown->high != m_shown->low)
            value = low + (value - m_shown->low) / (m_shown->high - m_shown->low) * (high - low);
        if (high > low)
            value = std::clamp(value, low, high);
    }
    SetIntValue(static_cast<int>(std::floor(value + 0.5)));
}

void CYMParameter::SetTextValue(const char* text) const
{
    if (!*this || !text)
        return;
    if (m_shown->form == Form::time || m_shown->form == Form::timecode)
        return SetIntValue(static_cast<int>(scanTC(text, m_shown->form == Form::timecode)));
    if (m_shown->form == Form::effectTime)
        return SetFloatValue(scanTLTime(text));
    if (m_shown->form != Form::text) {
        const long value = std::strtol(text, nullptr, m_shown->form == Form::hex ? 16 : 10);
        SetIntValue(static_cast<int>(value));
        return;
    }
    // Behind a byte with its length; the record has room for the rest of the field.
    const std::size_t room = m_row && m_row->field.distance > 1 ? m_row->field.distance - 1u : 255;
    const std::string_view fits = std::string_view(text).substr(0, room);
    std::vector<u8> bytes{static_cast<u8>(fits.size())};
    bytes.insert(bytes.end(), fits.begin(), fits.end());
    Send(AC_SET_ABSOLUTE, bytes);
}

/// Of a byte only the changed bit is sent; words go whole.
void CYMParameter::SetBit(int bit, bool isOn) const
{
    if (!*this || !m_row || bit < 0 || bit >= 8 * m_row->field.size)
        return;
    if (m_row->field.size == 1)
        return Send(AC_SET_ABSOLUTE, m_parm.kw, std::array{static_cast<u8>(bit), static_cast<u8>(isOn)});
    const unsigned mask = 1u << bit, others = static_cast<unsigned>(GetIntValue()) & ~mask;
    SetIntValue(static_cast<int>(isOn ? others | mask : others));
}

void CYMParameter::Trigger() const
{
    if (*this)
        Send(AC_EVENT, {});
}

void CYMParameter::Increment(int steps) const
{
    if (!*this || !m_row || IsArray())
        return;
    const Stored<u32> bytes = static_cast<u32>(steps);
    Send(AC_INCREMENT_INTP, std::span(reinterpret_cast<const u8*>(&bytes), m_row->field.size));
}
