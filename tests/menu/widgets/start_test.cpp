#include "menu/widgets/start.h"

#include "platform/board/sys.h"
#include "platform/graphics/config.h"
#include "tests/menu/menu.h"

TEST(Start, CalibrationIsUsedWhenItIsSound)
{
    struct Case {
        const char* what;
        int minX, maxX, minY, maxY, checksum, valid;
        bool isUsed;
    };
    const Case cases[]{
        {"wrong checksum", 120, 900, 80, 940, 2041, 1, false}, {"marked as invalid", 120, 900, 80, 940, 2040, 0, false},
        {"no width", 120, 120, 80, 940, 1260, 1, false},       {"no height", 120, 900, 80, 80, 1180, 1, false},
        {"sound", 120, 900, 80, 940, 2040, 1, true},
    };
    onMenu([&](ZafApplication&) {
        for (const Case& each : cases) {
            SCOPED_TRACE(each.what);
            const auto word = [](int value) { return static_cast<u16>(value); };
            sysTouchPanelAdjustmentSave(word(each.minX), word(each.maxX), word(each.minY), word(each.maxY),
                                        word(each.checksum), 1, static_cast<u8>(each.valid));
            ps2ts_cal.active = 1;
            Printed printed;
            loadTouchCalibration();
            EXPECT_EQ(ps2ts_cal.minX, each.isUsed ? 120 : 50);
            EXPECT_EQ(ps2ts_cal.maxY, each.isUsed ? 940 : 950);
            EXPECT_EQ(ps2ts_cal.xyswap, 1);
            EXPECT_EQ(ps2ts_cal.active, 0);
            EXPECT_EQ(printed.take().empty(), each.isUsed);
        }
    });
}

TEST(Start, OnlyWholePackagesAreUnpacked)
{
    onMenu([&](ZafApplication&) {
        const std::string package = "/flash0/modules/sw4435.001";
        EXPECT_EQ(zcat(package.c_str(), "/errtxt/pictures"), -1) << "the disk is too small";
        EXPECT_EQ(zcat("/flash0/modules/none", "/errtxt/pictures"), -1);

        std::filesystem::resize_file(io::hostPath(package.c_str()), 20000);
        EXPECT_EQ(zcat(package.c_str(), "/bitmaps/cut"), -1);
        sysRAMDiskDelete("/bitmaps");
        prepareMenuDisks("/flash0/modules");
        struct stat status;
        EXPECT_EQ(io::stat("/bitmaps", &status), 0);
        EXPECT_EQ(io::stat("/bitmaps/bgnd.bmp", &status), -1);

        Printed printed;
        prepareMenuDisks("/flash");
        EXPECT_EQ(printed.take(), "ERROR: couldn't determine version no. for SW4435 in directory /flash\n");
    });
}

TEST(Start, VersionFitsItsBuffer)
{
    const std::string version = "SW4440.693", date = "Feb  7 2008, 15:02:08", both = version + ", " + date;
    for (std::size_t size = 1; size < 40; ++size) {
        std::string buffer(40, '#');
        copyVersion(buffer.data(), size, version.c_str(), date.c_str());
        EXPECT_EQ(buffer.c_str(), size > both.size() ? both : version.substr(0, size - 1));
        EXPECT_EQ(buffer[size], '#');
    }
}
