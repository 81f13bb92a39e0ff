// What the program is told when it is started.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace board {

struct Options {
    std::string folder = "board-folder";
    std::vector<std::string> settings;  // lines of board.ini
    std::string mainframe;
    std::vector<std::string> modules;  // empty: all there are
    std::vector<std::pair<std::string, int>> services;
    bool hasPeer = true;
    bool hasScreen = true;

    // What goes on over a reset of the board, in the next process.
    bool isRestart = false;
    bool hadInput = false;
    bool hadFailure = false;

    // For the next process after a reset. What was written into the board's folder is not given again.
    std::vector<std::string> forRestart() const;
};

extern const char* const usage;

// Throws std::runtime_error, with one clear line, for what it does not understand. `--help` gives an empty folder.
Options readOptions(const std::vector<std::string>& arguments);

}  // namespace board
