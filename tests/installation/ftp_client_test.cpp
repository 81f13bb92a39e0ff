// The master's FTP client, with servers that make it hard.
#include "installation/master/ftp_client.h"
#include "tests/installation/installation_test.h"

#include "platform/net/net.h"

#include <map>

namespace {

// Answers each command with a fixed reply, and takes files in active mode only.
class StubbornServer {
public:
    // The parameter is the code that STOR is answered with; only "150" leads to a transfer.
    explicit StubbornServer(const std::string& toStore)
        : replies{{"USER", "331"}, {"PASS", "230"}, {"TYPE", "200"},   {"CWD", "250"},
                  {"PASV", "502"}, {"PORT", "200"}, {"STOR", toStore}, {"QUIT", "221"}}
    {
        on(1, [this] {
            taskSpawn(
                "tServer", 100, 0, 20000, +[](StubbornServer* server) { server->live(); }, this);
        });
    }

    // Counts the commands by name, over all connections.
    std::map<std::string, int> heard;
    std::string stored;

private:
    static void say(int to, const std::string& reply)
    {
        // The 5 stands for " so" with its line end, so "220" goes out as 8 bytes.
        io::write(to, (reply + " so\r\n").c_str(), int(reply.size()) + 5);
    }

    // Serves one client at a time until its connection ends, and then waits for the next. Reading
    // single characters splits the commands at their line ends, however they arrive.
    void live()
    {
        const io::Descriptor door(net::socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in own = net::socketAddress(0, 21);
        net::bind(door, reinterpret_cast<const sockaddr*>(&own), sizeof own);
        net::listen(door, 5);
        while (true) {
            const io::Descriptor client(net::accept(door, nullptr, nullptr));
            say(client, "220");
            std::string line;
            for (char character; io::read(client, &character, 1) == 1;) {
                line += character;
                if (character == '\n')
                    answer(client, std::exchange(line, {}));
            }
        }
    }

    void answer(int client, const std::string& line)
    {
        const std::string command = line.substr(0, line.find_first_of(" \r"));
        ++heard[command];
        unsigned byte[6];
        // The last two numbers give the port: "PORT 127,0,0,2,4,1" means 4 * 256 + 1 = 1025. The
        // address in the command is ignored, as the data connection goes to DEVICE in any case.
        if (std::sscanf(line.c_str(), "PORT %u,%u,%u,%u,%u,%u", byte, byte + 1, byte + 2, byte + 3, byte + 4,
                        byte + 5) == 6)
            port = int(byte[4] * 256 + byte[5]);
        say(client, replies[command]);
        if (command != "STOR" || replies[command] != "150")
            return;
        // In active mode the server connects to the port that the client has named. The end of
        // that connection is the end of the file, and 226 follows only when all of it is in
        // stored.
        const io::Descriptor data(net::socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in there = net::socketAddress(addressOf(DEVICE), port);
        net::connect(data, reinterpret_cast<const sockaddr*>(&there), sizeof there);
        char piece[4096];
        for (int count; (count = io::read(data, piece, sizeof piece)) > 0;)
            stored.append(piece, std::size_t(count));
        say(client, "226");
    }

    std::map<std::string, std::string> replies;
    int port = 0;
};

}  // namespace

TEST_F(InstallationTest, TheFtpClientTriesWhatAServerAllows)
{
    const std::string text = fileRead(packageWrite(stick) / "panel.out");
    write("ramdisk/panel.out", text);
    const char* const file = "/ramdisk/panel.out";

    liveOnLan([&] {
        StubbornServer server("150");
        CUniFtp client;
        ASSERT_TRUE(client.Connect("127.0.0.3", "target", "key"));
        // PASV is refused with 502. The client is expected to try it ten times, which takes at
        // least 4000 ticks, before it turns to PORT and gets the file across.
        const u32 begin = tickGet();
        EXPECT_TRUE(client.Put(file, "/flash2/panel.out"));
        EXPECT_GE(tickGet() - begin, 10u * 400) << "ten times in passive mode";
        EXPECT_TRUE(server.heard["PASV"] == 10 && server.heard["PORT"] == 1);
        EXPECT_TRUE(server.stored == text);

        // The next two calls must not send a single command. A line break in the name would end
        // STOR early and make the rest a command of its own, so such a name has to be refused
        // beforehand.
        const auto before = server.heard;
        EXPECT_TRUE(client.Put("/ramdisk/.", "/flash2/.")) << "nothing to copy";
        EXPECT_FALSE(client.Put(file, "/flash2/a\r\nDELE b"));
        EXPECT_TRUE(server.heard == before);
        EXPECT_FALSE(client.Put("/ramdisk/missing", "/flash2/missing"));
        EXPECT_TRUE(client.Close());
        EXPECT_FALSE(client.Put(file, "/flash2/panel.out")) << "without a connection";
    });
    liveOnLan([&] {
        StubbornServer server("450");
        CUniFtp client;
        ASSERT_TRUE(client.Connect("127.0.0.3", "target", "key"));
        // A 450 is a passing refusal, so a single Put() is expected to repeat STOR until it has
        // been sent six times.
        EXPECT_FALSE(client.Put(file, "/flash2/panel.out"));
        EXPECT_EQ(server.heard["STOR"], 6) << "it may have been busy";
    });
    liveOnLan([&] {
        StubbornServer server("553");
        CUniFtp client;
        ASSERT_TRUE(client.Connect("127.0.0.3", "target", "key"));
        // A 553 is a lasting refusal. STOR goes out four times and USER five: once from Connect()
        // and four times more from logging in again.
        EXPECT_FALSE(client.PutWithRetries(file, "/flash2/panel.out"));
        EXPECT_TRUE(server.heard["STOR"] == 4 && server.heard["USER"] == 5);
    });
}
