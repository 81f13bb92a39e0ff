#include "menu/widgets/keyboard.h"

#include "menu/widgets/label.h"

#include <utility>

namespace {

enum Function { CANCEL = 256, SHIFT, BACKSPACE, DONE, CLEAR, LEFT, RIGHT };
enum KeyType { SINGLE, DOUBLE };

struct Key {
    int x, y;
    KeyType type;
    EFont font;
    bool repeats;
    const char* label;
    int code, shifted;
};

// clang-format off
#define LETTER(x, y, lower, upper, label) {x, y, SINGLE, FONT_18, true, label, lower, upper}
constexpr Key KEYS[]{
    {  0,  48, SINGLE, FONT_14, false, "Cancel", CANCEL, CANCEL},
    { 64,  48, SINGLE, FONT_18, false, "OK", DONE, DONE},
    {512,  48, SINGLE, FONT_18, true, "BS", BACKSPACE, BACKSPACE},
    {576,  48, SINGLE, FONT_18, false, "Clear", CLEAR, CLEAR},
    LETTER(  0, 128, '1', '!', "!\n1"), LETTER( 64, 128, '2', '@', "@\n2"), LETTER(128, 128, '3', '#', "#\n3"),
    LETTER(192, 128, '4', '$', "$\n4"), LETTER(256, 128, '5', '%', "%\n5"), LETTER(320, 128, '6', '^', "^\n6"),
    LETTER(384, 128, '7', '&', "&\n7"), LETTER(448, 128, '8', '*', "*\n8"), LETTER(512, 128, '9', '(', "(\n9"),
    LETTER(576, 128, '0', ')', ")\n0"),
    LETTER(  0, 192, 'q', 'Q', "Q"), LETTER( 64, 192, 'w', 'W', "W"), LETTER(128, 192, 'e', 'E', "E"),
    LETTER(192, 192, 'r', 'R', "R"), LETTER(256, 192, 't', 'T', "T"), LETTER(320, 192, 'y', 'Y', "Y"),
    LETTER(384, 192, 'u', 'U', "U"), LETTER(448, 192, 'i', 'I', "I"), LETTER(512, 192, 'o', 'O', "O"),
    LETTER(576, 192, 'p', 'P', "P"),
    LETTER(  0, 256, 'a', 'A', "A"), LETTER( 64, 256, 's', 'S', "S"), LETTER(128, 256, 'd', 'D', "D"),
    LETTER(192, 256, 'f', 'F', "F"), LETTER(256, 256, 'g', 'G', "G"), LETTER(320, 256, 'h', 'H', "H"),
    LETTER(384, 256, 'j', 'J', "J"), LETTER(448, 256, 'k', 'K', "K"), LETTER(512, 256, 'l', 'L', "L"),
    LETTER(576, 256, '=', '+', "+\n="),
    LETTER(  0, 320, 'z', 'Z', "Z"), LETTER( 64, 320, 'x', 'X', "X"), LETTER(128, 320, 'c', 'C', "C"),
    LETTER(192, 320, 'v', 'V', "V"), LETTER(256, 320, 'b', 'B', "B"), LETTER(320, 320, 'n', 'N', "N"),
    LETTER(384, 320, 'm', 'M', "M"), LETTER(448, 320, ',', '<', "<\n,"), LETTER(512, 320, '.', '>', ">\n."),
    LETTER(576, 320, '/', '?', "?\n/"),
    LETTER(  0, 384, '-', '_', "_\n-"), LETTER( 64, 384, ';', ':', ":\n;"),
    {128, 384, DOUBLE, FONT_18, false, "Shift", SHIFT, SHIFT},
    {256, 384, DOUBLE, FONT_18, true, "Space", ' ', ' '},
    {384, 384, DOUBLE, FONT_18, false, "Shift", SHIFT, SHIFT},
    {512, 384, SINGLE, FONT_18, true, "<-", LEFT, LEFT},
    {576, 384, SINGLE, FONT_18, true, "->", RIGHT, RIGHT},
};
#undef LETTER
// clang-format on

constexpr ZafEventType FIRST_KEY = 26387;

class CYMKbdButton : public CYMButtonBase {
public:
    CYMKbdButton(const Key& key, long event)
        : CYMButtonBase(key.x, key.y, key.type == DOUBLE ? 128 : 64, 64, new ZafStringData(key.label), event, nullptr,
                        key.font),
          m_type(key.type)
    {
        SetAutoRepeatSelection(key.repeats);
    }

protected:
    ZafBitmapStruct* GetBgdBitmap(bool pressed) override
    {
        const char state = Disabled() ? 'd' : pressed ? '1' : '0';
        const char name[]{'y', 'b', 'u', 't', 't', 'o', 'n', '_', 'k', state, static_cast<char>('0' + m_type),
                          '.', 'b', 'm', 'p', 0};
        return ReadBMPFromFile(name, 1);
    }

private:
    KeyType m_type;
};

}  // namespace

CYMKeyboard::CYMKeyboard()
{
    CYMButtonBase** shiftKey = m_shiftKeys;
    for (const Key& key : KEYS) {
        auto* button = new CYMKbdButton(key, FIRST_KEY + (&key - KEYS));
        if (key.code == SHIFT)
            *shiftKey++ = button;
        Add(button);
    }
    m_field = new CYMLabel(160, 72, 320, FONT_FIXED_18, "", true, ZAF_CLR_BLACK, GetColor(COLOR_FRAME), hzCenter, true);
    m_field->SetHeight(30);
    m_field->SetCursorPos(0);
    m_field->SetSelectionOn(true);
    Add(m_field);
    UpdateDlgTitle();
}

CYMKeyboard::~CYMKeyboard()
{
    if (m_client)
        m_client->SetKeyboard(nullptr);
}

void CYMKeyboard::Init(const char* title, const char* text, CYMKeyboardClient* client, int maxLen)
{
    m_client = client;
    if (client)
        client->SetKeyboard(this);
    m_maxLength = static_cast<std::size_t>(std::clamp(maxLen, 0, 256));
    m_text = std::string(text ? text : "").substr(0, 255);
    m_dialogTitle = std::string(title ? title : "").substr(0, 63);
    m_cursor = m_text.size();
    m_field->SetSelectionOn(true);
    Show();
    UpdateDlgTitle();
}

void CYMKeyboard::Show()
{
    m_field->SetText(m_text.c_str());
    m_field->SetCursorPos(static_cast<int>(m_cursor));
}

void CYMKeyboard::Press(int code)
{
    // The first key replaces the text that was there, but moving the cursor keeps it.
    const bool isUntouched = m_field->GetSelectionOn();
    const bool edits = code < CANCEL || code == BACKSPACE || code == CLEAR;
    if (code != SHIFT)
        m_field->SetSelectionOn(false);
    if (edits && (isUntouched || code == CLEAR)) {
        m_text.clear();
        m_cursor = 0;
    }
    if (code < CANCEL && m_text.size() < m_maxLength) {
        m_text.insert(m_cursor++, 1, static_cast<char>(code));
    } else if (code == BACKSPACE && m_cursor > 0) {
        m_text.erase(--m_cursor, 1);
    } else if (code == LEFT && m_cursor > 0) {
        --m_cursor;
    } else if (code == RIGHT && m_cursor < m_text.size()) {
        ++m_cursor;
    } else if (code == SHIFT) {
        m_shift = !m_shift;
        for (CYMButtonBase* key : m_shiftKeys)
            key->SetPressedState(m_shift ? CYMButtonBase::PRESSED : CYMButtonBase::RELEASED);
    }
    Show();
}

ZafEventType CYMKeyboard::Event(const ZafEventStruct& event)
{
    if (event.type == S_CLOSE && m_client)
        std::exchange(m_client, nullptr)->SetKeyboard(nullptr);
    const ZafEventType row = event.type - FIRST_KEY;
    if (row < 0 || row >= static_cast<ZafEventType>(std::size(KEYS)))
        return CYMWindowBase::Event(event);
    const int code = m_shift ? KEYS[row].shifted : KEYS[row].code;
    if (code != DONE && code != CANCEL) {
        Press(code);
        return event.type;
    }
    if (code == DONE && m_client)
        m_client->SetTextValue(m_text.c_str());
    Event(S_CLOSE);
    return event.type;
}
