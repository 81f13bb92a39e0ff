// What a satellite panel has, and which controls of the main panel it stands for.
//
// Its buttons, displays, digipots and faders stand in groups of equal size. A group shows one of several pages: a home
// page for each group, and extension pages that only buttons lead to. Each element of a page has learned one control of
// the main panel. To learn, the operator holds both learn keys of the satellite, then touches an element there and a
// control here, in any order.

#pragma once

#include "panel/hardware/displays.h"

#include <optional>
#include <utility>
#include <vector>

enum SatKind : u8 { SAT_BUTTONS, SAT_DISPLAYS, SAT_DIGIPOTS, SAT_FADERS, SAT_KINDS };

// What a button does besides what it has learned.
enum SatToggle : u8 {
    SAT_PLAIN = 0,
    SAT_PAGE = 1,  // shows other pages, and nothing else
    SAT_PAGE_AND_KEY = 'P',
    SAT_PAGE_WHILE_HELD = 'R',
    SAT_SHIFT = 'U',  // one of several that choose among pages
    SAT_LOG = 'W',    // remembers the page of a group, or shows it again
};

struct SatElement {
    static constexpr u8 NONE = 0xFF;
    static constexpr u16 NOTHING = 0xFFFF;
    static constexpr int LINKS = 5;
    using Links = std::array<u8, LINKS>;
    static constexpr Links NO_LINKS{NONE, NONE, NONE, NONE, NONE};

    u8 index = NONE;            // its number in the group, once it has learned something
    u16 address = NOTHING;      // of the control
    TDelegation object = {};    // that the control works on
    Links subGroup = NO_LINKS;  // the groups whose page a button changes,
    Links toGroup = NO_LINKS;   // the page that each then shows,
    Links butLink = NO_LINKS;   // and buttons whose lamps go with it
    Links groupLink = NO_LINKS;
    u8 toggle = SAT_PLAIN;  // SatToggle
    u8 group = 0;           // the page where it learned
    bool isLit = false;
    Cell text = {};
    u8 loggedPage = NONE;  // of a log button
    bool isLogging = false;

    bool hasLearned() const { return address != NOTHING; }
};

class CSatProtIfc {
public:
    // --- what the satellite says of itself: each answer brings the next question ---

    void configure(char item, std::span<const u8> answer);
    char nextQuestion() const;  // 0: all is known
    static bool isQuestion(char item);
    bool takeIsNew() { return std::exchange(isNew, false); }  // it isn't as it was: it has learned nothing yet
    void SetExtButtonNum(u8 count);
    void Release();  // the session has ended

    int groups() const { return groupCount; }
    int extensions() const { return extensionCount; }
    int count(SatKind kind) const { return counts[kind]; }  // of elements in a group

    // --- elements: null outside of what there is ---

    SatElement* shown(SatKind kind, int group, int number) { return at(kind, pageOf(kind, group), number); }
    // Function: void(u8 group, u8 number, SatElement&).
    void forEachShown(SatKind kind, auto function)
    {
        for (int group = 0; group < groupCount; ++group)
            for (int number = 0; number < counts[kind]; ++number)
                if (SatElement* const element = shown(kind, group, number))
                    function(static_cast<u8>(group), static_cast<u8>(number), *element);
    }
    SatElement* at(SatKind kind, int page, int number);  // home pages first, then the extensions
    std::vector<u8> GetButtonBitmap(int group);          // a bit for each lit lamp
    void UnLearnAll();

    // --- learning ---

    struct Place {
        u8 group, number;
        auto operator<=>(const Place&) const = default;
    };
    void pressLearnKey(Place key, bool isPressed);
    Place learnKey(int which) const { return learnKeys[static_cast<std::size_t>(which)]; }
    bool IsLearnMode() const { return isLearning; }
    std::optional<bool> takeLearnModeChange();
    bool takeBeep() { return std::exchange(wantsBeep, false); }
    void touchHere(SatKind kind, Place place, int value);  // on the satellite
    // On the main panel. Answers the display beside the element when nothing belongs there: it is to be blanked.
    std::optional<Place> touchThere(SatKind kind, unsigned address, const TDelegation& object, int value);

    // --- pages ---

    static bool IsDelegation(const SatElement& button);
    static bool onlyChangesPages(const SatElement& button);
    void SetDelegation(SatElement& button, Place place, bool isPressed);

private:
    struct Moving {  // a digipot or fader of the satellite, or of this panel
        SatKind kind = SAT_KINDS;
        Place here = {};
        unsigned there = SatElement::NOTHING;
        bool operator==(const Moving&) const = default;
    };

    void begin(int groups);
    int pageOf(SatKind kind, int group) const;
    bool isGroup(int group) const { return group < groupCount; }
    template <class Function>
    void forEachButton(SatToggle toggle, Function function);
    u8 logged(u8 group, u8 page, const SatElement& button);
    u8 shifted(u8 group, u8 page, SatElement& button, u8 number, u8 ownGroup);
    void showPage(u8 group, u8 page, const SatElement& button, u8 number, int link);
    SatElement* linked(const SatElement& button, int link, bool isHome);
    bool isMeant(const Moving& control, int steps);
    void forgetPair(SatKind kind);
    void adoptDisplay(SatKind kind, const SatElement& element, Place place, std::optional<Place>& toBlank);

    unsigned answered = 0;  // a bit for each question
    bool isNew = false;
    int groupCount = 0, extensionCount = 0;
    std::array<int, SAT_KINDS> counts{};
    std::array<std::vector<SatElement>, SAT_KINDS> elements;  // page after page
    std::vector<int> pages;                                   // that the groups show
    std::vector<std::optional<int>> savedPages;               // that they show again when a button is let go
    int shiftMarker = SatElement::NONE;

    std::array<Place, 2> learnKeys{};
    unsigned heldLearnKeys = 0;
    bool isLearning = false, hasChanged = false, wantsBeep = false;
    std::array<std::optional<Place>, SAT_KINDS> held;  // the element that waits for its control,
    std::array<u16, SAT_KINDS> captured{SatElement::NOTHING, SatElement::NOTHING, SatElement::NOTHING,
                                        SatElement::NOTHING};  // or the control that waits for its element
    TDelegation capturedObject;
    Moving moving;  // the control that the operator has moved last,
    int way = 0;    // and how far
};

// The display that belongs to a key or digipot of the main panel.
std::optional<u16> relatedDisplay(unsigned address);
