// The real slave, with a stand-in for the master.
#include "tests/installation/installation_test.h"

#include "platform/board/sys.h"
#include "platform/net/transfer.h"

namespace fs = std::filesystem;

namespace {

u16 statusOf(const char* partition)
{
    // Preset, so that the result is defined even if the call doesn't fill it in.
    u16 status = 0;
    sysPartitionStatusGet(partition, &status);
    return status;
}

}  // namespace

TEST_F(SlaveTest, ADeviceTellsWhoItIsAndTakesItsSettings)
{
    liveWithMaster(
        [&](Master& master) {
            // Nobody has asked for this: the slave sends its full record by itself when it starts.
            const Y2YDatagram alive = master.expect(Y2Y_REPLY, 0x83);
            EXPECT_TRUE(alive.sourceMac == DEVICE_MAC && alive.checksum == checksumOf(alive) && alive.count == 80);
            const auto about = Reader(alive.data()).take<Y2YAliveRecord>();
            EXPECT_TRUE(about.deviceType == 0x0e && about.serialNumber == 99 && about.currentPartition == 1);
            EXPECT_TRUE(about.partition[0].version == 11 && about.partition[0].status == 0x102);
            EXPECT_TRUE((about.pseudoMac == Mac{2, 3, 3, 3, 3, 3}));
            const Y2YDatagram pseudo = master.expect(Y2Y_REPLY, 0xB5);
            EXPECT_TRUE(carries(pseudo, bytes(u8{3}, u16(0x55), addressOf("10.0.0.5"))));

            struct Case {
                u8 command;
                std::vector<u8> parameters, answer;
                // 0 means that the reply carries the command of the request.
                int answeredAs = 0;
            };
            // The name has 20 letters, and the slave keeps 19. Both arrays have 21 bytes, so the
            // expected answer is 19 letters and two zeros.
            std::array<u8, 21> longName{}, name{};
            std::ranges::copy(std::string_view("a name of 20 letters"), longName.begin());
            std::ranges::copy(std::string_view("a name of 20 letter"), name.begin());
            const auto date = bytes(u16(2027), u8{2}, u8{3}, u8{4}, u8{5}, u8{6});
            // The order matters: the date request and the date that is cut off are both answered
            // with the date set before them.
            const Case cases[] = {
                {Y2Y_SHORT_ALIVE, {0}, {}},
                {Y2Y_COMMON_STATUS, {}, {0, 0}},
                {Y2Y_DATE, date, date},
                {Y2Y_DATE_REQUEST, {}, date, Y2Y_DATE},
                {Y2Y_DATE, {1, 2}, date},  // cut off: nothing changes
                {Y2Y_NETMASK, bytes(u32(0xFFFF0000)), bytes(u32(0xFFFF0000))},
                {Y2Y_GATEWAY, bytes(addressOf("10.1.1.1")), bytes(addressOf("10.1.1.1"))},
                {Y2Y_DEVICE_NAME, bytes(longName), bytes(name)},
                {Y2Y_APPLICATION_ID, bytes(u16(4711)), bytes(u16(4711))},
                {Y2Y_PSEUDO_IP_ADDRESS, bytes(u8{0}, addressOf("10.0.0.6")), bytes(u8{0}, addressOf("10.0.0.6"))},
                {Y2Y_PSEUDO_NETMASK, bytes(u8{0}, u32(0xFF000000)), bytes(u8{0}, u32(0xFF000000))},
                {Y2Y_PSEUDO_GATEWAY, bytes(u8{0}, addressOf("10.0.0.1")), bytes(u8{0}, addressOf("10.0.0.1"))},
                {Y2Y_PARTITION_STATUS, {}, bytes(u16(0x102), u16(0))},
                {Y2Y_APPLICATION_VERSIONS, {}, bytes(u16(11), u8{0}, u8{0}, u16(0), u8{0})},
                {Y2Y_KERNEL_VERSIONS, {}, std::vector<u8>(12)},
            };
            for (const Case& each : cases) {
                // As an int, since a u8 would be printed as a character.
                SCOPED_TRACE(int{each.command});
                master.ask(each.command, each.parameters);
                const int answer = each.answeredAs != 0 ? each.answeredAs : each.command;
                EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, answer | Y2Y_ANSWERED), each.answer));
            }
            // Hour 24 is just beyond the last valid one. Below, the day and the time are fine and
            // only the year 2002 is refused. The text has two lines: that of the error code, then
            // the reason.
            EXPECT_EQ(master.refusalOf(Y2Y_DATE, bytes(u16(2027), u8{2}, u8{3}, u8{24}, u8{0}, u8{0})),
                      "unknown error code\n-> invalid time");
            EXPECT_EQ(master.refusalOf(Y2Y_DATE, bytes(u16(2002), u8{2}, u8{3}, u8{4}, u8{0}, u8{0})),
                      "unknown error code\n-> invalid date");

            // Meant for somebody else, or from nobody.
            master.ask(Y2Y_SHORT_ALIVE, {1}, {1, 2, 3, 4, 5, 6});
            // This would move the slave if it ignored the MAC. That it still answers at its old
            // address further down shows that it hasn't.
            master.ask(Y2Y_IP_ADDRESS, bytes(addressOf("127.0.0.9")), {1, 2, 3, 4, 5, 6});
            // Sent by hand, because ask fills in the master's own address.
            Y2YDatagram anonymous = master.datagram(Y2Y_REQUEST, Y2Y_COMMON_STATUS);
            anonymous.sourceAddress = 0;
            master.send(DEVICE, anonymous);
            // One wait covers all three requests: none of them may be answered.
            EXPECT_FALSE(master.hear(2 * SECOND));
            // With the right MAC the slave answers, so the silence before was not that of a dead
            // one.
            EXPECT_EQ(master.answerTo(Y2Y_SHORT_ALIVE, {1}, DEVICE_MAC).count, 0);

            // An address that somebody has is given back; a free one is kept.
            EXPECT_EQ(master.refusalOf(Y2Y_IP_ADDRESS, bytes(addressOf(master.address)), DEVICE_MAC),
                      "setting IP address failed\n-> duplicate IP address detected");
            // The request goes to the old address and the reply names it, so the slave has really
            // gone back.
            EXPECT_EQ(master.answerTo(Y2Y_SHORT_ALIVE, {0}).sourceAddress, addressOf(DEVICE));
            // This has to be the last request: the reply already comes from the new address, while
            // ask still sends to the old one.
            const auto moved = master.answerTo(Y2Y_IP_ADDRESS, bytes(addressOf("127.0.0.77")), DEVICE_MAC);
            EXPECT_EQ(moved.sourceAddress, addressOf("127.0.0.77"));
        },
        {"serial=99", "second.mac=02:03:03:03:03:03", "second.group=3", "second.type=0x55", "second.address=10.0.0.5"});

    // A second start without those settings, so the address can only come from what the slave has
    // stored.
    liveOnLan([] {
        char text[20];
        EXPECT_TRUE(sysIPAddressGet(text) == OK && std::string(text) == "127.0.0.77") << "after a restart";
    });
}

TEST_F(SlaveTest, ItReportsChangesByItself)
{
    liveWithMaster(
        [&](Master& master) {
            // Awaited first, as expect drops everything that comes before its match.
            master.expect(Y2Y_REPLY, 0x83);
            // Follows from the setting flash1.status=0 below.
            EXPECT_TRUE(carries(master.expect(Y2Y_EMERGENCY, 128), bytes(u32(EMERGENCY_NO_SOFTWARE))));
            // The task only sleeps. While it exists the slave reports the status 1, and after its
            // deletion 0 again.
            const int command = taskSpawn(
                "Command", 100, 0, 10000, +[] { taskDelay(1000 * SECOND); });
            EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0x81, 6), {1, 0}));
            taskDelete(command);
            EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0x81, 6), {0, 0}));
            // Another device takes its address, and gives it back.
            on(2, [] { net::boardAddressSet("127.0.0.2"); });
            // The test writes this message itself. The MAC in it is the one that a Peer on board 2
            // would have.
            logMsg("duplicate IP address!! %s is using my IP address 127.0.0.2\n", "02:00:00:00:09:02");
            EXPECT_TRUE(carries(master.expect(Y2Y_EMERGENCY, 128, 6), bytes(u32(0x12))));
            on(2, [] { net::boardAddressSet("127.0.0.8"); });
            // The all-clear may take 12 seconds, twice as long as the alarm.
            EXPECT_TRUE(carries(master.expect(Y2Y_EMERGENCY, 128, 12), bytes(u32(0x10))));
        },
        {"flash1.status=0"});
}

// Whoever writes a package decides what the device runs.
TEST_F(SlaveTest, OnlyTheSettingsOpenAPartitionWithoutThePassword)
{
    struct Case {
        std::vector<std::string> settings;
        const char* answer;
        bool isOpen;
    };
    // An answer that begins with a slash is the path from a reply, anything else the text of an
    // error. The first case shows that a partition can be prepared and still stay closed to NFS.
    const Case cases[] = {
        {{}, "/flash2", false},
        {{"install.nfs=1"}, "/flash2", true},
        {{"install.nfs=0", "password="}, "installation failed\n-> no password set on this device", false},
    };
    // Its fate tells whether the partition was emptied.
    write("flash2/older", "software");
    for (const Case& each : cases) {
        SCOPED_TRACE(each.answer);
        liveWithMaster(
            [&](Master& master) {
                // Drops what the slave sends by itself at its start.
                master.forget();
                if (each.answer[0] == '/')
                    EXPECT_EQ(textOf(master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(2), u16(700), u8{0}))),
                              each.answer);
                else
                    EXPECT_EQ(master.refusalOf(Y2Y_PREPARE_INSTALLATION, bytes(u32(2), u16(700), u8{0})), each.answer);
                EXPECT_EQ(fs::exists(folder / "flash2" / "older"), each.answer[0] != '/') << "emptied only when needed";
                // Tried from the master's board, as another machine on the network would do it.
                const int mounted = on(master.board, [] { return nfs2Mount(DEVICE.c_str(), "/flash2", "/theirs"); });
                EXPECT_EQ(mounted, each.isOpen ? OK : ERROR);
            },
            each.settings);
        // Put back for the next case, since an accepted preparation has deleted it.
        write("flash2/older", "software");
    }
}

TEST_F(SlaveTest, AFailedInstallationLeavesTheOldSoftware)
{
    // Each case spoils the copy or the result in its own way; the steps around it are the same for
    // all.
    struct Case {
        const char* name;
        std::function<void()> copy;  // the master's, into the partition
        u8 result;
        const char* refusal;  // "": the device only tells that it has failed
    };
    const fs::path package = packageWrite(stick), target = folder / "flash2";
    const auto whole = [&] { fs::copy(package, target, fs::copy_options::recursive); };
    // The cases get further and further: bad results first, then copies that don't match their
    // list, then boot files that can't be used. The package without a script gets a new list, or
    // it would already fail at the checksum.
    const Case cases[] = {
        {"the copy failed", [&] { fs::copy(package / "panel.out", target); }, MASTER_COPY_FAILED, ""},
        {"aborted", whole, MASTER_ABORTED, ""},
        {"unknown result", whole, 200, ""},
        {"a file is missing", [&] { whole(), fs::remove(target / "boot" / "kernel.bin"); }, MASTER_COPY_DONE,
         "installation failed\n-> checksum error"},
        {"a file is cut", [&] { whole(), fs::resize_file(target / "panel.out", 1000); }, MASTER_COPY_DONE,
         "installation failed\n-> checksum error"},
        {"a package without a start script",
         [&] { whole(), fs::remove(target / "boot" / "script"), packageList(target); }, MASTER_COPY_DONE,
         "invalid bootfiles\n-> no script"},
        {"boot files that don't fit",
         [&] {
             // The package itself is whole, so the failure comes only when the boot files are
             // exchanged, and what was there has to be restored.
             whole();
             io::volumeRemove("/flash0");
             io::volumeAdd("/flash0", {.folder = folder / "flash0", .capacity = 30});
         },
         MASTER_COPY_DONE, "exchanging bootfiles failed\n-> installing kernel failed (restored)"},
    };
    // These two files must outlast every case: the settings in the running partition, and the
    // version of the boot files in flash0.
    write("flash1/envir_cp.ini", "settings");
    write("flash0/kernel.ver", "17 1 0 0\n");
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        liveWithMaster([&](Master& master) {
            master.forget();
            const auto prepared = master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(0), u16(12), u8{7}));
            // A failed ASSERT leaves only this lambda; the loop goes on with the restart below.
            ASSERT_EQ(textOf(prepared), "/flash2");
            EXPECT_EQ(statusOf("/flash2"), 1);
            // Only after the preparation, which empties the partition.
            each.copy();
            // Until the end nothing may disturb it.
            EXPECT_EQ(master.refusalOf(Y2Y_PREPARE_INSTALLATION, bytes(u32(1), u16(12), u8{7})),
                      "installation failed\n-> already in installation state");
            // Each of these would restart or change the device in the middle of the copy. They are
            // refused with different errors, so the texts are compared one by one.
            EXPECT_EQ(master.refusalOf(Y2Y_RESET, {1}), "common error\n-> installation running");
            EXPECT_EQ(master.refusalOf(Y2Y_NETMASK, {0, 0, 0, 0}), "performing installation");
            EXPECT_EQ(master.refusalOf(Y2Y_ACTIVATE_PARTITION, {1, 0}), "performing installation");

            master.ask(Y2Y_FINISH_INSTALLATION, {each.result});
            // A failure is told in two ways: as an error with its reason, or as a reply with
            // SLAVE_FAILED when the master itself has given no success.
            if (each.refusal[0] != '\0')
                EXPECT_EQ(textOf(master.expect(Y2Y_ERROR), sizeof(Stored<u32>)), each.refusal);
            else
                EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC4), {SLAVE_FAILED}));
            // The status was 1 during the copy. With 4 the partition can't be activated, as the
            // next request shows.
            EXPECT_EQ(statusOf("/flash2"), 4);
            EXPECT_EQ(master.refusalOf(Y2Y_ACTIVATE_PARTITION, {2, 0}),
                      "partition status error\n-> no valid installation");
            // Still the old boot files, also in the case where their exchange had begun.
            EXPECT_EQ(fileRead(folder / "flash0" / "kernel.ver"), "17 1 0 0\n");
            // It may be tried again, also when the master vanished meanwhile and another one has to end it.
            EXPECT_EQ(textOf(master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(0), u16(12), u8{7}))), "/flash2");
            // Ten minutes without a master must not end the installation by themselves: the abort
            // afterwards is still answered as the end of a running one.
            taskDelay(600 * SECOND);
            master.forget();
            master.ask(Y2Y_FINISH_INSTALLATION, {MASTER_ABORTED});
            EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC4), {SLAVE_FAILED}));
            // Allowed again, now that the installation has ended. The second gives the slave time
            // to act on it before the lambda returns.
            master.ask(Y2Y_RESET, {1});
            taskDelay(SECOND);
        });
        // After the restart the device still runs partition 1, with its status and settings
        // unchanged.
        liveWithMaster([&](Master& master) {
            const auto about = Reader(master.expect(Y2Y_REPLY, 0x83).data()).take<Y2YAliveRecord>();
            EXPECT_TRUE(about.currentPartition == 1 && about.partition[0].status == 0x102);
            EXPECT_EQ(fileRead(folder / "flash1" / "envir_cp.ini"), "settings");
        });
    }
}

// The master waits for the end: an error of another kind would leave it waiting.
TEST_F(SlaveTest, ABoardThatCannotKeepItsPartitionFailsTheInstallation)
{
    const fs::path package = packageWrite(stick);
    liveWithMaster([&](Master& master) {
        // Prepared before the obstacle is put up below, so that it is the finish that fails.
        master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(0), u16(12), u8{7}));
        fs::copy(package, folder / "flash2", fs::copy_options::recursive);
        fs::create_directory(folder / "board.ini.new");  // in the way of every new setting
        master.ask(Y2Y_FINISH_INSTALLATION, {MASTER_COPY_DONE});
        // The failure has to come as the answer to the finish, although the copy itself was
        // complete.
        EXPECT_EQ(textOf(master.expect(Y2Y_ERROR), sizeof(Stored<u32>)),
                  "installation failed\n-> access to partition failed");
        fs::remove(folder / "board.ini.new");
    });
}

TEST_F(SlaveTest, WhatIsEmptiedIsNotStartedNext)
{
    const fs::path package = packageWrite(stick);
    write("ramdisk/envir_cp.ini", "settings");
    // One whole installation into partition 1 or 2. The files are always complete, so only the
    // result given here decides between success and failure.
    const auto install = [&](Master& master, int partition, u8 result) {
        master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(partition), u16(12), u8{7}));
        fs::copy(package, folder / ("flash" + std::to_string(partition)), fs::copy_options::recursive);
        master.ask(Y2Y_FINISH_INSTALLATION, {result});
        return master.expect(Y2Y_REPLY, 0xC4).parameters[0];
    };
    // Starts the device again and reads from its first record which partition it runs.
    const auto expectStartFrom = [&](int partition) {
        liveWithMaster([&](Master& master) {
            const auto about = Reader(master.expect(Y2Y_REPLY, 0x83).data()).take<Y2YAliveRecord>();
            EXPECT_EQ(about.currentPartition, partition);
        });
    };
    // Installed, and before the restart installed once more, in vain.
    liveWithMaster([&](Master& master) {
        EXPECT_EQ(install(master, 2, MASTER_COPY_DONE), SLAVE_INSTALLED);
        // Partition 2 was to start next, but this preparation has emptied it. The next start must
        // fall back to partition 1.
        EXPECT_EQ(install(master, 2, MASTER_COPY_FAILED), SLAVE_FAILED);
    });
    expectStartFrom(1);
    // Over the software that runs, in vain. Its settings wait there for the next try.
    liveWithMaster([&](Master& master) {
        EXPECT_EQ(install(master, 2, MASTER_COPY_DONE), SLAVE_INSTALLED);
        // The other way round: partition 1 is running and gets emptied, while partition 2 holds a
        // good installation and must be started.
        EXPECT_EQ(install(master, 1, MASTER_COPY_FAILED), SLAVE_FAILED);
    });
    expectStartFrom(2);
    // The settings come from the ramdisk: the installation into partition 2 has saved them in the
    // partition that was running.
    EXPECT_EQ(fileRead(folder / "flash1" / "envir_cp.ini"), "settings");
}

TEST_F(SlaveTest, OlderSoftwareGetsNoNewerSettings)
{
    const fs::path package = packageWrite(stick);
    // Three different texts, so that each check below can tell which file was copied where.
    write("flash1/envir_cp.ini", "older settings");
    write("flash1/mysp.txt", "10.0.0.2");
    write("ramdisk/envir_cp.ini", "newest settings");
    liveWithMaster([&](Master& master) {
        // Version 10 is lower than the 11 of the running partition, which makes this a step back.
        master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(2), u16(10), u8{0}));
        fs::copy(package, folder / "flash2", fs::copy_options::recursive);
        master.ask(Y2Y_FINISH_INSTALLATION, {MASTER_COPY_DONE});
        // Sent at once after the first, without waiting for its answer. The abort must not change
        // the outcome: the reply still says installed.
        master.ask(Y2Y_FINISH_INSTALLATION, {MASTER_ABORTED});  // too late
        EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC4), {SLAVE_INSTALLED}));
        // The newest settings are saved with the software that wrote them, but not handed on to
        // the older one. The other file, mysp.txt, is carried over all the same.
        EXPECT_EQ(fileRead(folder / "flash1" / "envir_cp.ini"), "newest settings");
        EXPECT_FALSE(fs::exists(folder / "flash2" / "envir_cp.ini"));
        EXPECT_EQ(fileRead(folder / "flash2" / "mysp.txt"), "10.0.0.2");

        // The operator thinks better of it. The partition that runs has never been installed over the network.
        EXPECT_EQ(master.refusalOf(Y2Y_ACTIVATE_PARTITION, {1, 1}), "invalid bootfiles\n-> no bootline.dat");
        // The files that were missing, so that the same request is accepted this time. The
        // versions file serves as a mark to be found in flash0 at the end.
        write("flash1/boot/bootline.dat", "flash");
        write("flash1/boot/script", "ld");
        write("flash1/boot/modules/modules.ver", "18 11 0 0\n");
        // Changed once more, to show that activating a partition saves the settings anew.
        write("ramdisk/envir_cp.ini", "even newer");
        master.ask(Y2Y_ACTIVATE_PARTITION, {1, 1});
        EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC1), bytes(u16(0x102), u16(0x102))));
        EXPECT_EQ(fileRead(folder / "flash1" / "envir_cp.ini"), "even newer");
        // Answered like an activation, with the status of both partitions.
        master.ask(Y2Y_REINSTALL_BOOTFILES);
        EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC1), bytes(u16(0x102), u16(0x102))));
        // The boot files in flash0 are now those of partition 1, no longer those of the package.
        EXPECT_EQ(fileRead(folder / "flash0" / "modules" / "modules.ver"), "18 11 0 0\n");
    });
}
