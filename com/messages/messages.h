// Messages: a reader that can't read too far, a writer that can't write too far, and the one format that datagrams,
// local messages, memories, macros and files share.
//
//   short   argument class << 5 | n     class code, instance code, keyword, data    n bytes after the header, up to 30
//   long    argument class << 5 | 31    n in two bytes, then the same

#pragma once

#include "com/core/types.h"

#include <string_view>
#include <vector>

// --- what travels with a message ---------------------------------------------------------------------------------

enum EArgClass : u8 {
    AC_RESERVED = 0,
    AC_SET_ABSOLUTE = 1,
    AC_INCREMENT = 2,
    AC_READ = 3,
    AC_ANSWER = 4,
    AC_SET_ABS_INTP = 5,
    AC_INCREMENT_INTP = 6,
    AC_EVENT = 7,
};

// Where a message goes. All other numbers are groups of receivers that get feedback, as 1 and 2 are.
enum EMsgRoute : u8 {
    ROUTE_ANSWER = 0,  // to who asked
    ROUTE_SYSTEM = 1,
    ROUTE_PANEL = 2,
    ROUTE_SIDE_PANEL = 15,
    ROUTE_MAINFRAME = 16,
    ROUTE_MACRO = 17,  // only into the macro that is being recorded
};

enum EMsgBoxAddrKind : u8 {
    ADDR_GIVEN = 0,  // or the last sender, when none is given
    ADDR_SYSTEM = 1,
    ADDR_PANEL = 2,
    ADDR_MAINFRAME = 14,
    ADDR_SIDE_PANEL = 15,
};

// What a keyword answers. Of several values the worst result counts.
enum : unsigned {
    CHK_NONE = 0,
    CHK_OK = 1,
    CHK_INIT_OK = 2,  // the default was set
    CHK_NOK = 3,      // the value was none, and the default took its place
    CHK_INIT_NOK = 4,
    CHK_UNSUPPORTED = 0xFF,
};

// --- the parsed message ------------------------------------------------------------------------------------------

struct CVideoObjectMsg {
    EArgClass argumentClass = AC_RESERVED;
    TCmdDestObj destination = {};
    u8 kw = 0;
    struct {
        bool fromSocket : 1 = false;   // from outside the panel
        bool actuate : 1 = false;      // apply the value
        bool feedback : 1 = false;     // answer who asks
        bool drive : 1 = false;        // show it on the panel
        bool check : 1 = false;        // repair what is stored, and say how it was
        bool andInit : 1 = false;      // with check: set the default
        bool fromMemo : 1 = false;     // the whole record was recalled
        bool inMemory : 1 = false;     // with check: the record lies in a memory
        bool inMainframe : 1 = false;  // the object is no mirror, but the one that the value comes from
    } bfd = {};
    bool changed = false;  // the actuation made a difference
    unsigned returnValue = CHK_NONE;
    u32 sender = 0;                                   // IP address in network order; 0: from inside the panel
    std::vector<std::vector<u8>>* answers = nullptr;  // takes the data of what is answered, and nothing is sent
    std::span<const u8> data = {};                    // after the keyword. Lies in the buffer that the message came in,
    std::span<const u8> whole = {};                   // as do the message with its header,
    std::span<const u8> datagram = {};                // and the datagram, if it came in one

    bool actuates() const { return bfd.actuate && argumentClass != AC_READ; }
    void refuse() { bfd.actuate = false; }  // nothing was actuated, so nothing follows

    bool hasValue() const { return argumentClass != AC_RESERVED && argumentClass != AC_EVENT; }
    bool isStep() const { return argumentClass == AC_INCREMENT || argumentClass == AC_INCREMENT_INTP; }
    bool isInterpolated() const { return argumentClass == AC_SET_ABS_INTP || argumentClass == AC_INCREMENT_INTP; }
};

// Takes the next message off a buffer. False at its end, and where the rest is no whole message.
inline bool takeMessage(std::span<const u8>& buffer, CVideoObjectMsg& msg)
{
    Reader reader(buffer);
    u8 header = 0;
    if (!reader.take(header))
        return false;
    std::size_t count = header & 31;
    if (count == 31)
        count = reader.take<u16>();
    Reader body(reader.takeBytes(count));
    CVideoObjectMsg next;
    next.argumentClass = static_cast<EArgClass>(header >> 5);
    if (!body.take(next.destination) || !body.take(next.kw))
        return false;
    next.data = body.rest();
    next.whole = buffer.first(buffer.size() - reader.rest().size());
    buffer = reader.rest();
    msg = next;
    return true;
}

// Who composes a message leaves room for the long header in front of class code, instance code, keyword and data. So
// nothing moves when the message grows, and this puts the header that fits. Answers the message.
inline constexpr std::size_t HEADER_ROOM = 3;
inline std::span<u8> closeMessage(std::span<u8> roomAndBody, EArgClass argumentClass)
{
    const std::size_t count = roomAndBody.size() - HEADER_ROOM;
    const auto header = [&](std::size_t low) { return static_cast<u8>(argumentClass << 5 | low); };
    if (count <= 30) {
        roomAndBody[2] = header(count);
        return roomAndBody.subspan(2);
    }
    roomAndBody[0] = header(31);
    roomAndBody[1] = static_cast<u8>(count);
    roomAndBody[2] = static_cast<u8>(count >> 8);
    return roomAndBody;
}
