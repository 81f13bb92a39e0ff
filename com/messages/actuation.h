// Changes that take time. A value that shall move smoothly gets its new value in steps, a tick apart; each step is an
// ordinary message to its object, which applies it within the limits of the value.

#pragma once

#include "com/core/objects.h"
#include "com/messages/keywords.h"
#include "platform/kernel/kernel.h"

class CActuate : public CObject {
public:
    static CActuate* GetInstance();
    static void DeleteInstance();

    // Starts a change of a keyword's value, or of one of its values, or changes the one that is under way. False: there
    // are too many, and the value must take the change at once.
    bool interpolate(TCmdDestObj address, u8 kw, int index, const CVideoObjectMsg& msg, s64 sent, s64 now);

    void PeriodicActuate(Arg, Arg, Arg);  // every tick

    void refuseClass(const Keyword& row, const CVideoObjectMsg& msg) const;  // that the value can't be set with

    // With debug output on: what a message asked of a value, and what the value is now.
    void trace(const CMessageTarget& object, const Keyword& row, const CVideoObjectMsg& msg, s64 sent, s64 now) const;

    const char* GetName() const override { return "ACTUATE"; }
    bool OnShowState() override;

private:
    struct Change {
        bool isBusy = false;
        TCmdDestObj address;
        u8 kw = 0;
        int index = -1;                     // -1: the keyword has one value
        u32 sender = 0;                     // who wants it
        int total = 0, step = 0, rest = 0;  // still to go, in steps, of which the first few take one more

        int sign() const { return (total > 0) - (total < 0); }
        void plan();
        int next();
    };

    CActuate();
    ~CActuate() override;

    std::array<Change, 16> changes;
};
