// Files that are objects: what the panel writes it can read back to the same state, and a file that broke off does no
// harm.

#include "com/core/event_manager.h"
#include "com/core/tasks.h"
#include "com/files/file_header.h"
#include "com/files/object_file.h"
#include "com/network/addresses.h"
#include "com/state/state_area.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

#include <algorithm>
#include <random>

namespace {

class ObjectFileTest : public BoardTest {
protected:
    // The environment file exists only while its object lives, so it is made before the body and
    // outlasts it. A fatal failure leaves just the body, and the database is still deleted.
    void runModel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            createAllObjects();
            const CObjectFile environment({"/envir_mf.bin", "ENVIR_MF_BIN", "BIN_OBJECT", "DEVICE:VQ70", "VERSION: 1.0",
                                           true, 0, stateArea(Area::environment).GetObjectCount()});
            body();
            CDataBase::DeleteInstance();
        });
    }

    // Where two files differ: the first bytes of a record are the object's address.
    static std::string difference(std::string_view one, std::string_view other)
    {
        // Both files are shown from 40 bytes before the first difference, 60 bytes of each: a
        // difference at 100 prints bytes 100 - 40 = 60 to 119.
        const auto [first, second] = std::ranges::mismatch(one, other);
        const auto place = static_cast<std::size_t>(first - one.begin());
        return " at " + std::to_string(place) + ": " + testing::PrintToString(std::string(one.substr(place - 40, 60))) +
               " for " + testing::PrintToString(std::string(other.substr(place - 40, 60)));
    }
    static std::string read(const char* path)
    {
        std::string contents;
        EXPECT_EQ(io::readWhole(path, contents), OK) << path;
        return contents;
    }

    // In pieces of any size.
    static int write(const char* path, std::string_view contents, unsigned seed)
    {
        // The same seed gives the same pieces, so a failure can be repeated. They have 1 to 700
        // bytes, which lets a cut fall in the middle of a line, a number or a record.
        std::minstd_rand chance(seed);
        io::Descriptor file(io::open(path, O_WRONLY | O_CREAT | O_TRUNC));
        while (!contents.empty()) {
            const auto length = std::min<std::size_t>(chance() % 700 + 1, contents.size());
            if (io::write(file, contents.data(), static_cast<int>(length)) != static_cast<int>(length))
                return ERROR;
            contents.remove_prefix(length);
        }
        // The answer of close belongs to the result: an object file is taken over when it is
        // closed, so an error may show only here.
        return file.close();
    }

    // What the objects make of their own file: some values start anew with each recall.
    static std::string rewritten(const char* path)
    {
        // Once through the objects and back, so that what a recall resets is already reset in the
        // text that later comparisons use.
        EXPECT_EQ(write(path, read(path), 3), OK);
        return read(path);
    }

    // Other values everywhere, all of them allowed, and what the objects make of them. Answers the file. What is no
    // application's stays as it is, and so do how the operator likes it and what no recall changes.
    static std::string changeEverything(const char* path)
    {
        constexpr TCmdDestObj PERSONAL{CD_PANEL, 5};
        CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
            // These objects keep their values, so their part of the file is the same before and
            // after.
            if (object.GetApplication() != 0 || object.GetCmdDestObj() == PERSONAL)
                return;
            for (int kw = 1; kw <= object.GetLastKeyword(); ++kw) {
                const Keyword* const row = object.row(static_cast<u8>(kw));
                // Only numbers with a place in the record are changed; keywords without a row or a
                // field, and texts, are passed over.
                const bool isNumber = row != nullptr && row->field.size != 0 && row->rule.kind != Rule::text;
                if (!isNumber || (row->special.manner & stays) != 0)
                    continue;
                // Of a field with several elements just the last one changes. It goes one up where
                // the rule allows that and otherwise one down: with an upper limit of 10, 9
                // becomes 10 and 10 becomes 9.
                const int last = row->field.count - 1;
                const Number now = object.value(row->field, last);
                object.store(row->field, last, row->rule.allows(now + 1) ? now + 1 : now - 1);
            }
            object.CheckExtra(false);  // some values start anew with each check
        });
        return rewritten(path);
    }
};

constexpr const char* FILES[] = {"/appli/default/appli.ini", "/appli/default/state.bin", "/appli/current/state_cp.bin",
                                 "/envir_mf.bin"};

TEST_F(ObjectFileTest, ReadsBackWhatItWrites)
{
    runModel([] {
        for (const char* path : FILES) {
            const std::string before = rewritten(path);
            const std::string changed = changeEverything(path);
            // Without a difference the round trips below would prove nothing, as the objects would
            // hold the right values already.
            EXPECT_TRUE(changed != before) << path;
            // The objects hold the changed values at first, so writing the earlier file really
            // sets them back, and the second round sets them forward again.
            for (const std::string& contents : {before, changed}) {
                EXPECT_EQ(write(path, contents, 1), OK) << path;
                EXPECT_TRUE(read(path) == contents) << path << difference(read(path), contents);
            }
        }
    });
}

TEST_F(ObjectFileTest, BearTheNameOfTheApplication)
{
    runModel([] {
        std::string show = read("/appli/default/appli.ini");
        show.replace(show.find("\"default\""), 9, "\"show\"");
        // The name in the text decides where the file belongs: after this write it is found under
        // show, and the path it was written to no longer opens.
        EXPECT_EQ(write("/appli/default/appli.ini", show, 1), OK);
        EXPECT_TRUE(read("/appli/show/appli.ini") == show);
        EXPECT_EQ(io::open("/appli/default/appli.ini", O_RDONLY), ERROR);

        // Some devices end a line with a zero.
        std::string news = show;
        news.replace(news.find("\"show\""), 6, "\"news\"");
        std::string sent = news;
        // Puts the zero at the start of the line that bears the name, right behind the line end
        // before it. The text that is read back must not contain it.
        sent.insert(sent.rfind('\n', sent.find("\"news\"")) + 1, 1, '\0');
        EXPECT_EQ(write("/appli/show/appli.ini", sent, 1), OK);
        EXPECT_TRUE(read("/appli/news/appli.ini") == news);
    });
}

TEST_F(ObjectFileTest, OnlyThePanelAndItsMainframeWriteThem)
{
    runModel([&] {
        constexpr int PANEL = 0, OTHER = 1;
        constexpr const char *OTHER_ADDRESS = "10.1.2.9", *PATH = "/envir_mf.bin";
        tftpdDirectoryAdd(PATH);
        net::serversStart(nullptr);
        const std::string contents = read(PATH);
        // Acts as the given board for one copy and then as the panel again, since the checks and
        // the change of the mainframe's address belong to the panel. The copy holds the panel's
        // own contents, so a put that is accepted changes no value.
        const auto copyFrom = [&](int board, const char* command) {
            taskHostSet(board);
            io::writeWhole("/ramdisk/copy", contents);
            // Open for both directions: get writes into this file and put reads from it.
            const io::Descriptor file(io::open("/ramdisk/copy", O_RDWR));
            const int result = tftpCopy(ADDRESS, 0, PATH, command, "binary", file);
            taskHostSet(PANEL);
            return result;
        };
        taskHostSet(OTHER);
        net::boardAddressSet(OTHER_ADDRESS);
        // The other board needs an address and a ramdisk of its own. With a shared folder both
        // boards would use the same copy.
        io::volumeAdd("/ramdisk", {.folder = folder + "/other"});
        taskHostSet(PANEL);

        EXPECT_EQ(copyFrom(OTHER, "get"), OK);
        // Reading is open to the other board, but its writing is refused until the panel has its
        // address as that of the mainframe.
        EXPECT_EQ(copyFrom(OTHER, "put"), ERROR);
        EXPECT_EQ(copyFrom(PANEL, "put"), OK);
        CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(OTHER_ADDRESS));
        EXPECT_EQ(copyFrom(OTHER, "put"), OK);
        CIPAddress::GetInstance()->SetMyMFAddress(0);
    });
}

// A text is taken as far as it goes, and so are records. A header that isn't whole, or another file's, changes nothing.
TEST_F(ObjectFileTest, TakesWhatArrivedOfAFile)
{
    runModel([] {
        for (const char* path : FILES) {
            const std::string before = rewritten(path);
            const std::string after = changeEverything(path);
            const bool isText = before.find("ASCII") != before.npos;
            const std::size_t lines = before.find("VERSION: 1.0\r\n") + 14;
            // Where a file begins to count. After the 14 characters of the version line a text
            // needs its first character that is no line break, and a file of records needs 5 more
            // bytes: with the line ending at 100, records start at 105.
            const std::size_t headerEnd = isText ? before.find_first_not_of("\r\n", lines) + 1 : lines + 5;
            // Each length is tried up to 60 bytes past the header, where most depends on a single
            // byte, and then each 499th. With a header of 105 bytes that is 0 to 165, then 664,
            // 1163 and so on.
            for (std::size_t length = 0; length < before.size(); length += length < headerEnd + 60 ? 1 : 499) {
                taskDelay(1);  // a test that never waits is taken for a task that hangs
                // Puts all values back to the changed ones, so that each cut is judged by itself
                // and not by what a longer one left.
                ASSERT_EQ(write(path, after, 1), OK);
                ASSERT_EQ(write(path, before.substr(0, length), 2), length < headerEnd ? ERROR : OK) << path << length;
                const std::string now = read(path);
                ASSERT_TRUE(now == after || length >= headerEnd) << path << " changed by " << length << " bytes";
                if (isText)
                    continue;
                std::size_t record = headerEnd;
                // Walks the records by their own lengths: the data's length is 2 bytes into the
                // record's header and may be unaligned, hence the memcpy. A record counts only
                // when its last byte has arrived: one of 50 bytes at 200 is the earlier one from a
                // length of 250 on and the changed one below.
                for (std::size_t size = 0; record < before.size(); record += size) {
                    Stored<u32> data;
                    std::memcpy(&data, before.data() + record + 2, sizeof data);
                    size = sizeof(TStateRecordHeader) + data;
                    const std::string& expected = record + size <= length ? before : after;
                    ASSERT_EQ(now.compare(record, size, expected, record, size), 0)
                        << path << " cut at " << length << ", the record at " << record;
                }
            }
            // The header is whole here but belongs to another file, so the write must fail.
            ASSERT_EQ(write("/envir_mf.bin", read("/appli/default/state.bin"), 1), ERROR);
        }
    });
}

TEST_F(ObjectFileTest, KnowsItsFilesByTheirHeader)
{
    // The first four each spoil one thing: device, type, format, and a version line that is
    // missing. The last shows what doesn't matter: case, blanks around a line, an empty line in
    // front, the kind of line end and the version itself.
    constexpr struct {
        std::string_view header;
        bool isAccepted;
    } CASES[] = {
        {"other hardware\r\nregisters\r\nBIN_OBJECT\r\nVERSION: 1.0\r\n", false},
        {"DEVICE:VQ70\r\nother type\r\nBIN_OBJECT\r\nVERSION: 1.0\r\n", false},
        {"DEVICE:VQ70\r\nregisters\r\nASCII\r\nVERSION: 1.0\r\n", false},
        {"DEVICE:VQ70\r\nregisters\r\nBIN_OBJECT\r\n", false},
        {"DEVICE:VQ70\r\nregisters\r\nBIN_OBJECT\r\nVERSION: 1.0\r\n", true},
        {"\n  device:vq70\nREGISTERS \t\r\r\nbin_object\nany version\n", true},
    };
    run([&] {
        std::array<u8, 8> registers{};
        const CObjectFile file(
            {.path = "reglst.bin", .type = "registers", .format = "BIN_OBJECT", .memory = registers});
        for (const auto& [header, isAccepted] : CASES) {
            // Filled anew for each case, so a refused file shows as eight dashes and not as what
            // the case before left.
            registers.fill('-');
            // Five bytes stand between header and data. The count of 8 is needed because the
            // literal begins with a zero, where a plain string would end.
            const std::string contents = std::string(header) + std::string("\0\1\0\0\0abc", 8);
            EXPECT_EQ(write("reglst.bin", contents, 4), isAccepted ? OK : ERROR) << header;
            // Three bytes of data fill the first three registers and leave the other five alone.
            EXPECT_EQ(std::string(registers.begin(), registers.end()), isAccepted ? "abc-----" : "--------") << header;
        }
    });
}

// One at a time, and all at once or not at all.
TEST_F(ObjectFileTest, ChangesMemoryOnlyAsAWhole)
{
    run([&] {
        const SEM_ID guard = semMCreate(SEM_Q_PRIORITY);
        std::array<u8, 8> registers{};
        const CObjectFile file(
            {.path = "reglst.bin", .type = "registers", .hasHeader = false, .memory = registers, .guard = guard});
        // Nine bytes for eight registers: the file is refused as a whole, and not even the first
        // eight are taken.
        EXPECT_EQ(write("reglst.bin", "123456789", 1), ERROR) << "too long";
        EXPECT_EQ(registers[0], 0);
        {
            // Opened for writing, the file is taken: a second open fails with EACCES, and this
            // descriptor can't read. The block ends the descriptor's life before the checks that
            // follow.
            io::Descriptor open(io::open("reglst.bin", O_WRONLY));
            EXPECT_EQ(io::open("reglst.bin", O_RDONLY), ERROR);
            EXPECT_EQ(errno, EACCES);
            char byte;
            EXPECT_EQ(io::read(open, &byte, 1), ERROR);
            EXPECT_EQ(io::write(open, "1234", 4), 4);
            // The bytes wait until close, so whoever uses the registers doesn't see half a file.
            EXPECT_EQ(registers[0], 0);
            EXPECT_EQ(open.close(), OK);
        }
        EXPECT_EQ(registers[3], '4');
        EXPECT_EQ(io::open("reglst.bin.else", O_RDONLY), ERROR);
        EXPECT_EQ(errno, ENAMETOOLONG);
        // Reading gives the whole memory, also the four bytes that the shorter file didn't reach.
        EXPECT_EQ(read("reglst.bin"), std::string("1234\0\0\0\0", 8));
    });
}

}  // namespace
