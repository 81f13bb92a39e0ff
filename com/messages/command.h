// Composes commands, answers and feedback, and sends them.
//
//     sender.Send(TO_MAINFRAME, AC_SET_ABSOLUTE, keyer, CKey::KeyOpacity, level);
//     sender.Answer(msg, title.isOn);
//
//     sender.New(AC_SET_ABSOLUTE, memory, CMemo::StoreSnapshot);      or value by value
//     sender.Append(number);
//     sender.DoSend(TO_MAINFRAME);
//
// A value goes out as it lies in a record: u8, Stored<s16>, Stored<u32>, a structure of them; a text after a byte with
// its length.

#pragma once

#include "com/messages/messages.h"

// The way of a message. One that is not sent goes to the panel's own object, as if it had been received.
struct SendOptions {
    u8 route = ROUTE_ANSWER;
    bool isSent = true;
    bool isRecorded = false;  // also into the macro that is being recorded
};
inline constexpr SendOptions TO_SELF{ROUTE_ANSWER, false};
inline constexpr SendOptions TO_REQUESTER{ROUTE_ANSWER};
inline constexpr SendOptions TO_PANELS{ROUTE_PANEL};
inline constexpr SendOptions TO_SIDE_PANEL{ROUTE_SIDE_PANEL};
inline constexpr SendOptions TO_MAINFRAME{ROUTE_MAINFRAME};
inline constexpr SendOptions TO_MAINFRAME_AND_MACRO{ROUTE_MAINFRAME, true, true};
inline constexpr SendOptions TO_MACRO{ROUTE_MACRO, true, true};

class CCommandComposer {
public:
    static constexpr std::size_t ROOM = 1378;

    void New(EArgClass argumentClass, TCmdDestObj destination, u8 kw);

    // False, and the message can't be completed any more, when a value doesn't fit.
    template <Storable Value>
    requires(!std::is_array_v<Value>) bool Append(const Value& value) { return AppendR(value) != nullptr; }
    bool Append(std::span<const u8> bytes);
    bool Append(std::string_view text);  // of more than 255 characters: an empty one

    // Answers the value in the message, where it may still be changed (a count, once all is counted), or null.
    template <Storable Value>
    Value* AppendR(const Value& value)
    {
        u8* const place = buffer.data() + pos;
        return Append(std::span(reinterpret_cast<const u8*>(&value), sizeof value)) ? reinterpret_cast<Value*>(place)
                                                                                    : nullptr;
    }

    std::span<u8> Complete();  // the message; empty when a value didn't fit. More may be appended

protected:
    TCmdDestObj destination{0xFF, 0xFF};
    EArgClass argumentClass = AC_RESERVED;

private:
    std::array<u8, ROOM> buffer{};
    std::size_t pos = 0;  // 0 before the first message
    bool isWhole = true;
};

// Under the model mutex. `DebugOn "MSGDISP"` has the shell show all that is sent, by whomever.
class CCommandSender : public CCommandComposer {
public:
    // Commands to an object of another application than the present one are dropped; a READ goes to all.
    template <class... Values>
    void Send(SendOptions to, EArgClass newClass, TCmdDestObj newDestination, u8 kw, const Values&... values)
    {
        New(newClass, newDestination, kw);
        (Append(values), ...);
        DoSend(to);
    }

    // The value of the message's keyword, if somebody has asked for it.
    template <class... Values>
    void Answer(const CVideoObjectMsg& msg, const Values&... values)
    {
        if (msg.bfd.feedback)
            Send(TO_REQUESTER, AC_ANSWER, msg.destination, msg.kw, values...);
    }

    // The same in a datagram of its own, to any object.
    template <class... Values>
    bool SendTo(EMsgBoxAddrKind kind, u32 device, EArgClass newClass, TCmdDestObj newDestination, u8 kw,
                const Values&... values)
    {
        New(newClass, newDestination, kw);
        (Append(values), ...);
        return DoSendTo(kind, device);
    }

    void DoSend(SendOptions to);
    bool DoSendTo(EMsgBoxAddrKind kind, u32 device = 0);  // in a datagram of its own, to any object
};
