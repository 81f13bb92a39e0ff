#pragma once

// Video timecode for protocol modules: a count of fields, as hours, minutes, seconds and frames, as the bytes of two
// families of devices, and as text.

#include "platform/kernel/numbers.h"

class CTimecode {
public:
    // At 60 fields a second, with `drop`, two frames of each minute are left out but in every tenth.
    CTimecode(u32 hours, u8 minutes, u8 seconds, u8 frames, u8 field, u8 itsRate, u8 drop);
    CTimecode(u32 hours, u8 minutes, u8 seconds, u8 fields, u8 itsRate, u8 drop);
    CTimecode(u8 hours, u8 minutes, u8 seconds, u8 frames, u8 itsRate, u8 drop);  // in BCD

    void getHMS(u32& hours, u8& minutes, u8& seconds, u8& frames, u8& field) const;
    void getHMS(u8& hours, u8& minutes, u8& seconds, u8& frames) const;  // in BCD

    void putSONY(const u8* bytes, u8 itsRate);  // 4 bytes
    void getSONY(u8* bytes) const;
    void putESlow(const u8* bytes, u8 itsRate);  // 4 bytes
    void getESlow(u8* bytes) const;
    void putEShigh(const u8* bytes, u8 itsRate);  // with the two user bytes
    void getEShigh(u8* bytes) const;

    // Bits 0 to 3 of `parts` choose hours, minutes, seconds and frames. Answers where the text ends; no zero is
    // written.
    char* GetText(char* text, u16 parts) const;

    u32 fields() const { return count; }

private:
    enum Flags : u8 { DROPS = 1, VALID = 2 };

    void set(u32 hours, u32 minutes, u32 seconds, u32 fieldsOfSecond, u8 itsRate, bool drop);
    bool drops() const { return (flags & DROPS) && rate == 60; }

    u32 count = 0;
    u8 user[2] = {};
    u8 rate = 0, flags = 0;
};
