// The panel's end of the link to the remote services, which serve the serial ports in an environment of their own. The
// two meet in a pair of message queues and share no code.
//
// The remote services ask for the link first; before that every request is refused. Each request is answered under its
// number: the answer reaches the object that asked. Once a session runs, data go both ways, and whole panel messages too.

#pragma once

#include "com/core/objects.h"

#include <array>
#include <string>
#include <vector>

class CRseSession;

struct HapHeader {
    Stored<u32> length = 26;
    Stored<u32> id = {};
    u8 version = 1, session = 1, type = 0, code = 0;
    u8 segment = 0;     // of an answer that is too long for one message
    u8 isFollowed = 0;  // by another message in the same queue entry
    Stored<u16> flags = 0x000F;
    Stored<u32> time = {};  // in ticks
    Stored<u16> check = {}, reserved = {};
    Stored<u16> size = {};  // of the parameters that follow
};
static_assert(sizeof(HapHeader) == 26 && offsetof(HapHeader, flags) == 14 && offsetof(HapHeader, size) == 24);

// Used under the model mutex.
class CHAPconv : public CObject {
public:
    static constexpr std::size_t ROOM = 512;  // of a message to the remote services
    static constexpr std::size_t MOST_DATA = ROOM - sizeof(HapHeader);

    static CHAPconv* GetInstance();
    static void DeleteInstance();

    // Requests. False: nothing was sent, and no answer will come. The type tells the asker which answer it is.
    bool GetPortProtocols(CRseSession& asker, int type);
    bool RequestSession(std::string_view name, std::span<const u8> ports, unsigned application, CRseSession& asker,
                        int type);
    bool ActivateSession(u8 session, CRseSession& asker, int type);
    bool StopSession(u8 session, CRseSession& asker, int type);
    void GiveUp(const CRseSession& asker, int type);  // the answer is no longer waited for

    bool SetSessionCallback(u8 session, CRseSession& receiver, int type);  // who gets the data of a session
    bool SendSessionMessage(u8 session, std::span<const u8> data);
    bool SendMessage(u8 session, std::span<const u8> messages);  // of the panel's own format

    static bool IsMsgWaiting();
    bool PollReceiveQueue();  // takes one entry of the queue, if there is one

    const char* GetName() const override { return "HAPconv"; }
    CShellObject tickle{"HAPTickle"};  // traces the signs of life
    bool OnShowState() override;
    void DispatchCallback(std::span<const u8> answers) override { SendMessage(lastSession, answers); }

private:
    struct Session {
        unsigned application = FREE;
        std::string name = "none";
        std::vector<u8> ports;
        CRseSession* receiver = nullptr;
        int type = 0;

        static constexpr unsigned FREE = 0xFF;
    };
    struct Request {
        u32 id = 0;
        CRseSession* asker = nullptr;  // null: the place is free
        int type = 0;
        u8 code = 0, session = 0;
    };
    struct Segment {
        u32 id = 0;
        u8 number = 0;  // 0: the place is free
        std::vector<u8> data;
    };

    CHAPconv();
    ~CHAPconv() override;

    Session* find(u8 session);
    bool ask(u8 code, u8 session, std::span<const u8> parameters, CRseSession& asker, int type);
    bool askAbout(u8 session, u8 code, const char* request, CRseSession& asker, int type);
    Request take(u32 id);
    bool send(HapHeader header, std::span<const u8> parameters);

    void handle(const HapHeader& header, std::span<const u8> parameters);
    void handleAdministration(const HapHeader& header, std::span<const u8> parameters);
    void grantService(std::span<const u8> parameters);
    void handleTickle(const HapHeader& header, std::span<const u8> parameters);
    std::vector<u8> collect(const HapHeader& header, std::span<const u8> parameters);

    std::array<Session, 20> sessions;  // by their number; 0 stands for none
    std::array<Request, 49> requests;  // that wait for an answer
    std::array<Segment, 20> segments;  // of an answer whose first one comes last
    std::size_t nextSegment = 0;
    u32 lastId = 0;
    bool isGranted = false;    // the remote services have asked for the link
    bool isCollected = false;  // an entry of the queue may hold several messages
    u8 lastSession = 0;        // of the panel messages handled last: their answers go there
    int tickles = 0;
};
