// What the mainframe remembers, as a stream of bytes. One function for each type writes it or reads it back:
//
//     void pass(Archive& archive, Register& one)
//     {
//         archive.pass(one.entry);
//         archive.pass(one.contents);
//     }
//
// Many registers hold the same record of an object: the stream has it once.
//
// A stream is first read on trial. Only when it is whole does it replace what the mainframe remembers.

#pragma once

#include "peers/mainframe/whole_objects.h"

namespace peer {

class Archive {
public:
    enum Reading { onTrial, forGood };
    Archive() = default;  // to be written
    explicit Archive(std::span<const u8> stored, Reading how = forGood)
        : isReading(true), replaces(how == forGood), left(stored)
    {
    }

    const bool isReading = false, replaces = false;
    bool isWhole() const { return isGood; }  // false: the stream ended too early, and the rest is zero
    const Bytes& written() const { return stream; }

    template <class T>
    requires std::is_trivially_copyable_v<T>
    void pass(T& value)
    {
        const std::span bytes(reinterpret_cast<u8*>(&value), sizeof value);
        if (!isReading) {
            stream.insert(stream.end(), bytes.begin(), bytes.end());
        } else if (const auto source = take(bytes.size()); !source.empty()) {
            std::ranges::copy(source, bytes.begin());
        } else {
            value = {};
        }
    }

    void pass(Bytes& record)
    {
        u32 number = isReading ? 0 : numbers.emplace(record, static_cast<u32>(numbers.size())).first->second;
        pass(number);
        if (number >= records.size())
            records.push_back(passNew(record));
        else if (isReading)
            record = records[number];
    }

    void pass(Contents& contents)
    {
        std::vector<std::pair<TCmdDestObj, Bytes>> all(contents.begin(), contents.end());
        passAll(all, [this](auto& one) {
            pass(one.first);
            pass(one.second);
        });
        contents = {all.begin(), all.end()};
    }

    template <class One, class Pass>
    void passAll(std::vector<One>& list, Pass passOne)
    {
        u32 size = static_cast<u32>(list.size());
        pass(size);
        if (isReading)
            list.clear();
        for (u32 i = 0; i < size && isGood; ++i)
            passOne(isReading ? list.emplace_back() : list[i]);
    }

private:
    std::span<const u8> take(std::size_t size)
    {
        if (size > left.size())
            isGood = false;
        const auto taken = left.first(isGood ? size : 0);
        left = left.subspan(taken.size());
        return taken;
    }
    Bytes passNew(Bytes& record)
    {
        u32 size = static_cast<u32>(record.size());
        pass(size);
        if (isReading) {
            const auto source = take(size);
            record.assign(source.begin(), source.end());
        } else {
            stream.insert(stream.end(), record.begin(), record.end());
        }
        return isReading ? record : Bytes();
    }

    bool isGood = true;
    std::span<const u8> left;
    Bytes stream;
    std::map<Bytes, u32> numbers;  // of the records written
    std::vector<Bytes> records;    // those that were read; as many empty ones while writing
};

}  // namespace peer
