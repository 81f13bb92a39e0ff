#include "panel/remote/satellite_map.h"

#include <algorithm>

// --- what the satellite says of itself -----------------------------------------------------------------------------

// The groups come first: the elements are counted for each of them.
static constexpr std::string_view QUESTIONS = "gbadfw";

bool CSatProtIfc::isQuestion(char item) { return QUESTIONS.find(item) != QUESTIONS.npos; }

char CSatProtIfc::nextQuestion() const
{
    for (std::size_t i = 0; i < QUESTIONS.size(); ++i)
        if ((answered >> i & 1) == 0)
            return QUESTIONS[i];
    return 0;
}

// What is answered with 0 is asked again. What is answered as before leaves all as it is.
void CSatProtIfc::configure(char item, std::span<const u8> answer)
{
    const auto question = QUESTIONS.find(item);
    if (question == QUESTIONS.npos || answer.empty() || answer[0] == 0)
        return;
    if (item == 'w') {
        if (answer.size() < 3)
            return;
        learnKeys = {Place{answer[2], answer[0]}, Place{answer[2], answer[1]}};
    } else if (item == 'g') {
        if (groupCount != answer[0])
            begin(answer[0]);
    } else {
        const SatKind kind = item == 'b'   ? SAT_BUTTONS
                             : item == 'a' ? SAT_DISPLAYS
                             : item == 'd' ? SAT_DIGIPOTS
                                           : SAT_FADERS;
        if (counts[kind] != answer[0]) {
            counts[kind] = answer[0];
            elements[kind].assign(static_cast<std::size_t>((groupCount + extensionCount) * counts[kind]), {});
            isNew = true;
        }
    }
    answered |= 1u << question;
}

void CSatProtIfc::begin(int groups)
{
    groupCount = groups;
    extensionCount = 0;
    counts = {};
    elements = {};
    pages.resize(static_cast<std::size_t>(groups));
    savedPages.assign(pages.size(), std::nullopt);
    for (int group = 0; auto& page : pages)
        page = group++;
}

void CSatProtIfc::SetExtButtonNum(u8 count)
{
    extensionCount = count;
    for (int kind = 0; kind < SAT_KINDS; ++kind) {
        elements[kind].resize(static_cast<std::size_t>(groupCount * counts[kind]));
        elements[kind].resize(static_cast<std::size_t>((groupCount + extensionCount) * counts[kind]));
    }
    for (int group = 0; auto& page : pages) {
        page = page < groupCount + extensionCount ? page : group;
        ++group;
    }
}

void CSatProtIfc::Release()
{
    const int marker = shiftMarker;
    *this = {};
    shiftMarker = marker;
}

// --- elements ----------------------------------------------------------------------------------------------------

SatElement* CSatProtIfc::at(SatKind kind, int page, int number)
{
    const bool isThere = page >= 0 && page < groupCount + extensionCount && number >= 0 && number < counts[kind] &&
                         !elements[kind].empty();
    return isThere ? &elements[kind][static_cast<std::size_t>(page * counts[kind] + number)] : nullptr;
}

// Faders always show their home page.
int CSatProtIfc::pageOf(SatKind kind, int group) const
{
    if (group < 0 || group >= groupCount)
        return -1;
    return kind == SAT_FADERS ? group : pages[static_cast<std::size_t>(group)];
}

std::vector<u8> CSatProtIfc::GetButtonBitmap(int group)
{
    std::vector<u8> bits(static_cast<std::size_t>(counts[SAT_BUTTONS] / 8 + 1));
    for (int number = 0; number < counts[SAT_BUTTONS]; ++number)
        if (const SatElement* const button = shown(SAT_BUTTONS, group, number);
            button != nullptr && button->hasLearned() && button->index != SatElement::NONE && button->isLit)
            bits[static_cast<std::size_t>(number / 8)] |= static_cast<u8>(1 << number % 8);
    return bits;
}

void CSatProtIfc::UnLearnAll()
{
    extensionCount = 0;
    for (int kind = 0; kind < SAT_KINDS; ++kind)
        elements[kind].assign(static_cast<std::size_t>(groupCount * counts[kind]), {});
    for (int group = 0; auto& page : pages)
        page = group++;
    std::ranges::fill(savedPages, std::nullopt);
}

// --- learning ----------------------------------------------------------------------------------------------------

void CSatProtIfc::pressLearnKey(Place key, bool isPressed)
{
    hasChanged = isPressed ? false : hasChanged;
    for (std::size_t i = 0; i < learnKeys.size(); ++i)
        if (learnKeys[i] == key && answered != 0)
            heldLearnKeys = isPressed ? heldLearnKeys | 1u << i : heldLearnKeys & ~(1u << i);
    if (heldLearnKeys != 3)
        return;
    heldLearnKeys = 0;
    isLearning = !isLearning;
    hasChanged = true;
    held.fill(std::nullopt);
    captured.fill(SatElement::NOTHING);
    moving = {};
    wantsBeep = false;
}

std::optional<bool> CSatProtIfc::takeLearnModeChange()
{
    return std::exchange(hasChanged, false) ? std::optional(isLearning) : std::nullopt;
}

void CSatProtIfc::forgetPair(SatKind kind)
{
    held[kind].reset();
    captured[kind] = SatElement::NOTHING;
}

// A digipot or fader tells its way in steps, however small. One that only trembles isn't meant. True once, until the
// operator has touched another control.
bool CSatProtIfc::isMeant(const Moving& control, int steps)
{
    constexpr int LEAST_STEPS = 2, LEAST_WAY = 20;
    const int least = control.kind == SAT_DIGIPOTS ? LEAST_STEPS : LEAST_WAY;
    if (std::exchange(moving, control) != control)
        way = 0;
    if (std::abs(way) >= least)
        return false;
    way += steps;
    return std::abs(way) >= least;
}

void CSatProtIfc::touchHere(SatKind kind, Place place, int value)
{
    const bool isButton = kind == SAT_BUTTONS;
    if (!isLearning || (!isButton && !isMeant({kind, place}, value)))
        return;
    if (isButton && value == 0) {
        if (held[kind])
            if (SatElement* const element = shown(kind, held[kind]->group, held[kind]->number);
                element != nullptr && !element->hasLearned())
                element->index = SatElement::NONE;
        held[kind].reset();
        return;
    }
    SatElement* const element = shown(kind, place.group, place.number);
    if (element == nullptr)
        return;
    held[kind] = place;
    element->index = place.number;
    if (!element->hasLearned() && captured[kind] != SatElement::NOTHING) {
        element->address = captured[kind];
        element->object = capturedObject;
        if (!isButton)
            forgetPair(kind);
    }
    wantsBeep |= element->hasLearned();
}

std::optional<CSatProtIfc::Place> CSatProtIfc::touchThere(SatKind kind, unsigned address, const TDelegation& object,
                                                          int value)
{
    const bool isButton = kind == SAT_BUTTONS;
    std::optional<Place> toBlank;
    if (!isLearning || (!isButton && !isMeant({kind, {}, address}, value)))
        return toBlank;
    SatElement* const element = held[kind] ? shown(kind, held[kind]->group, held[kind]->number) : nullptr;
    if (isButton && value == 0) {
        captured[kind] = SatElement::NOTHING;
        if (element != nullptr && element->index == SatElement::NONE)
            element->address = SatElement::NOTHING;
    } else if (element == nullptr) {
        captured[kind] = static_cast<u16>(address);
        capturedObject = object;
    } else {
        element->address = static_cast<u16>(address);
        element->object = object;
        if (isButton) {
            element->toggle = SAT_PLAIN;
            element->subGroup[0] = element->toGroup[0] = SatElement::NONE;
        }
        wantsBeep = true;
        adoptDisplay(kind, *element, *held[kind], toBlank);
        if (!isButton)
            forgetPair(kind);
    }
    return toBlank;
}

std::optional<u16> relatedDisplay(unsigned address)
{
    const unsigned row = address >> 12, control = address & 0xFFF;
    const auto isIn = [control](unsigned first, unsigned last) { return first <= control && control <= last; };
    const bool isSource = isIn(0x000, 0x01F), isShifted = isIn(0x080, 0x09F), isLast = isIn(0x0C0, 0x0DF);
    const bool isOfKeyer = isIn(0x200, 0x202);
    if (row == 0 && (isSource || isShifted || isOfKeyer))
        return static_cast<u16>(address);
    if (row >= 1 && row <= 3 && (isSource || isShifted || isLast || isOfKeyer))
        return static_cast<u16>(address & 0xFF1F);
    if (row == 4 && isSource)
        return static_cast<u16>(address);
    return std::nullopt;
}

// Some elements of a satellite have a display beside them. It shows what the display of the control shows.
void CSatProtIfc::adoptDisplay(SatKind kind, const SatElement& element, Place place, std::optional<Place>& toBlank)
{
    const bool hasDisplay = kind == SAT_BUTTONS
                                ? (place.group == 3 && place.number <= 4) || place.group == 4 || place.group == 5
                            : kind == SAT_DIGIPOTS ? place.group == 2 && place.number <= 3
                                                   : false;
    SatElement* const display = hasDisplay ? shown(SAT_DISPLAYS, place.group, place.number) : nullptr;
    if (display == nullptr)
        return;
    const auto related = relatedDisplay(element.address);
    display->index = place.number;
    display->group = place.group;
    display->address = related.value_or(SatElement::NOTHING);
    display->object = related ? element.object : TDelegation{0xFF, 0xFF};
    if (!related) {
        display->text = BLANK;
        toBlank = place;
    }
}

// --- pages -------------------------------------------------------------------------------------------------------

bool CSatProtIfc::IsDelegation(const SatElement& button)
{
    const auto isSet = [](u8 link) { return link != 0 && link != SatElement::NONE; };
    return isSet(button.toGroup[0]) && isSet(button.subGroup[0]);
}

bool CSatProtIfc::onlyChangesPages(const SatElement& button)
{
    return button.toggle == SAT_PAGE || button.toggle == SAT_SHIFT || button.toggle == SAT_LOG;
}

template <class Function>
void CSatProtIfc::forEachButton(SatToggle toggle, Function function)
{
    for (int page = 0; page < groupCount + extensionCount; ++page)
        for (int number = 0; number < counts[SAT_BUTTONS]; ++number)
            if (SatElement* const button = at(SAT_BUTTONS, page, number); button != nullptr && button->toggle == toggle)
                function(*button, page, number);
}

// Log buttons of a group remember its page, or bring it back: whose lamp is lit, brings back. While one remembers, other
// buttons choose the page for it instead of showing it. 0: no page is to be shown.
u8 CSatProtIfc::logged(u8 group, u8 page, const SatElement& button)
{
    u8 result = page;
    forEachButton(SAT_LOG, [&](SatElement& log, int, int) {
        if (log.subGroup[0] != group)
            return;
        if (button.toggle != SAT_LOG) {
            if (!log.isLogging)
                return;
            result = button.toggle == SAT_SHIFT ? page : u8{0};
            if (button.toggle != SAT_SHIFT && button.toggle != SAT_PAGE_WHILE_HELD)
                log.loggedPage = page;
        } else if (log.isLit) {
            result = log.loggedPage;
            log.isLogging = false;
            shiftMarker = group;
        } else {
            shiftMarker = SatElement::NONE;
            log.isLogging = true;
            for (int number = 0; number < counts[SAT_BUTTONS]; ++number)
                if (const SatElement* const first = shown(SAT_BUTTONS, group, number);
                    first != nullptr && first->index != SatElement::NONE) {
                    log.loggedPage = first->group;
                    break;
                }
        }
    });
    return result;
}

// The lit shift buttons of a page lead on to others.
u8 CSatProtIfc::shifted(u8 group, u8 page, SatElement& button, u8 number, u8 ownGroup)
{
    if (button.toggle == SAT_SHIFT) {
        button.isLit = !button.isLit;
        const bool isLit = button.isLit;
        forEachButton(SAT_SHIFT, [&](SatElement& other, int, int otherNumber) {
            if (other.subGroup[0] == ownGroup)
                other.isLit = otherNumber == number && isLit;
        });
        return page;
    }
    struct Shift {
        const SatElement* button;
        int page, number;
    };
    std::vector<Shift> all, ofPage;
    forEachButton(SAT_SHIFT, [&](SatElement& other, int where, int otherNumber) {
        all.push_back({&other, where, otherNumber});
        if (where == page && other.subGroup[0] == group)
            ofPage.push_back(all.back());
    });
    if (shiftMarker == group) {
        u8 lit = page, dark = page;
        shiftMarker = 0;
        for (const Shift& shift : ofPage)
            lit = std::min(lit, shift.button->toGroup[0]);
        for (const Shift& shift : ofPage) {
            const u8 to = shift.button->toGroup[0];
            if (!shift.button->isLit) {
                dark = std::min(dark, to);
            } else {
                lit = to > lit ? to : page;
                ++shiftMarker;
            }
        }
        return shiftMarker != 0 ? lit : dark;
    }
    for (const Shift& shift : ofPage)
        if (shift.button->isLit) {
            shiftMarker = SatElement::NONE;
            const u8 to = shift.button->toGroup[0];
            if (std::ranges::any_of(
                    all, [&](const Shift& other) { return other.page == to && other.number == shift.number; }))
                return to;
        }
    return page;
}

void CSatProtIfc::showPage(u8 group, u8 page, const SatElement& button, u8 number, int link)
{
    int& now = pages[group];
    std::optional<int>& savedPage = savedPages[group];
    if (page >= groupCount + extensionCount)
        return;
    if (page >= groupCount) {
        if (button.toggle == SAT_PAGE_WHILE_HELD) {
            savedPage = now;
        } else if (button.toggle == SAT_SHIFT) {
            const SatElement* const other = savedPage ? at(SAT_BUTTONS, *savedPage, number) : nullptr;
            savedPage.reset();
            if (other != nullptr && other->toGroup[static_cast<std::size_t>(link)] < groupCount + extensionCount)
                savedPage = other->toGroup[static_cast<std::size_t>(link)];
        } else {
            savedPage = page;
        }
    }
    now = page;
}

SatElement* CSatProtIfc::linked(const SatElement& button, int link, bool isHome)
{
    const int group = button.groupLink[static_cast<std::size_t>(link)],
              number = button.butLink[static_cast<std::size_t>(link)];
    return at(SAT_BUTTONS, isGroup(group) && !isHome ? pageOf(SAT_BUTTONS, group) : group, number);
}

void CSatProtIfc::SetDelegation(SatElement& button, Place place, bool isPressed)
{
    for (int link = 0; link < SatElement::LINKS; ++link) {
        const u8 group = button.subGroup[static_cast<std::size_t>(link)];
        const u8 page = isGroup(group) ? logged(group, button.toGroup[static_cast<std::size_t>(link)], button) : u8{0};
        if (page != 0 && isPressed)
            showPage(group, shifted(group, page, button, place.number, place.group), button, place.number, link);
        else if (page != 0 && savedPages[group])
            pages[group] = *std::exchange(savedPages[group], std::nullopt);
        if (SatElement* const lamp = linked(button, link, button.toggle == SAT_LOG))
            lamp->isLit = button.toggle == SAT_LOG && !lamp->isLit;
    }
    if (button.toggle == SAT_SHIFT || button.toggle == SAT_LOG)
        return;
    button.isLit = true;
    if (SatElement* const lamp = linked(button, 0, false))
        lamp->isLit = true;
}
