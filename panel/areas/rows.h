// What keys, lamps and displays of a section do, as rows.
//
// A key is delegated to an object of the switcher. A press sends the object a command, and the lamp is lit while the
// object holds what the key would send: one row makes a key and its lamp, and the two can't disagree.
//
//     {0x03, "INV", toggle(CKey::MaskInvert), delegates<showMenu>, 0},
//     {{0x80, 0xA2}, macros, names<macroName>, calls<CmdFunc_MaKEMemoIn>, onRelease},   a row, while its keys have macros
//
// The name is what the control does now. The panel's window and the shell show it, a moment after each change. A control
// without work has no name.

#pragma once

#include "com/messages/command.h"
#include "com/messages/keywords.h"
#include "panel/hardware/section.h"

#include <concepts>
#include <string>

struct Range {
    int first, last;
    constexpr Range(int one) : Range(one, one) {}
    constexpr Range(int newFirst, int newLast) : first(newFirst), last(newLast) {}
    constexpr bool has(int number) const { return first <= number && number <= last; }
    constexpr bool has(Range other) const { return first <= other.first && other.last <= last; }
};

// A control in one of its delegations, as the functions of rows are given it.
struct Place {
    int number, delegation;
    int index = 0;            // the control's place in its row, from 0
    int argument = 0;         // the number that the row gives its functions
    int function = 0;         // the programmed one; below 0 the control has its own
    TDelegation object = {};  // what the delegation works on
};

struct Touch : Place {
    int value = 0;             // 1 pressed, 0 released; the steps of a digipot; the place of a fader, 0 to 0x7FFF
    bool isSatellite = false;  // the control belongs to another panel
};

// --- commands ------------------------------------------------------------------------------------------------------

// A message to the delegated object, unless another one is named.
struct Command {
    EArgClass how = AC_RESERVED;  // an empty command: nothing is sent
    u8 kw = 0;
    u8 size = 0;
    std::array<u8, 8> data = {};
    TCmdDestObj destination = {};
    SendOptions way = TO_MAINFRAME_AND_MACRO;
    bool toggles = false;     // sends the opposite of what the object holds
    bool tellsPress = false;  // goes out on the release as well, and its last byte tells press from release
    Ends ends = stops;        // what a digipot's value does at its limits
    Stored<s16> low = 0, high = 0;

    constexpr explicit operator bool() const { return how != AC_RESERVED; }
    constexpr Command to(TCmdDestObj object) const
    {
        Command result = *this;
        result.destination = object;
        return result;
    }
    constexpr Command by(SendOptions newWay) const
    {
        Command result = *this;
        result.way = newWay;
        return result;
    }
    constexpr Command withPress() const
    {
        Command result = *this;
        result.tellsPress = true;
        return result;
    }

    // A plain number goes out as a byte; Stored<u16>, Stored<s16>, Stored<u32> as they are.
    template <class Value>
    constexpr void append(Value value)
    {
        constexpr std::size_t bytes = std::is_same_v<Value, int> || std::is_enum_v<Value> ? 1 : sizeof(Value);
        const auto number = static_cast<u64>(value);
        assert(size + bytes <= data.size());
        for (std::size_t i = 0; i < bytes; ++i)
            data[size++] = static_cast<u8>(number >> 8 * i);
    }

    friend constexpr bool operator==(const Command& one, const Command& other)
    {
        return one.how == other.how && one.kw == other.kw && one.size == other.size && one.data == other.data &&
               one.destination == other.destination && one.toggles == other.toggles;
    }
};

template <class... Values>
constexpr Command command(EArgClass how, u8 kw, Values... values)
{
    Command result;
    result.how = how;
    result.kw = kw;
    (result.append(values), ...);
    return result;
}
// When a keyword has several values, the index of one comes first.
constexpr Command set(u8 kw, auto... values) { return command(AC_SET_ABSOLUTE, kw, values...); }
constexpr Command event(u8 kw, auto... values) { return command(AC_EVENT, kw, values...); }
constexpr Command toggle(u8 kw, auto... index)
{
    Command result = set(kw, index...);
    result.toggles = true;
    return result;
}
// A digipot or the joystick moves a value: its object gets the steps, and knows itself where the value ends.
constexpr Command increment(u8 kw, auto... index) { return command(AC_INCREMENT_INTP, kw, index...).by(TO_MAINFRAME); }
// The same where the panel works out the value, of 16 bits. The operator hears when it passes the middle or comes to an
// end.
constexpr Command turn(u8 kw, int low, int high, Ends ends = stops)
{
    Command result = command(AC_SET_ABS_INTP, kw).by(TO_MAINFRAME);
    result.low = static_cast<s16>(low);
    result.high = static_cast<s16>(high);
    result.ends = ends;
    return result;
}

int valueOf(TCmdDestObj object, u8 kw, int index = 0);  // that the object holds; 0 where there is none
inline int valueAt(const Place& place, u8 kw) { return valueOf(place.object.address(), kw); }
bool isSet(const Command& command);     // whether its object has the value that the command would set
void send(Command command, int value);  // with the value of the touch: 1 for a press, or the steps of a digipot

// --- rows ----------------------------------------------------------------------------------------------------------

class CControlAreaGroup;

// Functions of programmable keys have rows of their own, numbered from here on, where there are no controls. Which one a
// key does now, CControlAreaGroup::programmed says.
inline constexpr int FUNCTIONS = 0x100;

enum Press : bool { goesOn, isTaken };  // after a press that is taken for something else, the row does nothing more

// All that there is to say about some controls. The first row that fits a control counts, so exceptions stand above.
struct Row {
    Range controls = 0;
    Range delegations = {0, 0xFFFF};
    int argument = 0;
    const char* name = "";  // of several controls: "CUT|AUTO", or "KEY #" with their numbers from 1 on
    std::string (*names)(const CControlAreaGroup&, const Place&) = nullptr;
    bool onRelease = false, comesBack = false;
    Command command = {};
    Press (*first)(CControlAreaGroup&, const Touch&) = nullptr;
    Command (*sends)(const CControlAreaGroup&, const Place&) = nullptr;
    void (*calls)(CControlAreaGroup&, const Touch&) = nullptr;
    void (*delegates)(CControlAreaGroup&, const Touch&) = nullptr;
    Lamp (*lit)(const CControlAreaGroup&, const Place&) = nullptr;
    Cell (*shows)(const CControlAreaGroup&, const Place&) = nullptr;
    LampColumn (*stands)(const CControlAreaGroup&, const Place&) = nullptr;
};
using Rows = std::span<const Row>;

// clang-format off
template <auto function, auto member> struct Column {};
template <auto function> constexpr Column<function, &Row::names> names;          // works out what it is called
template <auto function> constexpr Column<function, &Row::first> first;          // may take the press for itself
template <auto function> constexpr Column<function, &Row::sends> sends;          // works out the command, or refuses
template <auto function> constexpr Column<function, &Row::calls> calls;          // does what no command can say
template <auto function> constexpr Column<function, &Row::delegates> delegates;  // then leads other sections here
template <auto function> constexpr Column<function, &Row::lit> lit;              // a lamp, or yes and no
template <auto function> constexpr Column<function, &Row::shows> shows;
template <auto function> constexpr Column<function, &Row::stands> stands;        // a lever, on the lamps beside it
constexpr struct OnRelease {} onRelease;                                         // `first` and `calls` hear of it
constexpr struct ComesBack {} comesBack;                                         // likewise; a source that is still held is
                                                                                 // selected again after others of its bus
// clang-format on

inline std::string nameOf(std::string name) { return name; }
std::string nameOf(const Cell& display);  // without the blanks around it; dashes stand for none

// Names the controls, then says the rest in any order. A function takes the place, or its own section and the place;
// one of another section does not compile.
template <class Section>
struct RowOf : Row {
    template <class... Columns>
    constexpr RowOf(Range numbers, Columns... columns)
    {
        controls = numbers;
        (put(columns), ...);
    }

private:
    constexpr void put(const Command& sent) { command = sent; }
    constexpr void put(int said) { argument = said; }
    constexpr void put(const char* called) { name = called; }
    constexpr void put(Range only) { delegations = only; }
    constexpr void put(OnRelease) { onRelease = true; }
    constexpr void put(ComesBack) { onRelease = comesBack = true; }
    template <auto function, auto member>
    constexpr void put(Column<function, member>)
    {
        this->*member = [](auto& section, const auto& place) {
            const auto answer = [&] {
                if constexpr (std::invocable<decltype(function), decltype(place)>)
                    return function(place);
                else
                    return function(own(section), place);
            };
            if constexpr (std::same_as<decltype(answer()), bool>)
                return Lamp(answer());
            else if constexpr (std::same_as<Column<function, member>, Column<function, &Row::names>>)
                return nameOf(answer());
            else
                return answer();
        };
    }
    static Section& own(CControlAreaGroup& section) { return static_cast<Section&>(section); }
    static const Section& own(const CControlAreaGroup& section) { return static_cast<const Section&>(section); }
};

template <class Section, std::size_t count>
constexpr std::array<Row, count> rows(const RowOf<Section> (&typed)[count])
{
    std::array<Row, count> plain;
    for (std::size_t i = 0; i < count; ++i) {
        plain[i] = typed[i];
        const auto [from, to] = plain[i].controls;
        if (from > to || to > FUNCTIONS + 0xFF || (from < FUNCTIONS && to >= FUNCTIONS))
            throw "there are no such controls";
        for (std::size_t above = 0; above < i; ++above)
            if (plain[above].controls.has(plain[i].controls) && plain[above].delegations.has(plain[i].delegations))
                throw "a row above always counts in place of this one";
    }
    return plain;
}
