// What the mainframe keeps of an object: an object of the same class as the panel's, with records of its own. So a command
// does here what it does to the panel's mirror, and all that panels are told, now or later, is read from these records.

#pragma once

#include "com/messages/keywords.h"

#include <memory>
#include <string>
#include <vector>

namespace peer {

using Bytes = std::vector<u8>;

class Unit {
public:
    // With the defaults of its class. Many objects have a part of the application's settings.
    Unit(const CMessageTarget& original, std::span<u8> applicationSettings);
    ~Unit();

    // Applies a command. Answers what is wrong with it, or nothing.
    std::string take(const CVideoObjectMsg& msg);

    // What the panels are to be told since: the keywords whose values are new, and each message's data. Keyword 0 is the
    // whole operational record.
    struct News {
        u8 kw;
        Bytes data;
    };
    std::vector<News> takeNews();

    // What a panel is told of a keyword, each a message's data. Who asks may name one of several values.
    std::vector<Bytes> answers(u8 kw, std::span<const u8> question = {}) const;

    // The command as an engineer reads it: "set CRSBAR_1 1 = 5".
    std::string describe(const CVideoObjectMsg& msg) const;

    Number value(u8 kw, int index = 0) const { return object->value(kw, index); }
    void setToDefault(u8 kw);  // all its values
    void reset();              // all but what the application and the installation say

    std::span<u8> record(State state) { return object->record(state); }
    std::span<const u8> record(State state) const { return object->record(state); }
    template <class Layout>
    bool has() const
    {
        return object->has<Layout>();
    }
    template <class Layout>
    Layout& record()
    {
        return object->record<Layout>();
    }
    template <class Layout>
    const Layout& record() const
    {
        return object->record<Layout>();
    }

    char letter(u8 kw) const;  // where the object keeps the value, as CMessageTarget::KeywordType. 0: nowhere

    bool isOfInstallation(u8 kw) const;

    // Whether a panel that comes later finds the value in none of its files.
    bool isInNoFile(u8 kw) const;

private:
    void setAllToDefaults();
    const Keyword* plainRow(u8 kw) const;  // of values that the common steps apply
    std::string takeRecord(const CVideoObjectMsg& msg);
    std::string takeValue(const Keyword& row, CVideoObjectMsg msg);
    std::string takePart(const Keyword& row, const CVideoObjectMsg& msg);
    bool apply(CVideoObjectMsg msg);  // what the class does with it. False: it refuses

    const std::string name;
    std::unique_ptr<CMessageTarget> object;  // none that messages reach: it only works on the records
    std::array<Bytes, 4> records;            // by State
    std::span<const u8> settings;            // of the application, those of all objects
    std::vector<News> news;                  // without data: they are read when somebody takes them
};

}  // namespace peer
