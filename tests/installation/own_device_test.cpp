// The panel installs software on itself: both ends are real, and so is everything between them.
#include "tests/installation/installation_test.h"

#include "platform/io/device.h"

namespace fs = std::filesystem;

// Updates a panel whose master and slave run together, then starts it again from the same folder
// and asks what it holds and where it runs from. The first test follows one update to its end: the
// software goes to partition 2 beside the running partition 1, the settings are carried over, and
// a reset leads into the new software. The second goes through refusals and breaks in a table,
// with one run for the copy and another for the questions. Only the folder connects the runs, so
// the later one is given no settings.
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
            // With 0 as the partition, the one that isn't running is taken, here 2.
            ASSERT_TRUE(master.StartInstallation(0, 0, 0)) << menu.masterError();
            EXPECT_TRUE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED)) << menu.errorOf(0) << menu.masterError();
            EXPECT_EQ(menu.progress(0), -1);

            u16 status = 0, version = 0;
            u8 patch = 0, running = 0;
            master.GetPartitionStatus(0, 2, &status);
            // Both bits must be set; others may be.
            EXPECT_EQ(status & 0x102, 0x102);
            taskDelay(SECOND);
            EXPECT_TRUE(master.GetAppVersion(0, 2, &version, &patch));
            EXPECT_TRUE(version == 12 && patch == 7);
            EXPECT_TRUE(master.GetCurrentPartition(0, &running) && running == 1) << "it still runs as before";
            master.SendReset(0, 1);
            // The reset ends the run within this wait, and liveOnLan returns how it ended.
            taskDelay(10 * SECOND);
        },
        settings);
    EXPECT_EQ(result, 0x101) << "restarted by the master, into the new partition";

    std::string installed = treeRead(folder / "flash2"), settingsFiles;
    for (const char* const carried : {"envir_cp.ini\nthe operator's settings\n", "mymf.txt\n10.0.0.1\n"}) {
        ASSERT_NE(installed.find(carried), installed.npos) << "carried over into the new software";
        // The carried files are not in the package, so they are taken out with their names before
        // the rest is compared with it.
        installed.erase(installed.find(carried), std::string(carried).size());
    }
    EXPECT_TRUE(installed == treeRead(package)) << "byte for byte";
    EXPECT_EQ(fileRead(folder / "flash0" / "kernel.ver"), "17 12 0 2\n");

    // That partition 2 is running now can only follow from what the first run left in the folder.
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

// What the other partition holds afterwards, and where the next start is from.
TEST_F(InstallationTest, ARefusalChangesNothingAndABreakCostsOnlyTheOtherPartition)
{
    struct Case {
        const char* name;
        const char* password;            // that the master tries
        s64 capacity;                    // of the other partition; 0: plenty
        std::function<void(Menu&)> act;  // while the copy runs, if it begins
        const char* masterError;
        // What the second run must find: release and status of partition 2, and the partition it
        // has started from.
        int version, status, nextStart;
    };
    // A refusal leaves OLD with COMPLETE. A broken copy shows NEW with FAILED, since the old
    // software is gone by then, and the panel starts from partition 1 as before.
    constexpr int COMPLETE = 0x102, FAILED = 4, OLD = 10, NEW = 12;
    const auto nothing = [](Menu&) {};
    // Lets the copy come to its end. With nothing in its place the run is over in the middle of
    // the copy, which is how the power failure is made.
    const auto wait = [](Menu&) { taskDelay(120 * SECOND); };
    fs::path package;
    const Case cases[] = {
        {"another password", "other", 0, nothing,
         "installation error\n-> FTP Connection (slave00, 127.0.0.2) failed\nThe device has another password.\n"
         "Nothing was changed there.",
         OLD, COMPLETE, 1},
        {"no room", "key", 100000, nothing,
         "installation error\n-> /flash2 is too small for this software.\nNothing was changed there.", OLD, COMPLETE,
         1},
        {"a damaged package", "key", 0, nothing, "installation error\n-> checksum error (USB files)", OLD, COMPLETE, 1},
        {"a second one beside the first", "key", 0,
         [&](Menu& menu) {
             // The second start is refused while the first goes on, hence an error text beside NEW
             // and COMPLETE.
             EXPECT_FALSE(menu.master.StartInstallation(0, 0, 0));
             wait(menu);
         },
         "installation error\n-> already in installation state", NEW, COMPLETE, 2},
        {"by NFS, to which the device isn't open", "key", 0, wait, "", NEW, COMPLETE, 2},
        {"the stick is pulled", "key", 0, [&](Menu& menu) { board::stick(""), wait(menu); },
         "installation error\n-> copiing panel.out failed", NEW, FAILED, 1},
        {"the operator aborts", "key", 0, [&](Menu& menu) { menu.master.AbortInstallation(0), wait(menu); }, "", NEW,
         FAILED, 1},
        {"a package without a start script", "key", 0, wait, "", NEW, FAILED, 1},
        {"the power fails", "key", 0, nothing, "", NEW, FAILED, 1},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const std::string name = each.name;
        package = packageWrite(stick);
        // The list isn't made again, so the file no longer fits its checksum.
        if (name == "a damaged package")
            fileWrite(package / "panel.out", "half");
        // Here the list is made again, so the package passes the check, is copied, and fails only
        // afterwards.
        if (name == "a package without a start script")
            fs::remove(package / "boot" / "script"), packageList(package);
        fs::remove_all(folder / "flash2");
        // A mark of the old software, which shows later whether the partition was cleared.
        write("flash2/older", "software");
        liveOnLan(
            [&] {
                // The smaller volume has to be in place before master and slave start.
                if (each.capacity != 0) {
                    io::volumeRemove("/flash2");
                    io::volumeAdd("/flash2", {.folder = folder / "flash2", .capacity = each.capacity});
                }
                shellCall("CreateConfigMaster");
                shellCall("CreateConfigSlave");
                Menu menu;
                ASSERT_TRUE(comes([&] { return menu.master.GetSlaveCount() == 1; }));
                plug();
                if (name.starts_with("by NFS"))
                    menu.master.SendReInit(23, 0x4000);
                if (menu.master.StartInstallation(0, 0, 0)) {
                    // A copy on one board takes no time that a clock would show.
                    for (u32 events; menu.progress(0) <= 0 && menu.masterError().empty();)
                        eventReceive(~0u, EVENTS_ANY, WAIT_FOREVER, &events);
                    each.act(menu);
                }
                // The whole text counts here, read after act, which in several cases has waited
                // for the end.
                EXPECT_EQ(menu.masterError(), each.masterError);
            },
            {std::string("password=") + each.password, "partition=/flash1", "flash1.status=2", "flash1.version=11 0",
             "flash2.status=2", "flash2.version=10 0"});
        // The old file must be there exactly when the old release is: a refusal has to come before
        // the partition is cleared.
        EXPECT_EQ(fs::exists(folder / "flash2" / "older"), each.version == OLD);
        liveOnLan([&] {
            shellCall("CreateConfigMaster");
            shellCall("CreateConfigSlave");
            Menu menu;
            u16 status = 0, version = 0;
            u8 patch = 0, running = 0;
            // Waits until the master has learned the status, since the questions below are asked
            // only once.
            ASSERT_TRUE(comes([&] { return menu.master.GetPartitionStatus(0, 2, &status); }));
            EXPECT_EQ(status, each.status);
            EXPECT_TRUE(menu.master.GetAppVersion(0, 2, &version, &patch) && version == each.version) << version;
            EXPECT_TRUE(menu.master.GetCurrentPartition(0, &running) && running == each.nextStart) << int{running};
        });
    }
}
