// The real master, with devices that are stand-ins.
#include "tests/installation/installation_test.h"

#include "platform/board/sys.h"
#include "platform/net/transfer.h"

#include <gmock/gmock.h>

namespace {

// Checks the configuration master as a menu sees it, with simulated devices answering it on a
// simulated network. A test hands its body to liveOnLan, starts the master by a shell command and
// only then makes the Menu through which it calls the master. What comes back reaches the menu as
// events, which isTold waits for, while the devices keep the datagrams they heard for comparison.
// Many steps are waits, because the work is done by other tasks. A slot counts as taken here when
// the master can give its Ethernet address.
bool isInSlot(const Menu& menu, int slot)
{
    u8 mac[6];
    return menu.master.GetMACAddress(slot, mac);
}

}  // namespace

// The steps build on each other in one run: slots 0 to 2 are filled, used, emptied by silence and
// filled again. A device added or moved here changes the slot numbers below.
TEST_F(InstallationTest, DevicesAreFoundWatchedAndLost)
{
    liveOnLan([&] {
        shellCall("CreateConfigMaster");
        Menu menu;
        CConfigMasterIfc& master = menu.master;
        Device late(1), recorder(2);
        // A device that names a second Ethernet address is entered twice, which makes three slaves
        // of two devices.
        recorder.about.pseudoMac = {2, 7, 7, 7, 7, 7};
        ASSERT_TRUE(master.RescanSlaves());
        ASSERT_TRUE(comes([&] { return master.GetSlaveCount() == 3; }));
        // Becomes 1 only if recorder has heard at least as much as late and slot 2 is taken.
        const int device = recorder.heard.size() < late.heard.size() ? 0 : isInSlot(menu, 2) ? 1 : 0;
        char text[64] = "";
        u8 group = 0;
        u16 type = 0;

        // The second network device has a slot of its own beside its device, and learns from it.
        recorder.send("127.0.0.2", Y2Y_REPLY, 0xB5, bytes(u8{3}, u16(0x77), addressOf("10.9.8.7")));
        // The reply comes from recorder, whose own slot is 1, yet the event is for slot 2. Group,
        // type and address are then read back as they were sent: 3, 0x77 and 10.9.8.7.
        ASSERT_TRUE(menu.isTold(2, SLAVE_IP_ADDRESS));
        EXPECT_TRUE(master.GetDeviceType(2, &group, &type) && group == 3 && type == 0x77);
        EXPECT_TRUE(master.GetIPAddress(2, text) && std::string(text) == "10.9.8.7");
        EXPECT_TRUE(master.GetDeviceName(2, text) && std::string(text) == "RR on 4");
        EXPECT_EQ(device, 1);

        // What is sent to it goes to its device.
        EXPECT_TRUE(master.SendIPAddress(2, "10.9.8.6"));
        // Joined with ||, so the check holds only if all four calls refuse. One bad address is
        // enough for that, as in the last call, whose first address is a good one.
        EXPECT_FALSE(master.SendIPAddress(2, "abc") || master.SendGateway(1, "") || master.SendGateway(2, "abc") ||
                     master.SendNetworkParameter(1, "10.9.8.6", 0, "abc"));
        // The call succeeds although the name is too long: 20 characters are sent, and the count
        // of 21 below is one more than the text.
        EXPECT_TRUE(master.SendDeviceName(1, "a name with 25 characters"));
        EXPECT_TRUE(master.SendDateToAllSlaves(2026, 5, 4, 3, 2, 1));
        // Slots 0 to 2 are taken, so 3 is empty; -1 and 24 lie outside the slots.
        EXPECT_FALSE(master.SendDate(3, 2026, 5, 4, 3, 2, 1) || master.SendReset(-1, 1) || master.SendReset(24, 1));
        // Gives the datagrams time to arrive before they are counted.
        taskDelay(SECOND);
        ASSERT_EQ(recorder.heardOf(Y2Y_PSEUDO_IP_ADDRESS).size(), 1u);
        EXPECT_EQ(recorder.heardOf(Y2Y_PSEUDO_IP_ADDRESS)[0].count, 5);
        ASSERT_EQ(recorder.heardOf(Y2Y_DEVICE_NAME).size(), 1u);
        EXPECT_EQ(recorder.heardOf(Y2Y_DEVICE_NAME)[0].count, 21);
        EXPECT_EQ(textOf(recorder.heardOf(Y2Y_DEVICE_NAME)[0]), "a name with 25 chara");
        EXPECT_EQ(late.heardOf(Y2Y_DATE).size(), 1u);
        // recorder fills two slots, yet one call brings it one date.
        EXPECT_EQ(recorder.heardOf(Y2Y_DATE).size(), 1u);

        // A device tells its date once, and its clock goes on.
        recorder.send("127.0.0.2", Y2Y_REPLY, 0xA7, bytes(u16(2027), u8{12}, u8{31}, u8{23}, u8{59}, u8{50}));
        ASSERT_TRUE(menu.isTold(1, SLAVE_DATE));
        // The device reported 31 December 2027, 23:59:50. Twelve seconds later the master must
        // answer 1 January 2028, 00:00:02 without another report, so the carry has to run from the
        // seconds up to the year.
        taskDelay(12 * SECOND);
        int date[6]{};
        EXPECT_TRUE(master.GetDate(1, &date[0], &date[1], &date[2], &date[3], &date[4], &date[5]));
        EXPECT_THAT(date, testing::ElementsAre(2028, 1, 1, 0, 0, 2));

        // A device whose address is in doubt is called by its Ethernet address.
        recorder.send("127.0.0.2", Y2Y_EMERGENCY, Y2Y_EMERGENCY_SET, bytes(u32(EMERGENCY_ADDRESS)));
        ASSERT_TRUE(menu.isTold(1, SLAVE_EMERGENCY));
        EXPECT_TRUE(master.SendIPAddress(1, "127.0.0.4"));
        taskDelay(SECOND);
        ASSERT_EQ(recorder.heardOf(Y2Y_IP_ADDRESS).size(), 1u);
        // Both devices hear this datagram, so only the destination address in it says whose it is.
        EXPECT_TRUE(recorder.heardOf(Y2Y_IP_ADDRESS)[0].destinationMac == recorder.mac);
        EXPECT_EQ(late.heardOf(Y2Y_IP_ADDRESS).size(), 1u) << "everybody hears it";

        // One that answers stays; one that doesn't is gone within 15 seconds, with all that belongs to it.
        taskDelay(60 * SECOND);
        // A minute is several times the 15 seconds after which silence counts as loss, so the
        // devices must have been heard from meanwhile.
        EXPECT_EQ(master.GetSlaveCount(), 3);
        recorder.isSilent = true;
        taskDelay(9 * SECOND);
        // Together the two waits set a window: the silent device keeps its slots for 9 seconds and
        // must have lost them after 15.
        EXPECT_EQ(master.GetSlaveCount(), 3);
        taskDelay(6 * SECOND);
        // Three become one, because the second network device goes along with recorder.
        EXPECT_EQ(master.GetSlaveCount(), 1);
        EXPECT_TRUE(isInSlot(menu, 0) && !isInSlot(menu, 1));

        // Whoever comes back with anything is asked who it is, once.
        const std::size_t before = recorder.heardOf(Y2Y_FULL_ALIVE).size();
        recorder.isSilent = false;
        recorder.send("127.0.0.2", Y2Y_REPLY, 0x81, {0, 0});
        taskDelay(SECOND);
        EXPECT_EQ(recorder.heardOf(Y2Y_FULL_ALIVE).size(), before + 1);
        EXPECT_EQ(master.GetSlaveCount(), 3);
    });
}

// The shell's command prints what the menu shows.
TEST_F(InstallationTest, TwoTasksListenSideBySide)
{
    // The menu listens from the start; the other task joins when the master already knows the
    // device. Each must get its events no matter what the other has read.
    liveOnLan([&] {
        shellCall("CreateConfigMaster");
        Menu menu;
        Device device(1);
        menu.master.RescanSlaves();
        ASSERT_TRUE(menu.isTold(0, SLAVE_DEVICE_NAME));
        // Static, since taskSpawn takes a plain function: the + turns the lambda into a pointer,
        // which works only without captures. They start at 0, and the loop below relies on that
        // for later.
        static int other;
        static u32 first, later;
        other = taskSpawn(
            "tOther", 100, 0, 20000, +[] {
                u32 events = 0;
                CConfigMasterIfc& master = *CConfigMasterIfc::GetInstance();
                // The task can be spawned before it is connected, because it sleeps here until
                // Connect gets it its first event.
                eventReceive(1, EVENTS_ANY, WAIT_FOREVER, &events);
                first = master.GetSlaveEvents(0);
                while (later == 0) {  // a device that answers is told of, too
                    eventReceive(1, EVENTS_ANY, WAIT_FOREVER, &events);
                    later = master.GetSlaveEvents(0);
                }
            });
        menu.master.Connect(other);
        // Lets the other task run, so that first is stored before it is compared.
        taskDelay(1);
        EXPECT_EQ(first & (SLAVE_MAC | SLAVE_DEVICE_NAME), SLAVE_MAC | SLAVE_DEVICE_NAME) << "all that is known";
        device.send("127.0.0.2", Y2Y_EMERGENCY, Y2Y_EMERGENCY_SET, bytes(u32(EMERGENCY_DATE)));
        EXPECT_TRUE(menu.isTold(0, SLAVE_EMERGENCY));
        taskDelay(1);
        // Exactly this one: what the first read returned doesn't come again, and the menu, which
        // has just read the same event, hasn't taken it away from the other task.
        EXPECT_EQ(later, SLAVE_EMERGENCY);
    });
}

TEST_F(InstallationTest, APackageArrivesByteForByte)
{
    // Written without a number, this is release 12 with patch 7, as the checks below show. Release
    // 3 is written after it, so the order of writing can't pass for the order of age.
    const auto package = packageWrite(stick);
    packageWrite(stick, {.release = 3});
    for (const bool viaFtp : {true, false})
        liveOnLan([&] {
            // A folder for each round, so that files from the FTP round can't pass for those of
            // the NFS round.
            const auto disk = folder / (viaFtp ? "ftp" : "nfs");
            Device device(1);
            device.partitionAdd(disk);
            shellCall("CreateConfigMaster");
            Menu menu;
            // The device offers its partition by NFS in both rounds; SendReInit below makes the
            // master use it in the second.
            on(device.board, [] { return nfsdInit(1, 1, 25, 0, 0, 0) == OK && nfsExport("/flash2") == OK; });
            plug();
            u16 versions[16];
            int count = 0;
            ASSERT_TRUE(comes([&] { return menu.master.GetAllVersionsForUpdate(0, versions, &count); }));
            EXPECT_TRUE(count == 2 && versions[0] == 3 && versions[1] == 12);
            if (!viaFtp)
                menu.master.SendReInit(23, 0x4000);
            // The second argument picks the release, with 0 for the newest, and the third the
            // partition.
            ASSERT_TRUE(menu.master.StartInstallation(0, 0, 2));
            EXPECT_TRUE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED)) << menu.masterError();
            EXPECT_EQ(menu.progress(0), -1);
            EXPECT_TRUE(treeRead(disk / "flash2") == treeRead(package)) << "of the newest release";
            const auto prepared = device.heardOf(Y2Y_PREPARE_INSTALLATION);
            ASSERT_EQ(prepared.size(), 1u);
            // The device is told what comes: the 2 passed to StartInstallation, then release 12
            // and patch 7.
            EXPECT_TRUE(std::ranges::equal(prepared[0].data(), bytes(u32(2), u16(12), u8{7})));
            EXPECT_EQ(device.heardOf(Y2Y_FINISH_INSTALLATION).size(), 1u);
        });
}

// An abort can cross with the end of the installation. If it won, the operator would read nothing
// of software that is in fact installed.
TEST_F(InstallationTest, AnAbortThatComesTooLateHidesNothing)
{
    packageWrite(stick);
    liveOnLan([&] {
        Device device(1);
        device.partitionAdd(folder / "disk");
        shellCall("CreateConfigMaster");
        Menu menu;
        plug();
        ASSERT_TRUE(comes([&] { return menu.master.InstallationSourcePresent() && isInSlot(menu, 0); }));
        // Twice, to see that an abort after the end leaves nothing behind that spoils the next
        // installation.
        for (int times = 0; times < 2; ++times) {
            ASSERT_TRUE(menu.master.StartInstallation(0, 0, 2));
            EXPECT_TRUE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED));
            EXPECT_TRUE(menu.master.AbortInstallation(0));
            taskDelay(SECOND);
            EXPECT_EQ(menu.progress(0), -1);
        }
        // The device already exchanges its boot files, and tells only their end.
        ASSERT_TRUE(menu.master.StartInstallation(0, 0, 2));
        ASSERT_TRUE(comes([&] { return menu.progress(0) > 0; }));
        // A silent device answers nothing, but send still works, so its end can be made to arrive
        // after the abort. The two seconds are too short for it to lose its slot.
        device.isSilent = true;
        taskDelay(2 * SECOND);
        EXPECT_TRUE(menu.master.AbortInstallation(0));
        device.send("127.0.0.2", Y2Y_REPLY, 0xC4, {SLAVE_INSTALLED});
        EXPECT_TRUE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED));
    });
}

// Whichever is lost, and how many with it: the operator reads how it has ended, and the next try works.
TEST_F(InstallationTest, LostDatagramsLeaveNoDeviceInstalling)
{
    packageWrite(stick);
    liveOnLan([&] {
        Device device(1);
        device.partitionAdd(folder / "disk");
        shellCall("CreateConfigMaster");
        Menu menu;
        plug();
        ASSERT_TRUE(comes([&] { return menu.master.InstallationSourcePresent() && isInSlot(menu, 0); }));
        // Runs one installation in which the datagrams numbered first to last are lost, and
        // returns whether its finish was told. It also checks that neither end is left installing.
        const auto install = [&](int first, int last) {
            int count = 0;
            net::lanSimulate({.loses = [&, first, last](const sockaddr_in& from, const sockaddr_in& to) {
                const auto isOurs = [](const sockaddr_in& end) {
                    return ntohs(end.sin_port) == Y2Y_MASTER_PORT || ntohs(end.sin_port) == Y2Y_SLAVE_PORT;
                };
                // Counts only datagrams with a master or slave port at either end, so the traffic
                // of the files neither counts nor suffers. With 3 and 4 the third and fourth are
                // lost; with 0 and 0 none is, since the first already makes count 1.
                return (isOurs(from) || isOurs(to)) && ++count >= first && count <= last;
            }});
            u32 told = 0, errors = 0;
            EXPECT_TRUE(menu.master.StartInstallation(0, 0, 2)) << menu.masterError();
            const bool isFinished = comes(
                [&] {
                    // Reading takes the events away, so they are gathered over the calls. An error
                    // doesn't end the waiting, as a finish may still follow.
                    u32 events = 0;
                    eventReceive(MASTER_ERROR, EVENTS_ANY, NO_WAIT, &events);
                    told |= menu.master.GetSlaveEvents(0);
                    errors |= events | (told & SLAVE_ERROR);
                    return (told & SLAVE_INSTALLATION_FINISHED) != 0;
                },
                100);
            // A loss may be made good or end in an error, but not in silence.
            EXPECT_TRUE(isFinished || errors != 0);
            taskDelay(20 * SECOND);
            EXPECT_EQ(menu.progress(0), -1);
            EXPECT_EQ(device.about.commonStatus + 0, 0);
            return isFinished;
        };
        constexpr int DATAGRAMS = 10;  // of an installation
        // Makes 40 installations: ten positions, with one or two losses, and each time another one
        // without loss.
        for (int first = 1; first <= DATAGRAMS; ++first)
            for (const int more : {0, 1}) {
                SCOPED_TRACE(std::to_string(first) + " and " + std::to_string(more) + " more");
                install(first, first + more);
                // Nothing is lost here, so it must finish; it can't if the run before has left
                // either end busy.
                EXPECT_TRUE(install(0, 0));
            }
    });
}

// What a device tells at the end of another panel's installation is no answer to the operator of this one.
TEST_F(InstallationTest, ADeviceThatInstallsActivatesNothing)
{
    liveOnLan([&] {
        Device device(1);
        // Set before the master exists, so the first status it learns already says so.
        device.about.commonStatus = SLAVE_INSTALLS;
        shellCall("CreateConfigMaster");
        Menu menu;
        ASSERT_TRUE(menu.isTold(0, SLAVE_DEVICE_NAME));
        // The request is accepted here; the refusal follows as an event, not as the return value.
        EXPECT_TRUE(menu.master.ActivatePartition(0, 2, 0));
        EXPECT_TRUE(menu.isTold(0, SLAVE_ERROR));
        taskDelay(1);
        EXPECT_EQ(menu.progress(0), -1);
        // It has the form of an answer, but the refusal has already ended the activation it could
        // belong to.
        device.send("127.0.0.2", Y2Y_REPLY, Y2Y_PARTITION_STATUS | Y2Y_ANSWERED,
                    bytes(u16(PARTITION_INSTALLED), u16(PARTITION_FAILED)));
        // What must not happen can only be waited for in vain, so the limit is short.
        EXPECT_FALSE(menu.isTold(0, SLAVE_INSTALLATION_FINISHED, 1));
    });
}

// It waits for the word after its restart, until its touch screen is up. Who asked for the update gives it, whatever page
// is shown meanwhile.
TEST_F(InstallationTest, AnotherDeviceIsToldToGoOnWithItsLogic)
{
    // Software is at hand on the stick, so its absence can't be why no installation is prepared at
    // the end.
    packageWrite(stick);
    liveOnLan([&] {
        shellCall("CreateConfigMaster");
        Menu menu;
        Device device(1);
        menu.master.RescanSlaves();
        ASSERT_TRUE(menu.isTold(0, SLAVE_DEVICE_NAME));
        plug();
        // State 0 announces that the logic update begins, another value that it has ended. Returns
        // whether the menu was told the matching event.
        const auto tell = [&](u32 state) {
            device.send("127.0.0.2", Y2Y_INFORMATION, Y2Y_LOGIC_STATE, bytes(state, u32(0), u32(0), u8{0}));
            return menu.isTold(0, state == 0 ? SLAVE_LOGIC_UPDATE_BEGINS : SLAVE_LOGIC_UPDATE_ENDS, 1);
        };
        EXPECT_TRUE(tell(0));
        // No word after 18 seconds, one after 28 and still one after 88: the master gives it by
        // itself in that window and doesn't repeat it.
        taskDelay(18 * SECOND);
        EXPECT_EQ(device.heardOf(Y2Y_CONTINUE).size(), 0u);
        taskDelay(10 * SECOND);
        EXPECT_EQ(device.heardOf(Y2Y_CONTINUE).size(), 1u);
        taskDelay(60 * SECOND);
        EXPECT_EQ(device.heardOf(Y2Y_CONTINUE).size(), 1u);
        EXPECT_TRUE(tell(1));

        // The operator may give the word earlier. No software comes in between.
        EXPECT_TRUE(tell(0));
        // While the device waits, this call serves as the word. The minute after it is longer than
        // the 28 seconds above, so a count of 2 and not 3 shows that the timed word is dropped.
        EXPECT_TRUE(menu.master.StartInstallation(0, 0, 0));
        taskDelay(60 * SECOND);
        EXPECT_EQ(device.heardOf(Y2Y_CONTINUE).size(), 2u);
        EXPECT_EQ(device.heardOf(Y2Y_PREPARE_INSTALLATION).size(), 0u);
    });
}

// Neither a server that says nothing nor the copy to another device keeps the operator from his touch screen.
TEST_F(InstallationTest, TheOperatorWaitsForNoServer)
{
    packageWrite(stick);
    liveOnLan([&] {
        Device silent(1, "");
        // The server that says nothing: the socket listens on the FTP port, so a connection comes
        // about, but nobody accepts it or sends the greeting that an FTP client waits for.
        const int door = on(silent.board, [] { return net::socket(AF_INET, SOCK_STREAM, 0); });
        const sockaddr_in own = net::socketAddress(0, 21);
        EXPECT_EQ(net::bind(door, reinterpret_cast<const sockaddr*>(&own), sizeof own), 0);
        EXPECT_EQ(net::listen(door, 5), 0);
        shellCall("CreateConfigMaster");
        Menu menu;
        ASSERT_TRUE(menu.isTold(0, SLAVE_DEVICE_NAME));
        // Made only after silent has its slot, which fixes silent at 0 and other at 1.
        Device other(2);
        other.partitionAdd(folder / "disk");
        menu.master.RescanSlaves();
        ASSERT_TRUE(menu.isTold(1, SLAVE_DEVICE_NAME));
        plug();
        // Forgets the events gathered so far, so that an old one can't satisfy isTold.
        menu.told[0] = 0;
        const s64 before = ticksUp();
        EXPECT_TRUE(menu.master.StartInstallation(0, 0, 2) && menu.master.StartInstallation(1, 0, 2));
        // Not one tick may pass, so the connections can't be waited for in the task that calls.
        EXPECT_EQ(ticksSince(before), 0);
        // Meanwhile he may go to another page: the device that hasn't answered can still be aborted when he comes back.
        const auto installs = [&] {
            // The status shows the installation as soon as the start is accepted, before the
            // device has heard of it.
            u16 status = 0;
            return menu.master.GetCommonStatus(0, &status) && (status & 2) != 0;
        };
        EXPECT_TRUE(installs() && menu.isTold(0, SLAVE_COMMON_STATUS, 0));
        EXPECT_TRUE(menu.master.AbortInstallation(0));
        EXPECT_TRUE(menu.isTold(0, SLAVE_COMMON_STATUS) && !installs());
        // An abort that the operator asked for is not reported to him as an error.
        EXPECT_EQ(menu.masterError(), "");
        // This time nobody aborts: the master must give up by itself, while the other device
        // finishes undisturbed.
        EXPECT_TRUE(menu.master.StartInstallation(0, 0, 2) && installs());
        EXPECT_TRUE(comes([&] { return !installs(); }));
        EXPECT_TRUE(menu.isTold(1, SLAVE_INSTALLATION_FINISHED));
        EXPECT_EQ(menu.masterError(),
                  "installation error\n-> FTP Connection (slave00, 127.0.0.3) failed\nNothing was changed there.");
        // One that goes before it has answered is told of, too.
        menu.told[0] = 0;
        EXPECT_TRUE(menu.master.StartInstallation(0, 0, 2));
        // Now the loss of the device ends the start, not the silence of its server, hence a text
        // without the connection.
        silent.isSilent = true;
        EXPECT_TRUE(comes([&] { return menu.master.GetSlaveCount() == 1; }));
        EXPECT_EQ(menu.masterError(), "installation error\n-> start of installation failed");
        // After three starts the device has heard of none: the connection is tried first, and the
        // preparation is asked for only afterwards.
        EXPECT_EQ(silent.heardOf(Y2Y_PREPARE_INSTALLATION).size(), 0u);
    });
}

TEST_F(InstallationTest, ARequestThatCannotLeaveIsNoOlderFault)
{
    packageWrite(stick);
    liveOnLan([&] {
        Device device(1);
        shellCall("CreateConfigMaster");
        Menu menu;
        plug();
        ASSERT_TRUE(comes([&] { return menu.master.InstallationSourcePresent() && isInSlot(menu, 0); }));
        // Fails for a reason of its own, which must not turn up in the text of the next failure.
        EXPECT_FALSE(menu.master.StartInstallation(0, 7, 2)) << "there is no such release";
        menu.master.SendReInit(23, 0x4000);
        net::lanSimulate({.unreachable = {"127.0.0.0/8"}});
        EXPECT_FALSE(menu.master.StartInstallation(0, 0, 2));
        EXPECT_EQ(menu.masterError(), "installation error\n-> start of installation failed");
    });
}

// Each ends with a text for the operator, an end of the installation for the device, and a master that goes on.
TEST_F(InstallationTest, WhateverGoesWrongIsToldAndEnded)
{
    struct Case {
        const char* name;
        // Runs after the usual partition is added and before the master exists, so it can replace
        // the partition or change what the master learns first.
        std::function<void(Device&)> before;         // the installation is asked for
        std::function<void(Device&, Menu&)> during;  // the copy
        // Compared as a beginning, so it may stop before the name of the file at which the copy
        // broke. An empty one demands that there is no error.
        const char* masterError;
        const char* deviceError;
        int finished;  // with what the device was told to end, -1: with nothing
    };
    const auto package = packageWrite(stick);
    const auto nothing = [](Device&, Menu&) {};
    const Case cases[] = {
        {"a damaged stick", [&](Device&) { fileWrite(package / "panel.out", "half"); }, nothing,
         "installation error\n-> checksum error (USB files)", "", -1},
        {"no software for this device", [](Device& device) { device.about.applicationId = 4411; }, nothing,
         "DS component not found\n-> path: /bd/sw4420.012, appID: 4411", "", -1},
        {"no application id", [](Device& device) { device.about.applicationId = 0; }, nothing,
         "invalid application ID\n-> slave: device 1, appID: 0", "", -1},
        {"a full partition",
         [&](Device& device) {
             // Takes 200000 of the 400000 bytes, so the copy begins and then fails at panel.out.
             fileWrite(folder / "small" / "flash2" / "other", std::string(200000, ' '));
             device.partitionAdd(folder / "small", 400000);
         },
         nothing, "installation error\n-> copiing panel.out failed", "", MASTER_COPY_FAILED},
        {"a pulled stick", [](Device&) {}, [](Device&, Menu&) { board::stick(""); }, "installation error\n-> copiing",
         "", MASTER_COPY_FAILED},
        {"an abort", [](Device&) {}, [](Device&, Menu& menu) { menu.master.AbortInstallation(0); }, "", "",
         MASTER_ABORTED},
        {"a copy that the device refuses",
         [](Device& device) { device.refusal = error(ERR_INSTALLATION, "checksum error"); }, nothing, "",
         "installation failed\n-> checksum error", MASTER_COPY_DONE},
        {"an end that nobody hears", [](Device& device) { device.losesItsEnd = true; }, nothing, "", "",
         MASTER_COPY_DONE},
        {"a path that leaves the partition", [](Device& device) { device.prepared = "/flash2/../ramdisk"; }, nothing,
         "", "", -1},
        {"a device that vanishes", [](Device&) {},
         [](Device& device, Menu& menu) {
             // The slot must be freed although the copy is stuck, and no finish can reach the
             // device any more, hence the -1.
             on(device.board, [] { net::cableSet(false); });
             EXPECT_TRUE(comes([&] { return !isInSlot(menu, 0); }, 20)) << "the copy holds the watch up";
         },
         "installation error\n-> copiing", "", -1},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        // Written anew, because the first case damages its package.
        packageWrite(stick);
        liveOnLan([&] {
            Device device(1);
            device.partitionAdd(folder / "disk");
            each.before(device);
            shellCall("CreateConfigMaster");
            Menu menu;
            plug();
            ASSERT_TRUE(comes([&] { return isInSlot(menu, 0); }));
            const bool isStarted = menu.master.StartInstallation(0, 0, 2);
            // A case that is refused, or ends before any progress, never gets to during.
            if (isStarted && comes([&] { return menu.progress(0) > 0; }, 2))
                each.during(device, menu);
            // Leaves time for whatever still waits or repeats to run out, so the checks see the
            // final state.
            taskDelay(120 * SECOND);
            // Cuts the error to the length of the expected text. For an empty one that length is 0
            // + 1, so an unexpected error leaves one character and fails.
            EXPECT_EQ(menu.masterError().substr(0, std::strlen(each.masterError) + !each.masterError[0]),
                      each.masterError);
            EXPECT_EQ(menu.errorOf(0), each.deviceError);
            const auto finished = device.heardOf(Y2Y_FINISH_INSTALLATION);
            EXPECT_EQ(finished.empty() ? -1 : finished[0].parameters[0], each.finished);
            EXPECT_LE(finished.size(), 1u);
            // The copy task of slot 0 must have ended; one that hangs would still be found by its
            // name.
            EXPECT_EQ(taskNameToId("tY2YXcopy00"), ERROR);
            // This is where the file would land if the path /flash2/../ramdisk were followed.
            EXPECT_FALSE(std::filesystem::exists(folder / "ramdisk" / "panel.out"));
            // A device that vanished has no slot left whose progress could be asked for.
            EXPECT_TRUE(menu.progress(0) == -1 || !isInSlot(menu, 0));
        });
    }
}
