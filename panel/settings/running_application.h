// Which application of this panel's store runs. The mainframe names its place, a panel and a directory there. But another
// stick may have another application in that directory, and when the power fails while one is saved or gets another name,
// the place may stand for what lies elsewhere. So the panel remembers, also over a restart, what it may stand for.

#pragma once

#include "com/core/types.h"

#include <optional>
#include <string>
#include <vector>

namespace running {

struct Application {
    std::string directory;
    std::string number;             // of what the panels have brought there
    std::string place = directory;  // that the mainframe names for it

    bool operator==(const Application&) const = default;
};
using Applications = std::vector<Application>;

Application applicationAt(const std::string& directory);  // as it lies there now

// None when the one that runs lies elsewhere, or when it can't be told whether it is the one that lies here.
std::optional<Application> find();

// What the mainframe's place stands for, now and when one more command has reached it. Who changes either says so before,
// and once more when it is done. Of several that are there the last one runs.
Applications candidates();
void remember(const Applications& all);

// The place that the mainframe names.
struct Place {
    u32 server;  // its address
    std::string directory;

    bool operator==(const Place&) const = default;
};
std::string asKept(std::string_view text, std::size_t fieldSize);  // what the settings make of it
Place place();
Place placeHere(const std::string& directory);  // as the mainframe names it
void tell(const Place& place);

}  // namespace running
