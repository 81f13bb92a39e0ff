#include "menu/controls/menu_page.h"

#include "menu/controls/digipots.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/multi_button.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/table.h"
#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <map>
#include <utility>

void Shown::update()
{
    Look now = lookOf(control);
    if (now == look)
        return;
    look = std::move(now);
    apply(look);
}

// --- kinds of widgets ---

namespace {

CYMButton::EButtonType typeOf(const Control& control)
{
    return control.kind == Kind::toggle ? CYMButton::TYPE_SWITCH : CYMButton::TYPE_PLAIN;
}

/// Three lines have room only in the smaller font.
EFont fontOf(const Control& control)
{
    const std::string_view text = control.text;
    return std::ranges::count(text, '\n') > 1 ? FONT_14 : FONT_18;
}

CYMButton::EButtonSize sizeOf(const Control& control)
{
    return control.place.width == 70 ? CYMButton::SIZE_70 : CYMButton::SIZE_90;
}

/// A toggle, an event or a tab.
class PressButton : public CYMButton, public Shown {
public:
    PressButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMButton(newControl.place.x, newControl.place.y, new ZafStringData(newControl.text), 0, nullptr,
                    typeOf(newControl), sizeOf(newControl), fontOf(newControl)),
          Shown(newControl, newPage)
    {
        // A row without a value looks the same for good; the tab of the page that is shown is pressed.
        if (control.kind == Kind::tab)
            SetPressedState(control.number == page.GetPage().id ? PRESSED : PRESSED_BY_FINGER);
    }
    void ButtonPressed() override { press(control); }

protected:
    void apply(const Look& now) override
    {
        SetText(now.text.c_str());
        SetDisabled(now.disabled);
        if (control.kind == Kind::toggle)
            SetPressedState(now.pressed ? PRESSED : RELEASED);
    }
};

/// Shows its value, and offers others in a popup, or in a dialog when they are too many.
class ChoiceButton : public CYMPopupButton, public Shown {
public:
    ChoiceButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMPopupButton(newControl.place.x, newControl.place.y, newControl.text, nullptr, sizeOf(newControl), FONT_18,
                         CYMPopupWindow::POPUP_CLOSES, FONT_18),
          Shown(newControl, newPage)
    {
    }

    void ButtonPressed() override
    {
        const CYMParameter parameter(control.parm);
        const CYMPopupElement* offered = control.choices ? control.choices : parameter.GetEnumTexts();
        int rows[4]{}, longest = 0;
        for (const CYMPopupElement* element = offered; element && element->text; ++element)
            longest = std::max(longest, ++rows[element->line & 3]);
        constexpr int SCREEN = 6;  // buttons side by side
        if (longest > SCREEN)
            return press(control);
        SetElementList(offered);
        for (const int value : look.withheld)
            EnableValue(value, 0);
        m_value = parameter.GetIntValue();
        CYMPopupButton::ButtonPressed();
    }
    /// The text follows when the switcher answers.
    void SetNumValue(int value) override { choose(control, value); }

protected:
    void apply(const Look& now) override
    {
        SetText(now.text.c_str());
        SetDisabled(now.disabled);
    }
};

class TextLabel : public CYMLabel, public Shown {
public:
    TextLabel(const Control& newControl, CYMMOMenu& newPage, std::uint8_t behind)
        : CYMLabel(newControl.place.x, newControl.place.y, newControl.place.width, FONT_14, newControl.text, false,
                   ZAF_CLR_WHITE, behind, newControl.isLeft ? hzLeft : hzCenter, false),
          Shown(newControl, newPage)
    {
    }

protected:
    void apply(const Look& now) override { SetText(now.text.c_str()); }
};

constexpr int LINE_HEIGHT = 18;

CYMMultiValueButton::EMVButtonSize sizeFor(std::size_t lines)
{
    constexpr CYMMultiValueButton::EMVButtonSize sizes[]{CYMMultiValueButton::LINES_2, CYMMultiValueButton::LINES_3,
                                                         CYMMultiValueButton::LINES_4, CYMMultiValueButton::LINES_5};
    return sizes[std::clamp<std::size_t>(lines, 2, 5) - 2];
}

}  // namespace

/// Stands for several values, each in a line of its own. Touched, it opens them for changing.
class GroupButton : public CYMMultiValueButton, public Shown {
public:
    GroupButton(const Control& newControl, CYMMOMenu& newPage, std::size_t lines, Remembered& newRemembered)
        : CYMMultiValueButton(newControl.place.x, newControl.place.y, newControl.number, sizeFor(lines)),
          Shown(newControl, newPage),
          remembered(newRemembered)
    {
    }
    void ButtonPressed() override { page.OpenGroup(remembered, control.number); }

    Remembered& remembered;

protected:
    void apply(const Look& now) override { SetDisabled(now.disabled); }
};

namespace {

/// The name of a line beside its group; the value stands on the group's button.
class LineLabel : public TextLabel {
public:
    LineLabel(const Control& newControl, CYMMOMenu& newPage, std::uint8_t behind, GroupButton& newGroup, int newLine)
        : TextLabel(newControl, newPage, behind), group(newGroup), line(newLine)
    {
    }

protected:
    void apply(const Look& now) override { group.SetLine(line, now.disabled ? "---" : now.text.c_str()); }

private:
    GroupButton& group;
    int line;
};

/// Stands beside one of the panel's four digipots, which turns its value; touched, the value can be typed.
class DigipotButton : public CYMButton, public Shown, public CYMNumpadClient {
public:
    DigipotButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMButton(0, 0, new ZafStringData(newControl.text), 0, nullptr, TYPE_PLAIN, SIZE_90, FONT_14),
          Shown(newControl, newPage),
          claim(newControl.number)
    {
    }

    /// On the screen it stands beside its knob, whatever it is in.
    void AddTo(ZafWindow& window)
    {
        constexpr int TITLE = 21;  // of a frame, which counts only once that is shown
        window.Add(this);
        ZafPositionStruct place = window.ConvertToObjectPosition({545, 85 + 80 * control.number});
        const auto* frame = dynamic_cast<const CYMFrame*>(&window);
        place.line -= frame && *frame->Text() ? TITLE : 0;
        SetRegion({place.column, place.line, place.column + Region().Width() - 1, place.line + Region().Height() - 1});
    }

    void update() override
    {
        Shown::update();
        const CYMParameter parameter(control.parm);
        if (look.disabled || !parameter)
            return claim.turn({});
        claim.turn({parameter.GetAddress(), control.parm.kw, parameter.IsLocal(),
                    parameter.IsArray() ? control.parm.index : DigipotClaim::WHOLE});
    }

    void ButtonPressed() override
    {
        const CYMParameter parameter(control.parm);
        if (!parameter)
            return;
        auto* numpad = new CYMNumpad;
        numpad->Init(parameter.GetFloatValue(), control.text, this, parameter.GetEditPrecision());
        windowManager->Add(numpad);
    }
    void SetNumValue(double value) override { choose(control, value); }

protected:
    void apply(const Look& now) override
    {
        SetDisabled(now.disabled);
        Event(S_REDISPLAY);
    }

    void DrawChildren(ZafRegionStruct region) override
    {
        const ZafRegionStruct field{region.left + 5, region.top + 40, region.right - 5, region.bottom - 5};
        ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
        palette.fore = ZAF_CLR_BLACK;
        palette.back = ZAF_CLR_WHITE;
        palette.font = GetFont(FONT_14);
        display->SetPalette(palette);
        display->Rectangle(field.left, field.top, field.right, field.bottom, 1, true);
        display->Text(field.left, field.top, field.right, field.bottom, look.text.c_str(), -1, hzCenter, vtCenter);
    }
    int GetLabelOffsetBottom() override { return -35; }

private:
    DigipotClaim claim;
};

/// Each line of a table repeats the controls inside it, for one more instance of their object.
class ControlTable : public CYMTable, public Shown {
public:
    ControlTable(const Item& item, CYMMOMenu& newPage, Remembered& newRemembered,
                 const std::vector<CYMTableColumnDef>& columns)
        : CYMTable(item.control.place.x, item.control.place.y, item.control.place.width, item.control.place.height,
                   item.control.number, columns.data(), SM_SINGLE, 0, nullptr, true),
          Shown(item.control, newPage),
          cells(item.inside),
          remembered(newRemembered)
    {
        CYMTable::SetSelection(remembered.row);
    }

    Control cell(int line, int column) const
    {
        Control repeated = cells.begin()[column].control;
        repeated.parm.co = static_cast<u8>(line + 1);
        return repeated;
    }
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        for (int column = 0; column < static_cast<int>(cells.size()); ++column) {
            std::string text = lookOf(cell(static_cast<int>(record.Offset()), column)).text;
            std::ranges::replace(text, '\n', ' ');
            record(column)->SetText(text.c_str());
        }
        return 0;
    }
    void SelectionChanged() override { remembered.row = GetSelection(); }
    void Modify(int column) override { press(cell(GetSelection(), column)); }

    /// Its rows look for themselves: a text that stays the same is not painted.
    void update() override { Repopulate(-1); }

protected:
    void apply(const Look&) override {}

private:
    const Layout cells;
    Remembered& remembered;
};

std::vector<CYMTableColumnDef> columnsOf(Layout cells)
{
    std::vector<CYMTableColumnDef> columns;
    for (const Item& cell : cells)
        columns.push_back({CYMTableColumnDef::TEXT_LEFT, cell.control.place.width});
    columns.push_back({0, -1});
    return columns;
}

std::map<const Page*, Remembered> memory;

}  // namespace

// --- the page ---

CYMMOMenu::CYMMOMenu(const Page& page) : m_page(page), m_built(Now())
{
    m_title = titleOf(page);
    UpdateDlgTitle();
    Build(page, *this);
    updateDisplay();
}

/// Digipots are free before the next page takes them.
CYMMOMenu::~CYMMOMenu()
{
    windowManager->Subtract(this);
    m_shown.clear();
    Destroy();
}

CYMMOMenu::Basis CYMMOMenu::Now() const
{
    Basis now{m_page.layout ? m_page.layout() : 0, {}};
    for (std::size_t kind = 0; kind < now.workedOn.size(); ++kind)
        now.workedOn[kind] = workedOn(static_cast<::Last>(kind));
    return now;
}

void CYMMOMenu::updateDisplay()
{
    for (Shown* each : m_shown)
        each->update();
    if (const std::string title = titleOf(m_page); title != m_title) {
        m_title = title;
        UpdateDlgTitle();
    }
}

void CYMMOMenu::OpenGroup(Remembered& remembered, int group)
{
    m_rebuild |= std::exchange(remembered.group, group) != group;
}

template <class Widget, class... Arguments>
Widget* CYMMOMenu::Make(ZafWindow& window, Arguments&&... arguments)
{
    auto* widget = new Widget(std::forward<Arguments>(arguments)...);
    window.Add(widget);
    m_shown.push_back(widget);
    return widget;
}

void CYMMOMenu::AddDigipot(const Control& control, ZafWindow& window)
{
    auto* button = new DigipotButton(control, *this);
    button->AddTo(window);
    m_shown.push_back(button);
}

void CYMMOMenu::Build(const Page& part, ZafWindow& window)
{
    if (part.base)
        Build(*part.base, window);
    Remembered& remembered = memory[&part];
    std::vector<Group> groups;
    Build(part.controls, remembered, window, groups);

    // The group that was open, or the first one that can be.
    const Group* open = nullptr;
    for (const Group& group : groups)
        if (!lookOf(group.first->control).disabled && (!open || group.first->control.number == remembered.group))
            open = &group;
    if (!open)
        return;
    const auto& [item, button] = *open;
    remembered.group = item->control.number;
    button->SetPressedState(CYMButton::PRESSED);
    if (const Page* submenu = item->control.submenu) {
        const Bounds& place = submenu->place;
        auto* inside = new ZafGroup(place.x, place.y, place.width, place.height, "");
        inside->SetBackgroundColor(ZAF_CLR_BACKGROUND);
        window.Add(inside);
        return Build(*submenu, *inside);
    }
    int number = 0;
    for (const Item& line : item->inside)
        if (line.control.kind == Kind::line && Exists(line.control) && number < 4)
            AddDigipot(digipot(number++, line.control.text, line.control.parm), window);
}

void CYMMOMenu::Build(Layout items, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    for (const Item& item : items)
        if (Exists(item.control))
            AddControl(item, remembered, window, groups);
}

void CYMMOMenu::AddControl(const Item& item, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    const Control& control = item.control;
    const Bounds& place = control.place;
    const std::uint8_t behind = window.BackgroundColor();
    switch (control.kind) {
    case Kind::frame: {
        auto* frame = new CYMFrame(place.x, place.y, place.width, place.height, control.text, FONT_14);
        window.Add(frame);
        return Build(item.inside, remembered, *frame, groups);
    }
    case Kind::label:
        Make<TextLabel>(window, control, *this, behind);
        return;
    case Kind::toggle:
    case Kind::event:
    case Kind::tab:
        Make<PressButton>(window, control, *this);
        return;
    case Kind::popup:
        Make<ChoiceButton>(window, control, *this);
        return;
    case Kind::tabs:
        window.Add(new CYMMultiMenuButton(place.x, place.y, YM_EVENT_GOTO_MENU + m_page.id, control.text, control.title,
                                          control.choices, CYMButton::SIZE_90, FONT_18, FONT_18));
        return;
    case Kind::digipot:
        AddDigipot(control, window);
        return;
    case Kind::group: {
        const auto isLine = [this](const Item& line) {
            return line.control.kind == Kind::line && Exists(line.control);
        };
        const auto lines = static_cast<std::size_t>(std::ranges::count_if(item.inside, isLine));
        auto* group = Make<GroupButton>(window, control, *this, lines, remembered);
        groups.emplace_back(&item, group);
        int number = 0;
        for (const Item& line : item.inside)
            if (isLine(line))
                Make<LineLabel>(window, line.control, *this, behind, *group, number++);
        return;
    }
    case Kind::table:
        Make<ControlTable>(window, item, *this, remembered, columnsOf(item.inside));
        return;
    case Kind::modify:
        for (ZafWindowObject* sibling = window.First(); sibling; sibling = sibling->Next())
            if (auto* table = dynamic_cast<ControlTable*>(sibling))
                window.Add(new CYMTableModifyButton(place.x, place.y, new ZafStringData(control.text), table,
                                                    control.number, CYMButton::SIZE_90, FONT_18));
        return;
    case Kind::own: {
        ZafWindowObject* const widget = control.make(control, *this);
        window.Add(widget);
        if (auto* shown = dynamic_cast<Shown*>(widget))
            m_shown.push_back(shown);
        return;
    }
    case Kind::line:
        return;  // only in groups
    }
}
