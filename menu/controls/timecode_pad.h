// Enters times digit by digit, from the right: "12:34:56:07" are hours, minutes, seconds and frames.
#pragma once

#include "menu/widgets/numpad.h"

class CYMTCNumpadClient : public CYMNumpadClient {
public:
    virtual void SetTCValue(unsigned timecode) = 0;
};

class CYMTCNumpad : public CYMNumpad {
public:
    CYMTCNumpad();

    // A word of BCD bytes.
    void InitTC(unsigned timecode, const char* title, CYMTCNumpadClient* client, bool withHours);
    // The time of an effect, without hours; the client gets a number. There are no decimals.
    void Init(double time, const char* title, CYMNumpadClient* client, int) override;

protected:
    bool Press(int key) override;

private:
    void Start(unsigned timecode, const char* title);
    void Shift(char digit, bool toTheLeft);
    void Deliver();

    CYMTCNumpadClient* m_timecodeClient = nullptr;
    double m_given = 0;  // the time or the word that it began with
    bool m_withHours = false;
};
