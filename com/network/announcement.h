// How the panel makes itself known. At its start it asks who is there and listens a moment: whoever answers with the
// panel's own address is a conflict, and the panel leaves the network. Later it answers others, and tells everybody
// when its partners or its name have changed.

#pragma once

#include "com/core/objects.h"
#include "com/messages/command.h"

#include <string>

class CITry : public CObject {
public:
    static CITry* GetInstance();

    // The Command task, once.
    bool ITryStart();  // opens the message box; false: it can't be opened
    void ExecuteITryPhase();

    // All that follows under the model mutex.

    // Who is there? False: it couldn't be sent.
    bool SendITry(EMsgBoxAddrKind kind, u32 device = 0, EArgClass argumentClass = AC_SET_ABSOLUTE);
    void SendIAmReady();
    void ITryRecvd();
    void IAmRecvd(std::span<const u8> data);  // another device has announced itself

    const std::string& GetMyName() const { return name; }

    const char* GetName() const override { return "ITRY"; }
    bool OnShowState() override;

private:
    void refreshNameAndType();
    void compose(CCommandComposer& message, u8 kw, EArgClass argumentClass = AC_SET_ABSOLUTE) const;
    void announce(u8 kw);
    void enterIntoDeviceTable(std::span<const u8> message) const;

    std::array<u8, 6> ethernetAddr{};
    u8 devType = 0;
    std::string name;  // up to 32 characters
    bool hasConflict = false;
};
