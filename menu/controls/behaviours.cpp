/*
 * Supplies what pages share: dialogs that pick a value, and behaviours that their controls refer
 * to. A `show` fills the Look of a control from its parameter or from the object worked on, and a
 * `press` changes the parameter, the page or the files of the environment. The choice of an object
 * is kept outside, by workedOn() and workOn(), so pages that use the same kind agree on it. Page
 * changes go through CYMMenuHost::s_host and do nothing while there is no host.
 */
#include "menu/controls/behaviours.h"

#include "com/model/keyer.h"
#include "com/model/wipe.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "installation/master/config_master.h"
#include "menu/controls/kinds.h"
#include "menu/params/enum_table.h"
#include "menu/runtime/changes.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"
#include "menu/widgets/host.h"
#include "menu/widgets/popup.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

std::optional<int> pick(const std::string& title, Choices offered, std::optional<int> selected)
{
    CYMEnumSelectDlg dialog(title.c_str(), offered.Elements());
    if (selected)
        dialog.table().SetSelectedValue(*selected);
    // OK with no line selected counts as a cancel.
    const bool isChosen = dialog.Control() == S_DLG_OK && dialog.table().HasSelected();
    return isChosen ? std::optional(dialog.table().GetSelectedValue()) : std::nullopt;
}

namespace {

// Shows the lines as they are now, whatever happens meanwhile.
class LineQuestion : public CYMDialogBase, CYMSubscriber {
public:
    LineQuestion(const char* title, const Item& lines, int selected) : CYMDialogBase(10, 10, 620, 460, title)
    {
        AddOkAndCancel();
        Add(table = new LinesTable(lines));
        table->Select(selected);
        // Comes last, since from now on a change can call receiveAd(), which needs `table`.
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }

    std::optional<int> Ask()
    {
        const bool isConfirmed = Control() == S_DLG_OK && table->HasSelected();
        // Read after the dialog has closed, so the row is looked up in the lines as they were last
        // refreshed.
        return isConfirmed ? std::optional(table->At(table->GetSelection()).value) : std::nullopt;
    }

private:
    void receiveAd(EPublisherType, unsigned) override { table->LookAgain(); }

    LinesTable* table;
};

}  // namespace

std::optional<int> pickLine(const std::string& title, const Item& table, int selected)
{
    return LineQuestion(title.c_str(), table, selected).Ask();
}

void showWorkedOn(Look& look, const Control& control, Last kind)
{
    look.value = workedOn(kind);
    // Only a button of Kind::choice lights up here: with object 5 worked on, the one whose number
    // is 5.
    look.pressed = control.kind == Kind::choice && look.value == control.number;
    Choices made;
    const bool hasOwn = control.choices || control.makeChoices;
    if (const CYMPopupElement* const chosen = hasOwn ? elementOf(offeredBy(control, made), look.value) : nullptr)
        look.text = chosen->text;
}

// Asked anew at each call, so the number of lines follows the system option.
const Lines auxBusLines{.count = [] { return int{CSystem::GetInstance()->GetSysOptionMaxAux()}; }};

static std::vector<Line> aLineForEachInput()
{
    std::vector<Line> lines;
    for (const auto& input : GetInputList(INPUTS_ALL))
        lines.push_back({.value = input.value, .co = input.value});
    return lines;
}
const Lines inputLines = listed<aLineForEachInput>;
const Behaviour inputName{
    .show = [](Look& cell, const Control& control) { cell.text = GetVideoInputName(static_cast<u8>(control.line)); },
};
const Behaviour inputNumber{
    .show = [](Look& cell, const Control& control) { cell.text = GetFixedVidInpName(static_cast<u8>(control.line)); },
};

void workOnOneOf(const Choices& inputs)
{
    const auto isListed = [&](int input) { return std::ranges::count(inputs, input, &Choices::Choice::value) > 0; };
    // With inputs 3, 5 and 8 an operator on 5 stays there, and one on 4 goes to 3. An empty list
    // changes nothing, and its begin() is not read.
    if (inputs.size() > 0 && !isListed(workedOn(Last::INPUT)))
        workOn(Last::INPUT, static_cast<u8>(inputs.begin()->value));
}

// Goes by `pressed`, so that has to be set before this runs.
const Behaviour yesOrNo{.show = [](Look& cell, const Control&) { cell.text = cell.pressed ? "Yes" : "No"; }};

const Behaviour stepsOn{
    .show = [](Look& look, const Control& control) { look.text = CYMParameter(control.parm).GetShortTextValue(); },
    .press = [](const Control& control) { CYMParameter(control.parm).Increment(1); },
};

u8 wipeOf(int source)
{
    constexpr int KEYER_WIPE = 4;
    // A keyer's wipe depends on the key worked on: the second keyer gives FIRST_KEY_WIPE + 1. Any
    // other wipe source is itself the number of its generator.
    if (source == KEYER_WIPE)
        return static_cast<u8>(workedOn(Last::KEY) - FIRST_KEYER + FIRST_KEY_WIPE);
    return isTransitionWipe(source) ? static_cast<u8>(source) : u8{0};
}

const Behaviour opensWipe{
    // The wipe page opens on the pattern that was seen last, however it is opened.
    .show =
        [](Look& look, const Control& control) {
            look.text.clear();
            const u8 wipe = wipeOf(CYMParameter(control.parm).GetIntValue());
            // Without a generator the tab has no text and leaves the wipe worked on as it is.
            if (!wipe)
                return;
            look.picture = CYMParameter({MOT_WIPE, CWipe::PatternNo, wipe}).GetBitmap();
            workOn(Last::WIPE, wipe);
        },
};

void openPage(int page)
{
    if (CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoDialogDelayed(page);
}

const Behaviour returns{.press = [](const Control&) {
    if (CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoLastMenu();
}};

bool isSubpage() { return CYMMenuHost::s_host && CYMMenuHost::s_host->IsSubpage(); }
// Also true while there is no host.
bool isOwnPage() { return !isSubpage(); }

// Or'ed, so a control that is disabled for another reason stays so.
const Behaviour notOnMEh{.show = [](Look& look, const Control&) { look.disabled |= isOnMEh(); }};

// --- settings of an installation ---

bool stick::isPlugged()
{
    CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
    return master && master->MassStorageDevicePresent();
}

bool stick::mayOverwrite(const std::string& file)
{
    const std::string question =
        "Warning: file \"" + file + "\" already exists on USB stick.\nDo you want to overwrite it?";
    return confirm(question);
}

namespace {

constexpr const char* DIRECTORY = "/bd/envir";
constexpr u8 LOAD = 6;

const char* fileOf(const Control& control)
{
    // Two names, so that the settings of both installations can lie in one directory.
    return CYMParameter(control.parm).IsLocal() ? "envir_cp.ini" : "environ.ini";
}

bool isCopied(const Control& control) { return io::exists(std::string(DIRECTORY) + "/" + fileOf(control)); }

void copyEnvironment(const Control& control)
{
    constexpr int WRITING_TICKS = 100;  // nobody tells when the file is there
    const bool loads = control.parm.kw == LOAD, isThere = isCopied(control);
    // Loading needs the file, and saving asks before it replaces one. The button's `show` has
    // tested for the file too, but it may have gone since then.
    if (loads ? !isThere : isThere && !stick::mayOverwrite(fileOf(control)))
        return;
    if (!io::exists(DIRECTORY))
        io::mkdir(DIRECTORY);
    const CYMParameter parameter(control.parm);
    CYMCommand(AC_EVENT, parameter.GetAddress(), control.parm.kw)
        .put(u32(CIPAddress::GetInstance()->MyAddress()))
        .appendString(DIRECTORY)
        .Send(parameter.IsLocal() ? TO_SELF : TO_MAINFRAME_AND_MACRO);
    if (loads)
        return;
    taskDelay(WRITING_TICKS);
    // Told only after the wait, as the button that loads goes by whether the file exists: earlier,
    // it might still find none.
    CYMMsgDispatcher::GetInstance()->notify(CYMMsgDispatcher::ANY_CHANGE);
}

}  // namespace

const Behaviour copiesEnvironment{
    .show =
        [](Look& look, const Control& control) {
            look.disabled |= !stick::isPlugged() || (control.parm.kw == LOAD && !isCopied(control));
        },
    .press = copyEnvironment,
};
