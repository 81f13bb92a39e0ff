// Objects that keep settings of the application in a section of their own, named after the object. They list its lines
// (CVideoObject::applicationLines); this carries the sections of all of them for one file.
//
//     reading a file     section() at each heading that names an object, drive() when the whole file was good
//     making one         text() after the file's other lines

#pragma once

#include "com/core/objects.h"
#include "com/settings/parser.h"

#include <vector>

// Who reads or writes such a file is gone with it, before the shell could have it traced: the board's debug level counts.
[[gnu::format(printf, 2, 3)]] void traceFile(int fromDebugLevel, const char* format, ...);

class CAppSettingsDriver {
public:
    // "appli.ini" or "appli_cp.ini", and the application that it belongs to.
    CAppSettingsDriver(std::string_view newFile, unsigned newApplication) : file(newFile), application(newApplication)
    {
    }

    std::string text() const;  // each section with an empty line after it

    // A fresh record for the settings of an object. Without lines: no object of this name has a section in the file.
    TextSection section(std::string_view objectName);
    void drive();  // what was read goes to the objects

private:
    struct Loaded {
        CVideoObject* object;
        std::vector<u8> settings;
    };

    std::string file;
    unsigned application;
    std::vector<Loaded> loaded;
};
