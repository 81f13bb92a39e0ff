// Records that are stored or sent: numbers in little-endian bytes at any place, a reader that can't read too far, a
// writer that can't write too far.

#pragma once

#include "platform/kernel/numbers.h"

#include <array>
#include <bit>
#include <cstddef>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

// A number in a record that is stored or sent: little-endian bytes at any offset, used like the number.
template <class Number>
class Stored {
public:
    constexpr Stored() = default;
    constexpr Stored(Number number) : bytes(std::bit_cast<Bytes>(number)) {}
    constexpr operator Number() const { return std::bit_cast<Number>(bytes); }

private:
    using Bytes = std::array<u8, sizeof(Number)>;
    Bytes bytes{};
};
static_assert(std::endian::native == std::endian::little);

template <class Value>
concept Plain = std::is_trivially_copyable_v<Value> && alignof(Value) == 1;  // u8, Stored, and records of them

// What may be sent or stored as it is. An int doesn't say how many bytes were meant: it is often the sum of two u8.
template <class Value>
concept Storable = Plain<Value> ||(std::is_arithmetic_v<Value> && !std::is_same_v<Value, int> && sizeof(Value) > 1);

// Reads data from its front. What is not wholly there is not read: it stays as it was, and so does all behind it.
class Reader {
public:
    explicit Reader(std::span<const u8> data) : left(data) {}

    bool take(Storable auto& value)
    {
        const auto bytes = takeBytes(sizeof value);
        if (!bytes.empty())
            std::memcpy(&value, bytes.data(), sizeof value);
        return !bytes.empty();
    }
    template <Storable Value>
    Value take()  // all zero when it isn't there
    {
        Value value{};
        take(value);
        return value;
    }
    std::span<const u8> takeBytes(std::size_t count)
    {
        const bool isThere = count <= left.size();
        const auto taken = left.first(isThere ? count : 0);
        left = left.subspan(isThere ? count : left.size());
        return taken;
    }
    std::string_view takeText()  // behind a byte with its length; of a text that was cut, what arrived
    {
        const std::size_t length = take<u8>();
        const auto text = takeBytes(length < left.size() ? length : left.size());
        return {reinterpret_cast<const char*>(text.data()), text.size()};
    }
    std::span<const u8> rest() const { return left; }

private:
    std::span<const u8> left;
};

// Writes behind each other what fits. What doesn't fit isn't written, and the answer is false.
class Writer {
public:
    explicit Writer(std::span<u8> to) : buffer(to) {}

    bool put(const Storable auto& value) { return putBytes({reinterpret_cast<const u8*>(&value), sizeof value}); }
    bool putBytes(std::span<const u8> bytes)
    {
        if (bytes.size() > buffer.size() - used)
            return false;
        if (!bytes.empty())
            std::memcpy(buffer.data() + used, bytes.data(), bytes.size());
        used += bytes.size();
        return true;
    }
    bool putText(std::string_view text)  // behind a byte with its length; no text longer than that can tell
    {
        if (text.size() > 255 || text.size() + 1 > buffer.size() - used)
            return false;
        put(static_cast<u8>(text.size()));
        return putBytes({reinterpret_cast<const u8*>(text.data()), text.size()});
    }
    std::span<u8> written() const { return buffer.first(used); }
    std::span<u8> room() const { return buffer.subspan(used); }

private:
    std::span<u8> buffer;
    std::size_t used = 0;
};
