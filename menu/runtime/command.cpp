#include "menu/runtime/command.h"

#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/logs/trace.h"
#include "com/messages/dispatcher.h"
#include "com/model/keyer.h"
#include "com/model/special_bus.h"
#include "com/model/transition.h"
#include "com/network/addresses.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

int cmddebug = 0;
SHELL_VARIABLE(cmddebug);

namespace {

// Shared by all commands, under the model mutex.
CCommandSender& sender()
{
    static auto* const one = new CCommandSender;
    return *one;
}

}  // namespace

CYMCommand::CYMCommand(std::span<const u8> message)
{
    CVideoObjectMsg parsed;
    if (!takeMessage(message, parsed)) {
        io::printf("CYMCommand ctor: raw cmd data corrupt, length too small (%d)\n",
                   message.empty() ? 0 : message[0] & 31);
        return;
    }
    m_class = parsed.argumentClass;
    m_to = parsed.destination;
    m_kw = parsed.kw;
    m_data.assign(parsed.data.begin(), parsed.data.end());
}

CYMCommand& CYMCommand::append(std::span<const u8> bytes)
{
    m_data.insert(m_data.end(), bytes.begin(), bytes.end());
    return *this;
}

CYMCommand& CYMCommand::appendString(std::string_view text)
{
    putText(m_data, text.substr(0, 255));
    return *this;
}

bool CYMCommand::operator==(const CYMCommand& other) const
{
    if (m_class != other.m_class || m_to != other.m_to || m_kw != other.m_kw || m_data.size() != other.m_data.size())
        return false;
    const int fixed = m_variable >= 0 ? m_variable : other.m_variable;
    const std::size_t count = fixed < 0 ? m_data.size() : std::min(m_data.size(), static_cast<std::size_t>(fixed));
    return std::equal(m_data.begin(), m_data.begin() + static_cast<std::ptrdiff_t>(count), other.m_data.begin());
}

std::vector<u8> CYMCommand::GetRawCommand(int variable) const
{
    const std::array<u8, 3> target{m_to.cd, m_to.co, m_kw};
    std::vector<u8> message(HEADER_ROOM + target.size() + m_data.size());
    const std::span<u8> data = std::span(message).subspan(HEADER_ROOM + target.size());
    std::ranges::copy(target, message.begin() + HEADER_ROOM);
    std::ranges::copy(m_data, data.begin());
    if (variable >= 0 && m_variable >= 0 && m_variable < getParmLength())
        data[static_cast<std::size_t>(m_variable)] = static_cast<u8>(variable);
    const std::span<u8> whole = closeMessage(message, m_class);
    return {whole.begin(), whole.end()};
}

void CYMCommand::Trace() const
{
    if (!cmddebug)
        return;
    io::printf("\nSending ac %02x cd %02x co %02x kw %02x\n", m_class, m_to.cd, m_to.co, m_kw);
    if (m_data.empty() || isConfidential(m_to, m_kw))
        return;
    io::printf("Parameters:");
    for (const u8 byte : m_data)
        io::printf(" %02x", byte);
    io::printf("\n");
}

void CYMCommand::Send(SendOptions to) const
{
    Trace();
    {
        const ModelLock lock;
        if (m_class != AC_READ)
            panelState().chooseWhatStandsIn(m_to);
        sender().New(m_class, m_to, m_kw);
        sender().Append(std::span(m_data));
        sender().DoSend(to);
    }
    SendAutoDel();
}

void CYMCommand::SendToGang(u8 first, unsigned mask, SendOptions to) const
{
    if (mask == 0)
        return Send(to);
    CYMCommand each = *this;
    for (u8 member = 0; member < 16; ++member)
        if (mask >> member & 1) {
            each.m_to.co = static_cast<u8>(first + member);
            each.Send(to);
        }
}

void CYMCommand::SendToIP(u32 address) const
{
    Trace();
    const ModelLock lock;
    sender().New(m_class, m_to, m_kw);
    sender().Append(std::span(m_data));
    if (address == CIPAddress::GetInstance()->MyAddress())
        CMsgDispatcher::GetInstance()->DispatchForeignMsg(sender().Complete());
    else
        sender().DoSendTo(ADDR_GIVEN, address);
}

// Who puts a utility bus on a keyer or transition wants to choose its source next: the aux section shows that bus.
void CYMCommand::SendAutoDel() const
{
    struct Row {
        u8 firstObject, lastObject;
        std::array<u8, 5> keywords;
        u8 firstBus;  // the parameter that means utility bus 1; the next one means bus 2
    };
    constexpr u8 TRANSITION = CTransi::INSTANCE;
    // clang-format off
    constexpr Row rows[]{
        {FIRST_KEYER, LAST_KEYER, {CKey::PresetPatternType, CKey::MaskType, CKey::InhibitMaskType, CKey::ColFillFloat,
                                   CKey::ColBorderFloat}, 5},
        {FIRST_KEYER, LAST_KEYER, {CKey::ColorBorderWashSource1, CKey::ColorBorderWashSource2}, 1},
        {TRANSITION, TRANSITION, {CTransi::ColorWashFloat, CTransi::ColorPatternSource}, 5},
        {TRANSITION, TRANSITION, {CTransi::ColorBorder1Source, CTransi::ColorBorder2Source}, 1},
    };
    // clang-format on
    if (m_to.cd > CD_HALF_ME || m_kw == 0 || m_data.empty())
        return;
    for (const Row& row : rows) {
        const bool fits = m_to.co >= row.firstObject && m_to.co <= row.lastObject &&
                          std::ranges::find(row.keywords, m_kw) != row.keywords.end();
        const int bus = m_data[0] - row.firstBus;
        if (fits && (bus == 0 || bus == 1))
            CYMCommand(AC_SET_ABSOLUTE, PanelObject::ADDRESS, PanelObject::AutoDelegation)
                .put(std::array<u8, 5>{static_cast<u8>(DelegatedSection::AUX), m_to.cd,
                                       static_cast<u8>(CSpecBus::FIRST_INSTANCE + bus), 0, 0})
                .Send(TO_SELF);
    }
}
