#include "menu/controls/kinds.h"

#include "menu/pages/pages.h"
#include "menu/params/inputs.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/picture.h"
#include "platform/toolkit/display.h"

#include <algorithm>
#include <utility>

namespace {

CYMButton::EButtonType typeOf(Kind kind)
{
    switch (kind) {
    case Kind::toggle:
        return CYMButton::TYPE_SWITCH;
    case Kind::list:
    case Kind::number:
        return CYMButton::TYPE_POPUP;
    default:
        return CYMButton::TYPE_PLAIN;
    }
}

// Three lines have room only in the smaller font.
EFont fontOf(const Control& control)
{
    const std::string_view text = control.text;
    return control.isSmall || std::ranges::count(text, '\n') > 1 ? FONT_14 : FONT_18;
}

CYMButton::EButtonSize sizeOf(const Control& control)
{
    return control.place.width == 70 ? CYMButton::SIZE_70 : CYMButton::SIZE_90;
}

void show(CYMButton& button, const Look& now)
{
    button.SetText(now.text.c_str());
    button.SetBottomText(now.below.c_str());
    button.SetDisabled(now.disabled);
    button.SetTextColor(now.lit ? ZAF_CLR_YELLOW : ZAF_CLR_WHITE);
}

// The button copies it.
void showPicture(CYMButton& button, const ZafBitmapStruct*& shown, const ZafBitmapStruct* now)
{
    if (std::exchange(shown, now) != now)
        button.SetBitmapData(now ? new ZafBitmapData(*now) : nullptr);
}

// Does something at each press.
class PressButton : public CYMButton, public Shown {
public:
    PressButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMButton(newControl.place.x, newControl.place.y, new ZafStringData(newControl.text), 0, nullptr,
                    typeOf(newControl.kind), sizeOf(newControl), fontOf(newControl)),
          Shown(newControl, newPage)
    {
        // A row without a value looks the same for good; the tab of the page that is shown is pressed.
        if (control.kind == Kind::tab)
            SetPressedState(standsFor(control.number, page.GetPage().id) ? PRESSED : PRESSED_BY_FINGER);
    }
    void ButtonPressed() override { press(control, page); }

protected:
    void apply(const Look& now) override
    {
        show(*this, now);
        const bool showsState = control.kind == Kind::toggle || control.kind == Kind::choice;
        if (control.kind != Kind::tab)
            SetPressedState(now.pressed ? PRESSED : showsState ? RELEASED : PRESSED_BY_FINGER);
        showPicture(*this, picture, now.picture);
    }

private:
    const ZafBitmapStruct* picture = nullptr;
};

// Shows its value, and offers others in a popup, or in a dialog when they are too many.
class ChoiceButton : public CYMPopupButton, public Shown {
public:
    ChoiceButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMPopupButton(newControl.place.x, newControl.place.y, *newControl.title ? newControl.title : newControl.text,
                         nullptr, sizeOf(newControl), FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18),
          Shown(newControl, newPage)
    {
    }

    void ButtonPressed() override
    {
        const CYMPopupElement* const offered = offeredBy(control, made);
        int rows[4]{}, longest = 0;
        for (const CYMPopupElement* element = offered; element && element->text; ++element)
            longest = std::max(longest, ++rows[element->line & 3]);
        constexpr int SCREEN = 6;  // buttons side by side
        if (longest == 0 || longest > SCREEN)
            return press(control, page);
        SetElementList(offered);
        ShowFlags();
        m_value = look.value;
        CYMPopupButton::ButtonPressed();
    }
    // Who has not chosen yet sees what he can choose now.
    void update() override
    {
        Shown::update();
        if (!m_window || m_window->IsClosing() || !control.makeChoices)
            return;
        Choices now = control.makeChoices(control);
        if (std::ranges::equal(now, made))
            return;
        made = std::move(now);
        SetElementList(made.Elements());
        ShowFlags();
        m_value = look.value;
        OpenPopup();
    }
    // The text follows when the switcher answers; what is chosen in the menu alone shows at once.
    void SetNumValue(int value) override
    {
        if (page.MeansAnother())
            return;  // since the last look
        choose(control, value);
        page.updateDisplay();
    }

protected:
    void apply(const Look& now) override
    {
        show(*this, now);
        ShowFlags();
        if (!m_window)
            return;
        m_window->updateButtonState();
        m_window->SetValue(now.value);
    }

private:
    void ShowFlags()
    {
        const auto has = [](const std::vector<int>& values, int value) {
            return std::ranges::count(values, value) > 0;
        };
        for (std::size_t index = 0; index < m_enabled.size(); ++index) {
            m_enabled[index] = !has(look.withheld, m_elements[index].value);
            m_highlight[index] = has(look.marked, m_elements[index].value);
        }
    }

    Choices made;  // that are shown
};

// Leads to one of several pages.
class TabsButton : public CYMMultiMenuButton, public Shown {
public:
    TabsButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMMultiMenuButton(newControl.place.x, newControl.place.y, YM_EVENT_GOTO_MENU + newPage.GetPage().id,
                             newControl.text, newControl.title, newControl.choices, SIZE_90, FONT_18,
                             newControl.isSmall ? FONT_14 : FONT_18),
          Shown(newControl, newPage)
    {
    }

protected:
    void apply(const Look& now) override { SetDisabled(now.disabled); }
};

class Picture : public CYMBitmap, public Shown {
public:
    Picture(const Control& newControl, CYMMOMenu& newPage)
        : CYMBitmap(newControl.place.x, newControl.place.y, newControl.place.width, newControl.place.height),
          Shown(newControl, newPage)
    {
    }

protected:
    void apply(const Look& now) override { SetBitmapData(now.picture ? new ZafBitmapData(*now.picture) : nullptr); }
};

// Stays open while one bit after the other is switched, and shows what they are now.
class CYMPCBitfieldPopupWindow : public CYMPopupWindow {
public:
    CYMPCBitfieldPopupWindow(int left, int top, const Control& control, CYMPopupWindowClient* client)
        : CYMPopupWindow(left, top, control.title, control.choices, nullptr, client, nullptr, POPUP_STAYS, FONT_18),
          parm(control.parm)
    {
        CYMPCBitfieldPopupWindow::updateWindow();
    }
    void SelectButton(int bit) override { CYMParameter(parm).SetBit(bit, !CYMParameter(parm).GetBit(bit)); }
    void updateWindow() override
    {
        const CYMParameter field(parm);
        for (ZafWindowObject* child = First(); child; child = child->Next())
            if (auto* button = dynamic_cast<CYMRadioButton*>(child))
                button->SetPressedState(field.GetBit(button->GetValue()) ? CYMButton::PRESSED : CYMButton::RELEASED);
    }

private:
    const Parm parm;
};

class BitsButton : public CYMPopupButton, public Shown {
public:
    BitsButton(const Control& newControl, CYMMOMenu& newPage)
        : CYMPopupButton(newControl.place.x, newControl.place.y, newControl.title, newControl.choices,
                         sizeOf(newControl), FONT_18, CYMPopupWindow::POPUP_STAYS, FONT_18),
          Shown(newControl, newPage)
    {
    }
    CYMPopupWindow* CreatePopupWindow(int left, int top) override
    {
        return new CYMPCBitfieldPopupWindow(left, top, control, this);
    }

protected:
    void apply(const Look& now) override
    {
        show(*this, now);
        if (m_window)
            m_window->updateWindow();
    }
};

}  // namespace

CYMPopupWindow* makePopupWindow(const Control& control, int left, int top, CYMPopupWindowClient* client)
{
    if (control.kind == Kind::bits)
        return new CYMPCBitfieldPopupWindow(left, top, control, client);
    Choices made;  // the window needs them only now
    auto* window = new CYMPopupWindow(left, top, control.text, offeredBy(control, made), nullptr, client, nullptr,
                                      CYMPopupWindow::POPUP_CLOSES, FONT_18);
    window->SetValue(lookOf(control).value);
    return window;
}

ZafWindowObject* makeWidget(const Control& control, CYMMOMenu& page)
{
    switch (control.kind) {
    case Kind::label:
    case Kind::heading:
    case Kind::lamp:
        return new TextLabel(control, page);
    case Kind::popup:
    case Kind::actions:
        return new ChoiceButton(control, page);
    case Kind::bits:
        return new BitsButton(control, page);
    case Kind::toggle:
    case Kind::choice:
    case Kind::event:
    case Kind::list:
    case Kind::number:
    case Kind::text:
    case Kind::tab:
        return new PressButton(control, page);
    case Kind::tabs:
        return new TabsButton(control, page);
    case Kind::picture:
        return new Picture(control, page);
    case Kind::own:
        return control.make(control, page);
    default:
        return nullptr;
    }
}

// --- labels ---

static u8 colorOf(Kind kind)
{
    return kind == Kind::lamp ? ZAF_CLR_DARKGRAY : kind == Kind::heading ? ZAF_CLR_BLACK : ZAF_CLR_WHITE;
}

TextLabel::TextLabel(const Control& newControl, CYMMOMenu& newPage)
    : CYMLabel(newControl.place.x, newControl.place.y, newControl.place.width, newControl.isLarge ? FONT_18 : FONT_14,
               newControl.kind == Kind::line ? newControl.text : "",  // all others show what they look like
               newControl.kind == Kind::heading, colorOf(newControl.kind), ZAF_CLR_BACKGROUND,
               newControl.kind == Kind::line ? hzRight
               : newControl.isLeft           ? hzLeft
                                             : hzCenter,
               newControl.place.height > 0),
      Shown(newControl, newPage)
{
    if (control.place.height > 0)
        SetHeight(control.place.height);
    if (control.kind == Kind::line || control.kind == Kind::heading || control.isMiddle)
        SetVtJustify(vtCenter);  // a line level with its value
}

void TextLabel::apply(const Look& now)
{
    SetText(now.text.c_str());
    SetFgColor(now.color >= 0 ? static_cast<u8>(now.color) : now.lit ? ZAF_CLR_YELLOW : colorOf(control.kind));
}

// --- groups ---

static CYMMultiValueButton::EMVButtonSize sizeFor(std::size_t lines)
{
    constexpr CYMMultiValueButton::EMVButtonSize sizes[]{CYMMultiValueButton::LINES_2, CYMMultiValueButton::LINES_3,
                                                         CYMMultiValueButton::LINES_4, CYMMultiValueButton::LINES_5};
    return sizes[std::clamp<std::size_t>(lines, 2, 5) - 2];
}

GroupButton::GroupButton(const Control& newControl, CYMMOMenu& newPage, std::size_t lines, Remembered& newRemembered)
    : CYMMultiValueButton(newControl.place.x, newControl.place.y, newControl.number, sizeFor(lines)),
      Shown(newControl, newPage),
      remembered(newRemembered)
{
}

void GroupButton::ButtonPressed()
{
    page.OpenGroup(remembered, control.number);
    press(control, page);
}

void GroupButton::apply(const Look& now)
{
    SetDisabled(now.disabled);
    SetTextColor(now.lit ? ZAF_CLR_YELLOW : ZAF_CLR_WHITE);
}

SubpageButton::SubpageButton(const Control& newControl, CYMMOMenu& newPage, Remembered& newRemembered)
    : CYMButton(newControl.place.x, newControl.place.y, new ZafStringData(newControl.text), 0, nullptr, TYPE_PLAIN,
                sizeOf(newControl), fontOf(newControl)),
      Shown(newControl, newPage),
      remembered(newRemembered)
{
}

void SubpageButton::ButtonPressed()
{
    page.OpenGroup(remembered, control.number);
    press(control, page);
}

void SubpageButton::apply(const Look& now)
{
    show(*this, now);
    showPicture(*this, picture, now.picture);
}

LineLabel::LineLabel(const Control& newControl, CYMMOMenu& newPage, GroupButton& newGroup, int newLine)
    : TextLabel(newControl, newPage), group(newGroup), line(newLine)
{
}

void LineLabel::apply(const Look& now) { group.SetLine(line, now.disabled ? "---" : now.text.c_str()); }

// --- digipots ---

DigipotButton::DigipotButton(const Control& newControl, CYMMOMenu& newPage)
    : CYMButton(0, 0, new ZafStringData(newControl.text), 0, nullptr, TYPE_PLAIN, SIZE_90, fontOf(newControl)),
      Shown(newControl, newPage),
      claim(newControl.number)
{
}

void DigipotButton::MoveToKnob()
{
    constexpr int TITLE = 21;  // of a frame, which counts only once that is shown
    ZafPositionStruct place = Parent()->ConvertToObjectPosition({545, 85 + 80 * control.number});
    const auto* frame = dynamic_cast<const CYMFrame*>(Parent());
    place.line -= frame && *frame->Text() ? TITLE : 0;
    SetRegion({place.column, place.line, place.column + Region().Width() - 1, place.line + Region().Height() - 1});
}

void DigipotButton::update()
{
    Shown::update();
    if (look.disabled || !CYMParameter(control.parm))
        return claim.turn({});
    const CYMParameter parameter(control.turned.type != MOT_NONE ? control.turned : control.parm);
    const auto [kw, factor] = parameter.GetTurned();
    const u8 number = parameter.IsArray() ? static_cast<u8>(parameter.GetParm().index) : DigipotClaim::WHOLE;
    claim.turn({parameter.GetAddress(), kw, parameter.IsLocal(), number, factor, gangOf(page.GetPage())});
}

void DigipotButton::apply(const Look& now)
{
    SetDisabled(now.disabled);
    Event(S_REDISPLAY);
}

void DigipotButton::DrawChildren(ZafRegionStruct region)
{
    const ZafRegionStruct field{region.left + 5, region.top + 40, region.right - 5, region.bottom - 5};
    ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
    palette.fore = ZAF_CLR_BLACK;
    palette.back = ZAF_CLR_WHITE;
    palette.font = GetFont(FONT_14);
    display->SetPalette(palette);
    display->Rectangle(field.left, field.top, field.right, field.bottom, 1, true);
    if (!Disabled())
        display->Text(field.left, field.top, field.right, field.bottom, look.text.c_str(), -1, hzCenter, vtCenter);
}

// --- tables ---

Line lineOf(const Control& table, int row)
{
    return table.lines && table.lines->at ? table.lines->at(row) : Line{.value = row + 1, .co = row + 1};
}
static int linesOf(const Control& table) { return table.lines ? table.lines->count() : table.number; }

// Not where all lines are in view and the columns take the whole width.
static bool needsScrollBar(const Item& table)
{
    constexpr int LINE = 30, SCROLL_BAR = 70;
    int width = SCROLL_BAR;
    for (const Item& cell : table.inside)
        width += cell.control.place.width;
    return width <= table.control.place.width || linesOf(table.control) * LINE > table.control.place.height;
}

static std::vector<CYMTableColumnDef> columnsOf(const Item& table)
{
    std::vector<CYMTableColumnDef> columns;
    for (const Item& cell : table.inside)
        columns.push_back(
            {cell.control.kind == Kind::picture ? CYMTableColumnDef::PICTURE : CYMTableColumnDef::TEXT_LEFT,
             cell.control.place.width});
    columns.push_back({0, -1});
    return columns;
}

LinesTable::LinesTable(const Item& item)
    : CYMTable(item.control.place.x, item.control.place.y, item.control.place.width, item.control.place.height,
               linesOf(item.control), columnsOf(item).data(), SM_SINGLE, item.control.knob, needsScrollBar(item)),
      rows(item)
{
}

Line LinesTable::At(int row) const { return lineOf(rows.control, row); }

int LinesTable::RowOf(int line) const
{
    int row = static_cast<int>(MaxOffset());
    while (row >= 0 && At(row).value != line)
        --row;
    return row;
}

void LinesTable::Select(int line)
{
    selected = line;
    SetSelection(RowOf(line));
}

void LinesTable::Mark(int line)
{
    selected = line;
    MoveSelection(RowOf(line));
}

void LinesTable::SelectionChanged()
{
    if (HasSelected())
        selected = At(GetSelection()).value;
}

namespace {

void name(Control& control, const Line& line)
{
    control.line = line.value;
    if (line.co >= 0)
        control.parm.co = static_cast<u8>(line.co);
    if (line.cd >= 0)
        control.parm.cd = static_cast<u8>(line.cd);
    control.parm.index = static_cast<u16>(control.parm.index + line.index);
}

}  // namespace

int LinesTable::ReadRecordData(ZafTableRecord& record, ZafWindowObject*)
{
    const Line line = At(static_cast<int>(record.Offset()));
    if (auto* colored = dynamic_cast<CYMTableRecord*>(&record)) {
        colored->SetFgColor(line.isGrey ? ZAF_CLR_DARKGRAY : ZAF_CLR_BLACK);
        colored->SetBgColor(line.isMarked  ? ZAF_CLR_LIGHTGREEN
                            : line.isLit   ? ZAF_CLR_YELLOW
                            : line.isWrong ? ZAF_CLR_LIGHTRED
                                           : ZAF_CLR_WHITE);
    }
    for (int column = 0; column < static_cast<int>(rows.inside.size()); ++column) {
        Control cell = rows.inside.begin()[column].control;
        name(cell, line);
        Look now = lookOf(cell);
        if (auto* picture = dynamic_cast<CYMBitmap*>(record(column))) {
            picture->SetBitmapData(now.picture ? new ZafBitmapData(*now.picture) : nullptr);
            continue;
        }
        std::ranges::replace(now.text, '\n', ' ');
        record(column)->SetText(now.text.c_str());
    }
    return 0;
}

void LinesTable::LookAgain()
{
    if (const long last = linesOf(rows.control) - 1; last != MaxOffset())
        SetMaxOffset(last);
    if (selected.value_or(NO_LINE) == NO_LINE && HasSelected())
        selected = At(GetSelection()).value;  // also of the first line that comes into an empty table
    if (selected)
        MoveSelection(HasSelected() && At(GetSelection()).value == *selected ? GetSelection() : RowOf(*selected));
    Repopulate(-1);
}

ControlTable::ControlTable(const Item& item, CYMMOMenu& newPage, TableView& newRemembered)
    : LinesTable(item), Shown(item.control, newPage), remembered(newRemembered)
{
    m_isFollowing = true;
    remembered.selected ? Select(*remembered.selected) : SetSelection(0);
    SetTopOffset(remembered.top);
    m_isFollowing = false;
    FollowChoice();
}

void ControlTable::Name(Control& followed) const
{
    if (HasSelected())
        name(followed, At(GetSelection()));
    else
        followed.line = NO_LINE;
}

Control ControlTable::SelectedCell(int column) const
{
    Control cell = rows.inside.begin()[column].control;
    Name(cell);
    return cell;
}

void ControlTable::update()
{
    LookAgain();
    remembered.selected = selected;
    FollowChoice();
}

// The object that is worked on may be another one now, whoever has chosen it. Then its line comes into view. Until the
// switcher has answered what the operator chooses, the view stays as he has scrolled it.
void ControlTable::FollowChoice()
{
    if (!control.behaviour || !control.behaviour->show || MaxOffset() < 0)
        return;
    const int chosen = lookOf(control).value;
    const bool isAnother = std::exchange(m_chosen, chosen) != chosen;
    if (HasSelected() ? At(GetSelection()).value == chosen : chosen == -1)
        return;
    if (!isAnother)
        return Mark(chosen);
    m_isFollowing = true;
    Select(chosen);
    m_isFollowing = false;
}

void ControlTable::SelectionChanged()
{
    LinesTable::SelectionChanged();
    remembered.selected = selected;
    if (m_isFollowing || !HasSelected())
        return;
    if (control.behaviour && control.behaviour->choose)
        choose(control, At(GetSelection()).value);
    page.updateDisplay();  // what stands for the selected line
}

namespace {

// Looks disabled while the cell is.
class ModifyButton : public CYMButton, public Shown {
public:
    ModifyButton(const Control& newControl, CYMMOMenu& newPage, const ControlTable& newTable)
        : CYMButton(newControl.place.x, newControl.place.y, new ZafStringData(newControl.text), 0, nullptr, TYPE_PLAIN,
                    sizeOf(newControl), fontOf(newControl)),
          Shown(newControl, newPage),
          table(newTable)
    {
    }
    void update() override { SetDisabled(!table.HasSelected() || lookOf(table.SelectedCell(control.number)).disabled); }
    void ButtonPressed() override { press(table.SelectedCell(control.number), page); }

protected:
    void apply(const Look&) override {}

private:
    const ControlTable& table;
};

class ModifyPopupButton : public CYMPopupButton, public Shown {
public:
    ModifyPopupButton(const Control& newControl, CYMMOMenu& newPage, const ControlTable& newTable)
        : CYMPopupButton(newControl.place.x, newControl.place.y, newControl.title, newControl.choices,
                         sizeOf(newControl), FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18),
          Shown(newControl, newPage),
          table(newTable)
    {
        SetText(control.text);
    }
    void update() override { SetDisabled(!table.HasSelected()); }
    void SetNumValue(int column) override { press(table.SelectedCell(column), page); }

protected:
    void apply(const Look&) override {}

private:
    const ControlTable& table;
};

}  // namespace

ZafWindowObject* makeModifyButton(const Control& control, CYMMOMenu& page, const ControlTable& table)
{
    if (control.choices)
        return new ModifyPopupButton(control, page, table);
    return new ModifyButton(control, page, table);
}
