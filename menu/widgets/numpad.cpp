#include "menu/widgets/numpad.h"

#include "menu/widgets/label.h"
#include "menu/widgets/popup.h"

#include <cmath>
#include <utility>

double CYMNumpad::m_clipboard = 0;

namespace {

constexpr std::size_t LONGEST = 255;
constexpr ZafEventType FIRST_KEY = 26468;

// As few decimals as tell the value, but at least one.
std::string valueText(double value, int precision)
{
    std::string text(400, '\0');
    text.resize(static_cast<std::size_t>(std::snprintf(text.data(), text.size(), "%.*f", precision, value)));
    if (const std::size_t point = text.find('.'); point != text.npos)
        text.erase(std::max(text.find_last_not_of('0'), point + 1) + 1);
    return text.substr(0, LONGEST);
}

float readNumber(const std::string& text)
{
    float value = 0;
    return std::sscanf(text.c_str(), "%f", &value) == 1 ? value : 0;
}

class CYMMiscPopupButton : public CYMPopupButton {
public:
    CYMMiscPopupButton(int left, int top, const char* text, CYMNumpad* numpad)
        : CYMPopupButton(left, top, text, nullptr, SIZE_90, FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18),
          m_numpad(numpad)
    {
        SetText(text);
    }

    void ButtonPressed() override
    {
        static constexpr CYMPopupElement ALL[]{{"Copy\nValue", "Copy\nValue", 0, COPY},
                                               {"Paste\nValue", "Paste\nValue", 0, PASTE},
                                               {"Show Full Precision", "Show Full Precision", 1, SHOW},
                                               {}};
        static constexpr CYMPopupElement PLAIN[]{ALL[0], ALL[1], {}};
        SetElementList(m_numpad->hasHiddenDigits() ? ALL : PLAIN);
        CYMPopupButton::ButtonPressed();
    }

    void SetNumValue(int choice) override
    {
        if (choice == COPY)
            m_numpad->copyValue();
        else if (choice == PASTE)
            m_numpad->pasteValue();
        else if (choice == SHOW)
            m_numpad->showFullPrecision();
    }

private:
    enum Choice { COPY, PASTE, SHOW };
    CYMNumpad* m_numpad;
};

class CYMNumpadEnterButton : public CYMButtonBase {
public:
    using CYMButtonBase::CYMButtonBase;

protected:
    ZafBitmapStruct* GetBgdBitmap(bool pressed) override
    {
        return ReadBMPFromFile(Disabled() ? "ybutton_enterd.bmp"
                               : pressed  ? "ybutton_enter1.bmp"
                                          : "ybutton_enter0.bmp",
                               1);
    }
};

}  // namespace

std::optional<double> NumberRange::taken(double typed) const
{
    if (low >= high || (typed >= low && typed <= high))
        return typed;
    return areNames ? std::nullopt : std::optional(std::clamp(typed, low, high));
}

struct CYMNumpad::KeyRow {
    int x, y;
    bool repeats;
    const char* label;
    int code;
};

// clang-format off
const CYMNumpad::KeyRow CYMNumpad::KEYS[]{
    { 75,  48, false, "Misc", MISC},
    { 75, 128, true, "7", '7'}, {175, 128, true, "8", '8'}, {275, 128, true, "9", '9'},
    {375, 128, true, "BS", BACKSPACE}, {475, 128, false, "Cancel", CANCEL},
    { 75, 208, true, "4", '4'}, {175, 208, true, "5", '5'}, {275, 208, true, "6", '6'},
    {375, 208, true, "<-", LEFT}, {475, 208, false, "OK", DONE},
    { 75, 288, true, "1", '1'}, {175, 288, true, "2", '2'}, {275, 288, true, "3", '3'}, {375, 288, true, "->", RIGHT},
    { 75, 368, true, ".", POINT}, {175, 368, true, "0", '0'}, {275, 368, true, "+/-", SIGN},
    {375, 368, false, "CE", CLEAR},
};
// clang-format on

CYMNumpad::CYMNumpad()
{
    for (const KeyRow& key : KEYS) {
        const long event = FIRST_KEY + (&key - KEYS);
        CYMButtonBase* button;
        if (key.code == MISC)
            button = new CYMMiscPopupButton(key.x, key.y, key.label, this);
        else if (key.code == DONE)
            button =
                new CYMNumpadEnterButton(key.x, key.y, 90, 230, new ZafStringData(key.label), event, nullptr, FONT_18);
        else
            button = new CYMButton(key.x, key.y, new ZafStringData(key.label), event, nullptr, CYMButton::TYPE_PLAIN,
                                   CYMButton::SIZE_90, FONT_18);
        button->SetAutoRepeatSelection(key.repeats);
        Add(button);
        m_keys[key.code] = button;
    }
    m_field = new CYMLabel(175, 72, 290, FONT_FIXED_18, "", true, ZAF_CLR_BLACK, GetColor(COLOR_FRAME), hzCenter, true);
    m_field->SetHeight(30);
    m_field->SetCursorPos(0);
    m_field->SetSelectionOn(true);
    Add(m_field);
    UpdateDlgTitle();
}

CYMNumpad::~CYMNumpad()
{
    if (m_client)
        m_client->SetNumpad(nullptr);
}

void CYMNumpad::DisableKeys(std::initializer_list<int> keys)
{
    for (const int key : keys)
        m_keys.at(key)->SetDisabled(true);
}

const char* CYMNumpad::GetDlgTitle()
{
    m_shownTitle = m_dialogTitle.empty() ? "Numpad" : "Numpad - " + m_dialogTitle;
    return m_shownTitle.c_str();
}

void CYMNumpad::Init(double value, const char* title, CYMNumpadClient* client, int precision)
{
    m_client = client;
    if (client)
        client->SetNumpad(this);
    m_value = value;
    m_precision = std::clamp(precision, 0, 60);
    m_hiddenDigits = m_hiddenDigits || m_precision > 0;
    m_dialogTitle = std::string(title ? title : "").substr(0, 63);
    ShowNew(valueText(value, m_precision));
    UpdateDlgTitle();
}

// --- editing ---

void CYMNumpad::Show()
{
    m_field->SetText(m_text.c_str());
    m_field->SetCursorPos(static_cast<int>(m_cursor));
}

// Selected: the first digit replaces it.
void CYMNumpad::ShowNew(std::string text)
{
    m_text = std::move(text);
    m_cursor = m_text.size();
    m_field->SetSelectionOn(true);
    Show();
}

// True when the text was selected: it is gone then.
bool CYMNumpad::TakeSelection()
{
    if (!m_field->GetSelectionOn())
        return false;
    m_field->SetSelectionOn(false);
    m_text.clear();
    m_cursor = 0;
    return true;
}

void CYMNumpad::InsertCharacter(char character, std::size_t position, bool replaceSelection)
{
    if (replaceSelection && TakeSelection())
        position = 0;
    if (m_text.size() >= LONGEST)
        return;
    m_text.insert(position, 1, character);
    ++m_cursor;
}

void CYMNumpad::DeleteCharacter(int position, bool replaceSelection)
{
    if ((replaceSelection && TakeSelection()) || position < 0 || position >= static_cast<int>(m_text.size()))
        return;
    m_text.erase(static_cast<std::size_t>(position), 1);
    m_cursor -= m_cursor > 0;
}

void CYMNumpad::copyValue() { m_clipboard = m_hiddenDigits ? m_value : readNumber(m_text); }

void CYMNumpad::pasteValue()
{
    m_value = m_clipboard;
    m_hiddenDigits = m_hiddenDigits || m_precision > 0;
    ShowNew(valueText(m_value, m_precision));
}

void CYMNumpad::showFullPrecision()
{
    const int digits = m_value == 0 ? 0 : static_cast<int>(std::log10(std::fabs(m_value)));
    m_hiddenDigits = false;
    ShowNew(valueText(m_value, std::clamp(24 - digits, 0, 60)));
}

bool CYMNumpad::Press(int key)
{
    const bool isNegative = m_text.starts_with('-');
    if (key < CANCEL) {
        InsertCharacter(static_cast<char>(key), m_cursor, true);
        m_hiddenDigits = false;
    } else if (key == BACKSPACE) {
        DeleteCharacter(static_cast<int>(m_cursor) - 1, true);
        m_hiddenDigits = false;
    } else if (key == CLEAR) {
        m_field->SetSelectionOn(true);
        TakeSelection();
        m_hiddenDigits = false;
    } else if (key == LEFT || key == RIGHT) {
        m_field->SetSelectionOn(false);
        if (key == RIGHT)
            m_cursor += m_cursor < m_text.size();
        else if (m_cursor > (isNegative ? 1u : 0u))  // never before the sign
            --m_cursor;
    } else if (key == POINT) {
        TakeSelection();
        if (m_text.find('.') == m_text.npos)
            InsertCharacter('.', m_cursor, false);
    } else if (key == SIGN) {
        if (isNegative)
            DeleteCharacter(0, false);
        else
            InsertCharacter('-', 0, false);
        m_value = m_hiddenDigits ? -m_value : m_value;
    } else {
        // Values have the precision of the switcher's numbers.
        const float entered = m_hiddenDigits ? static_cast<float>(m_value) : readNumber(m_text);
        if (const auto taken = m_range.taken(entered); taken && key == DONE && m_client)
            m_client->SetNumValue(*taken);
        return false;
    }
    Show();
    return true;
}

ZafEventType CYMNumpad::Event(const ZafEventStruct& event)
{
    const ZafEventType row = event.type - FIRST_KEY;
    if (event.type == S_CLOSE && m_client)
        std::exchange(m_client, nullptr)->SetNumpad(nullptr);
    if (row < 0 || row >= static_cast<ZafEventType>(std::size(KEYS)))
        return CYMWindowBase::Event(event);
    if (KEYS[row].code != MISC && !Press(KEYS[row].code))
        Event(S_CLOSE);
    return event.type;
}
