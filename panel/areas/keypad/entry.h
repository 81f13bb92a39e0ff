// What an operator types on a keypad, or is asked there, is about something: a register, an effect, the clip on a
// channel. Other panels work with the same mainframe, and may exchange it before he has finished. Then the entry ends:
// no key works on something that he hasn't seen.
//
// He may not have seen either that his entry is gone. What he goes on pressing was meant for it, so it does nothing
// until he has stopped for a moment to look.

#pragma once

#include "com/core/types.h"

#include <string>

class KeypadEntry {
public:
    virtual ~KeypadEntry() = default;

    virtual std::string about() const = 0;  // "" while nothing is open. Only the operator's own keys may change it
    virtual void end() = 0;

    void begin();                                  // it is opened, or the next key comes
    void note();                                   // that key has done its work
    void comeBack();                               // the keypad shows it again: nobody misses what has ended meanwhile
    bool endIfExchanged();                         // before anything is shown or done; true: it has ended so
    bool isMissed();                               // by an operator who presses a key now: he still means this entry
    bool hasEnded() const { return isTakenBack; }  // so, and no key has come since

protected:
    void expectAnswer();  // this key asks the mainframe for a change, which comes a moment later
    bool isAnswerDue();   // it hasn't had the time for it yet
    void takeBack();      // somebody else has begun something that the entry doesn't suit

private:
    std::string subject;
    s64 endedAt = 0, askedAt = 0;
    bool isTakenBack = false, hasAsked = false;
};
