// Keywords as rows.
//
// An object of the switcher answers numbered keywords. Most of them hold one value, and every value goes through the
// same steps: actuate, check, answer, drive. The steps are written once, in CMessageTarget. A class lists where its
// values lie, what they may be and where they start. What a row can't say is a function, and the row names it.
//
//     {ColGen1Hue,  AT(T, color.tMatte[0].hue), range(-2048, 2047, wraps), {-1792, 1024}},
//     {SelectedDve, AT(TMeMisc, selectedDve),   range(0, 6),               0, {.then = block}},
//
// Real numbers lie in parts of a record: of a vector, of a colour, or of one whose values differ. A message names one
// of them, or carries the whole.
//
//     {FrameParams, AT(T, mFrameParams),        parts(frame)},

#pragma once

#include "com/core/objects.h"
#include "com/messages/messages.h"

#include <cassert>

// --- where a value lies, ... -------------------------------------------------------------------------------------

// The state areas, which keep the records of all objects. An object of the panel's own has its records in the panel's
// areas, any other in those of the switcher.
enum class State : u8 { operational, application, environment, own };  // own: in the object itself

// One value, or several at equal distances. A message to one of several begins with its index.
struct Field {
    u16 offset = 0, count = 0, distance = 0;
    State state = State::operational;
    u8 size = 0;
    bool isSigned = false;

    constexpr Field each(u16 newCount, u16 newDistance) const
    {
        return {offset, newCount, newDistance, state, size, isSigned};
    }
};

template <class Layout, class Member>
constexpr Field fieldOf(std::size_t offset)
{
    using Whole = std::remove_reference_t<Member>;
    using One = std::remove_all_extents_t<Whole>;
    static_assert(Plain<One> && sizeof(One) < 256, "a row holds numbers, or a small record");
    constexpr u16 count = sizeof(Whole) / sizeof(One);
    return {static_cast<u16>(offset),
            count,
            sizeof(One),
            Layout::state,
            sizeof(One),
            std::is_same_v<One, s8> || std::is_same_v<One, Stored<s16>> || std::is_same_v<One, Stored<s32>>};
}
#define AT(Layout, member) fieldOf<Layout, decltype(Layout::member)>(offsetof(Layout, member))

// A text, which follows a byte with its length. Both lie in an array of bytes.
template <class Layout, class Member>
constexpr Field textOf(std::size_t offset)
{
    static_assert(sizeof(std::remove_all_extents_t<std::remove_reference_t<Member>>) == 1 && sizeof(Member) < 256);
    return {static_cast<u16>(offset), 1, sizeof(Member), Layout::state, sizeof(Member), false};
}
#define TEXT(Layout, member) textOf<Layout, decltype(Layout::member)>(offsetof(Layout, member))

// --- ... what it may be, ... -------------------------------------------------------------------------------------

using Number = s64;
enum Ends : u8 {  // what a step beyond the last value does
    stops,
    wraps,
    restarts,  // the first value follows, in either direction
};

enum Inputs : u8 {
    plainInputs = 0,
    allInputs = 1,  // also the signals inside the M/Es
    noInput = 2,    // a single byte may be 0xFF
};
enum Blank : bool { blankOk, neverBlank };  // a text without a visible character becomes "?"
enum Parts : u8 {                           // of a record
    eachPart = 0,
    twins = 1,      // each has a second number, 16 higher, and the mainframe may tell them one by one
    toldWhole = 2,  // only the mainframe sets all of them at once
    onlyWhole = 4,  // the panel takes none alone; without `toldWhole` all of them in a message of any class
};

// One value of a record: a real number, or a whole one in a byte. They have numbers from 1 on.
struct PartRule {
    float start = 0, low = -1e6, high = 1e6;
    float stepsOfOne = 1024;  // how many steps change the value by 1
    Ends ends = stops;
    u8 size = sizeof(float);

    float limited(float value) const;
    float applied(float now, float sent, bool asStep) const;
};

struct Rule {
    enum Kind : u8 { onOff, range, list, input, text, parts } kind = range;
    Ends ends = stops;
    u8 flags = 0;                             // Inputs, Blank or Parts
    s32 keptBits = -1;                        // what a check leaves in the record, and a list takes: these bits,
    Number low = 0, high = 0, keptHigh = 0;   // up to this number
    std::span<const u32> values = {};         // of a list
    std::span<const PartRule> ofRecord = {};  // its parts, one after the other

    constexpr Rule keptUpTo(Number most) const { return {kind, ends, flags, keptBits, low, high, most, values}; }
    constexpr Rule keptIn(s32 bits) const { return {kind, ends, flags, bits, low, high, keptHigh, values}; }
    constexpr bool allows(Number number) const
    {
        for (const Number value : values)
            if (value == number)
                return true;
        return kind == input ? isInput(number) : kind == parts || (kind != list && number >= low && number <= keptHigh);
    }
    constexpr bool isInput(Number number) const  // the compiler doesn't know the list, but what a plain number is
    {
        return std::is_constant_evaluated() ? number >= 0 && number < 0xFF : lists(number);
    }
    bool lists(Number number) const;  // among the video inputs

    Number applied(Number now, Number sent, bool asStep, int size) const;
};
inline constexpr Rule onOff{Rule::onOff, wraps, 0, -1, 0, 1, 1};
constexpr Rule range(Number low, Number high, Ends ends = stops) { return {Rule::range, ends, 0, -1, low, high, high}; }
constexpr Rule oneOf(std::span<const u32> values, Ends ends = stops)  // bytes ignore any other value, words
{                                                                     // take the nearest
    return {Rule::list, ends, 0, -1, 0, 0, 0, values};
}
constexpr Rule input(int which = allInputs, Ends ends = wraps)
{
    return {Rule::input, ends, static_cast<u8>(which), -1, 0, 0, 0};
}
constexpr Rule text(Blank blank = blankOk) { return {Rule::text, stops, blank, -1, 0, 0, 0}; }
// A single one is sent without its number.
constexpr Rule parts(std::span<const PartRule> all, int how = eachPart)
{
    return {Rule::parts, stops, static_cast<u8>(how), -1, 0, 0, 0, {}, all};
}

// --- ... where it starts, and what is special about it -----------------------------------------------------------

// The default. A number may grow from element to element, or from one instance of the object to the next. A text that
// isn't given is the object's name.
struct Start {
    Number first = 0;
    s32 growth = 0;
    const char* text = nullptr;

    constexpr Start(Number newFirst, s32 newGrowth = 0) : first(newFirst), growth(newGrowth) {}
    constexpr Start(int newFirst) : first(newFirst) {}
    constexpr Start(const char* newText) : text(newText) {}
    constexpr Number of(int place) const { return first + Number{growth} * place; }
};

enum Manner : u16 {
    usual = 0,
    unmarked = 1,    // a new value is not passed on as feedback,
    marked = 2,      // except, in a table of unmarked ones, this one
    answered = 4,    // who asks for the value gets it
    atOnce = 16,     // an interpolated change happens in one step
    resets = 32,     // every check restores the default
    silent = 64,     // a check repairs the value and reports nothing
    stays = 128,     // a recall from a memory leaves the value as it is
    together = 256,  // several values go out in one message, without their index
    told = 512,      // only an answer sets the value, and all of it
    nearest = 1024,  // a check takes the nearest value that is sound, not the default
};
constexpr Manner operator|(Manner one, Manner other) { return static_cast<Manner>(u16{one} | u16{other}); }

struct Keyword;
using Step = void (*)(CMessageTarget&, CVideoObjectMsg&, const Keyword&);

struct Special {
    Manner manner = usual;
    u8 on = 0;                                                  // the variants of the object that have the row; 0: all
    Step actuate = nullptr, check = nullptr, answer = nullptr;  // in place of the common step
    Step then = nullptr;                                        // after each message that sets the value
    std::array<u8, 8> alsoMarks = {};                           // keywords whose values follow from this one
    Field at = {};                                              // where readers find what only functions change
    char letter = 0;                                            // in place of the record's: see KeywordType
};

// The keyword does nothing, and only has a letter: no object has this variant.
constexpr Special noEffect(char letter) { return {.on = 0x80, .letter = letter}; }

struct Keyword {
    u8 kw;
    Field field;
    Rule rule;
    Start start = 0;
    Special special;

    constexpr Keyword(u8 newKw, Field newField, Rule newRule, Start newStart = 0, Special newSpecial = {})
        : kw(newKw), field(newField), rule(newRule), start(newStart), special(newSpecial)
    {
        if (rule.kind == Rule::text)
            return;
        if (rule.kind == Rule::parts) {
            int size = 0;
            for (const PartRule& part : rule.ofRecord)
                size += part.size;
            if (size != field.size * field.count)
                throw "the parts don't fill the record";
            return;
        }
        if (field.size > 4)
            throw "a number has up to four bytes";
        if (rule.kind == Rule::list && field.isSigned)
            throw "the values of a list have no sign";
        const int places = start.growth == 0 ? 1 : field.count > 1 ? field.count : 4;
        for (int place = 0; place < places; ++place)
            if (!rule.allows(start.of(place)))
                throw "the default is none of the values";
    }
    constexpr Keyword(u8 newKw, Special steps) : kw(newKw), special(steps) {}  // no number: functions do all

    constexpr const Field& place() const { return field.size != 0 ? field : special.at; }
    constexpr char letter() const
    {
        const char ofRecord = place().size != 0 ? "OAE-"[static_cast<u8>(place().state)] : '-';
        return special.letter != 0 ? special.letter : ofRecord;
    }
};

// --- the records and rows of a class -----------------------------------------------------------------------------

// Each record of a class is a structure of Plain members that says which state area holds it. A record that is part of
// the application's settings also says where its first one lies in them.
struct Records {
    struct One {
        u16 size = 0, inSettings = 0;
    };
    std::array<One, 4> of = {};  // by State
    u8 states = 0;               // a bit for each that exists
};

template <class... Layouts>
constexpr Records records()
{
    Records all;
    [[maybe_unused]] const auto add = [&]<class Layout>(const Layout*) {
        static_assert(Plain<Layout>, "a record is made of u8 and the Stored numbers");
        Records::One& one = all.of[static_cast<u8>(Layout::state)];
        if (one.size != 0)
            throw "one record for each state area";
        one.size = sizeof(Layout);
        if constexpr (requires { Layout::inSettings; })
            one.inSettings = Layout::inSettings;
        all.states |= 1 << static_cast<u8>(Layout::state);
    };
    (add(static_cast<const Layouts*>(nullptr)), ...);
    return all;
}

// How a class refuses a keyword above its last one: with an entry of its own in the error log, if it has a text for one,
// and a line. That has places for the object's name, class code, instance code and the keyword, or for the last three.
struct Refusal {
    enum To : u8 { inLog, onConsole, inTrace, nowhere } to = inLog;
    const char* error = nullptr;
    const char* line = "Keyword not supported %s \n  ...CD=0x%x CO=0x%x KW=0x%x\n";
};
inline constexpr Refusal refusedOnConsole{Refusal::onConsole, "   SYSTEM_ERROR"};
inline constexpr Refusal refusedAsError{Refusal::inLog, "Keyword not supported", "%s \n  ...CD=0x%x CO=0x%x KW=0x%x\n"};

// What an object tells of its messages while the shell has it traced. Of one keyword, the text has a place for the value
// or several for the message's first bytes; `actuating` it has only these. Of each keyword, it has a place for the
// keyword, two for instance code and keyword, or a third one for the highest keyword of the class.
inline constexpr int eachKeyword = -1;
struct TraceLine {
    // `actuated` and `recalled` come afterwards, the others before the step.
    enum Moment : u8 { heard, actuating, actuated, checked, driven, recalled };

    int kw;
    u8 fromLevel;
    const char* text;
    Moment moment = heard;
    u16 category = CObject::TRACE_STEPS;
    u8 upTo = 0xFF;  // of the message's first byte: beyond it the line stays out
};

// See CMessageTarget::KeywordType. By record: each row has the letter of its record or names another, a keyword without
// a row has '-'.
enum KeywordLetters : bool { allOperational, byRecord };

// The rows of a class in the order of their keywords. Of several rows for one keyword the first that counts is taken.
// A keyword without a row is accepted and does nothing.
struct KeywordTable {
    Records records;
    std::span<const Keyword> rows;
    u8 last;        // the highest keyword that the class accepts
    Manner manner;  // holds for all rows
    KeywordLetters letters;
    Refusal refusal;
    std::span<const TraceLine> traces;
    std::array<u16, 257> starts = {};  // where the rows of each keyword start

    constexpr KeywordTable(Records newRecords, std::span<const Keyword> newRows, u8 newLast, Manner newManner = usual,
                           KeywordLetters newLetters = allOperational, Refusal newRefusal = {},
                           std::span<const TraceLine> newTraces = {})
        : records(newRecords),
          rows(newRows),
          last(newLast),
          manner(newManner),
          letters(newLetters),
          refusal(newRefusal),
          traces(newTraces)
    {
        for (std::size_t kw = 0, i = 0; kw < starts.size(); starts[kw++] = static_cast<u16>(i))
            for (; i < rows.size() && rows[i].kw < kw; ++i) {
                if (rows[i].kw > last || (i > 0 && rows[i].kw < rows[i - 1].kw))
                    throw "a keyword is out of order, or above the last one";
                if (letters == byRecord && i > 0 && rows[i].kw == rows[i - 1].kw &&
                    rows[i].letter() != rows[i - 1].letter())
                    throw "the rows of a keyword have different letters";
                const Field& field = rows[i].place();
                if (letters == allOperational && field.size != 0 &&
                    (field.state == State::application || field.state == State::environment))
                    throw "a table with settings has letters by record";
                const int end = field.offset + field.distance * (field.count - 1) + field.size;
                if (field.size != 0 && end > records.of[static_cast<u8>(field.state)].size)
                    throw "a value lies outside its record";
            }
    }
    std::span<const Keyword> of(u8 kw) const { return rows.subspan(starts[kw], starts[kw + 1] - starts[kw]); }
    char letter(u8 kw) const
    {
        return letters == allOperational ? 'O' : starts[kw] == starts[kw + 1] ? '-' : rows[starts[kw]].letter();
    }
};

// What a recall from a memory leaves as it is goes back into the record that it has brought.
void keepWhatStays(const KeywordTable& keywords, std::span<const u8> before, std::span<u8> recalled);

// In place of an actuation: the value can only be read.
inline constexpr Step readOnly = [](CMessageTarget&, CVideoObjectMsg& msg, const Keyword&) { msg.refuse(); };

// In place of an actuation: the message carries all values of the row, without an index, and so does the answer.
void takeAllValues(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
inline constexpr Step takesAll = takeAllValues;

// In place of a check: the value is checked with others.
inline constexpr Step unchecked = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {};

// In place of an answer: what lies in the row's place, as it is; or each of its first bits after its number.
void answerAsItIs(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void answerBits(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row, u8 count);
template <u8 count>
inline constexpr Step bitByBit =
    [](CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row) { answerBits(object, msg, row, count); };

// In place of an answer: the value goes out by other ways alone.
inline constexpr Step untold = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {};

// --- who answers keywords ----------------------------------------------------------------------------------------

// Objects with something new to show, by their index in the database: for the drive demon, and for the menu.
extern TBitArray_E_MAX_VID_OBJECTS cObjectsToDriveList, cMenuObjectsToDriveList;

class CMessageTarget : public CDataBaseEntry {
public:
    explicit CMessageTarget(const KeywordTable& newKeywords) : keywords(newKeywords) {}

    int GetRuntimeType() const override { return 7; }

    // The only entry for messages. Overridden by a class with one gate for many keywords, which calls this one.
    virtual void ParseMessage(CVideoObjectMsg& msg);

    virtual int GetLastKeyword() const { return keywords.last; }
    const KeywordTable& keywordTable() const { return keywords; }

    // Which checks look at the value. 'O': those of the start and of memories. 'A': those of the start and of an
    // application, and loading one tells the value anew. 'E': none, but a new value of the panel's own goes into its
    // environment file. '-': none. The panel's own objects have small letters. Where a value is kept, the record says.
    virtual char KeywordType(int kw) const;

    // For lamps, pages and settings files: the row that counts now, and its values.
    const Keyword* row(u8 kw) const;           // null: there is none
    Number value(u8 kw, int index = 0) const;  // 0 where there is no row
    // Between which numbers the value may be now; the same number twice: it has no ends. Of a record, a part by its
    // number.
    struct Limits {
        double low = 0, high = 0;
    };
    virtual Limits limits(const Keyword& row, int number = 0) const;
    std::string_view textValue(u8 kw, int index = 0) const;
    Number value(const Field& field, int index = 0) const;
    void store(const Field& field, int index, Number number);
    std::span<u8> bytes(const Field& field, int index = 0) const;  // empty outside the record
    std::span<u8> allBytes(const Field& field) const;              // of several values
    float real(u8 kw, int index = 0) const { return std::bit_cast<float>(static_cast<u32>(value(kw, index))); }

    template <class Layout>
    bool has() const
    {
        return areas[static_cast<u8>(Layout::state)].size() >= sizeof(Layout);
    }
    template <class Layout>
    Layout& record() const
    {
        static Layout none;  // all zero; what is written there is lost
        const bool isThere = has<Layout>() || missesRecord(Layout::state);
        return isThere ? *reinterpret_cast<Layout*>(areas[static_cast<u8>(Layout::state)].data()) : none = {};
    }
    std::span<u8> record(State state) const { return areas[static_cast<u8>(state)]; }
    void bind(State state, std::span<u8> record);

    // Most objects mirror one of the mainframe: what it answers is their value. One of the panel's own decides for
    // itself: an answer doesn't change it, the side panel hears of each change, and its records lie in the panel's own
    // state areas.
    virtual bool isOfPanel() const { return false; }
    virtual bool takesAnswers() const { return !isOfPanel(); }

    // An answer with these data, to who the message asks it for.
    void answer(const CVideoObjectMsg& msg, std::span<const u8> data) const;
    // The data of all messages that tell the value, whoever may ask for it. A question may name one of several.
    std::vector<std::vector<u8>> answers(u8 kw, std::span<const u8> question = {});

    // What is new. Feedback goes out, lamps light and pages are drawn later, each in a task of its own.
    TBitArray_256 feedbackBits;
    BitArray<256> driveBits, menuBits;
    void markToShow(u8 kw);

    // One step of such a task: the next marked keyword from a position on, which moves past it.
    bool DriveDevice(CVideoObjectMsg& msg, int& position);  // false: there is none left
    int GetNextMenuBit();                                   // -1

    // A session couples its own set to the feedback bits, and so learns of all that is new.
    void CoupleExtFeedbackList(TBitArray_256* list);
    bool DecoupleExtFeedbackList(TBitArray_256* list);  // false: it wasn't there
    void PrintCouples() const;

protected:
    // Which of the rows marked with `.on` this object has. It may follow from the mainframe or from settings.
    virtual u8 variant() const { return 0; }

    // What the object does itself when a value is new: lamps and pages read it, and `thePanel` hears of it. It runs
    // however the value came, in a message, from a file or from a memory. Keyword 0 stands for all values.
    virtual void drive(const CVideoObjectMsg&) {}

    void tell(TraceLine::Moment moment, const CVideoObjectMsg& msg) const;

    virtual void refuseIndex(CVideoObjectMsg& msg, int index, int count) const;  // there are fewer values
    virtual void refuseParts(CVideoObjectMsg& msg, const Keyword&) const { msg.refuse(); }

    // The common steps, for functions of rows. Each applies the next number of the data to one value of the record.
    void apply(const Keyword& row, CVideoObjectMsg& msg, Reader& data, int index = 0);
    unsigned check(const Keyword& row, bool andInit, Manner manner = usual);

    const KeywordTable& keywords;
    std::array<std::span<u8>, 4> areas;  // the records, by State

private:
    friend void takeAllValues(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
    bool missesRecord(State state) const;  // reports it, and answers false
    void refuseKeyword(const CVideoObjectMsg& msg) const;
    void actuate(const Keyword& row, CVideoObjectMsg& msg, Manner manner);
    void applyParts(const Keyword& row, CVideoObjectMsg& msg);
    bool checkParts(const Keyword& row, bool restart);
    void answerRow(const CVideoObjectMsg& msg, const Keyword& row) const;
    bool isBound(const Keyword& row) const;
    bool hasAllRecords() const { return (keywords.records.states & ~bound) == 0; }
    void takeWholeRecord(const CVideoObjectMsg& msg);
    unsigned checkText(const Keyword& row, int index, bool andInit);

    u8 bound = 0;  // the records that are there, a bit for each
    int menuPosition = 0;
};

// A member function as a step: call<&CMeMisc::blockByFxSend>.
template <class>
struct Owner;
template <class Function, class Object>
struct Owner<Function Object::*> {
    using Type = Object;
};
template <auto member>
inline constexpr Step call = [](CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row) {
    using Object = typename Owner<decltype(member)>::Type;
    assert(dynamic_cast<Object*>(&object) != nullptr);
    (static_cast<Object&>(object).*member)(msg, row);
};
