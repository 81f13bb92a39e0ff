// The object "CONTROLPANEL": the panel as a whole, for the menu, for satellite panels and for the mainframe. Its record
// is what the operator has chosen; effects memories carry it.

#pragma once

#include "com/core/shared_numbers.h"
#include "com/messages/video_object.h"
#include "panel/state/records.h"

class CMpControlPanel : public CVideoObject, public PanelObject {
public:
    CMpControlPanel();
    static CMpControlPanel* find();  // null: there is none

    bool Init(TCmdDestObj newAddress) override;
    void DriveEnvirAndAppli() override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers) override;
    using CVideoObject::RecallExtra;
    void ParseMessage(CVideoObjectMsg& msg) override;
    bool OnShowState() override;

    // What the rows and the menu panel can show may have changed. True: one shows another M/E, or its own again.
    bool CheckMEDelegation();

    void KeyPressed(int key);  // of the transport or the keypad, typed for the side panel

private:
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }

    void reset(CVideoObjectMsg& msg, const Keyword&);
    void beep(CVideoObjectMsg& msg, const Keyword&);
    void setFader(CVideoObjectMsg& msg, const Keyword& row);
    void answerFaders(CVideoObjectMsg& msg, const Keyword&);
    void lock(CVideoObjectMsg& msg, const Keyword& row);
    void activateKeypad(CVideoObjectMsg& msg, const Keyword& row);
    void delegate(CVideoObjectMsg& msg, const Keyword&);
    void answerDelegation(CVideoObjectMsg& msg, const Keyword&);
    void delegateME(CVideoObjectMsg& msg, const Keyword& row);
    void delegateMemory(CVideoObjectMsg& msg, const Keyword& row);
    void checkMEs(CVideoObjectMsg& msg, const Keyword& row);
    void checkMemories(CVideoObjectMsg& msg, const Keyword& row);
    void answerRows(CVideoObjectMsg& msg, const Keyword& row);
    void mapDve(CVideoObjectMsg& msg, const Keyword& row);
    void checkDves(CVideoObjectMsg& msg, const Keyword& row);
    void setMenuLamp(CVideoObjectMsg& msg, const Keyword&);
    void stepMenuTable(CVideoObjectMsg& msg, const Keyword&);
    void moveMenuPicture(CVideoObjectMsg& msg, const Keyword& row);

    void systemOptionsChanged(Arg, Arg, Arg);

    std::array<u8, 5> lastDelegation{};  // that was asked for: section, class code, instance code, keyword, option
};
