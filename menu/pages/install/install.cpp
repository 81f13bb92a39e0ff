/*
 * Holds what the install pages share: the base page, whose tabs lead from one to another, and a
 * behaviour that opens a dialog for the options of a parameter. The dialog has a line for each
 * option, and its Modify button flips that option's bit in the parameter. The table doesn't change
 * its own line then: it is rebuilt from the parameter when a change is announced, so the state is
 * kept in one place.
 */
#include "menu/pages/install/install.h"

#include "menu/pages/home/tabs.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/params/enum_table.h"
#include "menu/params/inputs.h"
#include "menu/runtime/changes.h"

namespace {

// clang-format off
#define PAGES_BEFORE_KEYER                                                                       \
    to(MID_INSTALL_TIMING, "Timing", 0), to(MID_INSTALL_EDITOR, "Editor", 0),                    \
    to(MID_INSTALL_GPI, "GPI", 0), to(MID_INSTALL_GPO, "GPO", 0), to(MID_INSTALL_MISC, "Misc", 0), \
    to(MID_INSTALL_MACHINE_CONTROL, "Machine\nControl", 1, "Mach Ctl"),                          \
    to(MID_INSTALL_VTR_EMULATION, "VTR\nEmulat.", 1, "VTR Emu"),                                 \
    to(MID_INSTALL_AUX_BUS, "Aux Bus", 1), to(MID_INSTALL_AUX_CP, "Aux CP", 1),                  \
    to(MID_INSTALL_UMD, "UMD", 1), to(MID_INSTALL_ROUTER, "Router", 2),                          \
    to(MID_INSTALL_TALLY, "Tally", 2), to(MID_INSTALL_INPUT, "Input", 2)
// The closing {} has a null text, which marks the end of such a list, as the loop in Show() also
// expects; new entries go before it.
constexpr CYMPopupElement s_popupEBox_VQM[]{PAGES_BEFORE_KEYER, to(MID_INSTALL_PBUS, "PBus", 2), {}};
// The same pages and the Keyer page, which is offered only when isAmericanized holds.
constexpr CYMPopupElement s_popupEBox_AMM[]{
    PAGES_BEFORE_KEYER, to(MID_INSTALL_KEYER, "Keyer", 2), to(MID_INSTALL_PBUS, "PBus", 2), {},
};
#undef PAGES_BEFORE_KEYER
constexpr CYMPopupElement s_popupPanel[]{
    to(MID_INSTALL_CALIBRATION, "Calibr.", 0), to(MID_INSTALL_PANEL_UPK, "UPK", 0),
    to(MID_INSTALL_PANEL_MISC, "Misc", 0), to(MID_INSTALL_ME_DEL_ASSIGN, "M/E Del\nAssign", 0, "ME Del"),
    to(MID_INSTALL_PANEL_AUX_CP, "Aux CP", 0), to(MID_INSTALL_PANEL_UMD, "UMD", 1), {},
};
constexpr CYMPopupElement s_popupSystem[]{
    to(MID_DEVICE_CONTROL, "Device\nControl", 0, "Device"), to(MID_INSTALL_DIAGNOSIS, "Diagn.", 0), {},
};
// clang-format on

// --- options of a protocol ---

// An option's name may say how its two states are called: "Parity", or "Parity\teven\todd".
std::string lineOf(const CYMPopupElement& option, bool isOn)
{
    const std::string_view text = option.text;
    // In "Parity\teven\todd" the tabs are at 6 and 11, so the result is "Parity\teven" when on and
    // "Parity\todd" when off. The tab that remains parts the two columns of the table. Without any
    // tab both searches give npos, and "Parity" becomes "Parity\ton" or "Parity\t-".
    const std::size_t name = text.find('\t'), on = text.find('\t', name + 1);
    if (name == std::string_view::npos || on == std::string_view::npos)
        return std::string(text.substr(0, name)) + (isOn ? "\ton" : "\t-");
    return std::string(text.substr(0, name + 1)) +
           std::string(isOn ? text.substr(name + 1, on - name - 1) : text.substr(on + 1));
}

class CYMOptionSelectDlg : public CYMDialogBase, CYMSubscriber {
public:
    // The :: is needed because the plain name would mean the dialog's own method Control() here.
    explicit CYMOptionSelectDlg(const ::Control& control)
        : CYMDialogBase(10, 10, 620, 460, control.title), m_options(control.parm)
    {
        constexpr CYMTableColumnDef columns[]{
            {CYMTableColumnDef::TEXT_LEFT, 400}, {CYMTableColumnDef::TEXT_LEFT, 125}, {0, -1}};
        m_table = new Table(m_options, columns);
        Add(m_table);
        Add(new CYMTableModifyButton(410, 380, new ZafStringData("Modify"), m_table, 1, CYMButton::SIZE_90, FONT_18));
        Add(new CYMButton(510, 380, new ZafStringData("OK"), S_DLG_OK, nullptr, CYMButton::TYPE_PLAIN,
                          CYMButton::SIZE_90, FONT_18));
        // Comes last, since receiveAd() uses m_table.
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }

private:
    class Table : public CYMEnumTable {
    public:
        Table(const CYMParameter& newOptions, const CYMTableColumnDef* columns)
            : CYMEnumTable(10, 58, 600, 306, nullptr, SM_SINGLE, 0, columns), options(newOptions)
        {
            Show();
        }
        void Show()
        {
            Choices lines;
            // The option's value goes along with its line, so that Modify() knows which bit the
            // selected line stands for.
            for (const CYMPopupElement* each = options.GetEnumTexts(); each && each->text; ++each)
                lines.Add(lineOf(*each, options.GetBit(each->value)), "", each->value);
            SetList(lines.Elements());
        }
        // The column isn't looked at, as only the state can be changed. Without a selected line
        // nothing happens.
        void Modify(int) override
        {
            if (HasSelected())
                options.SetBit(GetSelectedValue(), !options.GetBit(GetSelectedValue()));
        }

    private:
        const CYMParameter options;
    };

    // Any change rebuilds all lines, whatever it was about, so options that are changed elsewhere
    // show up here too.
    void receiveAd(EPublisherType, unsigned) override { m_table->Show(); }

    const CYMParameter m_options;
    Table* m_table;
};

}  // namespace

// The dialog is a temporary that lives until Control() returns.
const Behaviour switchesOptions{.press = [](const Control& control) { CYMOptionSelectDlg(control).Control(); }};

// Two tabs share the place at 5, 405, so their conditions must not hold at the same time.
const Page CYMenuInstallBase{
    .title = "Install - ",
    .controls =
        {
            tabs({5, 405}, "E-Box", "E-Box Setup", s_popupEBox_VQM).when(isStandard),
            tabs({5, 405}, "E-Box", "E-Box Setup", s_popupEBox_AMM).when(isAmericanized),
            tabs({95, 405}, "Panel", "Panel Setup", s_popupPanel),
            tabs({185, 405}, "System", "System", s_popupSystem),
        },
};
