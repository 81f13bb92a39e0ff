// Which application of this panel's store runs. The mainframe names its place, a panel and a directory there. But another
// stick may have another application in that directory, and when the power fails while one is saved or gets another name,
// the place may stand for what lies elsewhere. So the panel notes, also for the time after a restart, what it may stand for.

#pragma once

#include "com/settings/application_settings.h"

#include <string>

namespace running {

struct Application {
    std::string directory{};        // empty: nobody knows, or it isn't here
    std::string number{};           // of what the panels have brought there
    std::string place = directory;  // that the mainframe names for it

    bool isMisplaced() const { return place != directory; }
    bool operator==(const Application&) const = default;
};
Application applicationAt(const std::string& directory);  // as it lies there now

Application find();

// Who moves an application, or gives the mainframe another place, notes before each step what may run from then on, and
// after the last one what does. Of several that are there the one that was noted last runs.
void note(const Application& next);
void noteOnly(const Application& one);
void noteMove(const std::string& from, const std::string& to);  // what runs in `from` may lie in `to` from now on
bool mayBeMisplaced();
std::string directoryNotedLast();  // of what was loaded or saved, whatever gets another name meanwhile

TAppSet settings();                          // the mainframe's: they name the place
bool isNamed(const std::string& directory);  // as a place of this panel
void namePlace(u32 server, std::string_view directory);

}  // namespace running
