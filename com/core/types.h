// The small values that everything passes around: numbers in stored records, addresses of objects, numbers of video
// inputs, sets of bits.

#pragma once

#include "platform/kernel/record.h"

#include <array>
#include <bit>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

using Arg = std::intptr_t;  // an argument of an event, a job or a shell command: a number or a pointer

// --- addresses ---------------------------------------------------------------------------------------------------

// What an object is. The codes of the M/E sections count the rows of the panel; section for section the same instance
// codes mean the same.
enum ClassCode : u8 {
    CD_PP = 0x00,
    CD_ME1 = 0x01,
    CD_ME2 = 0x02,
    CD_ME3 = 0x03,
    CD_HALF_ME = 0x04,
    CD_AUX_BUS = 0x10,
    CD_INPUT = 0x11,
    CD_COLOR_BACKGROUND = 0x12,
    CD_DVE = 0x13,
    CD_VIDEO_STORE = 0x14,
    CD_GPI = 0x15,
    CD_GPO = 0x16,
    CD_SERIAL_PORT = 0x17,
    CD_TALLY = 0x18,
    CD_AUX_PANEL = 0x19,
    CD_UMD = 0x1A,
    CD_XBAR = 0x1B,
    CD_ROUTER = 0x1C,
    CD_RECORDER = 0x1D,  // VTRs and RAM recorders
    CD_MASTER_MEMORY = 0x1E,
    CD_DISK_RECORDER = 0x1F,
    CD_SIDE_PANEL = 0x20,
    CD_PANEL = 0x21,
    CD_MAINFRAME = 0x22,
    CD_APPLICATION = 0x23,
    CD_LOG_OUTMAP = 0x24,
    CD_AUX_CORRECTION = 0x25,
    CD_SYSTEM = 0x30,
    CD_SATELLITE_PANEL = 0x41,
    CD_SUBSTITUTION = 0x43,
    CD_PBUS = 0x44,
    CD_VTR_EMULATION = 0x47,
    CD_STORE = 0x49,
    CD_INPUT_SCALER = 0x4A,
    CD_OUTPUT_SCALER = 0x4B,
    CD_TIMELINES = 0x53,
};

// The address of an object in the whole installation: class code and instance code.
struct TCmdDestObj {
    u8 cd = 0, co = 0;

    constexpr unsigned word() const { return cd | co << 8; }
    friend constexpr bool operator==(TCmdDestObj, TCmdDestObj) = default;
    friend constexpr auto operator<=>(TCmdDestObj one, TCmdDestObj other) { return one.word() <=> other.word(); }
};

// What a control of the panel works on. Where an object and its keyword have several uses, a number more says which one:
//
//     TDelegation{CD_ME1, CCrossbar::INSTANCE, CCrossbar::FillSource}.onLevel(1)
//     TDelegation{CD_ME1, 0xA1, CTECommonVidObj::SourceParams}.withOption(8)
struct TDelegation {
    u8 cd = 0, co = 0, keyword = 0;
    u8 level = 0;   // of sources or tricks, which the shift keys choose
    u8 option = 0;  // the part of an effect that is moved

    constexpr TDelegation() = default;
    constexpr TDelegation(u8 newCd, u8 newCo, u8 newKeyword = 0) : cd(newCd), co(newCo), keyword(newKeyword) {}
    constexpr TDelegation(TCmdDestObj object, u8 newKeyword = 0) : TDelegation(object.cd, object.co, newKeyword) {}
    // clang-format off
    constexpr TDelegation onLevel(int number) const { auto copy = *this; copy.level = static_cast<u8>(number); return copy; }
    constexpr TDelegation withOption(int number) const { auto copy = *this; copy.option = static_cast<u8>(number); return copy; }
    // clang-format on

    constexpr TCmdDestObj address() const { return {cd, co}; }
    constexpr bool IsValid() const { return cd != 0 || co != 0; }
    friend constexpr auto operator<=>(const TDelegation&, const TDelegation&) = default;
};

// The number of a video source. A plain one is the instance code of a video input. One that begins with 0xFF names a
// signal inside an M/E: the M/E, the bus or keyer, and which of its two signals.
struct TVideoInputNumber {
    u8 input = 0, me = 0, source = 0, signal = 0;

    constexpr TVideoInputNumber() = default;
    constexpr TVideoInputNumber(u32 number)
        : input(static_cast<u8>(number)),
          me(static_cast<u8>(number >> 8)),
          source(static_cast<u8>(number >> 16)),
          signal(static_cast<u8>(number >> 24))
    {
    }
    constexpr TVideoInputNumber(u8 first, u8 newMe, u8 newSource, u8 newSignal)
        : input(first), me(newMe), source(newSource), signal(newSignal)
    {
    }

    constexpr bool isExtended() const { return input == 0xFF; }
    constexpr u32 number() const { return input | me << 8 | source << 16 | static_cast<u32>(signal) << 24; }

    // Of a plain number only the first byte counts.
    friend constexpr bool operator==(TVideoInputNumber one, TVideoInputNumber other)
    {
        return one.input == other.input && (!one.isExtended() || one.number() == other.number());
    }
};
static_assert(sizeof(TCmdDestObj) == 2 && sizeof(TDelegation) == 5 && sizeof(TVideoInputNumber) == 4);

// --- sets of bits ------------------------------------------------------------------------------------------------

template <int count>
class BitArray {
public:
    static constexpr int Width() { return count; }

    constexpr void Set(int i) { words[place(i)] |= mask(i); }
    constexpr void Reset(int i) { words[place(i)] &= ~mask(i); }
    constexpr void Assign(int i, bool on) { on ? Set(i) : Reset(i); }
    constexpr bool operator[](int i) const { return (words[place(i)] & mask(i)) != 0; }

    constexpr void SetAllBits() { words.fill(~0u); }
    constexpr void ResetAllBits() { words.fill(0); }
    constexpr BitArray& operator|=(const BitArray& other)
    {
        for (std::size_t i = 0; i < words.size(); ++i)
            words[i] |= other.words[i];
        return *this;
    }
    friend constexpr bool operator==(const BitArray&, const BitArray&) = default;

    // Takes the lowest bit from `pos` on and moves `pos` past it. After the last one it answers -1, and the next
    // walk starts at the front: bits set meanwhile before the position come out then.
    constexpr int TakePos(int& pos)
    {
        for (int i = pos; i >= 0 && i < count; i = (i | 31) + 1)
            if (const auto left = words[place(i)] >> i % 32; left != 0 && i + std::countr_zero(left) < count) {
                const int found = i + std::countr_zero(left);
                Reset(found);
                pos = found + 1;
                return found;
            }
        pos = 0;
        return -1;
    }

    // The bits as they are sent and stored: bit 0 is the lowest of the first byte.
    std::span<u8> bytes() { return {reinterpret_cast<u8*>(words.data()), sizeof words}; }
    std::span<const u8> bytes() const { return {reinterpret_cast<const u8*>(words.data()), sizeof words}; }

private:
    static constexpr std::size_t place(int i) { return static_cast<unsigned>(i) / 32; }
    static constexpr u32 mask(int i) { return 1u << i % 32; }

    std::array<u32, (count + 31) / 32> words{};
};

inline constexpr int E_MAX_VID_OBJECTS = 760;  // the objects that the database holds

using TBitArray_E_MAX_VID_OBJECTS = BitArray<E_MAX_VID_OBJECTS>;

// The keywords of an object whose values must go out as feedback. Others may couple sets of their own to it, which
// then receive every mark. Keyword 0 stands for the whole state, so they receive all of them with it.
class TBitArray_256 : public BitArray<256> {
public:
    void Set(int i)
    {
        BitArray::Set(i);
        for (TBitArray_256* set = couple; set != nullptr; set = set->couple)
            i == 0 ? set->BitArray::SetAllBits() : set->BitArray::Set(i);
    }
    void SetAllBits()
    {
        forAll([](BitArray& set) { set.SetAllBits(); });
    }
    void ResetAllBits()
    {
        forAll([](BitArray& set) { set.ResetAllBits(); });
    }

    TBitArray_256* GetCouple() const { return couple; }
    void Couple(TBitArray_256* set) { couple = set; }

private:
    void forAll(void (*change)(BitArray&))
    {
        for (TBitArray_256* set = this; set != nullptr; set = set->couple)
            change(*set);
    }

    TBitArray_256* couple = nullptr;
};
