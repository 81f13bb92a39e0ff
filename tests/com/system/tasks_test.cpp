// The list of tasks, the self-test, and the log that goes to a server.

#include "com/logs/error_log.h"
#include "com/system/network_log.h"
#include "com/system/selftest.h"
#include "com/system/task_list.h"
#include "platform/kernel/shell.h"
#include "tests/com/system/installation.h"

namespace {

struct TaskList : BoardTest {};

TEST_F(TaskList, ShowsTheTasksThatEnteredThemselves)
{
    run([&] {
        CTaskList& list = *CTaskList::GetInstance();
        list.Add("Ghost");
        EXPECT_EQ(takeConsole(), "CTaskList::Add -- Task does not exist (wrong task name=\"Ghost\").\n");
        const auto wait = +[] {
            while (true)
                taskDelay(100);
        };
        const int task = taskSpawn("ATaskWithALongName", 140, 0, 20000, wait);
        taskDelay(1);
        list.Add("ATaskWithALongName");
        char line[80];
        std::snprintf(line, sizeof line, "\nATaskWithALongNa  %-8x  140       DELAY", task);
        list.Show();
        EXPECT_NE(console.find(line), console.npos) << console;

        takeConsole();
        taskDelete(task);
        list.Show();
        EXPECT_EQ(console.find("ATaskWithALongNa"), console.npos) << console;
    });
}

struct SelfTest : Installation {};

TEST_F(SelfTest, CommandsTheFirstKeyer)
{
    struct Keyer : CMessageTarget {
        Keyer() : CMessageTarget(noRows()) {}
        static const KeywordTable& noRows()
        {
            static const KeywordTable table(records<>(), {}, 255);
            return table;
        }
        void ParseMessage(CVideoObjectMsg& msg) override { got += std::to_string(msg.kw) + " "; }
        std::string got;
    };
    run([&] {
        createSemaphores();
        operationPhase = OP_NORMAL;
        Keyer& keyer = *new Keyer;
        CDataBase::GetInstance()->Register({CD_PP, 0x20}, "PP_KEY1", &keyer);
        CDataBase::GetInstance()->EndRegister();
        CMsgBox::CreateInstance();
        CSoftwareSelftest::Start();
        EXPECT_EQ(takeConsole(), "\nNo instance from CSoftwareSelftest exists !!!\n");
        const CSoftwareSelftest one, other;
        EXPECT_EQ(takeConsole(), "\nOnly one instance of CSoftwareTest allowed !!!\n");
        CSoftwareSelftest::Start();
        EXPECT_EQ(keyer.got, "1 2 3 4 5 8 6 ");
    });
}

// --- the log on a server -------------------------------------------------------------------------------------------

struct NetLog : BoardTest {
    // "type file block length" of each datagram, and all the text.
    std::string take()
    {
        std::string heads;
        taskDelay(3);
        taskHostSet(1);
        u8 bytes[1500];
        for (int size; (size = net::recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, nullptr, nullptr)) > 0;) {
            const int length = bytes[12] | bytes[13] << 8;
            EXPECT_EQ(size, length + 16);
            EXPECT_EQ(std::string(bytes + 4, bytes + 8), std::string("\x0A\x01\x02\x03"));
            heads += std::to_string(bytes[1]) + "." + std::to_string(bytes[8]) + "." + std::to_string(bytes[10]) + "." +
                     std::to_string(length) + " ";
            text.append(reinterpret_cast<const char*>(bytes + 14), static_cast<std::size_t>(length));
        }
        taskHostSet(0);
        return heads;
    }
    void listen()
    {
        taskHostSet(1);
        net::boardAddressSet("10.1.2.5");
        socket = net::socket(AF_INET, SOCK_DGRAM, 0);
        const sockaddr_in any = socketAddress(0, 0x4F4F);
        net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        taskHostSet(0);
    }
    int socket = -1;
    std::string text;
};

TEST_F(NetLog, SendsFilesToItsServer)
{
    run([&] {
        listen();
        CNetLogFile file;
        EXPECT_EQ(file.Write("nobody listens"), 0);
        EXPECT_FALSE(CNetLogFile::Init("server"));
        EXPECT_TRUE(CNetLogFile::Init("10.1.2.5"));
        EXPECT_FALSE(file.Open("a name of 21 letters.", CNetLogFile::MODE_1));
        EXPECT_TRUE(file.Open("a name of 20 letters", CNetLogFile::MODE_1));
        EXPECT_FALSE(file.Open("again", CNetLogFile::MODE_1));
        EXPECT_EQ(file.Write(std::string(1000, 'x')), 1000);
        file.Close();
        EXPECT_TRUE(file.Open("again", CNetLogFile::MODE_2));
        EXPECT_EQ(take(), "1.1.1.20 0.1.2.400 0.1.3.400 0.1.4.200 10.1.5.0 2.2.1.5 ");
    });
}

TEST_F(NetLog, FollowsTheErrorLog)
{
    run([&] {
        listen();
        CErrorBox::GetInstance()->WriteToLogFile("before");
        shellCall("NetLogStart \"10.1.2.5\"");
        CErrorBox::GetInstance()->WriteToLogFile("meanwhile");
        shellCall("NetLogStop");
        CErrorBox::GetInstance()->WriteToLogFile("after");
        const std::string datagrams = take();
        EXPECT_TRUE(datagrams.starts_with("2.1.1.10 0.1.2.") && datagrams.ends_with(".0 ")) << datagrams;
        EXPECT_TRUE(text.starts_with("NetLog.txt") && text.find("meanwhile") != text.npos) << text;
        EXPECT_TRUE(text.find("before") == text.npos && text.find("after") == text.npos) << text;
        takeConsole();
        shellCall("NetLogFileShow");
        EXPECT_NE(console.find("server ip  : <10.1.2.5>\nserver port: 20303 (0x4F4F)\n"), console.npos) << console;
        EXPECT_NE(console.find("          NetLog.txt  close   "), console.npos) << console;
    });
}

}  // namespace
