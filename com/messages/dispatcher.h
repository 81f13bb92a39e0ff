// Where messages reach objects, and where outgoing ones find their way. All of it under the model mutex.

#pragma once

#include "com/core/objects.h"
#include "com/messages/messages.h"
#include "com/messages/numbering.h"

#include <utility>
#include <vector>

class CMessageTarget;
class CMsgBox;
struct SendOptions;

class CMsgDispatcher : public CObject {
public:
    static CMsgDispatcher* GetInstance();
    static void DeleteInstance();

    // Hands each message to the object it addresses. Answers go to the sender's DispatchCallback, also later ones; the
    // address is that of the datagram, 0 for messages of the panel itself.
    void DispatchMsg(std::span<const u8> messages, CObject* sender = nullptr, u32 address = 0);

    // The same for a command to the panel itself that anybody on the network may have written, whoever sets it off: it
    // is taken as from there, and not with the panel's own rights.
    void DispatchForeignMsg(std::span<const u8> message);

    // What the mainframe has told while the panel was attaching itself. Others go on working meanwhile, and the files
    // that the panel fetches say only how it was before.
    std::vector<u8> TakeMissedFeedback() { return std::exchange(missed, {}); }

    // Sends messages whose objects may be commanded. A command to the mainframe gets its number after it as long as
    // both take less than `room`. False when the receiver isn't known.
    bool DispatchOutgoingMsgAlreadyFiltered(std::span<const u8> messages, std::size_t room, SendOptions to);
    // The same for recorded messages: those to objects of another application are left out.
    bool DispatchOutgoingMsg(std::span<const u8> messages, std::size_t room, SendOptions to);
    // In a datagram of its own, without a number. False when it couldn't be sent.
    bool SendTo(std::span<const u8> message, EMsgBoxAddrKind kind, u32 device = 0);

    // Grows with each message that an object has handled: what shows the model looks again.
    u32 handledMessages() const { return handled; }

    int GetStatus() const override;
    const char* GetName() const override { return "MSGDISP"; }
    bool OnShowState() override;

private:
    CMsgDispatcher() = default;
    void deliver(CVideoObjectMsg& msg);
    void keepFeedback(const CVideoObjectMsg& msg);
    void traceSent(std::span<const u8> messages) const;
    void sendNumbered(CMsgBox& box, std::span<const u8> messages, std::size_t room);

    CObject* sender = nullptr;  // of the messages handled last
    int depth = 0;              // handlers may dispatch messages themselves
    u32 handled = 0;
    TCmdDestObj lastDestination{0xFF, 0};
    int failures = 0;  // messages in a row to one unknown object are one
    TCmdDestObj failedDestination;
    std::vector<u8> missed;
    CMessageGenerate numbering{0x3521};
};
