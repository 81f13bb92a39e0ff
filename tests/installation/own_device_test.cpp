// The panel installs software on itself: both ends are real, and so is everything between them.
#include "tests/installation/installation_test.h"

TEST_F(InstallationTest, APanelIsUpdatedFromTheStickAndStartsWithTheNewSoftware)
{
    const auto package = packageWrite(stick);
    write("flash1/envir_cp.ini", "the operator's settings");
    write("flash1/mymf.txt", "10.0.0.1");
    const std::vector<std::string> settings{"flash1.status=2", "flash1.version=11 0"};

    const int result = liveOnLan(
        [&] {
            shellCall("CreateConfigMaster");
            shellCall("CreateConfigSlave");
            Menu menu;
            CConfigMasterIfc& master = menu.master;
            ASSERT_TRUE(comes([&] { return master.GetSlaveCount() == 1; }));
            EXPECT_FALSE(master.StartInstallation(0, 0, 0)) << "without a stick";
            plug();
            ASSERT_TRUE(master.InstallationSourcePresent());
            ASSERT_TRUE(master.StartInstallation(0, 0, 0)) << menu.masterError();
            EXPECT_TRUE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED)) << menu.errorOf(0) << menu.masterError();
            EXPECT_EQ(menu.progress(0), -1);

            u16 status = 0, version = 0;
            u8 patch = 0, running = 0;
            master.GetPartitionStatus(0, 2, &status);
            EXPECT_EQ(status & 0x102, 0x102);
            taskDelay(SECOND);
            EXPECT_TRUE(master.GetAppVersion(0, 2, &version, &patch));
            EXPECT_TRUE(version == 12 && patch == 7);
            EXPECT_TRUE(master.GetCurrentPartition(0, &running) && running == 1) << "it still runs as before";
            master.SendReset(0, 1);
            taskDelay(10 * SECOND);
        },
        settings);
    EXPECT_EQ(result, 0x101) << "restarted by the master, into the new partition";

    std::string installed = treeRead(folder / "flash2"), settingsFiles;
    for (const char* const carried : {"envir_cp.ini\nthe operator's settings\n", "mymf.txt\n10.0.0.1\n"}) {
        ASSERT_NE(installed.find(carried), installed.npos) << "carried over into the new software";
        installed.erase(installed.find(carried), std::string(carried).size());
    }
    EXPECT_TRUE(installed == treeRead(package)) << "byte for byte";
    EXPECT_EQ(fileRead(folder / "flash0" / "kernel.ver"), "17 12 0 2\n");

    liveOnLan([&] {
        shellCall("CreateConfigMaster");
        shellCall("CreateConfigSlave");
        Menu menu;
        u8 running = 0;
        u16 words[6];
        ASSERT_TRUE(comes([&] { return menu.master.GetCurrentPartition(0, &running); }));
        EXPECT_EQ(running, 2);
        menu.master.GetKernelVersion(0, &words[0], &words[1], &words[2], &words[3], &words[4], &words[5]);
        EXPECT_TRUE(words[2] == 12 && words[3] == 2 && words[4] == 12 && words[5] == 3);
    });
}
