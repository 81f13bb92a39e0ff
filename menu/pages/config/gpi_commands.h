// The commands that a contact can send, by names that a studio gives them in the file GpiCmdMf.txt:
//
//     [Transitions]
//     PP_Cut      0  8 6 7
//     Aux1        10 1 1 1 %1 0 0 0
//
// A name, then all in hexadecimal: class code, instance code, keyword, argument class, and the bytes that follow. One of
// them can be left open; the number behind its "%" says what the operator chooses for it. Lines that begin with anything
// else than a letter or a bracket are remarks.
#pragma once

#include "menu/runtime/command.h"

#include <optional>

struct GpiCommand {
    // What stands in the open byte.
    enum Open { INPUT = 1, REGISTER, NUMBER, SWITCH };

    std::string name;
    CYMCommand command;

    int open() const;                              // 0: no byte is open
    int chosenIn(const CYMCommand& stored) const;  // in its open byte
};
struct GpiSection {
    std::string name;
    std::vector<GpiCommand> commands;

    int find(const CYMCommand& stored) const;  // -1: it is none of these
};

std::vector<GpiSection> gpiCommandsIn(std::string_view text);
std::vector<GpiSection> readGpiCommands();  // none without the file

// What the words of a line stand for, in hexadecimal; nothing when one of them is no number.
std::optional<std::vector<unsigned>> hexadecimal(std::string_view text);
