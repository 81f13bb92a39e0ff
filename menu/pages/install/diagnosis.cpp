// The devices on the network, and the errors that each has written down.
#include "com/system/diagnosis.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/install/install.h"
#include "menu/pages/install/text_file.h"
#include "menu/pages/pages.h"
#include "menu/widgets/drawing.h"
#include "menu/widgets/text_box.h"
#include "platform/kernel/job.h"

namespace {

// --- devices: this panel, then mainframes and other panels ---

bool isShown(const TDEVICE_INFO& device)
{
    return device.genericType != DEV_UNKNOWN && device.genericType != DEV_SIDE_PANEL &&
           device.genericType != DEV_MODULE;
}

// The result is never empty: this panel comes first without being asked for its type, and a blank
// entry stands in while the table doesn't know it. selectedDevice() relies on this when it takes
// the front one.
std::vector<TDEVICE_INFO> devices()
{
    const CDeviceTable& table = *CDeviceTable::GetInstance();
    // The entries are copied under the lock, so that callers can use the list after it is
    // released.
    const ModelLock lock;
    std::vector<TDEVICE_INFO> shown{table.GetDeviceInfo(table.GetMyIpAddr()).value_or(TDEVICE_INFO{})};
    for (const TDEVICE_INFO& device : table.GetDevices())
        if (isShown(device))
            shown.push_back(device);
    return shown;
}

u32 selected = 0;  // its address; this panel until the operator selects another one
void forgetErrors();

TDEVICE_INFO selectedDevice()
{
    const std::vector<TDEVICE_INFO> all = devices();
    const auto found = std::ranges::find(all, selected, &TDEVICE_INFO::ipAddr);
    // An address that isn't listed leads to this panel, be it the initial 0 or that of a device
    // that has gone. `selected` keeps its value, so such a device is the selected one again when
    // it comes back.
    return found == all.end() ? all.front() : *found;
}

// A line is known by its device's address, which the cells get back as control.line. An address
// with the top bit set becomes a negative int, so both sides of a comparison need the same cast.
std::vector<Line> lines()
{
    std::vector<Line> all;
    for (const TDEVICE_INFO& device : devices())
        all.push_back({.value = static_cast<int>(device.ipAddr)});
    return all;
}
// The line shown as selected comes from selectedDevice() and not from `selected`, so it moves to
// this panel when the chosen device is gone.
constexpr Behaviour selects{
    .show = [](Look& look, const Control&) { look.value = static_cast<int>(selectedDevice().ipAddr); },
    .choose =
        [](const Control&, int device) {
            selected = static_cast<u32>(device);
            forgetErrors();
        },
};

// Each cell searches a fresh list, as the device may have gone since the lines were made; its
// cells are then blank.
std::optional<TDEVICE_INFO> deviceOf(const Control& control)
{
    for (const TDEVICE_INFO& device : devices())
        if (static_cast<int>(device.ipAddr) == control.line)
            return device;
    return {};
}

// Errors go before the kind of device: one fatal error among several gives the red sign, and the
// picture of a panel or frame appears only when there are none. Null leaves the cell without a
// picture.
const char* pictureOf(const TDEVICE_INFO& device)
{
    const auto errors = CDeviceTable::GetInstance()->GetDeviceErrorCount(device.ipAddr);
    if (errors.all > 0)
        return errors.fatal > 0 ? "warningRed.bmp" : "warning.bmp";
    // These are the codes that typeOf() calls PX-Norvex, PX-Norvex-2 and PX-Norvex-3; the other PX
    // types get no picture.
    const bool isPanel = device.devType == 0x1A || device.devType == 0x1E || device.devType == 0x1F;
    const bool isFrame = device.genericType == DEV_NORVEX_SD || device.genericType == DEV_NORVEX_HD;
    return isPanel ? "panel.bmp" : isFrame ? "frame.bmp" : nullptr;
}
constexpr Behaviour state{.show = [](Look& cell, const Control& control) {
    const auto device = deviceOf(control);
    const char* const name = device ? pictureOf(*device) : nullptr;
    cell.picture = name ? ReadBMPFromFile(name, 1) : nullptr;
}};
constexpr Behaviour name{.show = [](Look& cell, const Control& control) {
    const auto device = deviceOf(control);
    cell.text = device ? device->devName : "";
}};

// --- the selected one ---

const char* typeOf(u8 rawType)
{
    // clang-format off
    static constexpr struct { u8 first; std::array<const char*, 16> names; } TYPES[]{
        {0x00, {"VQ70-4", "VQ70-1", "VQ70-2", "VQ70-3"}},
        {0x10, {"PX-C/32", "PX-C/24", "PX-CLX", "PX-CL (unknown)", "PX-BLX", "PX-B", "PX-ALX (unknown)", "PX-A", "PX-AS",
                "PX-ASLX (unknown)", "PX-Norvex", nullptr, "PX-JMK", nullptr, "PX-Norvex-2", "PX-Norvex-3"}},
        {0x30, {"Sidepanel"}},
        {0x40, {"TRQ", "RSE"}},
        {0x50, {"Quelto/HD-4", "Quelto/HD-1", "Quelto/HD-2", "Quelto/HD-3"}},
        {0x60, {"Quelto-4", "Quelto-1", "Quelto-2", "Quelto-3"}},
        {0x70, {"NorvexSD-4", "NorvexSD-1", "NorvexSD-2", "NorvexSD-3"}},
        {0x80, {"NorvexHD-4", "NorvexHD-1", "NorvexHD-2", "NorvexHD-3"}},
    };
    // clang-format on
    for (const auto& [first, names] : TYPES)
        if ((rawType & 0xF0) == first && names[rawType & 0x0F])
            return names[rawType & 0x0F];
    // Reached by a type whose upper half has no row, such as 0x20, and by a gap within a row: 0x1B
    // finds the row of 0x10, but its entry 11 is null. Names left out at the end of a row are null
    // too, so 0x74 also ends here.
    return "unknown";
}

constexpr Behaviour ownName{.show = [](Look& look, const Control&) { look.text = selectedDevice().devName; }};
constexpr Behaviour type{.show = [](Look& look, const Control&) { look.text = typeOf(selectedDevice().devType); }};
constexpr Behaviour address{.show = [](Look& look, const Control&) { look.text = dotted(selectedDevice().ipAddr); }};

// Only the mainframe and this panel let their diagnosis be set up here.
enum { ANY_DEVICE = 1, MAINFRAME = 2, THIS_PANEL = 4 };
// The page takes this as its layout. The values are single bits, so that on(MAINFRAME |
// THIS_PANEL) holds for either; with ANY_DEVICE none of the trap controls applies.
int deviceNow()
{
    const u32 device = selectedDevice().ipAddr;
    return device == CIPAddress::GetInstance()->MyMFAddress()     ? MAINFRAME
           : device == CDeviceTable::GetInstance()->GetMyIpAddr() ? THIS_PANEL
                                                                  : ANY_DEVICE;
}

// --- its errors ---

struct Errors {
    // Device and count together tell which state the text belongs to; when either differs from
    // what is asked for, the text isn't used.
    u32 device = 0;
    int count = 0;
    std::string text;
    bool isOld = false;  // shown until the new text has come
};
Errors known;  // under the model mutex, as is the next one
// There is one fetch at a time. A wish that comes meanwhile isn't queued: errorsOf() finds it out
// by itself when it is called after the answer.
bool isFetching = false;

// A device that didn't answer may do so when the operator comes back to it.
void forgetErrors()
{
    const ModelLock lock;
    // A fetch that is under way isn't stopped and still stores its answer here. If that is for
    // another device than the one now selected, errorsOf() doesn't match it and asks again.
    known = {};
}
// There may be as many as before, but others.
void fetchAnew()
{
    const ModelLock lock;
    // Device, count and text stay, so errorsOf() can go on returning the old text; clearing them
    // would leave the box empty meanwhile.
    known.isOld = true;
}

std::string fetchErrors(u32 device)
{
    const auto text = fetchText(device, "/ramdisk/error.txt", "/errtxt/error.txt");
    // A failure is stored like any other text. So a silent device isn't asked again at each
    // update, but only after a new selection, a change of its count or a call of fetchAnew().
    return !text ? "failed to get error file" : text->empty() ? "none" : *text;
}

void selectThisPanel()
{
    selected = 0;
    forgetErrors();
}

// A device may take long to answer, and the menu goes on meanwhile. Empty until it has.
std::string errorsOf(u32 device, int count)
{
    // Held while comparing and starting the task, but not while the device is asked: the task
    // takes it only once it has the text, so a slow device doesn't block the model.
    const ModelLock lock;
    const bool isKnown = known.device == device && known.count == count;
    if (!isFetching && (!isKnown || known.isOld)) {
        known.isOld = false;  // until they change again, which may be before the device has answered
        // A task that couldn't be started must leave this false, or no later call would start one.
        isFetching = taskSpawnJob("tYMenuErrors", 200, 0x4000, [device, count] {
                         std::string text = fetchErrors(device);
                         const ModelLock answered;
                         // The old isOld is read before the assignment replaces it, so a change
                         // reported during the fetch leads to another one. The count is the one
                         // from the start: if it was 3 then and is 4 now, the text doesn't match
                         // and is fetched again.
                         known = {device, count, std::move(text), known.isOld};
                         isFetching = false;
                         semGive(semBSignalMenu);
                     }) != ERROR;
    }
    return isKnown ? known.text : "";
}

// A text box that the page updates like its other controls. Its update() is also what sets the
// fetching going, through errorsOf(), and what picks up the answer later.
class ErrorText : public CYMText, public Shown {
public:
    ErrorText(const Control& newControl, CYMMOMenu& newPage)
        : CYMText(newControl.place.x, newControl.place.y, newControl.place.width, newControl.place.height, "", -1),
          Shown(newControl, newPage)
    {
    }
    void update() override
    {
        const TDEVICE_INFO device = selectedDevice();
        const int count = CDeviceTable::GetInstance()->GetDeviceErrorCount(device.ipAddr).all;
        // A device without errors isn't asked at all. "n/a" is for this panel when isShown()
        // refuses its type, since devices() lists it all the same.
        Look now{.text = count == 0 ? "none" : isShown(device) ? errorsOf(device.ipAddr, count) : "n/a"};
        if (now != look)
            apply(look = now);
    }

protected:
    void apply(const Look& now) override { SetText(now.text.c_str()); }
};

// clang-format off
#define TRAP(kw, who) Parm{MOT_DIAGNOSE, CDiagnoseBase::kw, (who) == MAINFRAME ? u8{4} : u8{5}}
// Both sets lie at the same place, each bound to its own parameters, and on() lets the one apply
// that fits the selected device. A label's parameter thus needn't change with the selection.
#define TRAP_LABELS(who)                                                                             \
    label({155, 65, 150}, TRAP(TrapTargetIPAddress, who)).left().on(who),                            \
    label({155, 85, 150}, TRAP(TrapTargetCommunity, who)).left().on(who)
#define TRAP_BUTTONS(who)                                                                            \
    text({365, 405}, "Modify\nTrap IP", "Set Obvara Trap Target IP Address", TRAP(TrapTargetIPAddress, who)).on(who), \
    text({455, 405}, "Modify\nTrap Comm.", "Set Obvara Trap Target Community", TRAP(TrapTargetCommunity, who)).small().on(who), \
    toggle({545, 405}, "Diagn\nEnable", TRAP(DiagnosisEnable, who)).on(who)

}  // namespace

// A Diagnostics change of the mainframe or of this panel calls for a new text even if the count is
// the same, whichever device is selected. For other devices only a new count or a new selection
// does.
const Page CYMenuInstallDiagnosis{
    .id = MID_INSTALL_DIAGNOSIS,
    .base = &CYMenuInstallBase,
    .title = "Diagnosis",
    .layout = deviceNow,
    .opened = selectThisPanel,
    .receive = {{TRAP(Diagnostics, MAINFRAME), fetchAnew}, {TRAP(Diagnostics, THIS_PANEL), fetchAnew}},
    .controls = {
        {frame({10, 42, 295, 353}, ""), {
            {table({10, 8, 275, 336}, listed<lines>).as(selects), {picture({0, 0, 30}).as(state), label({30, 0, 170}, "").as(name)}},
        }},
        {frame({315, 42, 315, 353}, ""), {
            label({10, 5, 105}, "Dev Name").left(),
            label({125, 5, 180}, "").left().as(ownName),
            label({10, 25, 105}, "Dev Type").left(),
            label({125, 25, 180}, "").left().as(type),
            label({10, 45, 105}, "IP Address").left(),
            label({125, 45, 180}, "").left().as(address),
            label({10, 65, 135}, "Obvr Trp IP").left().on(MAINFRAME | THIS_PANEL),
            label({10, 85, 135}, "Obvr Trp Comm.").left().on(MAINFRAME | THIS_PANEL),
            TRAP_LABELS(MAINFRAME), TRAP_LABELS(THIS_PANEL),
            label({10, 105, 105}, "Errors:").left(),
            own<ErrorText>({10, 125, 295, 220}),
        }},
        TRAP_BUTTONS(MAINFRAME), TRAP_BUTTONS(THIS_PANEL),
    },
};
#undef TRAP
#undef TRAP_LABELS
#undef TRAP_BUTTONS
