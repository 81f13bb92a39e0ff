// A device on a serial port, served by the remote services: aux control panels, satellite panels, under-monitor
// displays. It names a protocol and a port; this starts the session, finds out who else uses the port, and starts it
// again when settings change.
//
//     idle -> requested -> activating -> active -> stopping -> idle
//
// In the whole panel only one session starts at a time; the others wait for it. All of it happens under the model mutex.

#pragma once

#include "com/messages/video_object.h"

#include <optional>
#include <string>
#include <vector>

class CRseSession : public CVideoObject {
public:
    enum Line : u8 { ANY_LINE, RS232, RS422 };
    static constexpr u8 RS232_PORT = 1, RS422_PORT = 2;  // no other port can be served

    struct Protocol {
        const char* directory;    // "/umd/": its protocols are the files there
        const char* device;       // in messages on the console
        u8 portKeyword;           // the environment's settings hold the port, 0 for none,
        u8 listKeyword = 0;       // and this keyword takes the list of protocols
        Line line = ANY_LINE;     // that the device expects
        bool sharesPort = false;  // with others of its kind
    };

    CRseSession(const KeywordTable& rows, const Protocol& newProtocol);
    ~CRseSession() override;

    bool Init(TCmdDestObj newAddress) override;

    bool SessionIsReady() const { return stage == ACTIVE; }
    void SessionMsg(std::span<const u8> data);  // only to an active session

    // Who runs on a port, and how far the session has come.
    struct PortUser {
        bool isActive;
        u8 status;  // of the start
        std::string type, protocol;
    };
    static std::optional<PortUser> GetCurrentProtocol(u8 port);
    static bool KillSession(u8 port);  // false: there was none

    // Answers of the remote services, and data.
    enum CallbackType : int { LIST = 0x600, REQUEST = 0x100, STOP = 0x200, ACTIVATE = 0x300, DATA = 0x500 };
    void Callback(int type, u8 session, std::span<const u8> data);

    static void ShowAll(bool isDetailed);

protected:
    // On behalf of a message. False: the port is taken and the operator is asked; his answer brings the message again.
    bool StartSession(const CVideoObjectMsg& msg);
    virtual void StopSession();
    void GetPortProtocols(const CVideoObjectMsg& msg);  // the answer comes as a message with the list keyword

    // Steps of the keywords for port and protocol.
    void setPort(CVideoObjectMsg& msg, const Keyword& row);
    void setProtocol(CVideoObjectMsg& msg, const Keyword& row);
    void answerProtocol(CVideoObjectMsg& msg, const Keyword& row);  // or the list of those to choose from
    void answerMarked(CVideoObjectMsg& msg, const Keyword& row);    // tells the values that a command has changed

    u8 port() const { return static_cast<u8>(value(protocol.portKeyword)); }
    static bool isNone(std::string_view name);
    virtual bool endsSession(std::string_view newProtocol) const { return isNone(newProtocol); }
    static bool VerifyProtocolName(std::string_view name);

    // The protocols to choose from: a count, and texts after a byte with their length.
    void keepProtocols(std::span<const u8> list);
    const std::vector<std::string>& protocols() const { return protocolList; }

    virtual std::string_view protocolName() const = 0;
    virtual std::string GetMenuType() const;  // what the operator calls the device
    virtual void SessionMsgCallback(std::span<const u8> data) = 0;
    virtual void SessionInitCallback() = 0;  // active: the device needs to know its state
    virtual void SessionStopCallback() {}

private:
    enum Stage : u8 { IDLE, REQUESTED, ACTIVATING, ACTIVE, STOPPING };
    enum StartStatus : u8 { STARTED, ASKED, NO_ANSWER, NO_DRIVER, FAILED };

    bool waitsForAnswer() const { return stage == REQUESTED || stage == ACTIVATING || stage == STOPPING; }
    bool canStart() const;
    bool isInTheWayOf(const CRseSession& other) const;
    std::string fullName() const;

    void start();
    void request();
    void stop();
    bool makeWay();
    void askForPort(const CRseSession& user);
    void losePort();
    void checkLine() const;
    void warn(const std::string& text) const;
    void tellStatus(int changedPort) const;

    void takeAnswer(int type, u8 newSession, std::span<const u8> data);
    void completeRequest(u8 newSession, std::span<const u8> reply);
    void completeActivation();
    void completeStop(u8 stopped);
    void askForProtocols();
    template <class... Values>
    void traceProtocol(const char* format, Values... values) const;
    void answerList(std::span<const u8> paths);
    static void startWaiting();

    void serviceReady(Arg isThere, Arg, Arg);
    static void watch(Arg, Arg, Arg);
    void watchAnswers();

    const Protocol protocol;
    Stage stage = IDLE;
    StartStatus startStatus = STARTED;
    u8 session = 0;
    bool hasStarted = false;   // once
    bool isAborted = false;    // another device took the port
    bool isServed = false;     // the remote services are there
    bool startsLater = false;  // when another session has started, or left the port
    bool startsAgain = false;  // after the stop
    bool stopsLater = false;   // after the start
    bool isOperators = false;  // the start was asked for by a message
    bool isAsking = false;     // the operator, whether the other device may lose its port
    s64 deadline = 0;          // for the answer, in ticks
    u32 requester = 0;         // network address of who wants to hear how it went, 0: nobody
    std::vector<u8> command;   // that started the session

    bool isListAsked = false;
    s64 listDeadline = 0;
    u32 listRequester = 0;
    std::vector<std::string> protocolList;
};
