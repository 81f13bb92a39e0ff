// "appli.ini": the settings of the application, as the mainframe and its panels exchange them.

#include "com/core/database.h"
#include "com/files/object_file.h"
#include "com/files/settings_file.h"
#include "com/logs/error_log.h"
#include "com/settings/application_settings.h"
#include "com/settings/application_text.h"

namespace {

class CApplicationFileDriver : public CSettingsFileDriver {
public:
    explicit CApplicationFileDriver(const ObjectFile& file)
        : CSettingsFileDriver("appli.ini", file.application), application(static_cast<u8>(file.application))
    {
        // What a file without these lines stands for.
        constexpr float CROP[] = {-4, 4, 3, -3, -16, 16, 9, -9};
        std::ranges::copy(CROP, loaded.productionCrop);
        CAppSettings::ClearAppSettings(loaded, CAppSettings::CONTENT);
    }

    ~CApplicationFileDriver() override
    {
        if (settings != nullptr && !isTaken)
            traceClose(0);
    }

    int Open(int mode, const char* name) override
    {
        traceFile(1,
                  "CApplicationFileDriver :: Open is called\n   fromLoader = %i\n   mode       = %i\n"
                  "   FileFormate= %s\n   appNr      = %i\n\n",
                  0, mode, "ASCII", application);
        settings = CDataBase::GetInstance()->GetEntry({CD_APPLICATION, application});
        if (settings != nullptr)
            return CSettingsFileDriver::Open(mode, name);
        CErrorBox::GetInstance()->WriteToLogFile("Error: Illegal appNr = %i\n", application);
        return -1;
    }
    int Read(char* block, int room) override
    {
        traceFile(1, "CApplicationFileDriver :: Read(%p,%d)\n", static_cast<void*>(block), room);
        return CSettingsFileDriver::Read(block, room);
    }
    int Write(const char* block, int length) override
    {
        traceFile(1, "\nCApplicationFileDriver :: Write\n   Buffer (size = %i):\n>>%.*s<<\n\n", length, length, block);
        return CSettingsFileDriver::Write(block, length);
    }
    int Take(int objectCount) override
    {
        isTaken = true;
        traceClose(objectCount);
        return CSettingsFileDriver::Take(objectCount);
    }

private:
    void traceClose(int objectCount) const
    {
        traceFile(1, "CApplicationFileDriver :: Close\n   fileOk = %i\n   objNr  = %i\n\n", isTaken ? 1 : 0,
                  objectCount);
    }
    std::string ownText() override { return applicationText(settings->appSet(), application); }
    TextSection ownSection(std::string_view name) override { return applicationSection(name, loaded); }
    void driveOwn() override { settings->DriveSettingsLoad(loaded); }

    const u8 application;
    CAppSettings* settings = nullptr;
    bool isTaken = false;
    TAppSet loaded{};
};

const ObjectFileType served("APPLI_MF", serveWith<CApplicationFileDriver>);

}  // namespace
