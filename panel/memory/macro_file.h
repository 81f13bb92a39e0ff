// The file of a macro: a head with the macro's name, then each command as a line of hexadecimal bytes.
//
//     #UPK
//     BeginHeader
//     File=key04.upk
//     Name=OPEN
//     Version=1.0
//     EndHeader
//     25 0 8 a 3 19 0

#pragma once

#include "com/messages/command.h"

#include <optional>
#include <string>
#include <string_view>

std::string macroFileName(int macro);

std::string macroHead(int macro, std::string_view name);  // without a name the macro gets one from its number

struct MacroHead {
    std::string name;
    std::size_t end = 0;  // where the commands begin
};
std::optional<MacroHead> readMacroHead(std::string_view file);  // nothing: it is no macro

// Adds what a macro may repeat. Questions are left out, and whatever holds a password.
void appendCommands(std::string& file, std::span<const u8> messages);

// Walks through the commands.
class MacroReader {
public:
    static constexpr std::size_t MOST = CCommandComposer::ROOM;  // bytes of a command

    MacroReader() = default;
    MacroReader(std::string newFile, std::size_t begin) : file(std::move(newFile)), position(begin) {}

    // The next command, as a message; nothing after the last one. It counts until the next call.
    std::span<const u8> next();
    bool isDamaged() const { return isBroken; }  // there is more, but no command
    int line() const;                            // of the file, at which it stands

private:
    enum Number { NUMBER, END, NONE };
    Number take(u8& byte);

    std::string file;
    std::size_t position = 0;
    std::array<u8, MOST> command{};
    bool isBroken = false;
};
