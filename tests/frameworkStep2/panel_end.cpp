/*
 * Builds and parses the messages that a test exchanges with the board over msgQCpRseID and
 * msgQRseCpID. An outgoing message is a 26-byte header with its parameters behind it; next()
 * drains the incoming queue through take(), which deals with service requests and tickles itself
 * and keeps the rest in received. The calls that wait are built on next(), so the board's requests
 * are answered only while a test waits in one of them. open(), activate() and terminate() go
 * through ask(), which finds its reply by the id.
 */
#include "tests/frameworkStep2/panel_end.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

constexpr std::size_t HEADER = 26;
constexpr int ANSWER_TICKS = 400;

}  // namespace

// Holds 64 messages of up to 512 bytes, so with the header a message can carry at most 486 bytes
// of parameters.
PanelEnd::PanelEnd() { msgQCpRseID = msgQCreate(64, 512, MSG_Q_FIFO); }

void PanelEnd::transmit(u32 id, u8 type, u8 code, u8 session, const std::string& params)
{
    std::string bytes(HEADER, '\0');
    // Copies the first bytes of the value as they lie in memory, so a size of 2 gives the low half
    // on a little-endian host.
    const auto put = [&](std::size_t at, u32 value, std::size_t size) { std::memcpy(&bytes[at], &value, size); };
    put(0, HEADER, 4);
    // The top bit is cleared here, so the answer to a tickle with id 0x80000005 goes out as 5.
    put(4, id & 0x7FFFFFFF, 4);
    const u8 fields[] = {1, session, type, code};
    std::memcpy(&bytes[8], fields, sizeof fields);
    put(14, 0x000F, 2);
    put(24, u32(params.size()), 2);
    bytes += params;
    EXPECT_EQ(msgQSend(msgQCpRseID, bytes.data(), unsigned(bytes.size()), 100, MSG_PRI_NORMAL), OK);
}

u32 PanelEnd::send(u8 type, u8 code, u8 session, const std::string& params)
{
    transmit(++lastId, type, code, session, params);
    return lastId | 0x80000000;
}

// One queue message may carry several messages back to back. A failed ASSERT leaves the function
// and drops the rest of the batch.
void PanelEnd::take(const std::string& queueMessage)
{
    const auto number = [&](std::size_t at, std::size_t size) {
        u32 value = 0;
        std::memcpy(&value, &queueMessage[at], size);
        return value;
    };
    for (std::size_t at = 0; at < queueMessage.size();) {
        ASSERT_GE(queueMessage.size() - at, HEADER);
        ASSERT_EQ(number(at, 4), HEADER);
        const std::size_t size = number(at + 24, 2);
        const auto byte = [&](std::size_t offset) { return u8(queueMessage[at + offset]); };
        const Message msg{number(at + 4, 4), byte(9),  byte(10),
                          byte(11),          byte(12), queueMessage.substr(at + HEADER, size)};
        EXPECT_TRUE(msg.id & 0x80000000);
        // Byte 13 tells whether another message follows. With parameters of 4 and 0 bytes the
        // batch is 56 long: the first message ends at 30 and must say 1, the second ends at 56 and
        // must say 0.
        EXPECT_EQ(byte(13), at + HEADER + size < queueMessage.size());
        at += HEADER + size;
        if (msg.type == 1 && msg.code == 5) {
            ++requests;
            std::string reply = msg.params.substr(0, 8) + '\0' + "VQ70Host";
            reply += char(grantsCollection);
            if (grants)
                transmit(lastId, 1, 6, 1, reply);
        } else if (msg.type == 1 && msg.code == 2) {
            ++tickles;
            transmit(msg.id, 1, 4, 1, {});
        } else {
            received.push_back(msg);
        }
    }
}

std::optional<PanelEnd::Message> PanelEnd::next(int ticks)
{
    // The signed difference stays right when the tick counter wraps. With 0 ticks the queue is
    // still drained once.
    for (const u32 end = tickGet() + u32(ticks);;) {
        char bytes[1024];
        while (msgQRseCpID && msgQNumMsgs(msgQRseCpID) > 0)
            take({bytes, std::size_t(msgQReceive(msgQRseCpID, bytes, sizeof bytes, NO_WAIT))});
        if (!received.empty()) {
            const Message msg = received.front();
            received.pop_front();
            return msg;
        }
        if (s32(end - tickGet()) <= 0)
            return std::nullopt;
        taskDelay(1);
    }
}

std::optional<PanelEnd::Message> PanelEnd::ask(u8 type, u8 code, u8 session, const std::string& params)
{
    const u32 id = send(type, code, session, params);
    // Kept apart from received, because next() would hand out the same message again at once.
    std::deque<Message> others;
    std::optional<Message> answer;
    for (const u32 end = tickGet() + ANSWER_TICKS; s32(end - tickGet()) > 0 && !answer;) {
        std::optional<Message> msg = next(int(end - tickGet()));
        if (msg && msg->id == id)
            answer = std::move(msg);
        else if (msg)
            others.push_back(*msg);
    }
    // They go back in front and in their order, since received may already hold messages that came
    // after the answer.
    received.insert(received.begin(), others.begin(), others.end());
    return answer;
}

int PanelEnd::open(u8 session, const std::string& protocol, const std::vector<u8>& ports)
{
    std::string params(1, char(session));
    params += protocol + '\0' + char(ports.size()) + std::string(ports.begin(), ports.end());
    const auto reply = ask(2, 66, 1, params);
    if (!reply || reply->code != 67 || reply->params.size() != 2)
        return -1;
    // The reply names the session, but a refusal, with a status other than 0, may name 0 instead.
    EXPECT_EQ(reply->params[0], reply->params[1] && !reply->params[0] ? 0 : session);
    return reply->params[1];
}

bool PanelEnd::activate(u8 session)
{
    const auto reply = ask(2, 68, session);
    return reply && reply->code == 4 && reply->session == session;
}

bool PanelEnd::terminate(u8 session)
{
    const auto reply = ask(2, 70, session);
    return reply && reply->code == 4 && reply->session == session;
}

// Whatever else arrives meanwhile, data of other sessions included, is thrown away. An empty
// string means that nothing came in time, or that the data was empty.
std::string PanelEnd::nextData(u8 session, int ticks)
{
    for (const u32 end = tickGet() + u32(ticks); s32(end - tickGet()) >= 0;) {
        const auto msg = next(int(end - tickGet()));
        if (!msg)
            break;
        if (msg->type == 64 && msg->session == session)
            return msg->params;
    }
    return "";
}
