// What the mainframe keeps of an object: the same records as the panel, by the rows of the same class. Keywords that no
// row describes, or that the class handles in a way of its own, hold what was sent last.

#pragma once

#include "com/messages/keywords.h"

#include <map>
#include <string>
#include <vector>

namespace peer {

using Bytes = std::vector<u8>;

class Unit : public CMessageTarget {
public:
    explicit Unit(const CMessageTarget& original);  // with the defaults of its class

    // Applies a command. Answers what is wrong with it, or nothing.
    std::string take(CVideoObjectMsg msg);

    // A value that stands for the one in the record.
    void keep(u8 kw, std::span<const u8> data) { others[kw].assign(data.begin(), data.end()); }

    // What the panels are told of a keyword, each a message's data: one of several values, or all (-1).
    std::vector<Bytes> answers(u8 kw, int index = -1) const;

    // The command as an engineer reads it: "set CRSBAR_1 1 = 5".
    std::string describe(const CVideoObjectMsg& msg) const;

    const char* GetName() const override { return name.c_str(); }

private:
    const Keyword* plainRow(u8 kw) const;  // of values that the common steps apply
    std::string takeRecord(const CVideoObjectMsg& msg);

    const std::string name;
    std::array<Bytes, 4> records;  // by State
    std::map<u8, Bytes> others;
};

}  // namespace peer
