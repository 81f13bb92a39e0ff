#pragma once

#include "menu/widgets/opened.h"
#include "menu/widgets/page_window.h"

#include <map>
#include <optional>
#include <string>

class CYMLabel;
class CYMNumpadClient;

// Which numbers a keypad takes. It gives its client no other one: a quantity beyond an end becomes that end, and where
// the numbers name things there is none beyond.
struct NumberRange {
    double low = 0, high = 0;  // the same: any number
    bool areNames = false;

    std::optional<double> taken(double typed) const;
};

// To be made, given its value with Init, and added to the window manager, which owns it then.
class CYMNumpad : public CYMWindowBase {
public:
    CYMNumpad();
    ~CYMNumpad() override;

    // Shows the value with that many decimals, but keeps it whole until it is changed.
    virtual void Init(double value, const char* title, CYMNumpadClient* client, int precision);
    void SetRange(const NumberRange& range) { m_range = range; }
    void SetClient(CYMNumpadClient* client) { m_client = client; }

    const char* GetDlgTitle() override;
    ZafEventType Event(const ZafEventStruct& event) override;

    // The keypads share one clipboard.
    void copyValue();
    void pasteValue();
    void showFullPrecision();
    bool hasHiddenDigits() const { return m_hiddenDigits; }

protected:
    // What a key does; below them are characters.
    enum Key { CANCEL = 256, BACKSPACE, DONE, CLEAR, LEFT, RIGHT, POINT, SIGN, MISC };

    // Serves a key; false for one that closes the keypad.
    virtual bool Press(int key);
    void DisableKeys(std::initializer_list<int> keys);
    // With an untouched text, replaces it.
    void InsertCharacter(char character, std::size_t position, bool replaceSelection);
    void DeleteCharacter(int position, bool replaceSelection);
    bool TakeSelection();
    void ShowNew(std::string text);
    void Show();

    CYMNumpadClient* m_client = nullptr;
    std::string m_text, m_dialogTitle, m_shownTitle;
    std::size_t m_cursor = 0;
    CYMLabel* m_field;

private:
    struct KeyRow;
    static const KeyRow KEYS[19];

    std::map<int, CYMButtonBase*> m_keys;
    double m_value = 0;
    NumberRange m_range;
    int m_precision = 0;
    bool m_hiddenDigits = false;
    static double m_clipboard;
};

// Gets the number that the operator types.
class CYMNumpadClient {
public:
    virtual ~CYMNumpadClient() = default;
    virtual void SetNumValue(double value) = 0;
    void SetNumpad(CYMNumpad* numpad) { m_numpad.set(numpad); }
    bool HasNumpad() const { return static_cast<bool>(m_numpad); }

private:
    Opened<CYMNumpad> m_numpad;
};
