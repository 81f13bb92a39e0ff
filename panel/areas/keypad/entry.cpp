#include "panel/areas/keypad/entry.h"

#include "platform/kernel/kernel.h"

void KeypadEntry::begin()
{
    isTakenBack = isAnswered = false;
    note();
}

bool KeypadEntry::endIfExchanged()
{
    constexpr u32 TICKS_TO_ANSWER = 200;  // of the mainframe
    const std::string now = about();
    const bool isOther = !subject.empty() && !now.empty() && now != subject;
    isAnswered = isAnswered && tickGet() - answeredAt < TICKS_TO_ANSWER;
    if (isOther && !isAnswered)
        takeBack();
    else
        subject = now;
    return isTakenBack;
}

void KeypadEntry::takeBack()
{
    if (isAnswered || about().empty())
        return;
    end();
    subject.clear();
    endedAt = tickGet();
    isTakenBack = true;
}

void KeypadEntry::answer()
{
    answeredAt = tickGet();
    isAnswered = true;
}

bool KeypadEntry::isMissed()
{
    constexpr u32 TICKS_TO_LOOK = 100;
    isTakenBack = isTakenBack && tickGet() - endedAt < TICKS_TO_LOOK;
    endedAt = tickGet();
    return isTakenBack;
}

void KeypadEntry::note() { subject = about(); }
