#pragma once

#include "platform/toolkit/window.h"

#include <string>

// A rounded box with a message, which grows with its lines.
class CYMDialogBase : public ZafDialogWindow {
public:
    CYMDialogBase(int left, int top, int width, int height, const char* text);

    // S_DLG_CANCEL also when what the page is about has changed before the answer.
    ZafEventType Control(unsigned flags = 0) override;
    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

protected:
    void AddOkAndCancel();  // below a list

    int m_extraHeight = 0;  // by the second line and those behind it
};

// Control answers S_DLG_OK, S_DLG_CANCEL, S_DLG_YES or S_DLG_NO.
class CYMDialog : public CYMDialogBase {
public:
    enum EDlgType { DLG_OK, DLG_OK_CANCEL, DLG_YES_NO, DLG_YES_NO_CANCEL };

    CYMDialog(EDlgType type, const char* text);

    const bool isMessage;  // asks nothing
};
void tell(const std::string& text);         // the operator goes on with OK
bool confirm(const std::string& question);  // OK or Cancel
