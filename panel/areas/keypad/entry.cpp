/*
 * Ends an entry once about() names something else than at its last key, unless an answer to its
 * own request is due, and tells callers which later keys to drop.
 */
#include "panel/areas/keypad/entry.h"

#include "platform/toolkit/missed.h"

void KeypadEntry::begin()
{
    isTakenBack = false;
    note();
}

bool KeypadEntry::endIfExchanged()
{
    const std::string now = about();
    // A new name that comes within the 100 ticks of a request is adopted as the subject.
    if (!subject.empty() && !now.empty() && now != subject && !isAnswerDue())
        takeBack();
    else
        subject = now;
    return isTakenBack;
}

void KeypadEntry::takeBack()
{
    if (isAnswerDue() || about().empty())
        return;
    end();
    subject.clear();
    endedAt = ticksUp();
    isTakenBack = true;
}

void KeypadEntry::expectAnswer()
{
    askedAt = ticksUp();
    hasAsked = true;
}

// Other keys may follow before it comes.
bool KeypadEntry::isAnswerDue()
{
    constexpr int TICKS_TO_ANSWER = 100;  // of the slowest mainframe
    hasAsked = hasAsked && ticksSince(askedAt) < TICKS_TO_ANSWER;
    return hasAsked;
}

void KeypadEntry::comeBack()
{
    endIfExchanged();
    begin();
}

bool KeypadEntry::isMissed()
{
    isTakenBack = isTakenBack && ::isMissed(endedAt);
    // Restarted by each key, so the pause counts from the last press.
    endedAt = ticksUp();
    return isTakenBack;
}

void KeypadEntry::note() { subject = about(); }
