// The texts of settings: the application's file with the sections of objects, the panel's environment file, and the
// operator's own one. Whatever they hold, what was taken from them is written and read back as it is.

#include "com/core/tasks.h"
#include "com/settings/application_text.h"
#include "com/settings/environment_file.h"
#include "com/settings/settings_driver.h"
#include "fuzz/board.h"
#include "panel/settings/environment.h"
#include "panel/settings/personal.h"
#include "tests/com/core/all_objects.h"

#include <algorithm>

namespace {

class Reader : public CParser {
public:
    Reader(TAppSet& to, CAppSettingsDriver& newObjects) : settings(to), objects(newObjects) {}

    void read(std::string_view text)
    {
        for (std::size_t end = 0; !text.empty(); text.remove_prefix(end)) {
            end = std::min(text.find('\n'), text.size() - 1) + 1;
            ParseLine(text.substr(0, end));
        }
    }

private:
    TextSection DetectSectionKey(std::string_view name) override
    {
        const TextSection own = applicationSection(name, settings);
        return own.lines.empty() ? objects.section(name) : own;
    }

    TAppSet& settings;
    CAppSettingsDriver& objects;
};

CMpCpEnvironment* environment;
CMpCpPersonalSettings* personal;

void prepare()
{
    createSemaphores();
    createAllObjects();
    environment = CDataBase::GetInstance()->GetEntry(CMpCpEnvironment::ADDRESS);
    personal = CMpCpPersonalSettings::find();
}

// Making the text takes long, and most inputs leave nothing to write: then it is empty.
std::string applicationFrom(std::string_view text, bool isOwnText)
{
    static const TAppSet nothing{};
    TAppSet settings{};
    CAppSettingsDriver objects("appli.ini", 0);
    Reader(settings, objects).read(text);
    objects.drive();
    for (Stored<float>& edge : settings.productionCrop)
        edge = 0;  // is written with six digits
    const bool isNothing = !isOwnText && std::memcmp(&settings, &nothing, sizeof settings) == 0;
    return isNothing ? "" : applicationText(settings, 0) + objects.text();
}

void write(const char* path, std::string_view text)
{
    const io::Descriptor file(io::creat(path, O_WRONLY));
    io::write(file, text.data(), static_cast<int>(text.size()));
}

int tryText(const u8* data, std::size_t size)
{
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    const std::string once = applicationFrom(text, false);
    if (const std::string twice = once.empty() ? "" : applicationFrom(once, true); twice != once) {
        const auto place = static_cast<std::size_t>(std::ranges::mismatch(once, twice).in1 - once.begin());
        std::fprintf(stderr, "not the same from byte %zu on: %s\n", place, once.substr(place, 40).c_str());
        std::abort();
    }

    write("/ramdisk/envir_cp.ini", text);
    InvalidateEnvironmentCache();
    environment->InitEnvironmentSettings();
    if (!wrongValues(*environment).empty())
        std::abort();
    personal->ReadFromFile("/ramdisk/envir_cp.ini");
    return 0;
}

}  // namespace

int main(int argc, char** argv) { return fuzzOnBoard(argc, argv, prepare, tryText); }
