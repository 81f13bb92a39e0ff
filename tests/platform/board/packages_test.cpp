/*
 * Checks the calls that list, compare, find and install software packages, on trees that the tests
 * write into the folder before the board starts. What is written as flash2/x is read in the scene
 * as /flash2/x, and flash1 is also seen as /flash. The checksum helpers work in two steps, first a
 * list in /ramdisk/list and then a sum over it, so the list of the last directory stays there for
 * the calls that follow.
 */
#include "tests/platform/board/life.h"

#include "platform/io/io.h"

#include <climits>

namespace {

int listing(const char* directory, const char* list)
{
    // Truncating matters: the same list is written again for each directory, and a longer one
    // before it would leave its tail.
    const io::Descriptor file(io::open(list, O_WRONLY | O_CREAT | O_TRUNC));
    return dirList(file, directory, 1, 1);
}

int checksum(const char* directory)
{
    int sum = 0;
    EXPECT_EQ(listing(directory, "/ramdisk/list"), OK);
    EXPECT_EQ(sysFileListChecksumGet("/ramdisk/list", &sum), OK);
    return sum;
}

}  // namespace

TEST_F(BoardTest, ChecksumTellsACopyFromTheOriginal)
{
    // The same three files under two roots of different depth: their sums can agree only if the
    // root's path doesn't count.
    for (const char* tree : {"flash3/package/sw4410.012", "flash2"}) {
        write(tree + std::string("/install.sys"), "4410 12 1 0\n");
        write(tree + std::string("/menu/pages.bin"), "pages");
        write(tree + std::string("/menu/empty"), "");
    }
    live([] {
        const char* const package = "/flash3/package/sw4410.012";
        const int original = checksum(package);
        // The list is now a file inside the package it describes, and the next sum is taken with
        // it there.
        EXPECT_EQ(listing(package, "/flash3/package/sw4410.012/filelist.dat"), OK);
        EXPECT_EQ(checksum(package), original) << "the package's own list does not count";
        EXPECT_EQ(checksum("/flash2"), original);
        u64 bytes = 0;
        EXPECT_EQ(sysFileListSizeGet("/ramdisk/list", &bytes), OK);
        // 12 bytes of install.sys with its line end, 5 of pages.bin and none of empty. The list is
        // that of /flash2, from the last checksum.
        EXPECT_EQ(bytes, 17u);

        SysFileList* const list = sysFileListInfoPrepare("/ramdisk/list");
        std::string walked;
        for (SysFileEntry entry; sysFileListInfoNext(list, &entry) == OK;) {
            char relative[256] = "";
            // Directories are listed with their full path and files by their bare name, so only
            // directories can be cut down to a path below the base. The base itself becomes a dot.
            EXPECT_EQ(sysBaseDirEtch(entry.name, "/flash2", relative, sizeof relative), entry.isDirectory ? OK : ERROR);
            walked += entry.isDirectory ? std::string(relative) + ": " : std::string(entry.name) + ' ';
        }
        sysFileListInfoEnd(list);
        EXPECT_EQ(walked, ".: install.sys menu: empty pages.bin ");

        // The file has no bytes, so only its entry in the list can change the sum.
        EXPECT_EQ(io::remove("/flash2/menu/empty"), OK);
        EXPECT_NE(checksum("/flash2"), original);
        int sum;
        EXPECT_EQ(sysFileListChecksumGet("/ramdisk/missing", &sum), ERROR);
        EXPECT_EQ(sysFileListChecksumGet("/flash2/install.sys", &sum), ERROR) << "no list";
        char relative[256];
        // The base has to end at a whole path component: /flash22 begins with the same letters but
        // isn't below /flash2.
        EXPECT_EQ(sysBaseDirEtch("/flash22/menu", "/flash2", relative, sizeof relative), ERROR);
    });
}

TEST_F(BoardTest, HighestVersionIsFound)
{
    // Only the first two count, whatever the case of their letters, and 12 beats 9. The others
    // have no number for a version, another package number, or one that merely begins with 4435,
    // though their versions would be higher.
    for (const char* name : {"sw4435.009", "SW4435.012", "sw4435.tmp", "sw4436.099", "sw44350.100"})
        write(std::string("flash3/") + name, "x");
    live([] {
        int version = 0;
        char path[PATH_MAX];
        EXPECT_EQ(sysDSVersionFind("/flash3", 4435, &version), OK);
        EXPECT_EQ(version, 12);
        EXPECT_EQ(sysDSFileFind("/flash3", 4435, path), OK);
        EXPECT_STREQ(path, "/flash3/SW4435.012");
        EXPECT_NE(sysDSVersionFind("/flash3", 4437, &version), OK);
        EXPECT_NE(sysDSVersionFind("/missing", 4435, &version), OK);
        EXPECT_EQ(sysDSVersionFind("/firmware", 952, &version), OK) << "a new board has its logic";
    });
}

// The power may go at any moment of a start, and so of the first one.
TEST_F(BoardTest, AStartCompletesWhatACutHasLeft)
{
    // An empty logic file is taken for a cut one and written again, while one with contents is
    // left alone. A name ending in .~new was still being written and is dropped; a set ending in
    // .~whole was complete, so its files replace the old ones.
    write("flash1/firmware/sw0820.001", "");
    write("flash1/firmware/sw0830.001", "somebody's own");
    write("flash1/clip.~new", "half");
    write("flash3/memory/set.~new/a", "half of a set");
    write("flash3/memory/set.~whole/b", "new");
    write("flash3/memory/b", "old");
    live([] {
        struct Case {
            const char* path;
            std::string contents;
        };
        // clang-format off
        const Case cases[] = {
            {"/firmware/sw0820.001", "logic 820\n"}, {"/firmware/sw0830.001", "somebody's own"},
            {"/firmware/sw0952.001", "logic 952\n"}, {"/flash/clip.~new", ""},
            {"/flash3/memory/set.~new", ""},         {"/flash3/memory/set.~whole", ""},
            {"/flash3/memory/a", ""},                {"/flash3/memory/b", "new"},
        };
        // clang-format on
        for (const Case& each : cases) {
            // Stays empty where there is nothing to read, which is how the table expects what must
            // be gone.
            std::string contents;
            io::readWhole(each.path, contents);
            EXPECT_EQ(contents, each.contents) << each.path;
        }
    });
}

TEST_F(BoardTest, BootFilesAreExchangedAndPutBack)
{
    write("flash0/bootrom.ver", "4000 3 1 0\n");
    write("flash0/kernel.ver", "4001 7 1 0\n");
    write("flash0/kernel.bin", "old");
    write("flash1/boot/bootrom.ver", "4000 3 1 0\n");
    // Against flash0 the bootrom has the same version, the kernel goes from 7 to 8, and the
    // modules aren't installed at all.
    write("flash1/boot/kernel.ver", "4001 8 1 2\n");
    write("flash1/boot/kernel.bin", "new");
    write("flash1/boot/kernel.map", "map");
    write("flash1/boot/modules/modules.ver", "4002 1 1 0\n");
    write("flash1/boot/modules/sw0594.003", "module");
    live([] {
        const auto isNew = [] {
            int bootrom, kernel, modules;
            EXPECT_EQ(sysBootfilesUpdateCheck("/flash/boot", 1, &bootrom, &kernel, &modules), OK);
            // One decimal digit for each part, so 11 reads as bootrom no, kernel yes, modules yes.
            return bootrom * 100 + kernel * 10 + modules;
        };
        EXPECT_EQ(isNew(), 11);
        // The copy has to be taken before the installs, as the restore below brings back exactly
        // this state.
        EXPECT_EQ(saveSystemFilesToRamdisk(), OK);
        EXPECT_EQ(sysKernelInstall("/flash/boot"), OK);
        EXPECT_EQ(sysModulesInstall("/flash/boot"), OK);
        int version = 0, patch = 0;
        EXPECT_EQ(sysVersionGet("/flash0/kernel.ver", nullptr, &version, nullptr, &patch), OK);
        EXPECT_TRUE(version == 8 && patch == 2);
        EXPECT_EQ(isNew(), 0);
        EXPECT_EQ(sysFileExists("/flash0/modules/sw0594.003"), 0);

        // Restoring also removes what the install added; the copy is given up only after it has
        // been used.
        EXPECT_EQ(restoreSystemFilesFromRamdisk(), OK);
        EXPECT_EQ(destroySystemFilesRamdisk(), OK);
        EXPECT_EQ(isNew(), 11);
        EXPECT_NE(sysFileExists("/flash0/kernel.map"), 0) << "was not there before";
        EXPECT_NE(sysFileExists("/flash0/modules/sw0594.003"), 0);
        // The sum of the file's bytes, 111 + 108 + 100 = 319, shows that the old kernel is back.
        EXPECT_EQ(sysFilesumGet("/flash0/kernel.bin"), 'o' + 'l' + 'd');
    });
}
