// A page on the screen: a widget for each of its rows.
#pragma once

#include "menu/controls/page.h"
#include "menu/widgets/page_window.h"

/// A page comes back as it was left.
struct Remembered {
    int group = 0, row = 0;  // open, and selected in its table
};

class CYMMOMenu;
class Typing;

/// The widget of one row.
class Shown {
public:
    Shown(const Control& newControl, CYMMOMenu& newPage) : control(newControl), page(newPage)
    {
        CYMParameter(control.parm).Ask();
    }
    Shown(const Shown&) = delete;
    Shown& operator=(const Shown&) = delete;
    virtual ~Shown() = default;

    /// How it looks now. Called for each row after every change.
    virtual void update();

    const Control control;
    Look look;

protected:
    /// Only when it looks different.
    virtual void apply(const Look& look) = 0;

    CYMMOMenu& page;
};

class CYMMOMenu : public CYMWindowBase {
public:
    explicit CYMMOMenu(const Page& page);
    ~CYMMOMenu() override;

    /// Looks at everything again.
    void updateDisplay();
    /// What may change the controls themselves builds the page anew: another layout, open group or object worked on.
    bool Outdated() const { return m_rebuild || Now() != m_built || (m_page.instead && m_page.instead() != 0); }
    bool WorksOnAnother() const { return Now().workedOn != m_built.workedOn; }
    void OpenGroup(Remembered& remembered, int group);
    /// What the operator has just switched on, he wants to place next.
    void LeadPositioner();
    /// Lets the operator type the control's value. A second one closes the first.
    void Type(const Control& control);

    const char* GetDlgTitle() override { return m_title.c_str(); }
    const Page& GetPage() const { return m_page; }

private:
    /// What decides which controls there are.
    struct Basis {
        int layout = 0;
        std::array<u8, 16> workedOn{};
        bool operator==(const Basis&) const = default;
    };
    Basis Now() const;
    std::array<TDelegation, 2> Positions() const;

    using Group = std::pair<const Item*, class GroupButton*>;
    void Build(const Page& part, ZafWindow& window);
    void Build(const Page& part, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups);
    void Build(Layout items, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups);
    void AddControl(const Item& item, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups);
    void AddGroup(const Item& item, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups);
    bool Exists(const Control& control) const
    {
        return (control.layouts == 0 || control.layouts & m_built.layout) && (!control.exists || control.exists());
    }
    void Put(ZafWindow& window, ZafWindowObject* widget);

    const Page& m_page;
    const Basis m_built;
    std::array<TDelegation, 2> m_positions;
    std::string m_title;
    std::unique_ptr<Typing> m_typing;
    std::vector<Shown*> m_shown;  // owned by the windows they stand in
    bool m_rebuild = false;
};

/// How a control looks now, worked out from the switcher's state.
Look lookOf(const Control& control);

// What the operator does.
void press(const Control& control, CYMMOMenu& page);
void choose(const Control& control, double value);
