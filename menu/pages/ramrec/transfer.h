// What the transfer pages share with the dialog that transfers many clips or stills at once.
#pragma once

#include "menu/pages/ramrec/server_files.h"

// Which page it is: a bit each, so that a row can stand on several of them.
enum EParmGroup {
    PG_CLIPS_USB_TO_RAM = 0x01,
    PG_CLIPS_HDD_TO_RAM = 0x02,
    PG_CLIPS_RAM_TO_SERVER = 0x04,
    PG_STILLS_USB_TO_RAM = 0x08,
    PG_STILLS_HDD_TO_RAM = 0x10,
    PG_STILLS_RAM_TO_SERVER = 0x20,
    ALL_CLIPS = 0x07,
    ALL_STILLS = 0x38,
    INTO_RAM = 0x1B,
    OUT_OF_RAM = 0x24,
};

// Columns of the files on the server, but for the last one.
extern const Behaviour fileNumber, fileName, fileFrames, fileKey, fileSound, fileFormat;

// Makes the directory if it is missing. When that fails, the operator reads why.
bool prepareDirectory(Images images);
void renameFile(Images images, int line);  // on the keyboard

// The dialog "Select Clips" or "Select Stills".
void transferMany(Images images, bool isToRAM);

// --- where many go in the recorder -----------------------------------------------------------------------------------

enum ETransferMode { TM_OVERWRITE, TM_SKIP, TM_NEXT_FREE };
enum { TPOS_NONE = -1, TPOS_SKIPPED = -2, TPOS_NO_SLOT = -3 };  // in place of a position

struct Targets {
    std::vector<int> positions;  // one for each file
    bool isPossible = true;
};
// Each file goes to the position that is chosen for it,
Targets targetsOf(const std::vector<int>& chosen, ETransferMode mode, int last, const std::function<bool(int)>& isOccupied);
// or one behind the other from `start` on.
Targets targetsFrom(int start, std::size_t count, ETransferMode mode, int last, const std::function<bool(int)>& isOccupied);
