// What the transfer pages share with the dialog that transfers many clips or stills at once.
#pragma once

#include "menu/pages/ramrec/server_files.h"

// The columns of the files on the server. The last one is the page's own: where a file goes.
extern const Behaviour fileNumber, fileName, fileFrames, fileKey, fileSound, fileFormat;
// clang-format off
template <const Behaviour& target>
inline constexpr Layout clipFileColumnsHD{
    label({0, 0, 50}, "").as(fileNumber), label({50, 0, 140}, "").as(fileName), label({190, 0, 40}, "").as(fileFrames),
    label({230, 0, 50}, "").as(fileKey), picture({280, 0, 20}).as(fileSound), label({300, 0, 80}, "").as(fileFormat),
    label({380, 0, 45}, "").as(target),
};
template <const Behaviour& target>
inline constexpr Layout clipFileColumnsSD{
    label({0, 0, 50}, "").as(fileNumber), label({50, 0, 190}, "").as(fileName), label({240, 0, 50}, "").as(fileFrames),
    label({290, 0, 80}, "").as(fileFormat), label({370, 0, 55}, "").as(target),
};
template <const Behaviour& target>
inline constexpr Layout stillFileColumns{
    label({0, 0, 50}, "").as(fileNumber), label({50, 0, 190}, "").as(fileName), label({240, 0, 50}, "").as(fileKey),
    label({290, 0, 80}, "").as(fileFormat), label({370, 0, 55}, "").as(target),
};
// clang-format on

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
Targets targetsOf(const std::vector<int>& chosen, ETransferMode mode, int last,
                  const std::function<bool(int)>& isOccupied);
// or one behind the other from `start` on.
Targets targetsFrom(int start, std::size_t count, ETransferMode mode, int last,
                    const std::function<bool(int)>& isOccupied);
