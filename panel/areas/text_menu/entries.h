// The directories of the text menu, as tables. An entry is one line of 16 characters, and most are a setting: the row
// says where it lies, what its values are called, and how far it goes.
//
//     {STEP, "PgmPstMode:$", CMpCpEnvironment::ADDRESS, CMpCpEnvironment::PgmPstMode, "DEFLT|GERMN|JAPAN"},

#pragma once

#include "com/core/types.h"

#include <span>
#include <string>
#include <string_view>

enum class EntryKind : u8 {
    LOCK,       // takes the number that locks and unlocks the panel
    DIRECTORY,  // Enter opens it
    STEP,       // each step changes the setting at once
    CHOICE,     // Enter takes what was chosen
    NUMBER,     // the same, and it can be typed
    ACTION,     // Enter does it
};

struct Entry {
    // What the row can't say. They take the number of the entry among those that its row makes.
    struct Own {
        int (*count)() = nullptr;                                // one row makes several entries
        int (*value)(int number) = nullptr;                      // in place of what the object holds
        int (*next)(int number, int value, int step) = nullptr;  // the steps aren't even
        int (*typed)(int value) = nullptr;                       // what remains of a number that is too long
        bool (*accepts)(int value) = nullptr;                    // what Enter doesn't take stays shown as it is
        std::string (*text)(int number, int value) = nullptr;    // in place of the value's name
        void (*send)(int number, int value) = nullptr;           // in place of setting the object's keyword
        void (*enter)() = nullptr, (*leave)() = nullptr;         // it is shown, and not any more
    };

    EntryKind kind;
    std::string_view text;    // $ is the value, @ the row of the panel, # the entry's number from 1 on
    TCmdDestObj object = {};  // without one, and without a value of its own, the entry is no setting
    u8 kw = 0;
    std::string_view values = {};  // their names, | between them; of numbers what Clear leaves
    Own own = {};
    int first = 0, last = 0;  // values without names
};
using Directory = std::span<const Entry>;

Directory mainDirectory();
Directory directoryOf(const Entry& entry);  // that it opens

std::string_view nameAt(std::string_view names, int place);  // "?" after the last one
