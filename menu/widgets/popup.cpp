#include "menu/widgets/popup.h"

#include "menu/widgets/host.h"
#include "menu/widgets/label.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/toolkit/application.h"

#include <utility>

const CYMPopupElement* elementOf(const CYMPopupElement* list, int value)
{
    for (; list && list->text; ++list)
        if (list->value == value)
            return list;
    return nullptr;
}

// --- window ---

namespace {

constexpr int ROWS = 4;
constexpr int MARGIN = 20, COLUMN = 100, ROW = 80, FIRST_ROW = 60;

}  // namespace

CYMPopupWindow::CYMPopupWindow(int left, int top, const char* title, const CYMPopupElement* elements,
                               const unsigned char* enabled, CYMPopupWindowClient* client,
                               const unsigned char* highlight, EPopupMode mode, EFont font)
    : ZafWindow(left, top, 20, 10),
      m_elements(elements),
      m_enabled(enabled),
      m_highlight(highlight),
      m_client(client),
      m_mode(mode)
{
    SetBackgroundColor(GetColor(COLOR_FRAME));
    int next[ROWS]{MARGIN, MARGIN, MARGIN, MARGIN}, lastColumn = MARGIN, lastRow = 0;
    for (const CYMPopupElement* element = elements; element && element->text; ++element) {
        if (element->line < 0 || element->line >= ROWS) {
            io::printf("illegal number of lines in popup window\n");
            break;
        }
        int& x = next[element->line];
        Add(new CYMRadioButton(x, FIRST_ROW + ROW * element->line, new ZafStringData(element->text), element->value, 0,
                               nullptr, CYMButton::SIZE_90, font));
        lastColumn = std::max(lastColumn, x);
        lastRow = std::max(lastRow, element->line);
        x += COLUMN;
    }
    updateButtonState();
    const int closeY = FIRST_ROW + ROW * (lastRow + 1);
    Add(new CYMButton(lastColumn, closeY, new ZafStringData(mode == POPUP_CLOSES ? "Cancel" : "Close"),
                      YM_EVENT_CLOSE_POPUP, nullptr, CYMButton::TYPE_PLAIN, CYMButton::SIZE_90, FONT_18));

    const int width = lastColumn + 110, height = closeY + 90;
    auto* label = new CYMLabel(MARGIN, MARGIN, width - 2 * MARGIN, FONT_14, title, true, ZAF_CLR_BLACK,
                               GetColor(COLOR_FRAME), hzCenter, true);
    label->SetVtJustify(vtCenter);
    Add(label);
    const int x = std::min(left, 640 - width), y = std::min(top, 480 - height);
    SetRegion({x, y, x + width - 1, y + height - 1});
}

CYMPopupWindow::~CYMPopupWindow()
{
    if (m_client)
        m_client->RemoveWindow();
}

void CYMPopupWindow::SetValue(int value)
{
    m_value = value;
    updateWindow();
}

void CYMPopupWindow::updateWindow()
{
    if (m_mode != POPUP_CLOSES)
        return;
    for (ZafWindowObject* child = First(); child; child = child->Next())
        if (auto* button = dynamic_cast<CYMRadioButton*>(child))
            button->SetPressedState(button->GetValue() == m_value ? CYMButton::PRESSED : CYMButton::RELEASED);
}

void CYMPopupWindow::updateButtonState()
{
    for (int index = 0; m_elements && m_elements[index].text; ++index)
        for (ZafWindowObject* child = First(); child; child = child->Next()) {
            auto* button = dynamic_cast<CYMRadioButton*>(child);
            if (!button || button->GetValue() != m_elements[index].value)
                continue;
            if (m_enabled)
                button->SetDisabled(!m_enabled[index]);
            if (m_highlight)
                button->SetTextColor(m_highlight[index] ? ZAF_CLR_YELLOW : ZAF_CLR_WHITE);
        }
}

void CYMPopupWindow::SelectButton(int value)
{
    m_closing = true;
    SetValue(value);
    if (m_client)
        m_client->SetNumValue(value);
    if (m_mode == POPUP_CLOSES)
        Event(S_CLOSE);
}

void CYMPopupWindow::Close() { Event(S_CLOSE); }

ZafEventType CYMPopupWindow::Event(const ZafEventStruct& event)
{
    switch (event.type) {
    case YM_EVENT_CLOSE_POPUP:
        Close();
        return event.type;
    case S_LOST_FOCUS:
        if (!m_closing && !Focus()) {
            windowManager->EndPress();
            Close();
            return 0;
        }
        break;
    case S_CLOSE:
        m_closing = true;
        if (m_client && OnScreen())
            m_client->PreCloseWindow();
        break;
    default:
        break;
    }
    return Navigate(event.type) ? event.type : ZafWindow::Event(event);
}

ZafEventType CYMPopupWindow::Draw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    DrawPanel(region, display);
    EndDraw();
    return code;
}

// --- its client ---

CYMPopupWindowClient::~CYMPopupWindowClient()
{
    if (!m_window)
        return;
    m_window->removeClient();
    m_window->Event(S_CLOSE);
}

void CYMPopupWindowClient::ClosePopup()
{
    if (m_window)
        m_window->Event(S_CLOSE);
}

// --- button ---

CYMPopupButton::CYMPopupButton(int left, int top, const char* title, const CYMPopupElement* elements, EButtonSize size,
                               EFont font, CYMPopupWindow::EPopupMode mode, EFont popupFont)
    : CYMButton(left, top, new ZafStringData(""), 0, nullptr, TYPE_POPUP, size, font),
      m_title(title),
      m_mode(mode),
      m_popupFont(popupFont)
{
    CYMPopupButton::SetElementList(elements);
    if (!elements)
        return;
    m_value = elements[0].value;
    CYMPopupButton::updateButtonText();
}

void CYMPopupButton::SetElementList(const CYMPopupElement* elements)
{
    std::size_t count = 0;
    while (elements && elements[count].text)
        ++count;
    m_elements = elements;
    m_enabled.assign(count, 1);
    m_highlight.assign(count, 0);
}

void CYMPopupButton::SetFlag(std::vector<unsigned char>& flags, int value, unsigned char flag)
{
    for (std::size_t index = 0; index < flags.size(); ++index)
        if (m_elements[index].value == value) {
            flags[index] = flag;
            return;
        }
}

void CYMPopupButton::EnableValue(int value, unsigned char enable) { SetFlag(m_enabled, value, enable); }
void CYMPopupButton::HighlightValue(int value, unsigned char highlight) { SetFlag(m_highlight, value, highlight); }

void CYMPopupButton::SetNumValue(int value)
{
    m_value = value;
    updateButtonText();
}

void CYMPopupButton::updateButtonText()
{
    const CYMPopupElement* const chosen = elementOf(m_elements, m_value);
    SetText(chosen ? chosen->text : "???");
}

CYMPopupWindow* CYMPopupButton::CreatePopupWindow(int left, int top)
{
    auto* window = new CYMPopupWindow(left, top, m_title, m_elements, m_elements ? m_enabled.data() : nullptr, this,
                                      m_elements ? m_highlight.data() : nullptr, m_mode, m_popupFont);
    window->SetValue(m_value);
    return window;
}

void CYMPopupButton::ButtonPressed()
{
    // The touch that closed the window by hitting this button doesn't open it again.
    constexpr int GUARD_TICKS = 40;
    if (ticksSince(m_lastClose) > GUARD_TICKS)
        OpenPopup();
}

void CYMPopupButton::OpenPopup()
{
    if (CYMPopupWindow* open = std::exchange(m_window, nullptr)) {
        open->removeClient();
        open->Event(S_CLOSE);
    }
    const ZafPositionStruct corner = ConvertToScreenPosition({0, Region().Height() - 1});
    m_window = CreatePopupWindow(corner.column, corner.line);
    windowManager->Add(m_window);
    SetPressedState(PRESSED);
}

void CYMPopupButton::PreCloseWindow()
{
    SetPressedState(RELEASED);
    m_lastClose = ticksUp();
}
