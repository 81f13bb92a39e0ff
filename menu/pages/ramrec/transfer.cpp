// The transfer pages bring clips and stills from the file server into the recorder, or the other way. All eight have the
// same rows; which of them exist depends on what goes where.
#include "menu/pages/ramrec/transfer.h"

#include "com/core/shared_numbers.h"
#include "menu/controls/questions.h"
#include "menu/pages/pages.h"
#include "panel/settings/control_panel.h"
#include "platform/io/listing.h"
#include "platform/toolkit/application.h"

#include <sys/statvfs.h>

namespace {

// Which page it is: a bit each, so that a row can stand on several of them.
enum EParmGroup {
    PG_CLIPS_USB_TO_RAM = 0x01,
    PG_CLIPS_HDD_TO_RAM = 0x02,
    PG_CLIPS_RAM_TO_SERVER = 0x04,
    PG_STILLS_USB_TO_RAM = 0x08,
    PG_STILLS_HDD_TO_RAM = 0x10,
    PG_STILLS_RAM_TO_SERVER = 0x20,
    ALL_CLIPS = 0x07,
    ALL_STILLS = 0x38,
    INTO_RAM = 0x1B,
    OUT_OF_RAM = 0x24,
};

CYMRamTransferHandler& queue() { return *CYMRamTransferHandler::GetInstance(); }
const FileServer& server() { return queue().server; }
std::string serverName() { return server().isRemote ? "hard disk" : "USB stick"; }

ZafEventType askToOverwriteFile()
{
    // He has typed a name, and reaches for the page below.
    ZafWindowObject::eventManager->SetCause(Cause::ITSELF);
    return ask(CYMDialog::DLG_YES_NO_CANCEL,
               "A file with this name already exists\non the " + serverName() + ". Do you want to overwrite it?");
}

void openKeyboard(const std::string& title, const std::string& text, CYMKeyboardClient* client)
{
    auto* const keyboard = new CYMKeyboard;
    keyboard->Init(title.c_str(), text.substr(0, LONGEST_NAME).c_str(), client, LONGEST_NAME);
    ZafWindowObject::windowManager->Add(keyboard);
}

// --- files on the server ---------------------------------------------------------------------------------------------

int s_selected[2];  // lines of clips and stills

// The first one, until the operator chooses another.
const ServerFile* selectedFile(Images images)
{
    const auto& files = serverFiles::of(images);
    int& line = s_selected[images.areStills];
    if (line != 0 || files.empty())
        return serverFiles::find(images, line);
    if (serverFiles::areRead())
        line = files.front().line;
    return &files.front();
}

template <const Images& images>
constexpr Lines filesOf{
    .count = [] { return static_cast<int>(serverFiles::of(images).size()); },
    .at = [](int row) { return Line{.value = serverFiles::lineAt(images, row)}; },
};
template <const Images& images>
constexpr Behaviour selectsFile{
    .show =
        [](Look& table, const Control&) {
            const ServerFile* const file = selectedFile(images);
            table.value = file ? file->line : -1;
        },
    .choose = [](const Control&, int line) { s_selected[images.areStills] = line; },
};

// Lines have different numbers, whether they stand for clips or stills.
const ServerFile* fileOf(const Control& control)
{
    const ServerFile* const clip = serverFiles::find(clips, control.line);
    return clip ? clip : serverFiles::find(stills, control.line);
}
template <std::string (*text)(const ServerFile&)>
constexpr Behaviour cell{.show = [](Look& look, const Control& control) {
    const ServerFile* const file = fileOf(control);
    look.text = file ? text(*file) : "";
}};
std::string rowOf(const ServerFile& file)
{
    for (const Images images : {clips, stills}) {
        const auto& files = serverFiles::of(images);
        if (const auto found = std::ranges::find(files, file.line, &ServerFile::line); found != files.end())
            return std::to_string(found - files.begin() + 1);
    }
    return "";
}
const Behaviour filePosition =
    cell<[](const ServerFile& file) { return file.id >= 0 ? std::to_string(file.id) : std::string(); }>;
constexpr Behaviour noPosition{};

template <const Images& images>
const Behaviour renamesFile{.press = [](const Control& control) { renameFile(images, control.line); }};

template <const Images& images>
constexpr Behaviour deletesFile{.press = [](const Control& control) {
    const ServerFile* const selected = serverFiles::find(images, control.line);
    if (!selected)
        return;
    const std::string name = selected->name;  // the list may change while the question stands there
    if (confirm("Do you really want to delete\n\"" + name + "\"?"))
        serverFiles::remove(images, name);
}};

void takeFileName(Images images, int line, const std::string& name)
{
    const ServerFile* const file = serverFiles::find(images, line);
    if (!file || file->name == name)
        return;
    if (server().file(images, name).empty())
        return renameFile(images, line);  // no file can have that name
    const bool isNew = io::sameName(file->name, name) || !io::exists(server().file(images, name));
    if (isNew || askToOverwriteFile() == S_DLG_YES)
        serverFiles::rename(images, line, name);
}

// --- clips and stills of the recorder --------------------------------------------------------------------------------

constexpr Lines ramClips{[] { return clips.last() + 1; }, [](int row) { return Line{.value = row}; }},
    ramStills{[] { return stills.count(); }, [](int row) { return Line{.value = row}; }};

template <const Images& images>
constexpr Behaviour renamesImage{
    .show = [](Look& button, const Control& control) { button.disabled |= !images.has(control.line); },
    .press = [](const Control& control) { renameImage(images, control.line); },
};
template <const Images& images>
constexpr Behaviour deletesImage{
    .show = [](Look& button, const Control& control) { button.disabled |= !images.has(control.line); },
    .press =
        [](const Control& control) {
            const int number = control.line;
            if (confirmsDeletion(images, number))
                toRecorder(CRamRecCommon::ClipDelete).put(images.id(number)).Send(TO_MAINFRAME_AND_MACRO);
        },
};

ChosenImage s_leaving[2]{ChosenImage(clips), ChosenImage(stills)};
template <const Images& images>
constexpr Behaviour selectsImage{
    .show = [](Look& table, const Control&) { table.value = s_leaving[images.areStills].follow(); },
    .choose = [](const Control&, int number) { s_leaving[images.areStills].choose(number); },
};

// --- one transfer ----------------------------------------------------------------------------------------------------

// Starts a transfer, or stops those that run. What the operator has typed and chosen is meant for as long as the page is
// open.
class TransferButton : public CYMButton, public Shown, protected CYMKeyboardClient {
public:
    TransferButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMButton(newControl.place.x, newControl.place.y, new ZafStringData(newControl.text), 0, nullptr, TYPE_PLAIN,
                    SIZE_90, FONT_18),
          Shown(newControl, newPage)
    {
    }
    void ButtonPressed() override { queue().IsBusy() ? queue().StopTransfer() : Begin(); }

    template <class Button>
    static constexpr Behaviour startsOrStops{.show = [](Look& button, const Control& control) {
        button.text = queue().IsBusy() ? "Stop\nTransfer" : "Start\nTransfer";
        button.disabled = !queue().IsBusy() && !Button::HasAny(control.line);
    }};

protected:
    void apply(const Look& now) override
    {
        SetText(now.text.c_str());
        SetDisabled(now.disabled);
    }
    virtual void Begin() = 0;
};

template <const Images& images>
class CYMTransferToRAMButton : public TransferButton, CYMRamTransferHandlerClient {
public:
    using TransferButton::TransferButton;
    static bool HasAny(int line) { return serverFiles::find(images, line) != nullptr; }

private:
    void Begin() override
    {
        const ServerFile* const selected = serverFiles::find(images, control.line);
        if (!selected)
            return;
        file = *selected;
        openKeyboard("Enter name to use in RAM", file.name, this);
    }
    // Clips of the SD mainframe go where it wants.
    void SetTextValue(const char* text) override
    {
        ramName = text;
        if (!io::nameOk(ramName))
            return openKeyboard("Enter name to use in RAM", file.name, this);
        slot = 0;
        if (images.areStills || isHDMainframe()) {
            const std::optional<int> chosen =
                pickImage(images.areStills ? "Select a slot for the still" : "Select a slot for the clip", images,
                          std::max(file.id, 0));
            if (!chosen)
                return;
            slot = *chosen;
        }
        Queue(false);
    }
    void Queue(bool overwrites)
    {
        queue().setItemCount(queue().filesOf(images, file.hasKey));
        queue().PutToRAM(
            {images, file.name, ramName, slot, images.areStills ? 1 : file.frames, overwrites, file.hasKey}, this);
    }
    void handleXferEvent(EXferEvent event) override
    {
        if (event == XFER_NAME_EXISTS) {
            if (confirm("A " + std::string(images.word()) +
                        " with this name already exists.\nPlease enter a different name."))
                openKeyboard("Enter name to use in RAM", ramName, this);
            return;
        }
        const ZafEventType answer = askToOverwrite();
        if (answer == S_DLG_YES)
            Queue(true);
        else if (answer == S_DLG_NO)
            SetTextValue(std::string(ramName).c_str());
    }

    ServerFile file;
    std::string ramName;
    int slot = 0;
};

template <const Images& images>
class CYMTransferToUSBButton : public TransferButton {
public:
    using TransferButton::TransferButton;
    static bool HasAny(int number) { return images.has(number); }

private:
    void Begin() override
    {
        constexpr double MEGABYTE = 1048576;
        number = control.line;
        if (!images.has(number) || !prepareDirectory(images))
            return;
        imageName = images.name(number);
        const double needed = static_cast<double>(images.size(number)) / MEGABYTE, left = spaceOn(server()).value_or(0);
        if (left > needed || left < 0)
            return openKeyboard("Enter file name", images.name(number), this);
        char text[128];
        std::snprintf(text, sizeof text,
                      "Not enough space left on %s\nEstimated space required: %.2f MB\nAvailable space: %.2f MB",
                      serverName().c_str(), needed, left);
        tell(text);
    }
    void SetTextValue(const char* text) override
    {
        const std::string name = text, path = server().file(images, name);
        if (images.name(number) != imageName)
            return;  // another one has its number by now
        if (path.empty())
            return openKeyboard("Enter file name", imageName, this);  // no file can have that name
        if (io::exists(path)) {
            const ZafEventType answer = askToOverwriteFile();
            if (answer == S_DLG_NO)
                return openKeyboard("Enter file name", name, this);
            if (answer != S_DLG_YES)
                return;
            if (isReadOnly()) {
                tell(server().isRemote ? "Couldn't overwrite existing file.\n"
                                       : "Couldn't overwrite existing file.\n"
                                         "Please check that the USB stick is not write protected.");
                return;
            }
        }
        queue().setItemCount(queue().filesOf(images, images.hasKey(number)));
        queue().GetFromRAM(images, name, number);
    }

    static bool isReadOnly()
    {
        struct statfs volume {};
        return io::statfs(server().volume(), &volume) != OK || (volume.f_flags & ST_RDONLY) != 0;
    }

    int number = 0;
    std::string imageName;
};

template <class Button>
constexpr Control transferButton(Bounds place)
{
    return own<Button>(place, "Start\nTransfer").ofLine().as(TransferButton::startsOrStops<Button>);
}

// --- status ----------------------------------------------------------------------------------------------------------

std::string statusText()
{
    const auto [state, current, failed, total] = queue().GetProgress();
    const std::string count = std::to_string(current + failed) + " of " + std::to_string(total);
    switch (state) {
    case XFER_IDLE:
        return failed > 0
                   ? "idle (transferred " + std::to_string(current) + " files, " + std::to_string(failed) + " failed)"
               : total > 1 ? "idle (transferred " + std::to_string(current) + " files)"
                           : "idle";
    case XFER_UPLOADING:
        return total > 1 ? "uploading file " + count : "uploading data";
    case XFER_DOWNLOADING:
        return total > 1 ? "downloading file " + count : "downloading data";
    default:
        return "cancelling transfer";
    }
}
constexpr Behaviour status{.show = [](Look& label, const Control&) { label.text = statusText(); }};
constexpr Behaviour spaceLeft{.show = [](Look& label, const Control&) { label.text = serverFiles::space(); }};

template <const Images& images, bool isToRAM>
constexpr Behaviour transfersMany{.press = [](const Control&) { transferMany(images, isToRAM); }};

constexpr CYMPopupElement s_popupSortBy[]{
    {"Sort by name", "Sort by name", 0, SORT_BY_NAME},
    {"Sort by position", "Sort by pos", 0, SORT_BY_POSITION},
    {},
};
constexpr Behaviour sorts{
    .show =
        [](Look& popup, const Control&) {
            popup.value = serverFiles::sortMode();
            popup.text = s_popupSortBy[popup.value].text;
        },
    .choose = [](const Control&, int mode) { serverFiles::sortBy(static_cast<ESortMode>(mode)); },
};

constexpr Parm copied(CMpControlPanel::Kw kw) { return {MOT_CPOPERAT, kw}; }

// clang-format off
constexpr Bounds TABLE{10, 30, 500, 276};
constexpr Page rows{
    .base = &CYMenuEditRamRecBase,
    .receive = {
        {copied(CMpControlPanel::FileTransfer), serverFiles::read},
        {copied(CMpControlPanel::FileTransferProgress), serverFiles::readSpace},
    },
    .controls = {
        {frame({110, 42, 520, 355}, ""), {
            {table(TABLE, filesOf<clips>).on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).as(selectsFile<clips>), clipFileColumnsHD<filePosition>},
            {table(TABLE, filesOf<clips>).on(PG_CLIPS_USB_TO_RAM).when(isSDMainframe).as(selectsFile<clips>), clipFileColumnsSD<noPosition>},
            {table(TABLE, filesOf<stills>).on(ALL_STILLS & INTO_RAM).as(selectsFile<stills>), stillFileColumns<filePosition>},
            {table(TABLE, ramClips).on(PG_CLIPS_RAM_TO_SERVER).when(isHDMainframe).as(selectsImage<clips>), clipColumnsHD},
            {table(TABLE, ramClips).on(PG_CLIPS_RAM_TO_SERVER).when(isSDMainframe).as(selectsImage<clips>), clipColumnsSD},
            {table(TABLE, ramStills).on(PG_STILLS_RAM_TO_SERVER).as(selectsImage<stills>), stillColumns},

            label({10, 8, 50}, "No.").left(),
            label({60, 8, 100}, "Clip Name").on(ALL_CLIPS).left(),
            label({60, 8, 100}, "Still Name").on(ALL_STILLS).left(),
            label({250, 8, 50}, "Frms").on(ALL_CLIPS & INTO_RAM).when(isSDMainframe).left(),
            label({200, 8, 50}, "Frms").on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).left(),
            label({250, 8, 50}, "V+K").on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).left(),
            label({360, 8, 100}, "Frames").on(PG_CLIPS_RAM_TO_SERVER).when(isSDMainframe).left(),
            label({290, 8, 70}, "Frames").on(PG_CLIPS_RAM_TO_SERVER).when(isHDMainframe).left(),
            label({360, 8, 100}, "V+K").on(PG_CLIPS_RAM_TO_SERVER).when(isHDMainframe).left(),
            label({250, 8, 50}, "V+K").on(ALL_STILLS & INTO_RAM).left(),
            label({350, 8, 100}, "V+K").on(PG_STILLS_RAM_TO_SERVER).left(),
            label({300, 8, 80}, "Format").on(INTO_RAM).left(),
            label({380, 8, 100}, "Tgt pos").on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).left(),
            label({380, 8, 100}, "Tgt pos").on(ALL_STILLS & INTO_RAM).left(),

            label({10, 312, 60}, "Status:").left(),
            label({80, 312, 230}, "").as(status).left(),
            label({320, 312, 80}, "Progress:").left(),
            label({410, 312, 90}, copied(CMpControlPanel::FileTransferProgress)).left(),
            label({10, 332, 60}, "Errors:").left(),
            label({80, 332, 230}, copied(CMpControlPanel::FileTransferError)).left(),
            label({320, 332, 80}, "Av. space:").left(),
            label({410, 332, 90}, "").on(OUT_OF_RAM).as(spaceLeft).left(),
            label({410, 332, 90}, {MOT_RAMRECCOM, CRamRecCommon::FreeMemory}).on(INTO_RAM).left(),
        }},

        event({10, 60}, "Rename\nClip", {}).on(PG_CLIPS_RAM_TO_SERVER).ofLine().as(renamesImage<clips>),
        event({10, 140}, "Delete\nClip", {}).on(PG_CLIPS_RAM_TO_SERVER).ofLine().as(deletesImage<clips>),
        transferButton<CYMTransferToUSBButton<clips>>({10, 220}).on(PG_CLIPS_RAM_TO_SERVER),
        event({10, 300}, "Multi\nTransfer", {}).on(PG_CLIPS_RAM_TO_SERVER).as(transfersMany<clips, false>),

        event({10, 60}, "Rename\nClip", {}).on(PG_CLIPS_USB_TO_RAM).when(isSDMainframe).ofLine().as(renamesFile<clips>),
        event({10, 140}, "Delete\nClip", {}).on(ALL_CLIPS & INTO_RAM).when(isSDMainframe).ofLine().as(deletesFile<clips>),
        transferButton<CYMTransferToRAMButton<clips>>({10, 220}).on(ALL_CLIPS & INTO_RAM).when(isSDMainframe),
        event({10, 300}, "Multi\nTransfer", {}).on(ALL_CLIPS & INTO_RAM).when(isSDMainframe).as(transfersMany<clips, true>),
        event({10, 20}, "Rename\nClip", {}).on(PG_CLIPS_USB_TO_RAM).when(isHDMainframe).ofLine().as(renamesFile<clips>),
        event({10, 95}, "Delete\nClip", {}).on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).ofLine().as(deletesFile<clips>),
        transferButton<CYMTransferToRAMButton<clips>>({10, 170}).on(ALL_CLIPS & INTO_RAM).when(isHDMainframe),
        event({10, 245}, "Multi\nTransfer", {}).on(ALL_CLIPS & INTO_RAM).when(isHDMainframe).as(transfersMany<clips, true>),

        event({10, 60}, "Rename\nStill", {}).on(PG_STILLS_RAM_TO_SERVER).ofLine().as(renamesImage<stills>),
        event({10, 140}, "Delete\nStill", {}).on(PG_STILLS_RAM_TO_SERVER).when(isHDMainframe).ofLine().as(deletesImage<stills>),
        transferButton<CYMTransferToUSBButton<stills>>({10, 220}).on(PG_STILLS_RAM_TO_SERVER),
        event({10, 300}, "Multi\nTransfer", {}).on(PG_STILLS_RAM_TO_SERVER).as(transfersMany<stills, false>),

        event({10, 60}, "Rename\nStill", {}).on(PG_STILLS_USB_TO_RAM).when(isSDMainframe).ofLine().as(renamesFile<stills>),
        event({10, 140}, "Delete\nStill", {}).on(ALL_STILLS & INTO_RAM).when(isSDMainframe).ofLine().as(deletesFile<stills>),
        transferButton<CYMTransferToRAMButton<stills>>({10, 220}).on(ALL_STILLS & INTO_RAM).when(isSDMainframe),
        event({10, 300}, "Multi\nTransfer", {}).on(ALL_STILLS & INTO_RAM).when(isSDMainframe).as(transfersMany<stills, true>),
        event({10, 20}, "Rename\nStill", {}).on(PG_STILLS_USB_TO_RAM).when(isHDMainframe).ofLine().as(renamesFile<stills>),
        event({10, 95}, "Delete\nStill", {}).on(ALL_STILLS & INTO_RAM).when(isHDMainframe).ofLine().as(deletesFile<stills>),
        transferButton<CYMTransferToRAMButton<stills>>({10, 170}).on(ALL_STILLS & INTO_RAM).when(isHDMainframe),
        event({10, 245}, "Multi\nTransfer", {}).on(ALL_STILLS & INTO_RAM).when(isHDMainframe).as(transfersMany<stills, true>),

        popup({10, 320}, "Sort by...").on(INTO_RAM).when(isHDMainframe).of(s_popupSortBy).as(sorts),
    },
};
// clang-format on

void selectFirst() { std::ranges::fill(s_selected, 0); }

template <bool isRemote>
void opened()
{
    queue().server = {isRemote};
    selectFirst();
    serverFiles::visit();
    // The address to copy from and to has to be that of today.
    if (isHDMainframe())
        CYMCommand(AC_READ, CRamRecCommon::ADDRESS, CRamRecCommon::IpAddr).Send(TO_MAINFRAME);
}

template <EParmGroup group, bool isRemote>
constexpr Page transferPage(int id, const char* title)
{
    return {.id = id,
            .base = &rows,
            .title = title,
            .layout = [] { return int{group}; },
            .stickChanged = isRemote ? nullptr : selectFirst,
            .opened = opened<isRemote>};
}

}  // namespace

// clang-format off
const Page CYMenuTransferClipsUSBToRAM = transferPage<PG_CLIPS_USB_TO_RAM, false>(MID_RR_CLIPS_USB_TO_RAM, "Transf. Clips USB->RAM"),
           CYMenuTransferClipsHDDToRAM = transferPage<PG_CLIPS_HDD_TO_RAM, true>(MID_RR_CLIPS_HDD_TO_RAM, "Transf. Clips HDD->RAM"),
           CYMenuTransferClipsRAMToUSB = transferPage<PG_CLIPS_RAM_TO_SERVER, false>(MID_RR_CLIPS_RAM_TO_USB, "Transf. Clips RAM->USB"),
           CYMenuTransferClipsRAMToHDD = transferPage<PG_CLIPS_RAM_TO_SERVER, true>(MID_RR_CLIPS_RAM_TO_HDD, "Transf. Clips RAM->HDD"),
           CYMenuTransferStillsUSBToRAM = transferPage<PG_STILLS_USB_TO_RAM, false>(MID_RR_STILLS_USB_TO_RAM, "Transf. Stills USB->RAM"),
           CYMenuTransferStillsHDDToRAM = transferPage<PG_STILLS_HDD_TO_RAM, true>(MID_RR_STILLS_HDD_TO_RAM, "Transf. Stills HDD->RAM"),
           CYMenuTransferStillsRAMToUSB = transferPage<PG_STILLS_RAM_TO_SERVER, false>(MID_RR_STILLS_RAM_TO_USB, "Transf. Stills RAM->USB"),
           CYMenuTransferStillsRAMToHDD = transferPage<PG_STILLS_RAM_TO_SERVER, true>(MID_RR_STILLS_RAM_TO_HDD, "Transf. Stills RAM->HDD");
// clang-format on

// clang-format off
const Behaviour fileNumber = cell<rowOf>, fileName = cell<[](const ServerFile& file) { return file.name.substr(0, LONGEST_NAME); }>,
                fileFrames = cell<[](const ServerFile& file) { return std::to_string(file.frames); }>,
                fileKey = cell<[](const ServerFile& file) { return std::string(file.hasKey ? "V+K" : ""); }>,
                fileFormat = cell<[](const ServerFile& file) { return file.standard; }>;
// clang-format on
const Behaviour fileSound{.show = [](Look& look, const Control& control) {
    const ServerFile* const file = fileOf(control);
    look.picture = file && file->audioGroups != 0 ? ReadBMPFromFile("audio.bmp", 1) : nullptr;
}};

void renameFile(Images images, int line)
{
    const ServerFile* const file = serverFiles::find(images, line);
    if (file)
        askText(images.areStills ? "Enter new still name" : "Enter new clip name", file->name.substr(0, LONGEST_NAME),
                LONGEST_NAME, [=](const char* name) { takeFileName(images, line, name); });
}

bool prepareDirectory(Images images)
{
    const std::string directory = server().directory(images);
    if (io::mkdir(directory.c_str()) == OK)
        return true;
    const std::string message = "Failed to create directory\n\"" + directory + "\"\non ";
    tell(message + (server().isRemote ? "hard disk."
                                      : "USB stick.\nPlease check that the USB stick is inserted\n"
                                        "and is not write protected."));
    return false;
}
