// Applications that people carry on a USB stick: the running one is saved there, others are loaded.
#include "com/files/application_control.h"
#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/settings/application_settings.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/questions.h"
#include "menu/pages/config/config.h"
#include "menu/pages/config/device_addresses.h"
#include "menu/pages/pages.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"
#include "panel/settings/application_store.h"
#include "platform/graphics/font.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/toolkit/application.h"

#include <algorithm>

namespace {

using Store = CAppArchiveCPStoreSupport;

constexpr const char* FOLDER = "/bd/appli";
constexpr TCmdDestObj STORE = CAppArchiveCPStoreSupport::ADDRESS, CONTROL = CAppControl::ADDRESS;

constexpr Parm name{MOT_APPSET, CAppSettings::ApplicationName};
constexpr Parm report(CAppControl::Kw kw) { return {MOT_MFENV, kw, CONTROL.co}; }
constexpr Parm renaming{.type = MOT_CPENV, .kw = Store::RenameApplication, .co = STORE.co, .cd = STORE.cd};

void send(Store::Kw kw, std::string_view text, std::string_view more = {})
{
    CYMCommand command(AC_SET_ABSOLUTE, STORE, kw);
    command.appendString(text);
    if (!more.empty())
        command.appendString(more);
    command.Send(TO_SELF);
}

// --- what is on the stick ---

std::vector<std::string> applications;
std::string selected;
bool isBusy = false;  // with storing, loading or deleting one

std::string first() { return applications.empty() ? "" : applications.front(); }
void list()
{
    const Store* const store = CDataBase::GetInstance()->GetEntry(STORE);
    applications = store->storedApplications();
    if (selected.empty())
        selected = first();
}
void useStick()
{
    send(Store::SetApplicationBase, FOLDER);
    list();
    if (std::ranges::count(applications, selected) == 0)  // it is another stick
        selected = first();
}

// Each name has a line for good: the list is sorted anew whenever one comes or gets another name.
std::vector<std::string> named;
int lineOf(const std::string& application)
{
    const auto found = std::ranges::find(named, application);
    const auto line = static_cast<int>(found - named.begin());
    if (found == named.end())
        named.push_back(application);
    return line;
}

std::vector<Line> linesNow()
{
    std::vector<Line> lines;
    for (const std::string& application : applications)
        lines.push_back({.value = lineOf(application)});
    return lines;
}
constexpr Behaviour selects{
    .show =
        [](Look& table, const Control&) {
            table.value = std::ranges::count(applications, selected) > 0 ? lineOf(selected) : NO_LINE;
        },
    .choose = [](const Control&, int line) { selected = named[static_cast<std::size_t>(line)]; },
};
constexpr Behaviour names{
    .show = [](Look& cell,
               const Control& control) { cell.text = fromUtf8(named[static_cast<std::size_t>(control.line)]); },
};

void ifPlugged(Look& button, const Control&) { button.disabled |= isBusy || !stick::isPlugged(); }

// --- how it goes on: nine lines with the newest reports, the last one at the bottom ---

CAppControl& reports()
{
    CAppControl* const control = CDataBase::GetInstance()->GetEntry(CONTROL);
    return *control;
}
void clearReports()
{
    const ModelLock lock;
    reports().ClearAppLoadMessages();
}

template <int above>  // the last line
constexpr Behaviour progress{.show = [](Look& line, const Control&) {
    constexpr int LINES = 9;
    constexpr std::size_t LONGEST = 25;
    const ModelLock lock;
    const int emptyLines = std::max(LINES - reports().GetAppLoadMessageCount(), 0);
    line.text = reports().GetAppLoadMessage(above - emptyLines).substr(0, LONGEST);
}};

bool isUnderWay()
{
    const ModelLock lock;
    return !reports().HasEnded();
}
void follow()
{
    isBusy = isUnderWay();
    if (!isBusy)
        list();
}
// The page goes while the panel attaches anew, as another panel's load makes it do, and misses what is told meanwhile.
void catchUp()
{
    if (isBusy)
        follow();
}

// --- save ---

bool hasRoom()
{
    constexpr double LEAST = 10 << 20;
    struct statfs disk {};
    return io::statfs(FOLDER, &disk) == OK &&
           static_cast<double>(disk.f_bsize) * static_cast<double>(disk.f_bavail) > LEAST;
}

bool mayReplace()
{
    // He has just touched OK, and may do so once more.
    ZafWindowObject::eventManager->SetCause(Cause::ITSELF);
    return confirm("An application with this name already exists\non the USB stick. Do you want to overwrite it?");
}

void saveAs(const std::string& newName)
{
    clearReports();
    if (!hasRoom())
        return tell("Not enough space left on USB stick\n(less than 10 MB)");
    if (io::exists(std::string(FOLDER) + '/' + newName) && !mayReplace())
        return;
    send(Store::SetApplicationBase, FOLDER);
    send(Store::StoreApplication, newName);
    isBusy = true;
}

// Again when it can't be the name of a directory.
void askName(const char* title, const std::string& present, const std::function<void(const std::string&)>& then)
{
    constexpr int LONGEST = 31;  // that a panel stores
    askText(title, present, LONGEST, [=](const char* text) {
        const std::string typed = text;
        if (Store::isNewName(typed))
            return then(typed);
        tell("Please enter an application name!");
        askName(title, typed, then);
    });
}

constexpr const char* SAVE_AS = "Enter application name";
constexpr Behaviour saves{
    .show = ifPlugged,
    .press =
        [](const Control&) {
            if (!confirm("Do you really want to save the Application?"))
                return;
            const std::string present = CYMParameter(name).GetTextValue();
            Store::isNewName(present) ? saveAs(present) : askName(SAVE_AS, present, saveAs);
        },
};
constexpr Behaviour savesAs{
    .show = ifPlugged,
    .press = [](const Control&) { askName(SAVE_AS, CYMParameter(name).GetTextValue(), saveAs); },
};

// --- use what is there ---

constexpr Behaviour loads{
    .show = ifPlugged,
    .press =
        [](const Control&) {
            const std::string chosen = selected;
            if (!confirm("Do you really want to load this Application?"))
                return;
            clearReports();
            send(Store::LoadApplication, chosen);
        },
};

constexpr Behaviour deletes{
    .show = ifPlugged,
    .press =
        [](const Control&) {
            const std::string chosen = selected;
            if (!confirm("Do you really want to delete this Application?"))
                return;
            send(Store::DeleteApplication, chosen);
            isBusy = true;
        },
};

constexpr Behaviour renames{
    .show = ifPlugged,
    .press =
        [](const Control&) {
            const std::string renamed = selected;
            askName("Enter new application name", fromUtf8(renamed), [=](const std::string& newName) {
                send(Store::RenameApplication, renamed, newName);
                if (std::ranges::count(applications, newName) == 0)  // else that is another one, and keeps its name
                    selected = newName;
            });
        },
};

constexpr Behaviour editsDevices{
    .show = ifPlugged,
    .press = [](const Control&) { editDeviceAddresses(std::string(FOLDER) + '/' + selected + "/devices.ini"); },
};

}  // namespace

// clang-format off
const Page CYMenuConfigAppCtrl{
    .id = MID_CONFIG_APPLI_CONTROL,
    .base = &CYMenuConfigBase,
    .title = "Application Control",
    .stickChanged = useStick,
    .asks = catchUp,
    .opened = [] { isBusy = false; selected.clear(); useStick(); },
    .receive = {
        {report(CAppControl::LoadAppliReady), follow},
        {report(CAppControl::DeleteAppliReady), follow},
        {report(CAppControl::StoreAppliReady), follow},
        {report(CAppControl::LoadAppliInProc), follow},
        {report(CAppControl::DeleteAppliInProc), follow},
        {report(CAppControl::StoreAppliInProc), follow},
        {renaming, list},
    },
    .controls = {
        {frame({10, 42, 210, 130}, "Current Application"), {
            label({10, 5, 50}, "Name:").left(),
            label({60, 5, 140}, name).left(),
            event({10, 30}, "Save", {}).as(saves),
            event({110, 30}, "Save\nAs", {}).as(savesAs),
        }},
        {frame({230, 42, 400, 355}, "Available Applications"), {
            {table({10, 5, 380, 240}, listed<linesNow>).as(selects), {label({0, 0, 305}, "").as(names)}},
            event({8, 255}, "Load", {}).ofLine().as(loads),
            event({106, 255}, "Rename", {}).ofLine().as(renames),
            event({204, 255}, "Delete", {}).ofLine().as(deletes),
            event({302, 255}, "Edit\nDevices", {}).ofLine().as(editsDevices),
        }},
        {frame({10, 182, 210, 215}, "Status"), {
            label({10, 5, 190}, "").left().as(progress<8>),
            label({10, 25, 190}, "").left().as(progress<7>),
            label({10, 45, 190}, "").left().as(progress<6>),
            label({10, 65, 190}, "").left().as(progress<5>),
            label({10, 85, 190}, "").left().as(progress<4>),
            label({10, 105, 190}, "").left().as(progress<3>),
            label({10, 125, 190}, "").left().as(progress<2>),
            label({10, 145, 190}, "").left().as(progress<1>),
            label({10, 165, 190}, "").left().as(progress<0>),
        }},
    },
};
