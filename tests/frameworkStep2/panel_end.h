// The panel as the environment sees it: the other end of the two queues.
#pragma once

#include "platform/kernel/kernel.h"

#include <deque>
#include <optional>
#include <string>
#include <vector>

class PanelEnd {
public:
    struct Message {
        u32 id = 0;
        u8 session = 0, type = 0, code = 0, segment = 0;
        std::string params;
    };

    PanelEnd();

    // Answers the id that the reply will have.
    u32 send(u8 type, u8 code, u8 session, const std::string& params = {});
    std::optional<Message> next(int ticks);  // but tickles, which it acknowledges, and requests for service

    std::optional<Message> ask(u8 type, u8 code, u8 session, const std::string& params = {});
    // The status of a session that it asks for; 0 when it is there.
    int open(u8 session, const std::string& protocol, const std::vector<u8>& ports);
    bool activate(u8 session);
    bool terminate(u8 session);
    void sendData(u8 session, const std::string& data) { send(64, 0xF0, session, data); }
    std::string nextData(u8 session, int ticks);

    bool grants = true, grantsCollection = false;
    int requests = 0, tickles = 0;

private:
    void take(const std::string& queueMessage);
    void transmit(u32 id, u8 type, u8 code, u8 session, const std::string& params);

    u32 lastId = 0;
    std::deque<Message> received;
};
