// What the mainframe keeps of an object: the same records as the panel, by the rows of the same class. So a command
// does here what it does to the panel's mirror, and the panels are told what has become of the values. Keywords that
// keep nothing in a record hold what was sent last.

#pragma once

#include "com/messages/keywords.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace peer {

using Bytes = std::vector<u8>;

class Unit {
public:
    explicit Unit(const CMessageTarget& original);  // with the defaults of its class
    ~Unit();

    // Applies a command. Answers what is wrong with it, or nothing.
    std::string take(CVideoObjectMsg msg);
    std::vector<u8> takeNews();  // the keywords whose values are new since

    // A value that stands for the one in the record.
    void keep(u8 kw, std::span<const u8> data) { others[kw].assign(data.begin(), data.end()); }

    // What the panels are told of a keyword, each a message's data: one of several values, or all (-1).
    std::vector<Bytes> answers(u8 kw, int index = -1) const;

    // The command as an engineer reads it: "set CRSBAR_1 1 = 5".
    std::string describe(const CVideoObjectMsg& msg) const;

    Number value(u8 kw, int index = 0) const { return object->value(kw, index); }
    void setToDefault(u8 kw);  // all its values
    void reset();              // all but what the application and the installation say

    std::span<u8> record(State state) const { return object->record(state); }
    template <class Layout>
    bool has() const
    {
        return object->has<Layout>();
    }
    template <class Layout>
    Layout& record() const
    {
        return object->record<Layout>();
    }

private:
    void setAllToDefaults();
    const Keyword* plainRow(u8 kw) const;  // of values that the common steps apply
    std::string takeRecord(const CVideoObjectMsg& msg);
    std::string takeValue(const Keyword& row, CVideoObjectMsg msg);
    std::string takePart(const Keyword& row, CVideoObjectMsg& msg);
    void apply(CVideoObjectMsg& msg);  // what the class does with it

    const std::string name;
    std::unique_ptr<KeywordTable> plainTable;  // only where the class doesn't work by itself
    std::vector<Keyword> plainRows;
    std::unique_ptr<CMessageTarget> object;  // none that messages reach: it only works on the records
    std::array<Bytes, 4> records;            // by State
    std::map<u8, Bytes> others;
    std::vector<u8> news;
};

}  // namespace peer
