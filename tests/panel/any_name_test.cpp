// Whatever gets a name is found under it after the next start, and with the next application that is loaded. A name that
// couldn't lead back is refused.
//
//     SEED=7 ROUNDS=5000 ./test -R AnyName      other names

#include "com/core/text.h"
#include "com/files/archive.h"
#include "panel/memory/macros.h"
#include "panel/remote/satellite_panel.h"
#include "platform/board/settings.h"
#include "platform/board/snmp.h"
#include "platform/io/file_set.h"
#include "tests/panel/panel_objects.h"
#include "tests/panel/random_hands.h"

#include <set>

namespace {

struct Named {
    const char* what;
    bool (*give)(const std::string& name);
    std::string (*found)(const std::string& name);  // afterwards; the same name when all is well
};

// An application brings all files of a directory, and no others stay.
void goWithAnApplication(const char* directory)
{
    std::string archive = packArchive(directory);
    EXPECT_TRUE(
        unpackArchive({reinterpret_cast<const u8*>(archive.data()), archive.size()}, directory, io::Others::go));
}

bool giveScript(const std::string& name)
{
    io::removeTree(CSatPanel::DIRECTORY);
    return CSatPanel::find()->SaveLearned(name, "Studio 1", "");
}
std::string findScript(const std::string& name)
{
    CSatPanel& panel = *CSatPanel::find();
    const std::string script(textIn(panel.record<TAppSatPanel>().script));
    if (std::ranges::count(panel.scripts(), script) == 0)
        return "none at the next start";
    goWithAnApplication(CSatPanel::DIRECTORY);
    panel.RefreshMacroList();
    return std::ranges::count(panel.scripts(), script) != 0 ? name : "none after the next application";
}

constexpr int MACRO = 3;
bool giveMacro(const std::string& name)
{
    CMaKEMemo& macros = *CMaKEMemo::GetInstance();
    macros.ActivateRecorder(MACRO, CMaKEMemo::BEGIN);
    macros.ActivateRecorder(MACRO, CMaKEMemo::END);
    return macros.Rename(MACRO, name) == OK;
}
std::string findMacro(const std::string&)
{
    goWithAnApplication(CMaKEMemo::DIRECTORY);
    CMaKEMemo::GetInstance()->InitButtons();
    return std::string(CMaKEMemo::GetInstance()->GetMaKEMemoName(MACRO));
}

// A setting of the board, which is read anew at its next start. Blanks at the ends are none of a text's.
template <int (*set)(const char*)>
bool giveSetting(const std::string& text)
{
    return text.starts_with(' ') || text.ends_with(' ') || set(text.c_str()) == OK;
}
template <int (*get)(char*, int), int size>
std::string findSetting(const std::string& text)
{
    board::settings().open(io::hostPath("/flash0") + "/../board.ini");
    char found[size];
    return text.starts_with(' ') || text.ends_with(' ') || get(found, size) != OK ? text : found;
}

constexpr Named ALL[] = {
    {"learned keys", giveScript, findScript},
    {"a macro", giveMacro, findMacro},
    {"the panel", giveSetting<sysDeviceNameSet>, findSetting<sysDeviceNameGet, 32>},
    {"its contact", giveSetting<sysSNMPContactSet>, findSetting<sysSNMPContactGet, 128>},
    {"its location", giveSetting<sysSNMPLocationSet>, findSetting<sysSNMPLocationGet, 128>},
};

class AnyName : public PanelTest {
protected:
    std::string anyName()
    {
        constexpr std::string_view PARTS[] = {"a", "7", "-", " ",  "%s", ";",    "#",  "'", "B",
                                              "=", "[", "]", "\"", "%d", "\xFC", "..", "/", "\\n"};
        const std::size_t some = 1 + chance() % std::size(PARTS), length = 1 + chance() % (chance() % 4 == 0 ? 140 : 8);
        std::string name;
        while (name.size() < length)
            name += PARTS[chance() % some];
        return name;
    }

    static std::string faultOf(const Named& named, const std::string& name)
    {
        taskDelay(1);
        if (!named.give(name))
            return {};
        const std::string found = named.found(name);
        return found == name ? "" : found;
    }

    // Without all that doesn't matter.
    static std::string shortest(const Named& named, std::string name)
    {
        for (std::size_t i = 0; i < name.size();) {
            std::string less = name;
            less.erase(i, 1);
            if (!less.empty() && !faultOf(named, less).empty())
                name = less;
            else
                ++i;
        }
        return name;
    }

    std::mt19937 chance{static_cast<unsigned>(setting("SEED", 1))};
};

}  // namespace

TEST_F(AnyName, LeadsBackToWhatHasIt)
{
    runPanel([&] {
        std::set<std::pair<const char*, std::size_t>> known;
        for (int round = setting("ROUNDS", 50); round > 0; --round)
            for (const Named& named : ALL) {
                const std::string name = anyName();
                if (faultOf(named, name).empty())
                    continue;
                const std::string brief = shortest(named, name);
                if (known.emplace(named.what, brief.size()).second)
                    ADD_FAILURE() << named.what << ": " << testing::PrintToString(brief) << " leads to "
                                  << testing::PrintToString(faultOf(named, brief));
            }
    });
}
