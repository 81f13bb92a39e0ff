// The remote services, as far as the panel hears of them: they ask for the link, give signs of life, and answer requests
// or leave them unanswered.

#pragma once

#include "com/core/phases.h"
#include "com/remote/hap.h"
#include "platform/kernel/kernel.h"

#include <gtest/gtest.h>

struct HapMessage {
    HapHeader header;
    std::vector<u8> parameters;
};

class RemoteServices {
public:
    enum Code : u8 { PROTOCOLS = 0x40, SESSION = 0x42, ACTIVATE = 0x44, TERMINATE = 0x46, REJECT = 3, ACK = 4 };

    enum Panel : bool { WITHOUT_TASKS, RUNNING };  // one without tasks doesn't read the queue by itself

    explicit RemoteServices(Panel newPanel = WITHOUT_TASKS) : panel(newPanel)
    {
        constexpr int ENTRIES = 128, ENTRY = 1024;
        msgQRseCpID = msgQCreate(ENTRIES, ENTRY, MSG_Q_FIFO);
        if (panel == WITHOUT_TASKS)
            operationPhase = OP_NORMAL;
    }
    ~RemoteServices() { msgQDelete(std::exchange(msgQRseCpID, nullptr)); }

    void send(HapHeader header, const std::vector<u8>& parameters = {})
    {
        std::vector<u8> entry(sizeof header);
        header.size = static_cast<u16>(parameters.size());
        std::memcpy(entry.data(), &header, sizeof header);
        entry.insert(entry.end(), parameters.begin(), parameters.end());
        ASSERT_EQ(msgQSend(msgQRseCpID, entry.data(), static_cast<unsigned>(entry.size()), NO_WAIT, MSG_PRI_NORMAL),
                  OK);
        if (panel == RUNNING)
            taskDelay(3);
        else
            EXPECT_TRUE(CHAPconv::GetInstance()->PollReceiveQueue());
    }

    void askForService()
    {
        send({.type = 1, .code = 5}, {'V', 'Q', '7', '0', ' ', 'R', 'S', 'E', 0, 0, 0, 0, 0, 0, 0, 0});
    }
    void showLife() { send({.id = ++lastId, .type = 1, .code = 2}, {0, 0, 0, 0, 0}); }
    void start()
    {
        askForService();
        showLife();
        showLife();
    }

    std::vector<HapMessage> received()
    {
        std::vector<HapMessage> messages;
        std::array<u8, CHAPconv::ROOM> bytes;
        for (int length; (length = msgQReceive(msgQCpRseID, bytes.data(), bytes.size(), NO_WAIT)) > 0;) {
            HapMessage message;
            std::memcpy(&message.header, bytes.data(), sizeof message.header);
            message.parameters.assign(bytes.begin() + sizeof message.header, bytes.begin() + length);
            messages.push_back(message);
        }
        return messages;
    }

    // Answers what was asked since: each request as the remote services do when all goes well.
    std::vector<HapMessage> serve()
    {
        std::vector<HapMessage> data;
        for (auto messages = received(); !messages.empty(); messages = received())
            for (const HapMessage& message : messages) {
                const u8 code = message.header.code;
                const u32 id = message.header.id | 0x80000000;
                if (message.header.type == 64)
                    data.push_back(message);
                else if (message.header.type == 2 && code == SESSION)
                    send({.id = id, .session = message.parameters[0], .type = 2, .code = 0x43},
                         {message.parameters[0], 0});
                else if (message.header.type == 2)
                    send({.id = id, .session = message.header.session, .type = 1, .code = ACK});
            }
        return data;
    }

private:
    const Panel panel;
    u32 lastId = 0xC0000000;
};
