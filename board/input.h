// Where the shell's lines come from.
#pragma once

#include <memory>
#include <optional>
#include <string>

namespace board {

class Input {
public:
    virtual ~Input() = default;
    // The next line, or nothing at the end. Other tasks run while it is waited for.
    virtual std::optional<std::string> next() = 0;
    virtual bool isTerminal() const = 0;
};

// With prompt, history and completion on a terminal; plain lines otherwise, none of them read before it is wanted, so
// that the next process finds the rest.
std::unique_ptr<Input> openInput(const std::string& folder);

// Puts the terminal back as it was found.
void closeInput();

}  // namespace board
