#include "menu/widgets/multi_button.h"

#include "menu/widgets/host.h"
#include "platform/toolkit/application.h"

namespace {

constexpr std::size_t LONGEST_LABEL = 62, LONGEST_LINE = 15;

struct Size {
    int height;
    std::size_t lines;
};
constexpr Size SIZES[]{{64, 3}, {82, 4}, {100, 5}, {46, 2}};
constexpr int WIDTH = 70;

}  // namespace

// --- a group of pages ---

CYMMultiMenuButton::CYMMultiMenuButton(int left, int top, int current, const char* label, const char* title,
                                       const CYMPopupElement* pages, EButtonSize size, EFont font, EFont popupFont)
    : CYMPopupButton(left, top, title, pages, size, font, CYMPopupWindow::POPUP_CLOSES, popupFont),
      m_label(label ? label : "")
{
    m_value = current;
    const auto isPage = [](int event) { return event >= YM_EVENT_GOTO_MENU && event <= YM_EVENT_LAST_MENU; };
    if (const CYMMenuHost* host = CYMMenuHost::s_host)
        for (const CYMPopupElement* page = m_elements; page && page->text; ++page)
            if (isPage(page->value) && !host->HasPage(page->value - static_cast<int>(YM_EVENT_GOTO_MENU)))
                EnableValue(page->value, 0);
    CYMPopupButton::SetPressedState(ShownPage() ? PRESSED : PRESSED_BY_FINGER);
    CYMMultiMenuButton::updateButtonText();
}

void CYMMultiMenuButton::SetPressedState(EPressedState state)
{
    if (state != RELEASED || !ShownPage())
        CYMPopupButton::SetPressedState(state);
}

void CYMMultiMenuButton::updateButtonText()
{
    std::string text = m_label;
    if (const CYMPopupElement* page = ShownPage())
        text += std::string("\n") + page->shortText;
    text.resize(std::min(text.size(), LONGEST_LABEL));
    SetText(text.c_str());
}

void CYMMultiMenuButton::SetNumValue(int value)
{
    eventManager->Put(ZafEventStruct(value));  // to no button: its page may be built anew before
}

// --- several values ---

CYMMultiValueButton::CYMMultiValueButton(int left, int top, int value, EMVButtonSize size)
    : CYMRadioButton(left, top, WIDTH, SIZES[size].height, value, FONT_14),
      m_size(size),
      m_lines(SIZES[size].lines, "---")
{
    updateDisplay();
}

ZafWindowObject::Words CYMMultiValueButton::InWords() const
{
    Words words = CYMRadioButton::InWords();
    words.text.clear();
    for (const std::string& line : m_lines)
        words.value += (words.value.empty() ? "" : "\n") + line;
    return words;
}

void CYMMultiValueButton::SetLine(int line, const char* text)
{
    if (line < 0 || line >= static_cast<int>(m_lines.size()))
        return;
    m_lines[static_cast<std::size_t>(line)] = std::string(text ? text : "").substr(0, LONGEST_LINE);
    updateDisplay();
}

void CYMMultiValueButton::updateDisplay()
{
    std::string text = m_lines.front();
    for (std::size_t line = 1; line < m_lines.size(); ++line)
        text += "\n" + m_lines[line];
    SetText(text.c_str());
}

ZafBitmapStruct* CYMMultiValueButton::GetBgdBitmap(bool pressed)
{
    const std::string size = std::to_string(m_size) + ".bmp";
    return ReadBMPFromFile(((Disabled() ? "ybutton_vd" : pressed ? "ybutton_v10" : "ybutton_v00") + size).c_str(), 1);
}
