// The serial ports 1 to 6, as the protocol drivers see them: one entry for all operations, one callback for all events.
//
// The callback comes as an interrupt, never from inside ObjIoctl: it gives semaphores and fills queues, and does not
// wait. Bytes take the time that the baud rate gives them.
#pragma once

struct DevDrvrParam {
    int port = 0;  // 1 to 6
    int unused = 0;
    int code = 0;  // the operation; in the callback the event
    int value = 0;
    int (*callback)(DevDrvrParam*) = nullptr;
    unsigned char* data = nullptr;
    int length = 0;
    int more = 0;
};

namespace serial {

enum Operation {
    SEND = 0x06,  // with `length` 0 and `more` 1: the port asks for the bytes with NEXT_BYTES
    SEND_AFTER_BREAK = 0x08,
    OPEN = 0x80,
    CLOSE = 0x81,
    CALLBACK = 0x83,   // `callback`: who gets the events
    BAUD_RATE = 0x84,  // `value`, as in all below: bits per second
    DATA_BITS = 0x86,  // 3 or 8: eight
    STOP_BITS = 0x87,  // 0 or 1: one
    PARITY = 0x88,     // 0: none
    LINE_MODE_2 = 0x89,
    LINE_MODE = 0x8A,
    TRANSMITTER_MODE = 0x8B,
    REPORT_BREAKS = 0x8C,
    SECOND_PARITY = 0xF6,
};

enum Event {
    BREAK_RECEIVED = 0x8D,
    // `data` is a buffer of `length` bytes, 1 to 255. On return `code` is SEND, `length` the bytes supplied, and
    // `more` 1 when others wait: then the port asks again as soon as these are sent.
    NEXT_BYTES = 0xF0,
    BYTES_RECEIVED = 0xF1,  // `length` bytes in `data`, at most 255
    PARITY_ERROR = 0xF3,
    FRAMING_ERROR = 0xF4,
    OVERRUN = 0xF5,
};

}  // namespace serial

// The result says nothing.
extern "C" int ObjIoctl(DevDrvrParam* operation);
