// Applications on their way between the panel, a server, and the panel's own store.

#include "com/core/panel.h"
#include "com/core/tasks.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/files/application_load.h"
#include "com/files/archive.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "panel/memory/macros.h"
#include "panel/settings/application.h"
#include "panel/settings/application_store.h"
#include "tests/panel/settings/panel_and_server.h"

namespace {

// Drives the storing and loading of an application end to end, with the panel and a server as two
// hosts on the simulated LAN. A job goes to loader(), its progress comes back as messages kept by
// control(), and settings() and the macros serve as the state that must survive the trip. The
// tests change that state, store it, spoil it, load it and compare. Where the panel is itself the
// store, the test also plays the mainframe and the other devices, whose reports decide when an
// application counts as complete.
class ApplicationCopy : public PanelAndServer {
protected:
    static CAppLoad& loader() { return object<CAppLoad>({CD_SYSTEM, 3}); }
    static CAppControl& control() { return object<CAppControl>({CD_MAINFRAME, 2}); }
    static TCpApplication& settings() { return object<CMpCpApplication>({CD_PANEL, 4}).record<TCpApplication>(); }

    // Answers the reports, the oldest first.
    static std::vector<std::string> copyApplication(TAppLoad::Mode mode, const char* location, const char* server,
                                                    int unit = 1)
    {
        TAppLoad job{mode, "show", location, net::inet_addr(server)};
        // The progress messages go to the panel itself, so that they arrive in control(), where
        // they are read below.
        job.report = CDeviceTable::GetInstance()->GetMyIpAddr();
        job.unit = unit;
        // Without this the reports of an earlier job would be returned along with those of this
        // one.
        control().ClearAppLoadMessages();
        EXPECT_TRUE(loader().Request(job));
        // Only a load needs the second step; for a store the condition ends before StartLoading()
        // is called.
        EXPECT_TRUE(mode == TAppLoad::STORE || loader().StartLoading());
        // This must come before the wait: the refusal is due only while the first job is active.
        EXPECT_FALSE(loader().Request(job)) << "one at a time";
        EXPECT_TRUE(waitUntil([] { return !loader().AppLoadActive(); }));
        std::vector<std::string> reports;
        // Message 0 is the newest. With three messages the ages read are 2, 1 and 0, which gives
        // the order in which they came; with none the result is empty.
        for (int age = control().GetAppLoadMessageCount(); age-- > 0;)
            reports.push_back(control().GetAppLoadMessage(age));
        return reports;
    }

    // A device tells that its part is stored.
    static void report(const char* device)
    {
        const ModelLock model;
        // The panel sends this to itself as an answer under the address of control(), with the
        // device's address as the first value, so no second device has to run.
        CCommandSender().Send(TO_SELF, AC_ANSWER, TCmdDestObj{CD_MAINFRAME, 2}, CAppControl::StoreAppliReady,
                              Stored<u32>(net::inet_addr(device)), u8{0}, u8{0});
    }

    // No key is pressed between begin and end, yet the macro then exists: its size is not 0, which
    // is how the tests tell it from a deleted one.
    static void record(int macro)
    {
        CMaKEMemo::GetInstance()->ActivateRecorder(macro, CMaKEMemo::BEGIN);
        CMaKEMemo::GetInstance()->ActivateRecorder(macro, CMaKEMemo::END);
    }

    // What a server does with a stored archive: what follows its header goes into the directory of the unit.
    void unpackOnServer(const std::string& archive, const std::string& directory)
    {
        onServer([&] {
            std::string stream;
            EXPECT_EQ(io::readWhole(archive.c_str(), stream), OK) << archive;
            // The version line is 14 characters long with its line end, and five more bytes of
            // header follow it. If the line begins at offset 20, the first 39 bytes go and the
            // archive proper starts the stream.
            stream.erase(0, stream.find("VERSION: 1.0\r\n") + 14 + 5);
            EXPECT_TRUE(unpackArchive({reinterpret_cast<const u8*>(stream.data()), stream.size()}, directory));
        });
    }
};

using Reports = std::vector<std::string>;

TEST_F(ApplicationCopy, GoesToAServerAndBackOverABadNetwork)
{
    constexpr const char *SATELLITE = "/appdisk/satpanel", *LEARNED = "/appdisk/satpanel/key1.sat";
    // A fixed seed keeps the choice of lost, doubled and swapped datagrams from being a new one
    // for each run.
    lan.seed = 3;
    lan.mostDelayTicks = 3;
    // One datagram in ten is lost; one in twenty is doubled and one in twenty swapped, so the copy
    // has to repeat and sort out what it sends.
    lan.lostOf1000 = 100;
    lan.doubledOf1000 = lan.swappedOf1000 = 50;
    const int result = runPanel([&] {
        // Parents come first in the list, since mkdir makes only the last part of a path.
        onServer([] {
            for (const char* directory : {"/apps/show", "/apps/show/cp1", "/apps/show/cp1/state"})
                io::mkdir(directory);
        });
        // The value 2 marks the stored state. It is set to 0 before the load and to 1 before the
        // failing one, so each check can tell where the value came from.
        settings().logoOnAir = 2;
        record(3);
        CMaKEMemo::GetInstance()->Rename(3, "INTRO");
        io::mkdir(SATELLITE);
        io::writeWhole(LEARNED, "macro");
        EXPECT_EQ(copyApplication(TAppLoad::STORE, "\\apps\\show", SERVER),
                  (Reports{"IP3: st appli_cp.ini", "IP3: st state_cp.bin", "IP3: st MaKE-Memo",
                           "IP3: st SatPanel Macros", "IP3: storing done."}));
        // The ending is the unit of the job: copyApplication stores as unit 1 unless told
        // otherwise, hence cp1 in the file names and the directory.
        unpackOnServer("/apps/show/appli_cp_ini.cp1", "/apps/show/cp1");
        unpackOnServer("/apps/show/state_cp_bin.cp1", "/apps/show/cp1/state");

        // As on another panel, which has never had a satellite.
        settings().logoOnAir = 0;
        CMaKEMemo::GetInstance()->Delete(3);
        // Macro 4 is not in the stored application, so the load has to remove it and not merely
        // add macro 3.
        record(4);
        // The recording is left open on purpose: the load must end it and put the stored macro 3
        // in its place.
        CMaKEMemo::GetInstance()->ActivateRecorder(3, CMaKEMemo::BEGIN);
        io::remove(LEARNED);
        // The directory goes only once it is empty, so the file is removed first. The load then
        // has to make both again.
        EXPECT_EQ(io::rmdir(SATELLITE), OK);
        Reports loaded = copyApplication(TAppLoad::LOAD, "\\apps\\show", SERVER);
        // Five fixed reports and a last one whose text varies. The assertion stops the test here
        // if the count differs, before the last is dropped.
        ASSERT_EQ(loaded.size(), 6u);
        loaded.pop_back();  // the time
        EXPECT_EQ(loaded, (Reports{"IP3: ld appli_cp.ini", "IP3: ld state_cp.bin", "IP3: ld MaKE-Memo",
                                   "IP3: ld SatPanel Macros", "IP3: loading done."}));
        EXPECT_EQ(settings().logoOnAir, 2);
        EXPECT_EQ(CMaKEMemo::GetInstance()->GetMaKEMemoName(3), "INTRO") << "a recording has taken its place";
        EXPECT_FALSE(CMaKEMemo::GetInstance()->IsRecordOn());
        EXPECT_EQ(CMaKEMemo::GetInstance()->GetMacroSize(4), 0) << "it was none of the application's";
        EXPECT_EQ(contents(LEARNED), "macro");

        // Without its file the application is not loaded, and nothing changes. No panel has the number 0.
        settings().logoOnAir = 1;
        EXPECT_EQ(copyApplication(TAppLoad::LOAD, "\\apps\\other", SERVER).back(), "Application load failed!");
        // The whole list is compared, not just its end: the refusal comes before a single part is
        // reported as stored.
        EXPECT_EQ(copyApplication(TAppLoad::STORE, "\\apps\\show", SERVER, 0), Reports{"Application save failed!"});
        EXPECT_EQ(settings().logoOnAir, 1);

        // While somebody else reads the panel's file, there is nothing to store.
        const io::Descriptor reader(io::open("/appli/current/appli_cp.ini", O_RDONLY));
        // The descriptor is still in scope here, so the file stays open throughout the attempt.
        EXPECT_EQ(copyApplication(TAppLoad::STORE, "\\apps\\show", SERVER).back(), "Application save failed!");
    });
    EXPECT_EQ(result, 0);
}

// The panel keeps the application in its own flash and serves as the server of the job. The
// application is listed only when the parts of the devices named in the list are there, can then
// be loaded again, and can be deleted by its exact name.
TEST_F(ApplicationCopy, IsKeptByThePanelItself)
{
    const int result = runPanel([&] {
        const auto& store = object<CAppArchiveCPStoreSupport>({CD_STORE, 1});
        CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(SERVER));
        shellCall("cpStoreBase \"/flash3/appli\"");
        shellCall("cpStoreSave \"show\"");
        taskDelay(10);

        // What the mainframe does then: it writes the list of devices, and has each of them store its files.
        const std::string list = "; of show\r\nMF1 = main\r\nCP2 = studio\r\nCP4 = other\r\nCP3=\r\n";
        // Three entries have a name, so three parts are due: that of MF1, that of CP2, which is
        // this panel, and that of CP4. CP3 has none, and its files are refused below.
        EXPECT_EQ(io::writeWhole("/devFiles/devices.ini", list), OK);
        onServer([] {  // another panel
            for (const std::string type : {"appli_cp_ini", "upk"}) {
                const io::Descriptor file(io::open("/flash/copied", O_RDWR | O_CREAT | O_TRUNC));
                EXPECT_EQ(tftpCopy(ADDRESS, 0, ("/appfiles/" + type).c_str(), "get", "binary", file), OK);
                // The get has left the position at the end of the file; without going back the put
                // would send nothing.
                io::lseek(file, 0, SEEK_SET);
                EXPECT_EQ(tftpCopy(ADDRESS, 0, ("/cpStore/" + type + ".cp4").c_str(), "put", "binary", file), OK);
                EXPECT_EQ(tftpCopy(ADDRESS, 0, ("/cpStore/" + type + ".cp3").c_str(), "put", "binary", file), ERROR)
                    << "it has no name";
            }
        });
        settings().logoOnAir = 2;
        record(3);
        report(SERVER);
        // MF1 has reported and this call stores the part of CP2, but CP4 has not reported yet, so
        // the last message must not be the final one.
        EXPECT_NE(copyApplication(TAppLoad::STORE, "/flash3/appli/show", ADDRESS, 2).back(), "IP3: storing done.");
        EXPECT_EQ(store.storedApplications(), Reports{}) << "a part is still missing";
        report("10.1.2.77");
        taskDelay(10);
        EXPECT_EQ(control().GetAppLoadMessage(0), "IP3: storing done.");
        EXPECT_EQ(store.storedApplications(), Reports{"show"});
        settings().logoOnAir = 0;
        CMaKEMemo::GetInstance()->Delete(3);
        // Four parts are reported before it, so the closing report has index 4; the one with the
        // time comes after it.
        EXPECT_EQ(copyApplication(TAppLoad::LOAD, "/flash3/appli/show", ADDRESS, 2)[4], "IP3: loading done.");
        EXPECT_NE(CMaKEMemo::GetInstance()->GetMacroSize(3), 0);
        EXPECT_EQ(settings().logoOnAir, 2);

        io::mkdir("/flash3/appli/other");
        io::mkdir("/flash3/appli/other/mf1");
        EXPECT_EQ(io::writeWhole("/flash3/appli/other/devices.ini", list), OK);
        // This directory has a device list like the other, but the quote in its name keeps it out
        // of the list of applications checked below.
        io::mkdir("/flash3/appli/a\"b");
        EXPECT_EQ(io::writeWhole("/flash3/appli/a\"b/devices.ini", list), OK);
        // None of these may act as a pattern or a path: "sho?" would match "show", and "*" would
        // match everything.
        for (const char* name : {"*", "sho?", "..", "", "?", "../show"})
            shellCall(("cpStoreDelete \"" + std::string(name) + '"').c_str());
        // Time for a deletion to run, so that the check below would notice one wrongly begun.
        taskDelay(100);
        EXPECT_EQ(store.storedApplications(), (Reports{"other", "show"}));
        // The messages of the load are still there; the two indices below are meant to count from
        // the deletion alone.
        control().ClearAppLoadMessages();
        shellCall("cpStoreDelete \"other\"");
        taskDelay(100);
        EXPECT_EQ(store.storedApplications(), Reports{"show"});
        EXPECT_EQ(control().GetAppLoadMessage(0), "deleting done.");
        EXPECT_EQ(control().GetAppLoadMessage(1), "deleting mf1");
    });
    EXPECT_EQ(result, 0);
}

// For a load the panel attaches anew: it would leave what others bring.
TEST_F(ApplicationCopy, LoadsOnlyWhenWhatItSavesIsThere)
{
    const int result = runPanel([&] {
        CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(SERVER));
        shellCall("cpStoreBase \"/flash3/appli\"");
        shellCall("cpStoreSave \"show\"");
        taskDelay(10);
        EXPECT_EQ(io::writeWhole("/devFiles/devices.ini", "MF1 = main\r\nCP2 = studio\r\nCP4 = other\r\n"), OK);
        // With the part stored by the next call two of the three are there; that of CP4 is held
        // back until the end.
        report(SERVER);
        copyApplication(TAppLoad::STORE, "/flash3/appli/show", ADDRESS, 2);
        const Stored<u32> other = net::inet_addr("10.1.2.77"), mainframe = net::inet_addr(SERVER);
        {
            // The block gives the model lock back before the delay, in which the panel's tasks
            // have to work.
            const ModelLock model;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::LoadPanelApplication, mainframe,
                                  other, other, u8{0}, u8{1}, std::string_view("\\apps"), std::string_view("before"));
        }
        // Long enough for a load to begin if it did not wait. The phase must still be normal, as
        // the part of CP4 is missing.
        taskDelay(200);
        EXPECT_EQ(operationPhase, OP_NORMAL);
        report("10.1.2.77");
        // The last part has just been reported, and only now may the panel leave normal operation
        // and start again.
        EXPECT_TRUE(waitUntil([] { return operationPhase == OP_INIT; }));
    });
    EXPECT_EQ(result, 0);
}

// Were the place lost alone, the mainframe would store the application over the one before.
TEST_F(ApplicationCopy, TellsTheMainframeNameAndPlaceAlongWithTheCommand)
{
    const int result = runPanel([&] {
        CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(SERVER));
        int mainframe = ERROR;
        onServer([&] {
            mainframe = net::socket(AF_INET, SOCK_DGRAM, 0);
            const sockaddr_in any = socketAddress(0, MESSAGE_PORT);
            // The socket is bound before the save is ordered, for a datagram that reaches a port
            // nobody has bound is gone.
            net::bind(mainframe, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        });
        shellCall("cpStoreBase \"/flash3/appli\"");
        shellCall("cpStoreSave \"show\"");
        taskDelay(10);
        std::array<u8, 1500> datagram;
        // Just one datagram is read. What is found in it travelled together, so the network can
        // lose the three commands only as a whole.
        const int length = net::recvfrom(mainframe, datagram.data(), datagram.size(), 0, nullptr, nullptr);
        Reader reader({datagram.data(), static_cast<std::size_t>(length)});
        // The datagram begins with its length in 16 bits, which is skipped to reach the first
        // message.
        reader.take<u16>();
        std::vector<std::pair<unsigned, u8>> commands;
        CVideoObjectMsg msg;
        for (auto left = reader.rest(); takeMessage(left, msg);)
            commands.emplace_back(msg.destination.word(), msg.kw);
        constexpr unsigned SETTINGS = TCmdDestObj{CD_APPLICATION, 0}.word(),
                           CONTROL = TCmdDestObj{CD_MAINFRAME, 2}.word();
        // Checked before the resize, which would otherwise fill a short list with empty entries.
        // Commands after the third do not matter here.
        ASSERT_GE(commands.size(), 3u);
        commands.resize(3);
        // The order counts too: name and place must be set by the time the command to store is
        // carried out.
        EXPECT_EQ(commands, (std::vector<std::pair<unsigned, u8>>{{SETTINGS, CAppSettings::ApplicationName},
                                                                  {SETTINGS, CAppSettings::StorageLocation},
                                                                  {CONTROL, CAppControl::StoreApplication}}));
    });
    EXPECT_EQ(result, 0);
}

}  // namespace
