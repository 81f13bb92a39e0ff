// A page on the screen: a widget for each of its rows.
#pragma once

#include "menu/controls/chosen.h"
#include "menu/controls/page.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/publisher.h"

#include <map>
#include <optional>

class CYMMOMenu;
class ControlTable;
class Question;

// A page or sub-menu comes back as it was left.
struct TableView {
    std::optional<int> selected;  // the value of that line
    long top = 0;                 // the first row in view
};
struct Remembered {
    int group = -1;                             // that is open, or was last
    int led = -1;                               // what the page's `leadsTo` has answered
    std::array<TDelegation, 2> positions = {};  // that the page had last
    std::map<const Item*, TableView> tables;
};

// The widget of one row.
class Shown {
public:
    Shown(const Control& newControl, CYMMOMenu& newPage) : control(newControl), page(newPage), parm(newControl.parm)
    {
        Ask();
    }
    Shown(const Shown&) = delete;
    Shown& operator=(const Shown&) = delete;
    virtual ~Shown() = default;

    // How it looks now. Called for each row after every change.
    virtual void update();
    // For what only the device knows, if it stands for another one now.
    void Ask();
    // From now on it stands for the selected line of the table.
    void Follow(const ControlTable& newTable) { table = &newTable; }

    Control control;
    Look look;

    // What a touch of it is about, and where that is.
    struct Meaning {
        Control row;
        TCmdDestObj object;
        ZafRegionStruct place;
        bool operator==(const Meaning&) const = default;
    };
    Meaning GetMeaning();

protected:
    // Only when it looks different.
    virtual void apply(const Look& look) = 0;

    CYMMOMenu& page;

private:
    const Parm parm;  // as its row names it
    TCmdDestObj asked{};
    const ControlTable* table = nullptr;
};

class CYMMOMenu : public CYMWindowBase, CYMSubscriber {
public:
    // Opens that group, if the page has it.
    explicit CYMMOMenu(const Page& page, int group = -1);
    ~CYMMOMenu() override;

    // Looks at everything again.
    void updateDisplay();
    // Other controls are needed: the page has to be built anew.
    bool Outdated() const;
    // The operator has gone on to another object that the page is about, since the last call of `Follow`.
    bool WorksOnAnother();
    // The same, or somebody has changed what the page's buttons mean: no answer that comes now was meant so.
    bool MeansAnother();
    // Shows the objects that are worked on now. The positioner goes along.
    void Follow();
    void OpenGroup(Remembered& remembered, int group);
    // Asks for what the switcher tells of these objects only on request.
    void AskSwitcher();
    // The operator has asked for the page, if only for the one that is shown again.
    void TakePositioner();
    // It has just replaced another page.
    void Opened();
    std::vector<Shown::Meaning> Meanings() const;
    // Those of its controls that had another meaning, or weren't there, do something else now.
    void TurnOthers(const std::vector<Shown::Meaning>& before);
    // The panel has gone on to another object, or to the same one again, and the page stays.
    void Led() { Tell(&Page::led); }
    // Lets the operator type the control's value, beginning with this text if there is one.
    void Type(const Control& control, const char* text = nullptr);
    // A new question takes the place of the last one. It makes sense as long as the page is about the same, unless it
    // knows better.
    Question& AskOperator(std::function<bool()> makesSense = {});
    void TakeBackQuestion();
    // Null: the control is none of the page's buttons.
    CYMButtonBase* ButtonOf(const Control& control) const;

    const char* GetDlgTitle() override { return m_title.c_str(); }
    const Page& GetPage() const { return m_page; }

private:
    class Part;
    using Objects = std::array<u8, static_cast<std::size_t>(::Last::MEMORY) + 1>;
    static Objects ObjectsNow();
    std::array<TDelegation, 2> Positions() const;
    void LeadPositioner(bool isAnother);
    void ClosePopups();
    std::function<bool()> WhileAboutTheSame() const;
    void Lead(bool isNew);
    void Tell(void (*Page::*event)());
    std::string Title() const;
    bool Exists(const Control& control);
    void receiveAd(EPublisherType publisher, unsigned key) override;

    const Page& m_page;
    const int m_layout;
    Objects m_workedOn;
    std::string m_about;
    std::string m_title;
    std::unique_ptr<Question> m_question;
    bool m_waits = false;                                   // for its answer, before other controls come
    std::vector<std::unique_ptr<Part>> m_parts;             // the page, then its open sub-menus
    std::vector<std::pair<bool (*)(), bool>> m_conditions;  // of its rows, as they were
    std::vector<Shown*> m_shown;                            // owned by the windows they stand in
    bool m_rebuild = false, m_takesPositioner = false;
    unsigned m_choices = 0;  // of what is worked on, when it looked last
};

// What the page's digipots turn together.
std::array<u8, 6> gangOf(const Page& page);
// What the page is about, beside the objects that are worked on.
std::string aboutNow(const Page& page);

// What a row of a table stands for.
Line lineOf(const Control& table, int row);

// How a control looks now, worked out from the switcher's state.
Look lookOf(const Control& control);
// What it offers now. Choices that are made for it live in `made`.
const CYMPopupElement* offeredBy(const Control& control, Choices& made);

// What the operator does.
void press(const Control& control, CYMMOMenu& page);
void choose(const Control& control, double value);
