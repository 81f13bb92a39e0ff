// A file of an application's settings as text: "appli.ini" or "appli_cp.ini". Its own sections come first; after
// them each object that has something to add has one. When the file is written, the sections are read into copies,
// which the objects take over all at once at its end.

#pragma once

#include "com/core/file_driver.h"
#include "com/settings/parser.h"
#include "com/settings/settings_driver.h"

class CSettingsFileDriver : public CFileDriver, protected CParser {
public:
    CSettingsFileDriver(std::string_view file, int application) : objects(file, static_cast<unsigned>(application)) {}

    int Open(int mode, const char* name) override;
    int Take(int objects) override;

protected:
    // Under the model mutex.
    virtual std::string ownText() = 0;  // as it is now
    virtual void driveOwn() = 0;        // takes over what was read

    virtual TextSection ownSection(std::string_view name) = 0;  // without lines: the name is none of its own

private:
    TextSection DetectSectionKey(std::string_view name) override;

    CAppSettingsDriver objects;
};
