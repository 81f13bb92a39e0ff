// Which boards of the device need other programmable logic when some software runs on it. The software brings an image
// for each kind of logic and version; the board's EEPROM tells what is on it.

#pragma once

#include "installation/slave/board_identity.h"

#include <string>
#include <vector>

enum ECPLDUpdateType { NO_LOGIC_UPDATE, WITHOUT_RISK, DOUBTFUL };  // doubtful: the board matches no row

enum LogicFailure : int {  // above 0 the programming module gives the reason
    LOGIC_NO_FAILURE = 0,
    LOGIC_NO_IMAGE = -1,
    LOGIC_NO_IDENTITY = -2,
    LOGIC_WRONG_CHECKSUM = -3,
    LOGIC_NO_MODULE = -4,
};

struct LogicUpdate {
    int board = 0;
    ECPLDUpdateType type = NO_LOGIC_UPDATE;
    BoardIdentity before, after;
    bool hasVariant = false;  // for newer bridges
    u16 variantHardware = 0;  // of board 0, with which another image is needed; 0: none

    // "sw0601b.102", for the hardware as it is now.
    std::string image(const char* prefix = "sw") const;
};

struct LogicPlan {
    std::vector<LogicUpdate> updates;
    int failure = LOGIC_NO_FAILURE;  // why the plan ended before the last board
};

LogicPlan planLogic(const std::string& directory, bool isForced);
