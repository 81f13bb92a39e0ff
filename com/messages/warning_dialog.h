// Asks the operator. The model runs without him, so it sends its question to a panel's menu; each choice carries the
// command that the menu sends when it is taken.
//
//     CWarningDialog dialog;
//     dialog.New(0, "WARNING!", "Environment was not stored", "");
//     dialog.AddChoice("retry", "retry to store", command);
//     dialog.Execute();

#pragma once

#include "com/messages/command.h"
#include "com/messages/keywords.h"

// Used without the model mutex: sending takes it.
class CWarningDialog {
public:
    enum Cancel : bool { NO_CANCEL, WITH_CANCEL };  // a last choice that does nothing

    // The address is that of the panel that asks, 0: this one.
    void New(u8 type, std::string_view title, std::string_view line1, std::string_view line2, u32 address = 0);
    // False for a sixth choice. The command is a whole message.
    bool AddChoice(std::string_view label, std::string_view text, std::span<const u8> command,
                   Cancel cancel = NO_CANCEL);

    void Execute(u32 panel = 0);  // on this panel; 0: on that of who sent the message being handled
    void ExecuteWithDevice(SendOptions to);

    static bool IsDialogOn();  // otherwise the model decides by itself

private:
    void complete();

    CCommandSender sender;
    u8* count = nullptr;  // of the choices, in the message
    bool hasCancel = false;
};

// The object that gets the questions for this panel: the menu reads them here.
class CWarningTarget : public CMessageTarget {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SYSTEM, 2};
    enum Kw : u8 { WarningDialogOn = 1, WarningDialog = 2, Reserved = 3 };

    static CWarningTarget* GetInstance();
    ~CWarningTarget() override;

    bool IsDialogOn() const { return value(WarningDialogOn) != 0; }
    std::span<const u8> GetLastWarnDlgMsg() const { return lastDialog; }  // the message from its header on

    void ParseMessage(CVideoObjectMsg& msg) override;
    const char* GetName() const override { return "WARNTARGET"; }

private:
    struct TSwitch {
        static constexpr State state = State::own;
        u8 isDialogOn = 0;
    };

    CWarningTarget();
    static const KeywordTable& keywords();
    void keepDialog(CVideoObjectMsg& msg, const Keyword&);

    TSwitch dialogSwitch;
    std::array<u8, 1500> lastDialog{};
};
