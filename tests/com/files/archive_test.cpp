// Directories as one stream, and what is left when it breaks off or the panel loses its power.

#include "com/files/archive.h"
#include "tests/com/core/board_test.h"

#include <algorithm>
#include <csignal>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Both helpers work on streams held in memory, so a test can cut one short or give an entry a
// length that its contents don't have.
class ArchiveTest : public BoardTest {
protected:
    static bool unpack(std::string_view stream)
    {
        // The result is ignored, so a target that is there already does no harm and repeated calls
        // unpack over the same files.
        io::mkdir("/flash/to");
        return unpackArchive({reinterpret_cast<const u8*>(stream.data()), stream.size()}, "/flash/to");
    }
    static std::string entry(const char* name, u32 length, std::string_view contents)
    {
        // The head is zeroed first, so a short name is padded with zeros, while one that fills the
        // field has none at its end.
        FileHead head{};
        std::memcpy(head.name, name, std::min(std::strlen(name), sizeof head.name));
        head.length = length;
        return std::string(reinterpret_cast<const char*>(&head), sizeof head) + std::string(contents);
    }
};

TEST_F(ArchiveTest, BringsWholeFilesOnly)
{
    run([] {
        io::mkdir("/flash/from");
        io::mkdir("/flash/from/below");
        io::mkdir("/flash/to");
        io::writeWhole("/flash/from/contents.cnt", "a list of its own");
        io::writeWhole("/flash/from/a.sat", "one");
        io::writeWhole("/flash/from/b.sat", "");
        io::writeWhole("/flash/from/c.sat", std::string(3000, 'c'));
        const std::string stream = packArchive("/flash/from");
        // Three heads, not five: neither contents.cnt nor the directory below goes into the
        // stream. With heads of 24 bytes it is 72 + 3 + 3000 = 3075 bytes long.
        EXPECT_EQ(stream.size(), 3 * sizeof(FileHead) + 3 + 3000);
        EXPECT_EQ(packArchive("/flash/missing"), "");

        // Where a cut falls between two entries: 0, 27, 51 and 3075. The stream is only heads and
        // contents, without a count of files, so a cut there passes for a whole one. At 75 the
        // third head is complete but its 3000 bytes are missing, and unpack fails.
        constexpr std::size_t ENDS[] = {0, 24 + 3, 2 * 24 + 3, 3 * 24 + 3 + 3000};
        for (const std::size_t length : {0, 1, 23, 24, 26, 27, 28, 50, 51, 52, 74, 75, 76, 1000, 3074, 3075}) {
            for (const char* file : {"/flash/to/a.sat", "/flash/to/b.sat", "/flash/to/c.sat"})
                io::writeWhole(file, "old");
            const bool isWhole = std::ranges::find(ENDS, length) != std::end(ENDS);
            ASSERT_EQ(unpack(std::string_view(stream).substr(0, length)), isWhole) << length;
            EXPECT_EQ(contents("/flash/to/a.sat"), length >= ENDS[1] ? "one" : "old");
            EXPECT_EQ(contents("/flash/to/b.sat"), length >= ENDS[2] ? "" : "old");
            EXPECT_EQ(contents("/flash/to/c.sat"), length >= ENDS[3] ? std::string(3000, 'c') : "old");
        }
        EXPECT_TRUE(unpack(stream));
        EXPECT_TRUE(packArchive("/flash/to") == stream) << "but for the times";
    });
}

TEST_F(ArchiveTest, NamesStayBelowTheirDirectory)
{
    run([] {
        io::writeWhole("/flash/x", "old");
        // A refused name doesn't end the unpacking: its 3 bytes are stepped over and the next head
        // is read, so the last entry arrives, in lower case, though the answer is false.
        EXPECT_FALSE(unpack(entry("../x", 3, "new") + entry("", 3, "new") + entry("sub\\x", 3, "new") +
                            entry("GOOD.SAT", 3, "new")));
        EXPECT_EQ(contents("/flash/x"), "old");
        EXPECT_EQ(contents("/flash/to/good.sat"), "new") << "the others are left out";
        // This length takes all that is left of the stream. 0x7FFFFFFF below is an ordinary
        // length, so 6 bytes for it make a broken entry.
        EXPECT_TRUE(unpack(entry("only.ini", 0xFFFFFFFF, "to the end")));
        EXPECT_EQ(contents("/flash/to/only.ini"), "to the end");
        EXPECT_FALSE(unpack(entry("large", 0x7FFFFFFF, "little")));
    });
}

// Whenever the power goes, the files are the old ones or the new ones.
TEST_F(ArchiveTest, LosesNothingWhenThePowerGoes)
{
    const std::string files[] = {std::string(60000, 'a'), std::string(90000, 'b')};
    for (int stores = 1; stores < 20; stores += 3) {
        int progress[2];
        ASSERT_EQ(pipe(progress), 0);
        const pid_t panel = fork();
        if (panel == 0)
            run([&] {
                // Stores two sets in turn: even rounds write 'a' to all three files, odd ones 'b'.
                // The byte goes into the pipe after a store has returned, so the parent counts
                // finished stores.
                for (int i = 0;; ++i) {
                    const std::string &large = files[i % 2], small = large.substr(0, 1);
                    unpack(entry("x", static_cast<u32>(large.size()), large) + entry("y", 1, small) +
                           entry("z", 1, small));
                    if (write(progress[1], "", 1) != 1)
                        std::_Exit(1);
                }
            });
        char one;
        for (int i = 0; i < stores; ++i)
            ASSERT_EQ(read(progress[0], &one, 1), 1);
        usleep(static_cast<unsigned>(stores * 37));  // into the next store
        kill(panel, SIGKILL);
        waitpid(panel, nullptr, 0);
        close(progress[0]);
        close(progress[1]);
        const pid_t next = fork();  // a start finishes what was under way
        if (next == 0) {
            board::start(folder);
            std::_Exit(0);
        }
        waitpid(next, nullptr, 0);
        const auto read = [&](const char* name) {
            std::ifstream file(folder + "/flash1/to/" + name, std::ios::binary);
            return std::string(std::istreambuf_iterator<char>(file), {});
        };
        const std::string left = read("x");
        EXPECT_TRUE(left == files[0] || left == files[1]) << left.size();
        // All three files must come from one store: with x full of 'b', y and z must give "bb". A
        // mixture fails here though each file is whole by itself.
        EXPECT_EQ(read("y") + read("z"), std::string(2, left[0]));
        const auto all = std::filesystem::directory_iterator(folder + "/flash1/to");
        // A temporary file that the start left behind would count as a fourth.
        EXPECT_EQ(std::distance(begin(all), end(all)), 3);
    }
}

}  // namespace
