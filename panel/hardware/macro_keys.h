// A macro can be attached to any key: it then plays before or after what the key does itself. The operator holds the
// macro's key and the other one for two seconds; with a delete key in place of the macro's he takes it off again.

#pragma once

#include "panel/hardware/section.h"

#include <string_view>

// The macros' part of it.
class MacroAttachments {
public:
    virtual ~MacroAttachments() = default;
    virtual int selectedMacro(int row) const = 0;  // on the keypad of that row
    // False: nothing has changed.
    virtual bool attach(unsigned key, const TDelegation& object, int macro, bool isAfter) = 0;
    virtual bool detach(unsigned key, const TDelegation& object, bool isAfter) = 0;

    // What the key does with them. Not called without any.
    virtual void play(unsigned /*key*/, const TDelegation& /*object*/, bool /*isPressed*/, bool /*isAfter*/) {}
    virtual bool replaces(unsigned /*key*/, const TDelegation& /*object*/) const { return false; }

    // --- keys that stand for macros ---

    virtual void Play(int /*macro*/) {}
    virtual std::string_view GetMaKEMemoName(int /*macro*/) const { return {}; }
    virtual bool isThere(int /*macro*/) const { return false; }
    virtual Lamp lampOf(int /*macro*/) const { return Dark; }  // it was played last, or is being recorded
    virtual bool isRecording() const { return false; }
};
extern MacroAttachments* macroAttachments;  // null without macros

void checkMacroKeys(unsigned firstPressed, unsigned secondPressed);  // both held now
