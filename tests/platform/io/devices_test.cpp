#include "tests/platform/io/board.h"

namespace {

// An object of the panel: it remembers how it was called, and takes its text over at the close.
struct Object : io::Device {
    std::string rest, text, applied;
    int flags = 0;
    int refusal = 0;  // errno of the open
    int atClose = 0;
    std::size_t done = 0;
};

Object& of(Arg file) { return *reinterpret_cast<Object*>(file); }

Arg openObject(io::Device* device, char* rest, int flags, int)
{
    auto& object = static_cast<Object&>(*device);
    if (object.refusal) {
        errno = object.refusal;
        return -1;
    }
    object.rest = rest;
    object.flags = flags;
    object.done = 0;
    if ((flags & 0xFF) != O_RDONLY)
        object.text.clear();
    return reinterpret_cast<Arg>(&object);
}

Arg createObject(io::Device* device, char* rest, int flags) { return openObject(device, rest, flags, 0); }

int closeObject(Arg file)
{
    if (of(file).atClose == 0 && (of(file).flags & 0xFF) != O_RDONLY)
        of(file).applied = of(file).text;
    return of(file).atClose;
}

int readObject(Arg file, char* to, int count)
{
    const std::size_t taken = of(file).text.copy(to, std::size_t(count), of(file).done);
    of(file).done += taken;
    return int(taken);
}

int writeObject(Arg file, char* from, int count)
{
    of(file).text.append(from, std::size_t(count));
    return count;
}

int controlObject(Arg file, int request, Arg)
{
    if (request != FIODISCARD)
        return -1;
    of(file).atClose = -1;
    return 0;
}

using Ports = Board;
using LogRing = Board;

class Devices : public Board {
protected:
    Devices()
    {
        static const int number =
            iosDrvInstall(createObject, nullptr, openObject, closeObject, readObject, writeObject, controlObject);
        for (auto& [name, object] : objects)
            EXPECT_EQ(iosDevAdd(&object, name, number), 0) << name;
    }
    ~Devices() override
    {
        for (auto& [name, object] : objects)
            iosDevDelete(&object);
    }

    std::map<const char*, Object> objects{
        {"reglst.bin", {}}, {"/fr_meta", {}}, {"/fr_meta2", {}}, {"/flash/object", {}}};
};

}  // namespace

TEST_F(Devices, TheLongestNameWinsAndTheRestArrives)
{
    struct Case {
        const char *path, *device, *rest;
    };
    // clang-format off
    for (const Case& row : {
        Case{"reglst.bin",         "reglst.bin",    ""},
        Case{"/fr_meta1.bin",      "/fr_meta",      "1.bin"},
        Case{"/fr_meta2-A//../B-", "/fr_meta2",     "-A//../B-"},
        Case{"/flash/object.mf",   "/flash/object", ".mf"},
        Case{"object",             "/flash/object", ""},
    }) {
        // clang-format on
        for (auto& [name, object] : objects)
            object.rest = "?";
        const io::Descriptor file(io::open(row.path, O_WRONLY | O_CREAT | O_TRUNC));
        ASSERT_NE(file, -1) << row.path;
        for (auto& [name, object] : objects) {
            EXPECT_EQ(object.rest, std::string_view(name) == row.device ? row.rest : "?") << row.path << " " << name;
        }
    }
    EXPECT_EQ(objects["/fr_meta"].flags & 0xFF, O_WRONLY) << "the flag to create lies above the access";
    EXPECT_EQ(io::open("/fr_met", O_RDONLY), -1);
    Object second;
    EXPECT_EQ(iosDevAdd(&second, "/fr_meta", 1), -1);
    EXPECT_EQ(iosDevAdd(&second, "/other", 0), -1);
    EXPECT_EQ(errno, io::DRIVER_MISSING);
}

TEST_F(Devices, TheirRefusalsReachTheCaller)
{
    Object& object = objects["/fr_meta"];
    write("/flash/a", "text");
    EXPECT_EQ(copy("/flash/a", "/fr_meta"), 0);
    EXPECT_EQ(object.applied, "text");
    EXPECT_EQ(copy("/fr_meta", "/flash/b"), 0);
    EXPECT_EQ(read("/flash/b"), "text");

    object.refusal = ENAMETOOLONG;
    EXPECT_EQ(copy("/flash/a", "/fr_meta"), -1);
    EXPECT_EQ(errno, ENAMETOOLONG);
    object.refusal = 0;

    object.atClose = -1;
    EXPECT_EQ(copy("/flash/a", "/fr_meta"), -1);
    FILE* stream = io::fopen("/fr_meta", "w");
    ASSERT_TRUE(stream);
    std::fputs("new", stream);
    EXPECT_EQ(std::fclose(stream), EOF);

    object.atClose = 0;
    stream = io::fopen("/fr_meta", "r");
    EXPECT_EQ(std::fgetc(stream), 'n');
    EXPECT_EQ(std::fclose(stream), 0) << "what was read ahead can't be given back, and need not";

    io::Descriptor file(io::creat("/fr_meta", O_WRONLY));
    io::write(file, "half", 4);
    EXPECT_EQ(io::lseek(file, 0, SEEK_SET), -1);
    EXPECT_EQ(io::ioctl(file, FIODISCARD), 0);
    EXPECT_EQ(file.close(), -1);
    EXPECT_EQ(object.applied, "text");
}

TEST_F(Ports, AreReadWaitedForAndClosed)
{
    run([] {
        std::string printed;
        ASSERT_EQ(io::portAdd("/pointer/0", [&](std::string_view text) { printed += text; }), 0);
        const int port = io::open("/pointer/0", O_RDWR);
        io::portFeed("/pointer/0", "lost", 4);
        EXPECT_EQ(io::ioctl(port, FIOFLUSH), 0);
        int waiting = -1;
        EXPECT_EQ(io::ioctl(port, FIONREAD, &waiting), 0);
        EXPECT_EQ(waiting, 0);

        // Fed by a host thread, and by an interrupt at a later tick.
        kernel::interrupt([] { io::portFeed("/pointer/0", "abcd", 4); }, 10);
        fd_set readable, writable;
        const auto select = [&](int ticks) {
            FD_ZERO(&readable);
            FD_SET(port, &readable);
            writable = readable;
            return io::select(port + 1, &readable, nullptr, &writable, ticks);
        };
        u32 begin = tickGet();
        EXPECT_EQ(select(5), 0);
        EXPECT_EQ(tickGet() - begin, 5u);
        EXPECT_FALSE(FD_ISSET(port, &readable));
        EXPECT_EQ(select(WAIT_FOREVER), 1);
        EXPECT_EQ(tickGet() - begin, 10u);
        EXPECT_TRUE(FD_ISSET(port, &readable));
        EXPECT_FALSE(FD_ISSET(port, &writable)) << "nothing is ever exceptional";

        char bytes[4] = {};
        EXPECT_EQ(io::read(port, bytes, 3), 3);
        EXPECT_STREQ(bytes, "abc");
        EXPECT_EQ(io::read(port, bytes, 3), 1);
        EXPECT_EQ(io::write(port, "out", 3), 3);
        EXPECT_EQ(printed, "out");

        // A task that finds something at every look still lets the others in, and can be ended.
        io::portFeed("/pointer/0", "x", 1);
        static SEM_ID looked;
        looked = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        const auto look = +[](int fd) {
            fd_set set;
            do {
                semGive(looked);
                FD_ZERO(&set);
                FD_SET(fd, &set);
            } while (io::select(fd + 1, &set, nullptr, nullptr, WAIT_FOREVER) == 1);
        };
        const int busy = taskSpawn("busy", 100, 0, 10000, look, port);
        EXPECT_EQ(semTake(looked, 1), OK);
        EXPECT_EQ(semTake(looked, 1), OK);
        EXPECT_EQ(taskDelete(busy), OK);
        EXPECT_EQ(io::ioctl(port, FIOFLUSH), 0);

        // Closing ends the wait of a task that reads, and so does its deletion.
        static int result;
        result = 0;
        const auto reader = +[](int fd) {
            char byte;
            result = io::read(fd, &byte, 1);
        };
        taskSpawn("reader", 100, 0, 10000, reader, port);
        const int deleted = taskSpawn("deleted", 100, 0, 10000, reader, port);
        taskDelay(1);
        EXPECT_EQ(taskDelete(deleted), OK);
        EXPECT_EQ(result, 0);
        EXPECT_EQ(io::close(port), 0);
        taskDelay(1);
        EXPECT_EQ(result, -1);
    });
}

TEST_F(LogRing, KeepsWhatIsWatched)
{
    run([] {
        ASSERT_EQ(logRingIODrv(), 0);
        ASSERT_EQ(logRingIODevCreate("/lrio"), 0);
        const io::Descriptor ring(io::open("/lrio", O_RDWR));
        ASSERT_EQ(logFdAdd(ring), 0);
        logMsg("host is using my IP address 10.0.0.9\n");
        ASSERT_EQ(io::ioctl(ring, io::LOG_WATCH, "is using my IP address"), 0);
        logMsg("something else\n");
        logMsg("host 7 is using my IP address %s\n", "10.0.0.1");
        char line[64];
        EXPECT_EQ(io::ioctl(ring, io::LOG_NEXT, line), 0);
        EXPECT_STREQ(line, "is using my IP address 10.0.0.1");
        EXPECT_EQ(io::ioctl(ring, io::LOG_NEXT, line), -1);
    });
}
