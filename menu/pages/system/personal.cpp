#include "panel/settings/personal.h"
#include "com/core/panel.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/pages.h"
#include "menu/widgets/dialog.h"
#include "menu/widgets/host.h"
#include "panel/hardware/model.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

namespace {

using Settings = CMpCpPersonalSettings;
constexpr Parm setting(Settings::Kw kw) { return {MOT_CPPERS, kw}; }

// The displays that can be set depend on the panel's model and on the logic in its first switch board.
enum Displays : int { LCD_ONLY = 1, TFT = 2, TWO_LCDS = 4, TFT_AND_LCDS = 8 };
int displaysNow()
{
    constexpr int LOGIC_WITH_TFT = 0x3B8;
    int logic = 0;
    const bool hasTft =
        !panelKeys().has.lcdScreen || (sysSwitchboardFirmwareGet(0, &logic, 0, 0, 0) == OK && logic == LOGIC_WITH_TFT);
    if (!panelKeys().has.names)
        return hasTft ? TFT : LCD_ONLY;
    return hasTft ? TFT_AND_LCDS : TWO_LCDS;
}

constexpr Behaviour onlyAmericanized{
    .show = [](Look& look, const Control&) { look.disabled |= !CSystem::GetInstance()->IsAmericanizedTMem(); },
};

// --- a copy on the stick ---

constexpr const char *FOLDER = "/bd/personal", *NAME = "CPPersonal.ini", *PATH = "/bd/personal/CPPersonal.ini";

void showAnew()
{
    if (CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoDialogDelayed(MID_PERSONAL, BY_PANEL);
}

constexpr Behaviour loads{
    .show = [](Look& look, const Control&) { look.disabled = !stick::isPlugged() || !io::exists(PATH); },
    .press =
        [](const Control&) {
            const ModelLock lock;
            if (Settings* const settings = Settings::find(); settings && io::exists(PATH))
                settings->ReadFromFile(PATH);
            showAnew();
        },
};
constexpr Behaviour saves{
    .show = [](Look& look, const Control&) { look.disabled = !stick::isPlugged(); },
    .press =
        [](const Control&) {
            const Settings* const settings = Settings::find();
            if (!settings || (io::exists(PATH) && !stick::mayOverwrite(NAME)))
                return;
            if (!io::exists(FOLDER))
                io::mkdir(FOLDER);
            if (!settings->WriteToFile(PATH))
                tell("Failed to write to \"" + std::string(NAME) + "\"");
            showAnew();
        },
};

}  // namespace

// clang-format off
const Page CYMenuPersonal{
    .id = MID_PERSONAL,
    .title = "Personal Settings (Panel)",
    .layout = displaysNow,
    .controls = {
        {frame({10, 10, 110, 100}, "XBar Tally"), {popup({10, 4}, "Select XBar Tally Mode", setting(Settings::OnAirHighlightMode))}},
        {frame({130, 10, 110, 100}, "Shift Mode"), {popup({10, 4}, "Select Shift Button Mode", setting(Settings::MomentaryMode))}},
        {frame({10, 120, 220, 120}, "Macro Attachments"), {
            toggle({10, 24}, "Attach\nBlinking", setting(Settings::MaKEMemoAttachmentBlinking)),
            label({120, 4, 90}, "Play Mode"),
            popup({120, 24}, "Select Macro Attachment Play Mode", setting(Settings::MaKEMemoAttachmentPlayMode)),
        }},
        toggle({20, 250}, "Async\nBlinking", setting(Settings::EnableAsync)),
        {frame({10, 330, 110, 100}, "Edit Mode"), {
            toggle({10, 4}, "Confirm\nSave", setting(Settings::AskEditModeLeaveAMM)).as(onlyAmericanized),
        }},
        {frame({130, 330, 210, 100}, "Load/Save Personal Data"), {
            event({10, 4}, "Load", {}).as(loads),
            event({110, 4}, "Save", {}).as(saves),
        }},

        // --- what the digipots set ---
        {frame({240, 120, 200, 90}, "").on(LCD_ONLY | TWO_LCDS), {
            {group({120, 15}, 0).on(LCD_ONLY), {
                line({5, 18, 110}, "Digipot Speed", setting(Settings::DigipotGain)),
                line({5, 36, 110}, "LCD backlight", setting(Settings::LCDBacklightIntensity)),
                line({5, 54, 110}, "Lowlight", setting(Settings::LowLight)).small(),
            }},
            {group({120, 5}, 0).on(TWO_LCDS), {
                line({5, 8, 110}, "Digipot Speed", setting(Settings::DigipotGain)),
                line({5, 26, 110}, "LCD backlight", setting(Settings::LCDBacklightIntensity)),
                line({5, 44, 110}, "LCD contrast", setting(Settings::LCDContrast)),
                line({5, 62, 110}, "MLCD contrast", setting(Settings::MLCDContrast)),
            }},
        }},
        {frame({240, 120, 200, 130}, "").on(TFT | TFT_AND_LCDS), {
            {group({120, 5}, 0), {
                line({5, 8, 110}, "Digipot Speed", setting(Settings::DigipotGain)),
                line({5, 26, 110}, "TFT backlight", setting(Settings::TFTBacklightIntensity)),
            }},
            {group({120, 60}, 1), {
                line({5, 63, 110}, "LCD backlight", setting(Settings::LCDBacklightIntensity)),
                line({5, 81, 110}, "LCD contrast", setting(Settings::LCDContrast)),
                line({5, 99, 110}, "Lowlight", setting(Settings::LowLight)).small().on(TFT),
                line({5, 99, 110}, "MLCD contrast", setting(Settings::MLCDContrast)).on(TFT_AND_LCDS),
            }},
        }},
    },
};
