#include "tests/platform/io/board.h"

namespace {

class Console : public Board {
protected:
    Console()
    {
        io::consoleWatch([this](std::string_view text) { printed += text; });
    }
    ~Console() override { io::consoleWatch({}); }

    std::string printed;
};

}  // namespace

TEST_F(Console, PrintsWithoutATask)
{
    EXPECT_EQ(io::printf("%s %d\n", "lamp", 7), 7);
    EXPECT_EQ(io::printf("%s", std::string(2000, 'x').c_str()), 2000);
    EXPECT_EQ(std::fprintf(io::standard(1), "\n%d", 8), 2);
    printErr("!%c", 'e');
    EXPECT_EQ(printed, "lamp 7\n" + std::string(2000, 'x') + "\n8!e");
}

TEST_F(Console, ATaskRedirectsItselfAlone)
{
    run([this] {
        const auto copying = +[] {
            const io::Descriptor log(io::open("/flash/log", O_WRONLY | O_CREAT));
            io::taskStdSet(1, log);
            io::printf("copied ");
            taskDelay(2);
            std::fprintf(io::standard(1), "all");
            io::taskStdSet(1, -1);
            io::printf("done.");
        };
        taskSpawn("copying", 100, 0, 10000, copying);
        taskDelay(1);
        io::printf("others print on, ");
        taskDelay(3);
        EXPECT_EQ(read("/flash/log"), "copied all");
        EXPECT_EQ(printed, "others print on, done.");

        // The global one holds for all tasks, until its file is closed.
        const int before = ioGlobalStdGet(2);
        io::Descriptor trace(io::open("/flash/trace", O_WRONLY | O_CREAT));
        ioGlobalStdSet(2, trace);
        printErr("a trace");
        ioGlobalStdSet(2, before);
        printErr("back");
        ioGlobalStdSet(2, trace);
        trace.close();
        printErr(" again");
        EXPECT_EQ(read("/flash/trace"), "a trace");
        EXPECT_EQ(printed, "others print on, done.back again");
    });
}

TEST_F(Console, OnlyTheShellAndWhoTakesItHasInput)
{
    run([] {
        char line[20];
        EXPECT_FALSE(std::fgets(line, sizeof line, io::standard(0))) << "nobody types";

        static std::string found;
        const auto other = +[](int taking) {
            if (taking)
                io::taskStdSet(0, 0);
            char text[20] = "end";
            std::fgets(text, sizeof text, io::standard(0));
            found = text;
        };
        io::consoleFeed("12zz\nfor the task\n");
        taskSpawn("other", 100, 0, 10000, other, 0);
        taskDelay(1);
        EXPECT_EQ(found, "end");

        unsigned number = 0;
        EXPECT_EQ(std::fscanf(io::standard(0), "%x", &number), 1);
        EXPECT_EQ(number, 0x12u);
        EXPECT_TRUE(std::fgets(line, sizeof line, io::standard(0)));
        EXPECT_STREQ(line, "zz\n");
        taskSpawn("taking", 100, 0, 10000, other, 1);
        taskDelay(1);
        EXPECT_EQ(found, "for the task\n");

        kernel::interrupt([] { io::consoleFeed("late\n"); }, 5);
        EXPECT_TRUE(std::fgets(line, sizeof line, io::standard(0)));
        EXPECT_STREQ(line, "late\n");
        io::consoleFeed("");
        EXPECT_FALSE(std::fgets(line, sizeof line, io::standard(0)));
    });
}
