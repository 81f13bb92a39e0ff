#include "menu/controls/timecode_pad.h"

#include "menu/params/times.h"
#include "menu/widgets/label.h"
#include "menu/widgets/text.h"

#include <algorithm>

CYMTCNumpad::CYMTCNumpad() { DisableKeys({POINT, SIGN, MISC}); }

void CYMTCNumpad::Start(unsigned timecode, const char* title)
{
    m_dialogTitle = std::string(title ? title : "").substr(0, 63);
    ShowNew(formatTC(timecode, m_withHours, 0));
    UpdateDlgTitle();
}

void CYMTCNumpad::InitTC(unsigned timecode, const char* title, CYMTCNumpadClient* client, bool withHours)
{
    m_client = m_timecodeClient = client;
    m_withHours = withHours;
    m_given = timecode;
    if (client)
        client->SetNumpad(this);
    Start(timecode, title);
}

void CYMTCNumpad::Init(double time, const char* title, CYMNumpadClient* client, int)
{
    m_client = client;
    m_given = time;
    if (client)
        client->SetNumpad(this);
    Start(convertTLTime2TC(time), title);
}

// The digits move by one place, the colons stay.
void CYMTCNumpad::Shift(char digit, bool toTheLeft)
{
    const auto isDigit = [](char character) { return character != ':'; };
    std::string digits;
    std::ranges::copy_if(m_text, std::back_inserter(digits), isDigit);
    digits = toTheLeft ? digits.substr(1) + digit : digit + digits.substr(0, digits.size() - 1);
    std::size_t next = 0;
    for (char& character : m_text)
        if (isDigit(character))
            character = digits[next++];
}

// The text has no fields: who has touched none of its digits wants the time as it was.
void CYMTCNumpad::Deliver()
{
    const bool isUntouched = m_field->GetSelectionOn();
    if (m_client && m_timecodeClient)
        m_timecodeClient->SetTCValue(isUntouched ? static_cast<unsigned>(m_given)
                                                 : scanTC(m_text.c_str(), m_withHours));
    else if (m_client)
        m_client->SetNumValue(isUntouched ? m_given : scanTLTime(m_text.c_str(), Until::MINUTES));
}

bool CYMTCNumpad::Press(int key)
{
    if (key == DONE)
        Deliver();
    if (key == DONE || key == CANCEL)
        return false;
    const bool wasUntouched = m_field->GetSelectionOn();
    if (key != BACKSPACE)
        m_field->SetSelectionOn(false);
    if (key == CLEAR || (key < CANCEL && wasUntouched))
        m_text = formatTC(0, m_withHours, 0);
    if (key < CANCEL)
        Shift(static_cast<char>(key), true);
    else if (key == BACKSPACE)
        Shift('0', false);
    Show();
    return true;
}
