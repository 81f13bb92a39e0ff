// What a page asks of the switcher. The page shows nothing of it: it waits for the model to change.
//
//     CYMCommand(AC_SET_ABSOLUTE, keyer, CKey::KeyOpacity).put(level).Send(TO_MAINFRAME_AND_MACRO);
#pragma once

#include "com/messages/command.h"

#include <string>
#include <vector>

class CYMCommand {
public:
    CYMCommand() = default;
    CYMCommand(EArgClass argumentClass, TCmdDestObj to, u8 kw) : m_class(argumentClass), m_to(to), m_kw(kw) {}
    // Of a whole message; an empty command, and a line on the console, when it is none.
    explicit CYMCommand(std::span<const u8> message);

    // --- parameters, behind each other ---

    template <Storable Value>
    CYMCommand& put(const Value& value)
    {
        return append({reinterpret_cast<const u8*>(&value), sizeof value});
    }
    CYMCommand& appendString(std::string_view text);  // behind a byte with its length, at most 255 characters
    Reader read() const { return Reader(m_data); }

    EArgClass GetAc() const { return m_class; }
    TCmdDestObj GetDestination() const { return m_to; }
    u8 GetKw() const { return m_kw; }
    int getParmLength() const { return static_cast<int>(m_data.size()); }

    // A command may stand for several that differ from this byte of the parameters on: they are equal. -1: none.
    void SetVarParmStart(int index) { m_variable = index; }
    int GetVarParmStart() const { return m_variable; }
    bool operator==(const CYMCommand& other) const;

    // The whole message, with that value in the variable byte unless it is negative.
    std::vector<u8> GetRawCommand(int variable = -1) const;

    // --- on its way ---

    void Send(SendOptions to) const;
    // To each object of the mask, counted from `first`; without a mask to its own.
    void SendToGang(u8 first, unsigned mask, SendOptions to) const;
    // To one device; an address in network order.
    void SendToIP(u32 address) const;

private:
    CYMCommand& append(std::span<const u8> bytes);
    void Trace() const;
    void SendAutoDel() const;

    EArgClass m_class = AC_RESERVED;
    TCmdDestObj m_to;
    u8 m_kw = 0;
    std::vector<u8> m_data;
    int m_variable = -1;
};
