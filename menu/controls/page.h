// Pages of the touch screen as data: all that a page's own file needs.
//
// A page is a constant, a tree of controls. Each is one row: where it stands, and which value of the switcher it shows.
// How it looks is worked out from the switcher's state whenever that may have changed. So a control keeps nothing and
// subscribes to nothing, and it shows what it has sent only when the switcher has answered. What a row can't say is one
// small function, and the row names it.
#pragma once

#include "menu/params/parameter.h"

#include <initializer_list>
#include <string>
#include <vector>

class ZafBitmapStruct;

struct Look {
    std::string text = {};
    bool pressed = false, disabled = false;
    bool lit = false;                          // the text stands out
    int value = 0;                             // of those that can be chosen
    const ZafBitmapStruct* picture = nullptr;  // above the text
    std::vector<int> withheld = {};            // values that can't be chosen now
    bool operator==(const Look&) const = default;
};

struct Control;
struct Behaviour {
    void (*show)(Look&, const Control&) = nullptr;           // corrects the usual look
    void (*press)(const Control&) = nullptr;                 // in place of what a press does; a group opens as well
    void (*choose)(const Control&, double value) = nullptr;  // in place of writing what was chosen or typed
};

struct Bounds {
    s16 x = 0, y = 0, width = 0, height = 0;  // in its frame or page; a kind has its usual size
};

// clang-format off
enum class Kind : u8 {
    frame, label, heading, lamp, toggle, choice, event, popup, list, bits, number, text, tab, tabs, group, line, digipot, table,
    modify, own,
};
// clang-format on

struct Page;
struct Item;
struct CYMPopupElement;
class CYMMOMenu;
class ZafWindowObject;

struct Control {
    Kind kind;
    Bounds place;
    const char* text = "";  // on it, beside its value, or over its choices
    int number = 0;         // of a group, digipot or column; a choice's value; a tab's page; the lines of a table
    Parm parm = {};         // shown and changed
    Parm onOff = {};        // while this is off, a line says so
    int layouts = 0;        // the bits of its page's layout that it exists in; 0: all
    const Behaviour* behaviour = nullptr;
    const Page* submenu = nullptr;             // what a group opens; without one its lines go on the digipots
    const CYMPopupElement* choices = nullptr;  // in place of the parameter's; the pages of tabs
    const char* title = "";                    // over them, or over the keyboard, if it isn't the text
    bool (*exists)() = nullptr;                // with this mainframe; null: with any
    bool isLeft = false;                       // a label that isn't centred
    ZafWindowObject* (*make)(const Control&, CYMMOMenu&) = nullptr;  // a widget of its own class

    // clang-format off
    constexpr Control on(int newLayouts) const { auto copy = *this; copy.layouts = newLayouts; return copy; }
    constexpr Control as(const Behaviour& special) const { auto copy = *this; copy.behaviour = &special; return copy; }
    constexpr Control opens(const Page& page) const { auto copy = *this; copy.submenu = &page; return copy; }
    constexpr Control when(bool (*newExists)()) const { auto copy = *this; copy.exists = newExists; return copy; }
    constexpr Control left() const { auto copy = *this; copy.isLeft = true; return copy; }
    constexpr Control of(const CYMPopupElement* list) const { auto copy = *this; copy.choices = list; return copy; }
    // clang-format on
    constexpr operator Item() const;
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
// A button with a text of its own: opens a long list,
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
constexpr Control line(Bounds place, const char* text, Parm parm, Parm whileOn = {})
{
    return {Kind::line, place, text, 0, parm, whileOn};
}
constexpr Control digipot(int number, const char* text, Parm parm) { return {Kind::digipot, {}, text, number, parm}; }
constexpr Control table(Bounds place, int lines) { return {Kind::table, place, "", lines}; }
constexpr Control modify(Bounds place, const char* text, int column) { return {Kind::modify, place, text, column}; }
template <class Widget>
constexpr Control own(Bounds place)
{
    return {.kind = Kind::own, .place = place, .make = [](const Control& control, CYMMOMenu& page) -> ZafWindowObject* {
                return new Widget(control, page);
            }};
}

// A page, what several pages have in common, or a sub-menu.
struct Page {
    int id = 0;
    Bounds place = {0, 0, 640, 480};
    const Page* base = nullptr;  // its controls and its title come first
    const char* title = "";
    std::string (*titleNow)() = nullptr;  // in its place
    int (*layout)() = nullptr;            // what its controls depend on, a bit each
    int (*instead)() = nullptr;           // the page that is shown while this one makes no sense; 0: none
    TDelegation (*positions[2])() = {};   // what the panel's positioner turns to when the answer changes; or nothing
    Layout controls = {};
};

std::string titleOf(const Page& page);
