#pragma once

#include "menu/widgets/opened.h"
#include "menu/widgets/page_window.h"

class CYMKeyboardClient;
class CYMLabel;

// To be made, given its text with Init, and added to the window manager, which owns it then.
class CYMKeyboard : public CYMWindowBase {
public:
    CYMKeyboard();
    ~CYMKeyboard() override;

    // The first key replaces the whole text.
    void Init(const char* title, const char* text, CYMKeyboardClient* client, int maxLen);
    void SetClient(CYMKeyboardClient* client) { m_client = client; }

    const char* GetDlgTitle() override { return m_dialogTitle.c_str(); }
    ZafEventType Event(const ZafEventStruct& event) override;

private:
    void Press(int code);
    void Show();

    CYMKeyboardClient* m_client = nullptr;
    std::string m_text, m_dialogTitle = "Keyboard";
    std::size_t m_cursor = 0, m_maxLength = 256;
    CYMButtonBase* m_shiftKeys[2]{};
    CYMLabel* m_field;
    bool m_shift = false;
};

// Gets the text that the operator types.
class CYMKeyboardClient {
public:
    virtual ~CYMKeyboardClient() = default;
    virtual void SetTextValue(const char* text) = 0;
    void SetKeyboard(CYMKeyboard* keyboard) { m_keyboard.set(keyboard); }
    bool HasKeyboard() const { return static_cast<bool>(m_keyboard); }

private:
    Opened<CYMKeyboard> m_keyboard;
};
