// Pages of the touch screen as data: all that a page's own file needs, and the manual for who writes one.
//
// A page is a constant, a tree of controls. Each is one row: where it stands, and which value of the switcher it shows.
// How it looks is worked out from the switcher's state whenever that may have changed. So a control keeps nothing and
// subscribes to nothing, and it shows what it has sent only when the switcher has answered. What a row can't say is one
// small function, and the row names it.
//
// Begin with the nearest page that stands: pages/config/misc.cpp for plain rows, pages/keyers/mode.cpp for groups with
// sub-menus, pages/config/scalar.cpp for a table, LONG_LIST in tests/menu/controls/sample.cpp for a long one. Declare
// the page in pages/pages.h and add it to the list in pages/pages.cpp: then it opens, and the check of all pages and
// their contact sheet have it as well.
//
// KINDS         show                                   and do when touched
//   frame       a title around the controls inside it
//   label       a text or a value
//   heading     a text in a white field
//   lamp        a text that lights while its value is on
//   toggle      on or off                              the other one
//   choice      pressed while the value is its own     writes its own value
//   event                                              triggers a keyword that has no value
//   popup       the text of its value                  offers the others, many of them in a list
//   actions     its own text                           offers what can be done
//   list        its own text                           offers a list
//   bits        its own text                           switches one bit after the other
//   number      its value                              the keypad
//   text        its own text                           the keyboard
//   digipot     a value beside one of the four knobs   the keypad; the knob turns it
//   tab         pressed while its page is shown        opens that page
//   tabs        the name of the page that is shown     offers several pages
//   group       a `line` for each of its values        opens them: its sub-menu, or without one its lines on the knobs
//   subpage     its own text or the value's picture    opens its sub-menu, like a group without lines
//   table       a line for each object, see below      selects a line
//   modify                                             touches a column of the selected line
//   picture     the picture of its value
//   own         a widget of its own class, made by a constructor (const Control&, CYMMOMenu&)
//
// COLUMNS that any row can have
//   .on(bits)        exists only in these layouts of its page
//   .when(function)  exists only while that answers true: for another mainframe or option
//   .as(behaviour)   one or more functions of its own, see Behaviour
//   .of(choices)     constant choices in place of the parameter's
//   .offers(function) choices that are made when the operator asks for them
//   .ofLine()        shows and changes the object of the selected line of the last table above it in the page's rows
//   .titled(text)    stands in the page's title while this group's lines are on the knobs
//   .turns(value)    the knob of this line turns another value than the line shows; .turnedBy(-1): it has no knob
//
// OBJECTS. A parameter's type says which object is meant: the one worked on last. When the operator goes on to another
// one, the page shows that; it is not built anew, and nothing has to be done for it. `Parm::co` names a fixed instance.
// Of several values with the same keyword, `Parm::index` names a fixed one, and `Parm::element` the one chosen now.
//
// What an object holds can change as well: `Page::about` tells it. The operator answers a question, a popup or a keypad
// for what he has seen, so they end when he would mean something else.
//
// LAYOUTS. `Page::layout` answers a bit for each condition that decides which controls there are. When the answer
// changes, the page is built anew and comes back as it was left. It may ask which group is open (openGroup).
//
// PARTS. The operator opens groups. `Page::leadsTo` opens one by itself: the one that the switcher's state asks for.
//
// TABLES. `table(place, 16)` has a line for each of the instances 1 to 16; `table(place, lines)` asks a function for
// each line that is in view, and `table(place, listed<make>)` has the lines of a list. The controls inside a table are
// its columns. They are ordinary rows, repeated with the object and element of each line, and behaviours find the
// number of their line in `Control::line`. A table with a `choose` is told which line the operator touches; its `show`
// sets `Look::value` to the line that is chosen now, or to -1. Who scrolls takes the selected line along when it leaves
// the view. A list that changes chooses nothing: the selected line stays selected, and when it has gone none is. Then
// controls `.ofLine()` are disabled. The first knob steps through the lines; `.turnedBy(1)` names another one, and
// `.turnedBy(-1)` none.
//
// EVENTS. What the state alone doesn't tell (a transfer has ended, a request was refused) comes to `Page::receive`: a
// row names a keyword and the function that is called at each change of it. A value that is merely shown needs none.
#pragma once

#include "menu/params/parameter.h"

#include <initializer_list>
#include <string>
#include <vector>

class Choices;
class ZafBitmapStruct;

struct Look {
    std::string text = {};
    std::string below = {};  // a last line, whatever room the text has
    bool pressed = false, disabled = false;
    bool lit = false;                          // the text stands out
    int color = -1;                            // of a label's text, in place of the usual one
    int value = 0;                             // of those that can be chosen
    const ZafBitmapStruct* picture = nullptr;  // above the text
    std::vector<int> withheld = {};            // values that can't be chosen now
    std::vector<int> marked = {};              // values whose texts stand out
    bool operator==(const Look&) const = default;
};

struct Control;
struct Behaviour {
    void (*show)(Look&, const Control&) = nullptr;             // corrects the usual look
    void (*press)(const Control&) = nullptr;                   // in place of what a press does; a group opens as well
    void (*choose)(const Control&, int value) = nullptr;       // in place of writing what was chosen
    void (*type)(const Control&, double number) = nullptr;     // the same for what was typed: a number or a time
    void (*name)(const Control&, const char* text) = nullptr;  // the same for a text
};

struct Bounds {
    s16 x = 0, y = 0, width = 0, height = 0;  // in its frame or page; a kind has its usual size
    bool operator==(const Bounds&) const = default;
};

// clang-format off
enum class Kind : u8 {
    frame, label, heading, lamp, toggle, choice, event, popup, actions, list, bits, number, text, tab, tabs, group, line, digipot, table,
    modify, picture, own,
};
// clang-format on

inline constexpr int NO_LINE = -1;

// What one line of a table stands for.
struct Line {
    // In Control::line of its cells, and what the table's `choose` is told. No two are alike, and it says what the line
    // is, not where it stands: so it stays the same when others come and go.
    int value = 0;
    int co = -1;            // the object that its cells show; -1: as their own rows say
    int cd = -1;            // the class code, which is the M/E for what belongs to one
    int index = 0;          // added to the element that their rows name
    bool isMarked = false;  // it has a green background,
    bool isLit = false;     // or a yellow one,
    bool isWrong = false;   // or a red one
    bool isGrey = false;    // it can't be changed
};
struct Lines {
    int (*count)();
    Line (*at)(int row) = nullptr;  // asked only for what is in view, after every change; null: the instances from 1 on
};
// A list whose lines don't come one by one. It is made once after each change, when the table counts them.
template <std::vector<Line> (*make)()>
struct LineList {
    static inline std::vector<Line> lines;
    static int count() { return static_cast<int>((lines = make()).size()); }
    static Line at(int row)
    {
        return row < std::ssize(lines) ? lines[static_cast<std::size_t>(row)] : Line{.value = -1};
    }
};
template <std::vector<Line> (*make)()>
inline constexpr Lines listed{LineList<make>::count, LineList<make>::at};

struct Page;
struct Item;
struct CYMPopupElement;
class CYMMOMenu;
class ZafWindowObject;

struct Control {
    Kind kind;
    Bounds place;
    const char* text = "";  // on it, beside its value, or over its choices
    // Of a group, digipot or column; a choice's value; a tab's page; the lines of a table; the longest text, 0 for any.
    int number = 0;
    Parm parm = {};    // shown and changed
    Parm onOff = {};   // while this is off, a line says so
    Parm turned = {};  // by the knob of a line, in place of the value that it shows
    int layouts = 0;   // the bits of its page's layout that it exists in; 0: all
    const Behaviour* behaviour = nullptr;
    const Page* submenu = nullptr;             // what a group opens; without one its lines go on the digipots
    const CYMPopupElement* choices = nullptr;  // in place of the parameter's; the pages of tabs
    const char* title = "";                    // over them, or over the keyboard, if it isn't the text
    bool (*exists)() = nullptr;                // with this mainframe; null: with any
    bool isLeft = false;                       // a label that isn't centred
    bool isSmall = false;                      // smaller letters, for buttons whose texts have different lengths
    bool isLarge = false;                      // a label in the letters of buttons
    bool isMiddle = false;                     // a label whose only line stands in the middle of its height
    bool isOfLine = false;                     // of the selected line of a table
    s8 knob = 0;                               // steps through the lines of a table; -1: none, also of a line
    int line = 0;                              // the value of the line that it shows; NO_LINE: none is selected
    const Lines* lines = nullptr;              // of a table, if their number isn't fixed
    Choices (*makeChoices)(const Control&) = nullptr;
    ZafWindowObject* (*make)(const Control&, CYMMOMenu&) = nullptr;  // a widget of its own class

    // clang-format off
    constexpr Control on(int newLayouts) const { auto copy = *this; copy.layouts = newLayouts; return copy; }
    constexpr Control as(const Behaviour& special) const { auto copy = *this; copy.behaviour = &special; return copy; }
    constexpr Control opens(const Page& page) const { auto copy = *this; copy.submenu = &page; return copy; }
    constexpr Control when(bool (*newExists)()) const { auto copy = *this; copy.exists = newExists; return copy; }
    constexpr Control left() const { auto copy = *this; copy.isLeft = true; return copy; }
    constexpr Control small() const { auto copy = *this; copy.isSmall = true; return copy; }
    constexpr Control large() const { auto copy = *this; copy.isLarge = true; return copy; }
    constexpr Control middle() const { auto copy = *this; copy.isMiddle = true; return copy; }
    constexpr Control of(const CYMPopupElement* list) const { auto copy = *this; copy.choices = list; return copy; }
    constexpr Control offers(Choices (*newChoices)(const Control&)) const { auto copy = *this; copy.makeChoices = newChoices; return copy; }
    constexpr Control ofLine() const { auto copy = *this; copy.isOfLine = true; return copy; }
    constexpr Control upTo(int characters) const { auto copy = *this; copy.number = characters; return copy; }
    constexpr Control titled(const char* newTitle) const { auto copy = *this; copy.title = newTitle; return copy; }
    constexpr Control turns(Parm other) const { auto copy = *this; copy.turned = other; return copy; }
    constexpr Control turnedBy(s8 digipot) const { auto copy = *this; copy.knob = digipot; return copy; }
    // clang-format on
    constexpr operator Item() const;
    bool operator==(const Control&) const = default;
};

// A control and what stands in it: {frame(...), {toggle(...), popup(...)}}.
using Layout = std::initializer_list<Item>;
struct Item {
    Control control;
    Layout inside = {};
};
constexpr Control::operator Item() const { return {*this}; }

constexpr Control frame(Bounds place, const char* title) { return {Kind::frame, place, title}; }
constexpr Control label(Bounds place, const char* text) { return {Kind::label, place, text}; }
constexpr Control label(Bounds place, Parm parm) { return {Kind::label, place, "", 0, parm}; }  // shows a value
constexpr Control heading(Bounds place, const char* text) { return {Kind::heading, place, text}; }
constexpr Control lamp(Bounds place, const char* text, Parm parm) { return {Kind::lamp, place, text, 0, parm}; }
constexpr Control toggle(Bounds place, const char* text, Parm parm) { return {Kind::toggle, place, text, 0, parm}; }
// One of several buttons that write a value each.
constexpr Control choice(Bounds place, const char* text, int value, Parm parm = {})
{
    return {Kind::choice, place, text, value, parm};
}
constexpr Control event(Bounds place, const char* text, Parm parm) { return {Kind::event, place, text, 0, parm}; }
constexpr Control popup(Bounds place, const char* text, Parm parm = {}) { return {Kind::popup, place, text, 0, parm}; }
// A button with a text of its own: offers what can be done, and `choose` of its behaviour does it,
constexpr Control actions(Bounds place, const char* text, const CYMPopupElement* offered, Parm parm = {})
{
    return Control{.kind = Kind::actions, .place = place, .text = text, .parm = parm, .choices = offered};
}
// opens a long list,
constexpr Control list(Bounds place, const char* text, const char* title, Parm parm)
{
    return Control{.kind = Kind::list, .place = place, .text = text, .parm = parm, .title = title};
}
// switches each bit of a value,
constexpr Control bits(Bounds place, const char* text, const char* title, Parm parm, const CYMPopupElement* names)
{
    return Control{.kind = Kind::bits, .place = place, .text = text, .parm = parm, .choices = names, .title = title};
}
// or opens the keyboard.
constexpr Control text(Bounds place, const char* text, const char* title, Parm parm)
{
    return Control{.kind = Kind::text, .place = place, .text = text, .parm = parm, .title = title};
}
// Shows its value, which can be typed.
constexpr Control number(Bounds place, const char* title, Parm parm) { return {Kind::number, place, title, 0, parm}; }
constexpr Control tab(Bounds place, const char* text, int page, Parm parm = {})
{
    return {Kind::tab, place, text, page, parm};
}
constexpr Control tabs(Bounds place, const char* text, const char* title, const CYMPopupElement* pages)
{
    return Control{.kind = Kind::tabs, .place = place, .text = text, .choices = pages, .title = title};
}
constexpr Control group(Bounds place, int number) { return {Kind::group, place, "", number}; }
constexpr Control subpage(Bounds place, const char* text, int number) { return {Kind::group, place, text, number}; }
constexpr Control subpage(Bounds place, Parm parm, int number) { return {Kind::group, place, "", number, parm}; }
constexpr Control line(Bounds place, const char* text, Parm parm, Parm whileOn = {})
{
    return {Kind::line, place, text, 0, parm, whileOn};
}
constexpr Control digipot(int number, const char* text, Parm parm) { return {Kind::digipot, {}, text, number, parm}; }
constexpr Control table(Bounds place, int lines) { return {Kind::table, place, "", lines}; }
constexpr Control table(Bounds place, const Lines& lines)
{
    return Control{.kind = Kind::table, .place = place, .lines = &lines};
}
constexpr Control picture(Bounds place, Parm parm = {}) { return {Kind::picture, place, "", 0, parm}; }
constexpr Control modify(Bounds place, const char* text, int column) { return {Kind::modify, place, text, column}; }
// Of one of several columns, which it offers.
constexpr Control modify(Bounds place, const char* text, const char* title, const CYMPopupElement* columns)
{
    return Control{.kind = Kind::modify, .place = place, .text = text, .choices = columns, .title = title};
}
template <class Widget>
constexpr Control own(Bounds place, const char* text = "", Parm parm = {})
{
    return {
        .kind = Kind::own,
        .place = place,
        .text = text,
        .parm = parm,
        .make = [](const Control& control, CYMMOMenu& page) -> ZafWindowObject* { return new Widget(control, page); }};
}

// What a page does when a keyword of an object has changed.
struct Receiver {
    Parm parm;
    void (*changed)();
};

// A page, what several pages have in common, or a sub-menu.
struct Page {
    int id = 0;
    Bounds place = {0, 0, 640, 480};
    const Page* base = nullptr;           // its controls, title, events and gang come first
    const Page* twin = nullptr;           // the group that was open there is open here as well
    const char* title = "";               // of a sub-menu: stands after the page's
    std::string (*titleNow)() = nullptr;  // in its place
    int (*layout)() = nullptr;            // what its controls depend on, a bit each
    int (*instead)() = nullptr;           // the page that is shown while this one makes no sense; 0: none
    // What the buttons mean beside the objects that are worked on: the effect that is recalled there, the clip that is
    // loaded. When another panel has changed it, whatever is open here ends. A page without it is about what its base is.
    std::string (*about)() = nullptr;
    // When `positions` answer something new, the panel's positioner turns to it. With `leadsPositioner` it also does so
    // when the operator opens the page, or a group that is open already.
    bool leadsPositioner = false;
    TDelegation (*positions[2])() = {};
    // Opens this group when the page opens, when the answer changes, and for each new object.
    int (*leadsTo)() = nullptr;
    // The instances that its digipots turn together; all 0: only the one shown.
    std::array<u8, 6> (*gang)() = nullptr;
    void (*stickChanged)() = nullptr;  // a USB stick was plugged or pulled
    // Asks for what the switcher tells only on request. Called when the page opens, and for each new object.
    void (*asks)() = nullptr;
    // A page may have parts with identifiers of their own. Told which one is asked for, and which group, if any: answers
    // the group to open, or -1 for the one that was open last.
    int (*toOpen)(int id, int group) = nullptr;
    void (*opened)() = nullptr;  // the page has replaced another one; not called when it is built anew
    void (*closed)() = nullptr;  // another page has replaced it; not called when it is built anew
    void (*led)() = nullptr;     // the panel has gone on to another object, and the page with it
    std::initializer_list<Receiver> receive = {};
    Layout controls = {};
};

std::string titleOf(const Page& page);
// The number of the group that is open in a page or sub-menu, or was when it was left.
int openGroup(const Page& page);
void setOpenGroup(const Page& page, int group);  // also of one that is shown
