// The panel's end of the network: datagrams of messages on one UDP port. Commands leave at once; feedback is collected
// and leaves as one datagram for each receiver, at the latest when no other datagram waits to be handled. Addresses are
// numbers in network order, 0 where none is known.

#pragma once

#include "com/core/objects.h"
#include "com/messages/messages.h"

#include <memory>
#include <netinet/in.h>

class CMsgBox : public CObject {
public:
    static constexpr std::size_t MOST_SENT = 1399, MOST_FEEDBACK = 1386;  // bytes of messages in a datagram

    static CMsgBox* CreateInstance();
    static CMsgBox* GetInstance();  // null before CreateInstance
    static void DeleteInstance();

    bool InitMsgBox();  // opens the port: before, nothing arrives and nothing can be sent

    // Waits up to so many ticks for a datagram, without the model mutex. 1: there is one, 0: none, -1: an error.
    int WaitForAMsg(int ticks);

    // The same, and handles the datagram under the model mutex.
    void HandleNext(int ticks);

    // Waits for a datagram for as long as it takes, or until somebody knocks: then the answer is 0.
    int WaitForAMsgOrKnock();
    void Knock();

    // All that follows is done under the model mutex.

    void RecvMsgFromSocket();                              // takes a datagram, if one is there, and handles it
    void RecvMsgFromIntern(std::span<const u8> messages);  // as if they had been received

    // A datagram of its own. One for the mainframe also reaches its second, if there is one.
    bool SendMessageTo(std::span<const u8> messages, EMsgBoxAddrKind kind, u32 device = 0);

    void AddFeedbackMsg(std::span<const u8> message, EMsgBoxAddrKind kind);
    void SendFeedback();
    bool HasFeedback() const { return feedbackLength > 0; }

    void SetSimulcastMode(u8 mode) { simulcastMode = mode; }  // 0, 1: mainframe, 2: only its second, 3: both
    void SetSimulcastAddress(u8 lastOctet);                   // the second mainframe's. 0: none

    int SocketDescriptor() const { return descriptor; }

    const char* GetName() const override { return "MSGBOX"; }
    bool OnShowState() override;
    void DispatchCallback(std::span<const u8> answers) override { AddFeedbackMsg(answers, ADDR_GIVEN); }

private:
    using Datagram = std::array<u8, 2 + 1400>;  // the length of the messages, low byte first, and the messages
    class Door;

    CMsgBox();
    ~CMsgBox() override;
    bool isForUs(u32 sender) const;
    sockaddr_in addressOf(EMsgBoxAddrKind kind, u32 device) const;
    bool transmit(std::span<const u8> messages, const sockaddr_in& to);
    void noteFailure(int error);
    void noteSuccess();
    u32 simulcastAddress() const;         // it lives on the network of the first
    sockaddr_in simulcastTarget() const;  // all zero without a second one
    void traceAddresses() const;
    void trace(u32 category, const char* action, std::span<const u8> messages, const sockaddr_in& peer) const;

    int descriptor = -1;
    const std::shared_ptr<Door> door;
    const int doorDescriptor;
    sockaddr_in lastSender{};
    Datagram received{};

    u8 simulcastMode = 0;
    u8 simulcastOctet = 0;

    std::array<u8, MOST_FEEDBACK> feedback{};
    std::size_t feedbackLength = 0;
    EMsgBoxAddrKind feedbackKind{0xFF};  // nobody's

    int sentCount = 0, receivedCount = 0, receiveErrors = 0;
    int sendErrors = 0, mostSendErrors = 0;  // without a success between them
};
