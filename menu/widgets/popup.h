// A popup button shows the text of its value; a touch opens a small window with a button for each possible one.
#pragma once

#include "menu/widgets/radio.h"
#include "platform/kernel/numbers.h"

// One choice. Lists end with an element without a text.
struct CYMPopupElement {
    const char* text;       // may have a second line
    const char* shortText;  // where space is tight
    int line;               // row in the popup window, 0 to 3
    int value;              // no two alike in a list
};

// Null: the list has no such value, or there is none.
const CYMPopupElement* elementOf(const CYMPopupElement* list, int value);

class CYMPopupWindow;

class CYMPopupWindowClient {
public:
    CYMPopupWindowClient() = default;
    CYMPopupWindowClient(const CYMPopupWindowClient&) = delete;
    CYMPopupWindowClient& operator=(const CYMPopupWindowClient&) = delete;
    // Closes a window that is still open.
    virtual ~CYMPopupWindowClient();

    // The operator has chosen.
    virtual void SetNumValue(int value) = 0;
    void RemoveWindow() { m_window = nullptr; }
    // The window is about to close.
    virtual void PreCloseWindow() {}
    // Without a choice.
    void ClosePopup();
    bool HasPopup() const { return m_window != nullptr; }

protected:
    CYMPopupWindow* m_window = nullptr;
};

class CYMPopupWindow : public ZafWindow, public CYMRadioGroup {
public:
    enum EPopupMode {
        POPUP_CLOSES,  // with the choice; the present one is shown pressed
        POPUP_STAYS,   // for several choices
    };

    // `enabled` and `highlight` have a flag for each element and may be null; they stay the caller's.
    CYMPopupWindow(int left, int top, const char* title, const CYMPopupElement* elements, const unsigned char* enabled,
                   CYMPopupWindowClient* client, const unsigned char* highlight, EPopupMode mode, EFont font);
    ~CYMPopupWindow() override;

    void SetValue(int value);
    int GetValue() const { return m_value; }
    bool IsClosing() const { return m_closing; }
    // Nothing is reported any more.
    void removeClient() { m_client = nullptr; }
    // Shows the flags as they are now.
    void updateButtonState();
    // Shows the value.
    virtual void updateWindow();

    void SelectButton(int value) override;
    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

protected:
    void KeepOpen() { m_closing = true; }  // although another window is touched

private:
    void Close();

    const CYMPopupElement* m_elements;
    const unsigned char *m_enabled, *m_highlight;
    CYMPopupWindowClient* m_client;
    int m_value = -1;
    EPopupMode m_mode;
    bool m_closing = false;
};

class CYMPopupButton : public CYMButton, public CYMPopupWindowClient {
public:
    CYMPopupButton(int left, int top, const char* title, const CYMPopupElement* elements, EButtonSize size, EFont font,
                   CYMPopupWindow::EPopupMode mode, EFont popupFont);

    void ButtonPressed() override;
    // Borrowed, null for none. The value stays.
    void SetElementList(const CYMPopupElement* elements);
    // For windows that are opened from now on.
    void EnableValue(int value, unsigned char enable);
    void HighlightValue(int value, unsigned char highlight);
    virtual void updateButtonText();
    virtual CYMPopupWindow* CreatePopupWindow(int left, int top);

    void SetNumValue(int value) override;
    void PreCloseWindow() override;

protected:
    void OpenPopup();  // in place of one that is open
    void SetFlag(std::vector<unsigned char>& flags, int value, unsigned char flag);

    const CYMPopupElement* m_elements = nullptr;
    int m_value = -1;
    const char* m_title;
    std::vector<unsigned char> m_enabled, m_highlight;

private:
    s64 m_lastClose = 0;
    CYMPopupWindow::EPopupMode m_mode;
    EFont m_popupFont;
};
