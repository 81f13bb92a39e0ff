// Buttons that carry more than one thing: a group of pages, or several values.
#pragma once

#include "menu/widgets/popup.h"

// Stands for a group of pages: its popup offers them, and while one of them is shown the button is pressed and tells
// its short name. The elements' values are the events that open the pages.
class CYMMultiMenuButton : public CYMPopupButton {
public:
    // `current` opens the page that is shown.
    CYMMultiMenuButton(int left, int top, int current, const char* label, const char* title,
                       const CYMPopupElement* pages, EButtonSize size, EFont font, EFont popupFont);

    // The button of the shown page stays pressed when its popup closes.
    void SetPressedState(EPressedState state) override;
    void updateButtonText() override;
    void SetNumValue(int value) override;

private:
    // Null when the page is none of this group.
    const CYMPopupElement* ShownPage() const { return elementOf(m_elements, m_value); }

    std::string m_label;
};

// A radio button with two to five short lines.
class CYMMultiValueButton : public CYMRadioButton {
public:
    enum EMVButtonSize { LINES_3, LINES_4, LINES_5, LINES_2 };

    CYMMultiValueButton(int left, int top, int value, EMVButtonSize size);

    // 15 characters fit. A line that the button doesn't have is ignored.
    void SetLine(int line, const char* text);
    Words InWords() const override;

protected:
    ZafBitmapStruct* GetBgdBitmap(bool pressed) override;

private:
    void updateDisplay();

    EMVButtonSize m_size;
    std::vector<std::string> m_lines;
};
