#include "tests/platform/io/board.h"

#include <zlib.h>

namespace {

using Files = Board;

std::vector<std::string> namesIn(const char* path)
{
    std::vector<std::string> names;
    const std::unique_ptr<io::DIR, io::Closer> directory(io::opendir(path));
    while (const dirent* entry = directory ? io::readdir(directory.get()) : nullptr)
        names.emplace_back(entry->d_name);
    return names;
}

int errnoOf(int result) { return result == -1 ? errno : 0; }

}  // namespace

TEST_F(Files, FoundInAnyCaseAndKeepTheirNames)
{
    write("/flash/Show.INI", "old");
    write("/flash/SHOW.ini", "new");
    EXPECT_EQ(read("/flash//show.ini"), "new");
    EXPECT_EQ(namesIn("/flash"), std::vector<std::string>{"Show.INI"});

    EXPECT_EQ(io::mkdir("/flash/Appli"), 0);
    EXPECT_EQ(io::mkdir("/flash/appli/"), 0) << "it is there already";
    write("/flash/APPLI/a", "a");
    EXPECT_EQ(read("/flash/Appli/./x/../a"), "a");
    EXPECT_EQ(io::rename("/flash/Appli", "/flash/appli"), 0);
    EXPECT_EQ(namesIn("/flash"), (std::vector<std::string>{"Show.INI", "appli"}));
}

TEST_F(Files, CantLeaveTheirVolume)
{
    write("/flash1/secret", "x");
    std::filesystem::create_symlink(folder + "/flash1", folder + "/flash/out");
    std::filesystem::create_symlink(folder + "/flash1/secret", folder + "/flash/link");
    for (const char* path : {"/flash/../flash1/secret", "/flash/out/secret", "/flash/link", "/flash/a/../../x"}) {
        EXPECT_EQ(errnoOf(io::open(path, O_RDWR | O_CREAT)), EACCES) << path;
    }
    for (const char* path : {"/new", "/flash2/x", "/", ""}) {
        EXPECT_EQ(errnoOf(io::open(path, O_RDWR | O_CREAT)), ENOENT) << path;
    }
    EXPECT_EQ(dosFsVolFormat("/flash", 5), 0);
    EXPECT_EQ(namesIn("/flash"), std::vector<std::string>{});
    EXPECT_EQ(read("/flash1/secret"), "x") << "emptying a volume follows no link";
}

TEST_F(Files, ReplacedOnlyWhenTheCallerMeansIt)
{
    write("/flash/a", "a");
    write("/flash/b", "b");
    EXPECT_EQ(errnoOf(io::rename("/flash/a", "/flash/B")), EEXIST);
    EXPECT_EQ(read("/flash/b"), "b");
    EXPECT_EQ(errnoOf(io::rename("/flash/a", "/flash1/a")), EXDEV);
    EXPECT_EQ(io::replace("/flash/a", "/flash/b"), 0);
    EXPECT_EQ(read("/flash/b"), "a");
    EXPECT_EQ(read("/flash/a"), "-");

    EXPECT_EQ(errnoOf(copy("/flash/missing", "/flash/b")), ENOENT);
    EXPECT_EQ(read("/flash/b"), "a");
    EXPECT_EQ(copy("/flash/b", "/flash1/c"), 0);
    EXPECT_EQ(read("/flash1/c"), "a");
}

TEST_F(Files, AFullDiskKeepsWhatItHad)
{
    volume("/disk", {.capacity = 4096});
    write("/disk/old", std::string(1000, 'o'));
    write("/flash/long", std::string(4000, 'n'));
    EXPECT_EQ(errnoOf(copy("/flash/long", "/disk/old")), ENOSPC);
    EXPECT_EQ(read("/disk/old"), std::string(1000, 'o'));
    EXPECT_EQ(namesIn("/disk"), std::vector<std::string>{"old"});

    io::Descriptor file(io::open("/disk/new", O_RDWR | O_CREAT));
    const std::string text(4000, 'x');
    int free = -1;
    EXPECT_EQ(io::write(file, text.data(), 4000), 3096) << "a short write means a full volume";
    EXPECT_EQ(errno, ENOSPC);
    EXPECT_EQ(io::ioctl(file, FIONFREE, &free), 0);
    EXPECT_EQ(free, 0);
    EXPECT_EQ(io::lseek(file, 0, SEEK_SET), 0);
    EXPECT_EQ(io::write(file, text.data(), 3000), 3000) << "what is written over needs no room";
    EXPECT_EQ(io::ioctl(file, FIONREAD, &free), 0);
    EXPECT_EQ(free, 96);
    EXPECT_EQ(io::unlink("/disk/old"), 0);
    EXPECT_EQ(io::ioctl(file, FIONFREE, &free), 0);
    EXPECT_EQ(free, 512) << "whole blocks of 512";
}

TEST_F(Files, AStickComesAndGoes)
{
    const io::VolumeTraits stick{.folder = folder + "/stick", .slow = true};
    ASSERT_EQ(io::volumeAlias("/usb", "/bd"), 0);
    run([&] {
        ASSERT_EQ(io::volumeAdd("/bd", stick), 0);
        write("/usb/show", "1");
        io::Descriptor open(io::open("/bd/show", O_RDWR));
        ASSERT_EQ(io::volumeRemove("/bd"), 0);
        char byte;
        EXPECT_EQ(io::read(open, &byte, 1), -1) << "an open file fails too";
        EXPECT_EQ(io::write(open, "2", 1), -1);
        EXPECT_EQ(io::mkdir("/usb/new"), -1);
        EXPECT_EQ(chkdsk("/bd", 2, 0xff00), -1);
        ASSERT_EQ(io::volumeAdd("/bd", stick), 0);
        EXPECT_EQ(read("/usb/SHOW"), "1");
        EXPECT_EQ(io::read(open, &byte, 1), -1) << "it was another stick's";
    });
    io::volumeRemove("/usb");
    io::volumeRemove("/bd");
}

TEST_F(Files, ARamDiskStartsEmptyAndAProtectedOneStaysAsItIs)
{
    const auto again = [&](const char* name, io::VolumeTraits traits) {
        io::volumeRemove(name);
        traits.folder = folder + name;
        ASSERT_EQ(io::volumeAdd(name, traits), 0);
    };
    volume("/ramdisk");
    volume("/errtxt", {.kept = false});
    write("/ramdisk/a", "a");
    write("/errtxt/a", "a");
    again("/ramdisk", {.writeProtected = true});
    again("/errtxt", {.kept = false});
    EXPECT_EQ(read("/errtxt/a"), "-");
    EXPECT_EQ(read("/ramdisk/a"), "a");
    for (const int result : {io::open("/ramdisk/a", O_RDWR), io::unlink("/ramdisk/a"), io::mkdir("/ramdisk/b"),
                             dosFsVolFormat("/ramdisk", 5), io::rename("/ramdisk/a", "/ramdisk/b")}) {
        EXPECT_EQ(result, -1);
    }
    EXPECT_EQ(read("/ramdisk/a"), "a");
}

TEST_F(Files, AreListedAndRemovedByPattern)
{
    io::mkdir("/flash/d");
    for (const char* name : {"/flash/envir_cp.ini", "/flash/ENVIR.bak", "/flash/env", "/flash/d/envir.x"}) {
        write(name, "123");
    }
    const auto list = [](int recursive) {
        io::Descriptor to(io::open("/flash1/list", O_WRONLY | O_CREAT | O_TRUNC));
        EXPECT_EQ(dirList(to, "/flash/", recursive, 1), 0);
        return read("/flash1/list");
    };
    EXPECT_EQ(list(1), "D /flash\nF 3 ENVIR.bak\nF 3 env\nF 3 envir_cp.ini\nD /flash/d\nF 3 envir.x\n");
    EXPECT_EQ(io::removeMatching("/flash/envir*.*"), 0);
    EXPECT_EQ(io::removeMatching("/flash/envir*.*"), 0) << "none is left";
    EXPECT_EQ(list(0), "D /flash\nF 3 env\n");
    EXPECT_EQ(read("/flash/d/envir.x"), "123");
}

TEST_F(Files, AreStreamsOfTheCLibrary)
{
    FILE* file = io::fopen("/flash/a", "w+b");
    ASSERT_TRUE(file);
    std::fprintf(file, "%x,%s\n", 0x12, "two");
    std::rewind(file);
    unsigned number = 0;
    EXPECT_EQ(std::fscanf(file, "%x", &number), 1);
    EXPECT_EQ(number, 0x12u);
    EXPECT_EQ(std::fgetc(file), ',');
    EXPECT_EQ(std::fclose(file), 0);
    EXPECT_FALSE(io::fopen("/flash/b", "r"));
    EXPECT_FALSE(io::fopen("/flash/b", "x"));

    volume("/disk", {.capacity = 10});
    file = io::fopen("/disk/a", "a");
    std::fputs("more than ten bytes", file);
    EXPECT_EQ(std::fclose(file), EOF) << "a failed write is told at the latest by the close";

    gzFile packed = io::gzopen("/flash/c.gz", "wb9");
    ASSERT_TRUE(packed);
    gzputs(packed, "packed");
    EXPECT_EQ(gzclose(packed), Z_OK);
    packed = io::gzopen("/flash/C.GZ", "rb");
    ASSERT_TRUE(packed);
    char text[10] = {};
    EXPECT_EQ(gzread(packed, text, sizeof text), 6);
    EXPECT_STREQ(text, "packed");
    gzclose(packed);
    EXPECT_FALSE(io::gzopen("/flash/../flash1/x", "wb9"));
}

TEST_F(Files, BelongToTheirBoard)
{
    run([this] {
        taskHostSet(1);
        const int added = io::volumeAdd("/", {.folder = folder + "/peer"});
        EXPECT_EQ(added, 0);
        write("/show", "the peer's");
        EXPECT_EQ(io::mkdir("/flash"), 0);
        EXPECT_EQ(read("/flash/../show"), "the peer's");
        write("/flash/show", "also the peer's");
        taskHostSet(0);
        EXPECT_EQ(read("/show"), "-");
        EXPECT_EQ(read("/flash/show"), "-");
        taskHostSet(1);
        io::volumeRemove("/");
        taskHostSet(0);
    });
}

TEST_F(Files, CarryTheBoardsDate)
{
    run([] {
        const time_t begin = io::time();
        taskDelay(200 * 60);
        EXPECT_EQ(io::time(), begin + 60);
        io::timeSet(1000000);
        write("/flash/a", "a");
        struct stat found;
        ASSERT_EQ(io::stat("/flash/a", &found), 0);
        EXPECT_EQ(found.st_mtime, 1000000);
        EXPECT_EQ(found.st_atime, 1000000);
        io::timeSet(begin);
    });
}

TEST(Names, FromOutside)
{
    struct Case {
        const char* name;
        bool component, path;
    };
    // clang-format off
    for (const Case& row : {
        Case{"show 1.ini", true,  true },  Case{"\xE4\xF6", true,  true },  Case{"..a",     true,  true },
        Case{"/flash/a",   false, true },  Case{"a\\b",     false, true },  Case{"\\a",     false, true },
        Case{"",           false, false},  Case{"..",       false, false},  Case{".",       false, false},
        Case{"a/../b",     false, false},  Case{"a\\..",    false, false},  Case{"a//b",    false, false},
        Case{"a*",         false, false},  Case{"a\nb",     false, false},  Case{"a\x7F",   false, false},
        Case{"//a",        false, false},  Case{"a/",       false, false},  Case{"?",       false, false},
    }) {
        // clang-format on
        EXPECT_EQ(io::nameOk(row.name), row.component) << row.name;
        EXPECT_EQ(io::pathOk(row.name), row.path) << row.name;
    }
    EXPECT_TRUE(io::nameOk("12345678", 8));
    EXPECT_FALSE(io::nameOk("123456789", 8));
    EXPECT_FALSE(io::nameOk({"a\0b", 3}));
    EXPECT_FALSE(io::pathOk({"a\0/..", 5})) << "the rest is not hidden";
}
