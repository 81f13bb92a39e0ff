// Applications on a stick, whatever happens while one is saved, replaced or deleted: it is there whole or not at all,
// and the operator was told the truth. And with any message or file lost, each save and load comes to its end.
//
//     SEEDS=1000 ./test -R KeptApplications

#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/model/keyer.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "panel/settings/application_store.h"
#include "panel/state/assignment.h"
#include "platform/io/file_set.h"
#include "platform/io/listing.h"
#include "platform/kernel/job.h"
#include "platform/net/net.h"
#include "platform/net/tftp.h"
#include "platform/net/transfer.h"
#include "tests/panel/running_panel.h"
#include "tests/platform/io/forgetful_disk.h"
#include "tests/setting.h"
#include "tests/ticks.h"

namespace {

using Store = CAppArchiveCPStoreSupport;
using Files = ForgetfulDisk::Files;

class KeptApplications : public RunningPanel {
protected:
    static constexpr const char *STORED = "IP3: storing done.", *DELETED = "deleting done.",
                                *LOADED = "IP3: loading done.", *SAVE_FAILED = "Application save failed!",
                                *LOAD_FAILED = "Application load failed!";
    static constexpr TCmdDestObj KEY{CD_ME1, 32};

    KeptApplications()
    {
        beforeStart = [] { net::serversStart(nullptr); };  // the mainframe brings its part there
    }

    static CAppControl& control()
    {
        return *static_cast<CAppControl*>(CDataBase::GetInstance()->GetEntry({CD_MAINFRAME, 2}));
    }

    void plug(Files files)
    {
        if (!files.empty())
            files["appli"] = nullptr;
        io::volumeRemove("/bd");
        disk = std::make_shared<ForgetfulDisk>(files);
        io::volumeAdd("/bd", disk);
        send(Store::SetApplicationBase, "/bd/appli");
    }
    template <class... Texts>
    static void send(Store::Kw kw, const Texts&... texts)
    {
        const ModelLock lock;
        control().ClearAppLoadMessages();
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, TCmdDestObj{CD_STORE, 1}, kw, std::string_view(texts)...);
    }
    // What the operator reads at the end.
    static std::string carryOut(Store::Kw kw, std::string_view name = "show")
    {
        send(kw, name);
        taskDelay(1);
        EXPECT_TRUE(waitFor(5 * MINUTE, [] { return control().HasEnded() && control().GetAppLoadMessageCount() > 0; }));
        return control().GetAppLoadMessage(kw == Store::LoadApplication &&
                                           control().GetAppLoadMessage(0) != LOAD_FAILED);
    }

    static Files afterStart(const Files& left)
    {
        const auto found = std::make_shared<ForgetfulDisk>(left);
        io::volumeAdd("/left", found);
        io::settleDrafts("/left");
        io::volumeRemove("/left");
        Files files = found->files();
        files.erase("appli");
        return files;
    }
    static std::string namesOf(const Files& files)
    {
        std::string names;
        for (const auto& [path, contents] : files)
            names += path + (contents ? " (" + std::to_string(contents->size()) + ")\n" : "/\n");
        return names;
    }
    static bool isSame(const Files& a, const Files& b)
    {
        return std::ranges::equal(a, b, [](const auto& one, const auto& other) {
            return one.first == other.first && !one.second == !other.second &&
                   (!one.second || *one.second == *other.second);
        });
    }

    // What another panel loads.
    static void haveLoaded(const Neighbour& other, const peer::Mainframe& mainframe)
    {
        const u32 own = CIPAddress::GetInstance()->MyAddress();
        other.say(AC_EVENT, CSystem::ADDRESS, CSystem::LoadPanelApplication, mainframe.address, own, own, u8{0}, u8{1},
                  std::string_view("/bd/appli/show"), std::string_view("other"));
    }

    // A mainframe that tells nothing, and pauses before each file that it brings to the place it was told.
    void beSilent(peer::Mainframe& mainframe, int pauseTicks)
    {
        const u32 own = CIPAddress::GetInstance()->MyAddress();
        const auto askPanel = [=, &mainframe](CSystem::Kw kw) {
            peer::Bytes data;
            for (const u32 address : {mainframe.address, own, own}) {
                const auto* const bytes = reinterpret_cast<const u8*>(&address);
                data.insert(data.end(), bytes, bytes + sizeof address);
            }
            data.insert(data.end(), {u8{0}, u8{1}});
            putText(data, "/bd/appli/show");
            putText(data, "show");
            mainframe.tellPanel(own, CSystem::ADDRESS, kw, data);
        };
        const auto bring = [=, this, &mainframe](const std::string& remote, const std::string& contents) {
            constexpr const char* LOCAL = "/appli/brought";
            mainframe.files[LOCAL] = contents;
            const io::Descriptor file(io::open(LOCAL, O_RDONLY));
            isTaken = tftpCopy(net::dotted(own).c_str(), 0, remote.c_str(), "put", "binary", file) == OK;
        };
        mainframe.on(CAppControl::ADDRESS, CAppControl::StoreApplication, [=, &mainframe](const CVideoObjectMsg&) {
            const TAppSet& settings = mainframe.unit(CAppSettings::ADDRESS).record<TAppSet>();
            const std::string place(textIn(settings.storageLocation));
            mainframe.after(1, [=] {
                bring("/devFiles/devices.ini", "MF1 = \"10.1.2.9\"\nCP1 = \"10.1.2.3\"\n");
                askPanel(CSystem::StorePanelApplication);
            });
            mainframe.after(pauseTicks, [=] { bring(place + "/mf1/wipes.bin", "new"); });
            mainframe.after(2 * pauseTicks, [=] { bring(place + "/mf1/state_mf.bin", "new"); });
            return true;
        });
        mainframe.on(CAppControl::ADDRESS, CAppControl::LoadApplication, [=](const CVideoObjectMsg&) {
            askPanel(CSystem::LoadPanelApplication);
            return true;
        });
    }

    std::shared_ptr<ForgetfulDisk> disk;
    bool isTaken = false;  // the last file that the silent mainframe has brought
};

}  // namespace

TEST_F(KeptApplications, OutliveEachPowerCut)
{
    live([&](peer::Mainframe& mainframe) {
        std::mt19937 chance(1);
        plug({});
        u8 isInverted = 0;
        for (const Store::Kw kw : {Store::StoreApplication, Store::StoreApplication, Store::DeleteApplication}) {
            struct Cut {
                Files left;
                std::string told;
            };
            std::vector<Cut> cuts;
            mainframe.set(KEY, CKey::KeyInvert, isInverted ^= 1);
            const Files before = afterStart(disk->files());
            disk->beforeStep = [&] {
                for (unsigned left = setting("SEEDS", 3u); left > 0; --left)
                    cuts.push_back({disk->cut(chance), control().GetAppLoadMessage(0)});
            };
            const std::string told = carryOut(kw);
            EXPECT_EQ(told, kw == Store::DeleteApplication ? DELETED : STORED);
            disk->beforeStep();
            disk->beforeStep = [] {};
            const Files after = afterStart(disk->files());
            EXPECT_GT(cuts.size(), 20u);
            for (const auto& [left, toldThen] : cuts) {
                const Files found = afterStart(left);
                EXPECT_TRUE(isSame(found, after) || (isSame(found, before) && toldThen != told)) << toldThen << '\n'
                                                                                                 << namesOf(found);
            }
        }
    });
}

// The operator pulls it, or it has no room for the new one.
TEST_F(KeptApplications, StayAsTheyWereWhenTheStickFails)
{
    live([&](peer::Mainframe& mainframe) {
        plug({});
        const s64 room = disk->room;
        unsigned steps = 0;
        disk->beforeStep = [&] { ++steps; };
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files old = afterStart(disk->files());
        const s64 size = room - disk->room;
        mainframe.set(KEY, CKey::KeyInvert, u8{1});
        for (unsigned seed = 1, last = setting("SEEDS", 12u); seed <= last && !HasFailure(); ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            std::mt19937 chance(seed);
            plug(old);
            const bool isFull = seed % 2 == 0;
            if (isFull)
                disk->room = static_cast<s64>(chance()) % (size * 5 / 4);
            else
                disk->beforeStep = [&, left = chance() % steps]() mutable { disk->isPulled |= left-- == 0; };
            const std::string told = carryOut(Store::StoreApplication);
            EXPECT_TRUE(told == STORED || told == SAVE_FAILED) << told;
            const Files found = afterStart(disk->cut(chance));
            const bool isOld = isSame(found, old), isNew = !isOld && isSame(found, afterStart(disk->files()));
            EXPECT_TRUE(isNew || (isOld && told != STORED)) << told << '\n' << namesOf(found);
            EXPECT_EQ(found.size(), old.size()) << namesOf(found);
            EXPECT_TRUE(!isFull || told == STORED || namesOf(disk->files()).find(".~") == std::string::npos)
                << "a rest is left";
        }
    });
}

TEST_F(KeptApplications, StayAsTheyWereWhenTheStickIsPulledForAMoment)
{
    live([&](peer::Mainframe& mainframe) {
        plug({});
        unsigned steps = 0;
        disk->beforeStep = [&] { ++steps; };
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files old = afterStart(disk->files());
        mainframe.set(KEY, CKey::KeyInvert, u8{1});
        for (unsigned step = 0; step < steps && !HasFailure(); step += 3) {
            SCOPED_TRACE("step " + std::to_string(step));
            plug(old);
            disk->beforeStep = [left = step]() mutable {
                if (left-- != 0)
                    return;
                taskSpawnJob("tStick", 150, 20000, [] { io::settleDrafts("/bd"); });
                taskDelay(1);
            };
            const bool isStored = carryOut(Store::StoreApplication) == STORED;
            const Files found = afterStart(disk->files());
            EXPECT_TRUE(isStored || isSame(found, old)) << namesOf(found);
            EXPECT_EQ(found.size(), old.size()) << namesOf(found);
        }
    });
}

// Only the panel's own loader promises to tell its end.
TEST_F(KeptApplications, AreSavedAndLoadedBesideASilentMainframe)
{
    live([&](peer::Mainframe& mainframe) {
        constexpr const char* STATE = "/bd/appli/show/mf1/state_mf.bin";
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files old = afterStart(disk->files());
        const auto read = [&] {
            std::string contents;
            io::writeWhole("/ramdisk/read", "");
            io::Descriptor file(io::open("/ramdisk/read", O_RDWR));
            EXPECT_EQ(tftpCopy("10.1.2.3", 0, STATE, "get", "binary", file), OK);
            file.close();
            io::readWhole("/ramdisk/read", contents);
            return contents;
        };
        beSilent(mainframe, 20 * SECOND);

        // Its last file doesn't fit.
        disk->beforeStep = [&] {
            if (disk->files().contains("appli/show.~new/mf1/wipes.bin"))
                disk->room = 0;
        };
        EXPECT_EQ(carryOut(Store::StoreApplication), SAVE_FAILED);
        EXPECT_FALSE(isTaken);
        disk->beforeStep = [] {};
        disk->room = 1 << 30;
        EXPECT_TRUE(isSame(afterStart(disk->files()), old));

        // It is too late with it, and what somebody else reads meanwhile doesn't count.
        io::writeWhole("/ramdisk/long", std::string(100'000, 'x'));
        const int reader = taskSpawnJob("tSlowReader", 100, 30000, [] {
            taskHostSet(2);
            net::boardAddressSet("10.1.2.77");
            net::tftp::Transfer transfer(net::socketAddress(net::inet_addr("10.1.2.3"), 69),
                                         net::tftp::Transfer::STILL_OPEN, false);
            transfer.receive(net::tftp::request(net::tftp::READ, "/ramdisk/long", false), [](std::string_view) {
                taskDelay(5 * SECOND);
                return true;
            });
        });
        beSilent(mainframe, 40 * SECOND);
        EXPECT_EQ(carryOut(Store::StoreApplication), SAVE_FAILED);
        EXPECT_EQ(taskDelete(reader), OK) << "it is still there";
        taskDelay(MINUTE);
        EXPECT_FALSE(isTaken);
        EXPECT_TRUE(isSame(afterStart(disk->files()), old));

        beSilent(mainframe, 20 * SECOND);
        send(Store::StoreApplication, "show");
        taskDelay(30 * SECOND);
        EXPECT_EQ(read(), *old.at("appli/show/mf1/state_mf.bin")) << "who loads it meanwhile has the old one";
        ASSERT_TRUE(waitFor(2 * MINUTE, [] { return control().HasEnded(); }));
        EXPECT_EQ(control().GetAppLoadMessage(0), STORED);
        EXPECT_EQ(read(), "new");
        EXPECT_TRUE(disk->files().contains("appli/show/mf1/wipes.bin"));
        EXPECT_TRUE(disk->files().contains("appli/show/cp1/appli_cp.ini"));

        const s64 start = ticksUp();
        EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);
        EXPECT_LT(ticksSince(start), 10 * SECOND);
    });
}

// Who has no password may store and delete applications, and not what the device runs.
TEST_F(KeptApplications, LieWhereNoSoftwareDoes)
{
    live([&](peer::Mainframe&) {
        Files files;
        for (const char* const path : {"sw4420.002", "sw4420.002/sw4410.002", "sw4420.002/sw4410.002/drv", "shows"})
            files[path] = nullptr;
        plug(files);
        io::mkdir("/flash/drv");
        for (const char* const base :
             {"/flash", "/flash/", "/flash3/../flash", "/bd", "/bd/", "/usb", "/bd/sw4420.002/sw4410.002"}) {
            send(Store::SetApplicationBase, base);
            for (const char* const name : {"drv", "sw4420.002"})
                EXPECT_NE(carryOut(Store::DeleteApplication, name), DELETED) << base;
        }
        for (const char* const base : {"/bd/shows", "/flash3/appli"}) {
            send(Store::SetApplicationBase, base);
            EXPECT_EQ(carryOut(Store::StoreApplication), STORED) << base;
            EXPECT_TRUE(io::exists(std::string(base) + "/show/mf1/state_mf.bin")) << base;
        }
    });
}

// Each panel gets the part that the list of devices gives it. The operator may have edited it, and a panel that isn't
// listed gets the part of one that isn't there.
TEST_F(KeptApplications, GoToThePanelsThatAreListed)
{
    live([&](peer::Mainframe&) {
        plug({});
        EXPECT_EQ(carryOut(Store::LoadApplication), LOAD_FAILED) << "it has gone while the operator was asked";
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const std::string list = "appli/show/devices.ini", part = "appli/show/cp1",
                          own = net::dotted(CIPAddress::GetInstance()->MyAddress());
        Files files;
        for (const auto& [path, contents] : afterStart(disk->files()))
            files[path.starts_with(part) ? "appli/show/cp2" + path.substr(part.size()) : path] = contents;
        for (const std::string& devices :
             {"CP1 = \"127.0.0.77\"\r\nCP2 = \"" + own + "\"\r\n", std::string("CP2 = \"127.0.0.77\"\r\n")}) {
            files[list] = std::make_shared<const std::string>("[Devices]\r\n" + devices);
            plug(files);
            EXPECT_EQ(carryOut(Store::LoadApplication), LOADED) << devices;
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        }
    });
}

// It was off while the application was loaded, and is asked for its part when it is back. Until it has that, what it
// works with isn't stored.
TEST_F(KeptApplications, KeepThePartOfAPanelThatWasAway)
{
    constexpr int HOST = 2;
    constexpr const char *OTHER = "10.1.2.77", *PART = "appli/show/cp2/appli_cp.ini";
    live([&](peer::Mainframe&) {
        Neighbour panel(HOST, OTHER);
        panel.partner = setup.address;
        taskHostSet(HOST);
        const int messages = net::socket(AF_INET, SOCK_DGRAM, 0);
        const sockaddr_in any = socketAddress(0, MESSAGE_PORT);
        net::bind(messages, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        taskHostSet(0);
        const auto attach = [&] {  // it answers no pings, and is soon taken for dead
            panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, net::inet_addr(OTHER), u8{0x1F},
                      std::string_view("Other"));
            panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::PanelToNormalOperation);
        };
        const auto isAskedToLoad = [&] {
            bool isAsked = false;
            std::array<u8, 1500> datagram;
            for (int length; (length = net::recvfrom(messages, datagram.data(), datagram.size(), MSG_DONTWAIT, nullptr,
                                                     nullptr)) > 0;) {
                auto left = std::span<const u8>(datagram).subspan(2, static_cast<std::size_t>(length - 2));
                for (CVideoObjectMsg msg; takeMessage(left, msg);)
                    isAsked |= msg.destination == CSystem::ADDRESS && msg.kw == CSystem::LoadPanelApplication;
            }
            return isAsked;
        };
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        Files files = afterStart(disk->files());
        auto& list = files["appli/show/devices.ini"];
        list = std::make_shared<const std::string>(*list + "CP2 = \"" + OTHER + "\"\r\n");
        files["appli/show/cp2"] = nullptr;
        files[PART] = std::make_shared<const std::string>("its keys");
        // The settings keep the first two as the same name.
        const std::string names[] = {"K\xFC\x63he", "K_che", " Show. 1; %s=", "News as of the 24th, with all studios"};
        const Files shows = files;
        for (const std::string& name : names)
            for (const auto& [path, contents] : shows)
                if (path.starts_with("appli/show"))
                    files["appli/" + name + path.substr(std::strlen("appli/show"))] =
                        path == PART ? std::make_shared<const std::string>(name) : contents;
        plug(files);
        for (const std::string& name : names)
            for (const bool isRenamed : {false, true}) {
                EXPECT_EQ(carryOut(Store::LoadApplication, name), LOADED) << name;
                ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
                if (isRenamed)
                    send(Store::RenameApplication, name, "renamed");
                taskDelay(10);
                EXPECT_EQ(carryOut(Store::StoreApplication, "other"), STORED);
                const auto part = disk->files()["appli/other/cp2/appli_cp.ini"];
                EXPECT_TRUE(part && *part == name) << name << (isRenamed ? " was renamed" : "");
                for (const char* const done : {"other", "renamed"})
                    carryOut(Store::DeleteApplication, done);
            }
        EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        for (const bool isBack : {false, true}) {
            if (isBack)
                attach();
            EXPECT_EQ(carryOut(Store::StoreApplication), STORED);
            const auto part = disk->files()[PART];
            EXPECT_TRUE(part && *part == "its keys") << isBack;
            taskDelay(2 * SECOND);
            EXPECT_EQ(isAskedToLoad(), isBack);
        }
        const auto isAskedOnceMore = [&] {
            attach();
            panel.say(AC_ANSWER, CAppControl::ADDRESS, CAppControl::LoadAppliReady, net::inet_addr(OTHER), u8{0},
                      u8{0});
            taskDelay(10);
            isAskedToLoad();
            taskDelay(2 * SECOND);
            return isAskedToLoad();
        };
        EXPECT_FALSE(isAskedOnceMore()) << "it has its part";
        for (const bool hasDied : {true, false}) {  // while it loaded the first one of two
            attach();
            carryOut(Store::LoadApplication);
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
            if (hasDied)
                taskDelay(MINUTE);
            send(Store::LoadApplication, "show");
            for (taskDelay(1); !control().HasEnded(); taskDelay(SECOND))
                if (!hasDied)
                    attach();
            EXPECT_EQ(isAskedOnceMore(), !hasDied);
        }
        EXPECT_FALSE(isAskedOnceMore());
    });
}

// Another stick may have one of the same name, and one that was carried here may have changed since.
TEST_F(KeptApplications, HoldNothingOfOthersThatHaveTheirName)
{
    constexpr const char *OTHER = "10.1.2.77", *PLACE = "/bd/appli/show";
    live([&](peer::Mainframe& mainframe) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files alone = afterStart(disk->files());
        const auto withPart = [&](const char* keys) {
            Files files = alone;
            auto& list = files["appli/show/devices.ini"];
            list = std::make_shared<const std::string>(*list + "CP2 = \"" + OTHER + "\"\r\n");
            files["appli/show/cp2"] = nullptr;
            files["appli/show/cp2/appli_cp.ini"] = std::make_shared<const std::string>(keys);
            return files;
        };
        const Files own = withPart("its keys"), older = withPart("old keys");
        Files broken = older;
        broken.erase("appli/show/mf1/state_mf.bin");
        const auto useElsewhere = [&] {
            peer::Bytes place(4, 77);  // that panel's address
            putText(place, PLACE);
            mainframe.change(CAppSettings::ADDRESS, CAppSettings::StorageLocation, place);
        };
        const auto loadWhileAPanelFails = [&] {
            Files files = own;
            for (const auto& [path, contents] : own)
                if (path.starts_with("appli/show"))
                    files["appli/gala" + path.substr(10)] = contents;
            plug(files);
            mainframe.on(CAppControl::ADDRESS, CAppControl::LoadApplication,
                         [&mainframe, panel = CIPAddress::GetInstance()->MyAddress(),
                          hasFailed = false](const CVideoObjectMsg&) mutable {
                             peer::Bytes report{10, 1, 2, 77, 0};
                             putText(report, LOAD_FAILED);
                             if (!std::exchange(hasFailed, true))
                                 mainframe.tellPanel(panel, CAppControl::ADDRESS, CAppControl::LoadAppliReady, report);
                             return false;
                         });
            carryOut(Store::LoadApplication, "gala");
            taskDelay(MINUTE);
            std::string told;
            for (int age = 0; age < control().GetAppLoadMessageCount(); ++age)
                told += control().GetAppLoadMessage(age) + '\n';
            EXPECT_NE(told.find(LOAD_FAILED), told.npos) << told;
        };
        const struct {
            const char* what;
            std::function<void()> happens;
            bool isKept;
        } cases[]{
            {"nothing", [] {}, true},
            {"pulled and plugged again", [&] { plug({}), plug(own); }, true},
            {"another stick", [&] { plug(older); }, false},
            {"another stick for a while",
             [&] {
                 plug(older);
                 send(Store::RenameApplication, "show", "old");
                 plug(own);
             },
             true},
            {"a load that fails", [&] { EXPECT_EQ(carryOut(Store::LoadApplication, "none"), LOAD_FAILED); }, true},
            {"a load that fails at another panel", loadWhileAPanelFails, true},
            {"a load that fails, from another stick",
             [&] {
                 plug(broken);
                 EXPECT_NE(carryOut(Store::LoadApplication), LOADED);
                 plug(own);
             },
             false},
            {"used at another panel", useElsewhere, false},
            {"the panel attaches anew",
             [] {
                 const ModelLock lock;
                 CInitPhase::GetInstance()->RestartPanelRequest();
             },
             true},
        };
        for (const auto& [what, happens, isKept] : cases)
            for (const std::string name : {"show", "other"}) {
                plug(own);
                ASSERT_EQ(carryOut(Store::LoadApplication), LOADED) << what;
                ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
                happens();
                taskDelay(10);
                EXPECT_EQ(carryOut(Store::StoreApplication, name), STORED) << what;
                const Files files = disk->files();
                const auto part = files.find("appli/" + name + "/cp2/appli_cp.ini");
                EXPECT_EQ(part != files.end(), isKept) << what << ", " << name;
                EXPECT_TRUE(part == files.end() || *part->second == "its keys") << what;
                ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
            }
    });
}

// One of its files is damaged on the stick.
TEST_F(KeptApplications, BringAPanelKeysAndMacrosOrNeither)
{
    live([&](peer::Mainframe&) {
        constexpr const char* MACRO = "/appdisk/upk/a.upk";
        u8& key = CAssign::GetInstance()->record(State::application)[CAssign::placeOf(1)];
        std::string macro;
        const auto change = [&](const char* mark) {
            key = static_cast<u8>(*mark);
            io::writeWhole(MACRO, mark);
        };
        plug({});
        change("1");
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files whole = disk->files();
        for (const std::string damaged : {"appli_cp.ini", "state/state_cp.bin"}) {
            Files files = whole;
            files["appli/show/cp1/" + damaged] = std::make_shared<const std::string>("");
            plug(files);
            change("2");
            const char expected = carryOut(Store::LoadApplication) == LOADED ? '1' : '2';
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
            io::readWhole(MACRO, macro);
            EXPECT_EQ(std::string({static_cast<char>(key), macro[0]}), std::string(2, expected)) << damaged;
        }
    });
}

// It may be killed while all store their parts on its stick, or miss the command to load.
TEST_F(KeptApplications, AreLoadedWhateverBecomesOfAnotherPanel)
{
    live([&](peer::Mainframe& mainframe) {
        constexpr std::string_view PLACE = "/bd/appli/show", NAME = "show";
        const u32 own = CIPAddress::GetInstance()->MyAddress(), other = net::inet_addr("10.1.2.77");
        const Neighbour panel(2, "10.1.2.77");
        const auto announce = [&] {
            panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, other, u8{0x1F},
                      std::string_view("Other"), mainframe.address, u32{0}, u8{0});
            taskDelay(10);
        };
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        io::writeWhole("/bd/appli/show/devices.ini",
                       "[Devices]\r\nCP1 = \"" + net::dotted(own) + "\"\r\nCP2 = \"10.1.2.77\"\r\n");

        announce();
        panel.say(AC_EVENT, CSystem::ADDRESS, CSystem::StorePanelApplication, mainframe.address, other, other, u8{0},
                  u8{1}, PLACE, NAME);
        taskDelay(10);
        EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);

        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        CDeviceTable::GetInstance()->SetPongThreshold(0);  // it stays on the network
        announce();
        carryOut(Store::LoadApplication);
        EXPECT_EQ(control().GetAppLoadMessage(0), "IP77: load failed!");

        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        io::unlink("/bd/appli/show/cp1/appli_cp.ini");
        EXPECT_EQ(carryOut(Store::LoadApplication), LOAD_FAILED) << "nobody else is to blame";
    });
}

// A panel that hung while all stored their parts goes on when its colleague has given up, and loads another application.
TEST_F(KeptApplications, TakeNoPartThatComesLate)
{
    live([&](peer::Mainframe&) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files files = disk->files();
        EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);
        EXPECT_EQ(copy("/appfiles/upk", "/cpStore/upk.cp1"), ERROR);
        const s64 start = ticksUp();
        EXPECT_EQ(saveArchive("upk", "/cpStore/cp1\\", net::dotted(CIPAddress::GetInstance()->MyAddress()).c_str()),
                  ERROR);
        EXPECT_LT(ticksSince(start), 20) << "its end would count for what is saved next";
        EXPECT_EQ(io::writeWhole("/devFiles/devices.ini", "[Devices]\r\n"), ERROR);
        EXPECT_TRUE(isSame(disk->files(), files));
    });
}

// The mainframe hasn't noticed yet that it is gone.
TEST_F(KeptApplications, AreSavedWithoutAPanelThatHasJustDied)
{
    live([&](peer::Mainframe& mainframe) {
        const u32 other = net::inet_addr("10.1.2.77");
        Neighbour panel(2, "10.1.2.77");
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, other, u8{0x1F},
                  std::string_view("Other"), mainframe.address, u32{0}, u8{0});
        panel.partner = setup.address;
        const auto connect = [&] {
            panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, other, u8{0x1F},
                      std::string_view("Other"));
            taskDelay(10);
            ASSERT_EQ(mainframe.panelAddresses().size(), 2u);
        };
        connect();
        plug({});
        EXPECT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files files = disk->files();
        EXPECT_TRUE(files.contains("appli/show/cp1"));
        EXPECT_FALSE(files.contains("appli/show/cp2"));
        EXPECT_EQ(files.at("appli/show/devices.ini")->find("10.1.2.77"), std::string::npos);
        EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);

        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        connect();
        EXPECT_EQ(carryOut(Store::StoreApplication), SAVE_FAILED) << "one that was never heard of may be slow";
    });
}

// However long the panel had to wait for the mainframe before it could ask for the parts, each has its time.
TEST_F(KeptApplications, GiveAPanelItsTimeFromWhenItWasAsked)
{
    u32 away = 0;  // whose messages are lost
    lan.loses = [&](const sockaddr_in& from, const sockaddr_in&) { return from.sin_addr.s_addr == away; };
    live([&](peer::Mainframe& mainframe) {
        const u32 other = net::inet_addr("10.1.2.77");
        Neighbour panel(2, "10.1.2.77");
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, other, u8{0x1F},
                  std::string_view("Other"), mainframe.address, u32{0}, u8{0});
        taskDelay(10);
        plug({});
        away = mainframe.address;
        {
            const ModelLock lock;
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
        send(Store::StoreApplication, "show");
        taskDelay(15 * SECOND);
        ASSERT_NE(operationPhase, OP_NORMAL);
        takeConsole();
        away = 0;
        ASSERT_TRUE(waitFor(MINUTE, [&] { return console.find("/envir_mf.bin") != std::string::npos; }));
        panel.partner = setup.address;
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, other, u8{0x1F}, std::string_view("Other"));
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        const s64 asked = ticksUp();
        ASSERT_TRUE(waitFor(MINUTE, [] { return control().HasEnded(); }));
        EXPECT_EQ(control().GetAppLoadMessage(0), STORED);
        EXPECT_GE(ticksSince(asked), 9 * SECOND);
    });
}

// It had asked all others for their parts. The panel asks the devices of the network in turn whether they are there.
TEST_F(KeptApplications, AreSavedSoonAfterAnotherPanelHasDiedWhileItSaved)
{
    constexpr int FIRST_HOST = 3, OTHERS = 10;
    live([&](peer::Mainframe& mainframe) {
        const u32 dead = net::inet_addr("10.1.2.77");
        Neighbour panel(2, "10.1.2.77");
        const auto announce = [&](u32 address) {
            panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, address, u8{0x1F},
                      std::string_view("Other"), mainframe.address, u32{0}, u8{0});
        };
        std::map<int, u32> others;  // by the socket for pings
        for (int host = FIRST_HOST; host < FIRST_HOST + OTHERS; ++host) {
            const std::string address = "10.1.2." + std::to_string(80 + host);
            taskHostSet(host);
            net::boardAddressSet(address.c_str());
            const int socket = net::socket(AF_INET, SOCK_DGRAM, 0);
            const sockaddr_in any = socketAddress(0, PING_PORT);
            net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any);
            others[socket] = net::inet_addr(address.c_str());
        }
        taskHostSet(0);
        taskSpawnJob("tOthers", 20, 30000, [&] {
            for (std::array<u8, 13> ping;; taskDelay(1))
                for (const auto& [socket, address] : others) {
                    sockaddr_in from{};
                    socklen_t size = sizeof from;
                    if (net::recvfrom(socket, ping.data(), ping.size(), MSG_DONTWAIT,
                                      reinterpret_cast<sockaddr*>(&from), &size) < 0)
                        continue;
                    std::memcpy(&ping[8], &address, sizeof address);
                    ping[12] = 0;  // the answer
                    net::sendto(socket, ping.data(), ping.size(), 0, reinterpret_cast<const sockaddr*>(&from), size);
                }
        });
        for (const auto& [socket, address] : others)
            announce(address);
        announce(dead);
        plug({});
        panel.say(AC_EVENT, CSystem::ADDRESS, CSystem::StorePanelApplication, mainframe.address, dead, dead, u8{0},
                  u8{1}, std::string_view("/bd/appli/its"), std::string_view("its"));
        panel.partner = setup.address;
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, dead, u8{0x1F}, std::string_view("Other"));
        taskDelay(10);
        ASSERT_EQ(mainframe.panelAddresses().size(), 2u) << "the mainframe hasn't noticed it";
        const s64 start = ticksUp();
        EXPECT_EQ(carryOut(Store::StoreApplication), STORED);
        EXPECT_LT(ticksSince(start), 15 * SECOND);
        EXPECT_EQ(CDeviceTable::GetInstance()->GetDevices(DEV_PANEL).size(), others.size()) << "they are there";
    });
}

// It had asked all others to load with it. Their keys do nothing until they have loaded, or given up.
TEST_F(KeptApplications, KeepNobodyFromWorkingWhenAnotherPanelHasDiedWhileItLoaded)
{
    live([&](peer::Mainframe& mainframe) {
        const u32 dead = net::inet_addr("10.1.2.77");
        const Neighbour panel(2, "10.1.2.77");
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, dead, u8{0x1F},
                  std::string_view("Other"), mainframe.address, u32{0}, u8{0});
        panel.say(AC_EVENT, CSystem::ADDRESS, CSystem::LoadPanelApplication, mainframe.address, dead, dead, u8{0},
                  u8{1}, std::string_view("/bd/appli/its"), std::string_view("its"));
        const s64 start = ticksUp();
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase != OP_NORMAL; }));
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_LT(ticksSince(start), 12 * SECOND);
    });
}

// The panel attaches to the mainframe again, which goes on as it was.
TEST_F(KeptApplications, AreSavedAsSoonAsThePanelWorksAgain)
{
    live([&](peer::Mainframe&) {
        plug({});
        for (const Store::Kw kw : {Store::StoreApplication, Store::LoadApplication}) {
            {
                const ModelLock lock;
                CInitPhase::GetInstance()->RestartPanelRequest();
            }
            EXPECT_EQ(carryOut(kw), kw == Store::StoreApplication ? STORED : LOADED);
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        }
    });
}

// Another panel loads one at the same moment. Under the name that the operator has confirmed would lie what runs then.
TEST_F(KeptApplications, AreNotReplacedByWhatAnotherPanelLoads)
{
    live([&](peer::Mainframe& mainframe) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        SetApplicationDir("/bd/appli/show");
        const Files before = afterStart(disk->files());
        const Neighbour other(2, "10.1.2.77");
        for (const int ticksBefore : {0, 1, 5, 50}) {
            mainframe.set(KEY, CKey::KeyInvert, ticksBefore % 2 == 0);
            haveLoaded(other, mainframe);
            taskDelay(ticksBefore);
            EXPECT_EQ(carryOut(Store::StoreApplication), SAVE_FAILED) << ticksBefore;
            EXPECT_TRUE(isSame(afterStart(disk->files()), before)) << ticksBefore;
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        }
        EXPECT_EQ(carryOut(Store::StoreApplication), STORED);
    });
}

// Three others ask at the same moment.
TEST_F(KeptApplications, AreSavedAndLoadedOneAfterTheOther)
{
    live([&](peer::Mainframe& mainframe) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const u32 own = CIPAddress::GetInstance()->MyAddress();
        const Neighbour others(2, "10.1.2.77");
        const auto ask = [&](CSystem::Kw kw, std::string_view name) {
            others.say(AC_EVENT, CSystem::ADDRESS, kw, mainframe.address, own, own, u8{0}, u8{1},
                       std::string_view("/bd/appli/show"), name);
        };
        const auto count = [](std::string_view text) {
            int found = 0;
            for (int age = control().GetAppLoadMessageCount(); age-- > 0;)
                found += control().GetAppLoadMessage(age) == text;
            return found;
        };
        SetApplicationDir("/bd/appli/show");
        control().ClearAppLoadMessages();
        for (int repeats = 0; repeats < 2; ++repeats) {  // the network brings each twice
            ask(CSystem::StorePanelApplication, "first");
            ask(CSystem::LoadPanelApplication, "show");
            ask(CSystem::StorePanelApplication, "last");
        }
        EXPECT_TRUE(waitFor(MINUTE, [&] { return count(STORED) == 2; }));
        taskDelay(MINUTE);
        EXPECT_EQ(count(STORED), 2);
        EXPECT_EQ(count(LOADED), 1);

        // The last one is saved once more, while this panel attaches to the mainframe.
        {
            const ModelLock lock;
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
        ask(CSystem::StorePanelApplication, "last");
        EXPECT_TRUE(waitFor(MINUTE, [&] { return count(STORED) == 3; }));
    });
}

TEST_F(KeptApplications, AreSavedSoonWhoeverAsksAgainAndAgain)
{
    live([&](peer::Mainframe&) {
        plug({});
        for (int left = 1000; left > 0; --left)
            send(Store::StoreApplication, "show");
        const s64 start = ticksUp();
        ASSERT_TRUE(waitFor(MINUTE, [] { return taskNameToId("tAppSavTmp") == ERROR; }));
        EXPECT_EQ(carryOut(Store::StoreApplication, "mine"), STORED);
        EXPECT_LT(ticksSince(start), MINUTE);
    });
}

// The mainframe's messages are sent once. Here one is lost, or a file that travels, with all its repeats.
TEST_F(KeptApplications, EndEachCopyWhateverIsLost)
{
    constexpr u16 TFTP = 69;
    int count = 0, lost = -1;
    std::map<u16, bool> files;  // by the client's port: is this one lost?
    lan.loses = [&](const sockaddr_in& from, const sockaddr_in& to) {
        if (IN_MULTICAST(ntohl(to.sin_addr.s_addr)))
            return false;
        if (ntohs(to.sin_port) == MESSAGE_PORT)
            return count++ == lost;
        if (ntohs(to.sin_port) == TFTP && !files.contains(from.sin_port))
            files[from.sin_port] = count++ == lost;
        const auto isLost = [&](u16 port) { return files.contains(port) && files[port]; };
        return isLost(from.sin_port) || isLost(to.sin_port);
    };
    live([&](peer::Mainframe&) {
        struct {
            Store::Kw kw;
            const char *done, *failed;
            int most = 0;  // that can be lost
        } copies[]{{Store::StoreApplication, STORED, SAVE_FAILED}, {Store::LoadApplication, LOADED, LOAD_FAILED}};
        plug({});
        for (auto& copy : copies) {
            count = 0;
            EXPECT_EQ(carryOut(copy.kw), copy.done);
            copy.most = count;
        }
        for (unsigned seed = 1, last = setting("SEEDS", 10u); seed <= last && !HasFailure(); ++seed) {
            std::mt19937 chance(seed);
            const auto& copy = copies[seed % 2];
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
            count = 0;
            lost = static_cast<int>(chance() % static_cast<unsigned>(copy.most));
            const std::string told = carryOut(copy.kw);
            EXPECT_TRUE(told == copy.done || told == copy.failed) << told << ", seed " << seed;
            lost = -1;
        }
    });
}

// Another one has the name already, or the application is just being saved.
TEST_F(KeptApplications, KeepAllPartsWhateverGetsAnotherName)
{
    live([&](peer::Mainframe& mainframe) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        Files files = afterStart(disk->files());
        auto& list = files["appli/show/devices.ini"];
        list = std::make_shared<const std::string>(*list + "CP2 = \"10.1.2.77\"\r\n");
        files["appli/show/cp2"] = nullptr;
        files["appli/show/cp2/appli_cp.ini"] = std::make_shared<const std::string>("its keys");
        for (const auto& [path, contents] : Files(files))
            if (path.starts_with("appli/show"))
                files["appli/copy" + path.substr(std::strlen("appli/show"))] = contents;
        for (const int ticksBefore : {-1, 0, 5, 20, 100}) {
            plug(files);
            EXPECT_EQ(carryOut(Store::LoadApplication), LOADED);
            ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
            if (ticksBefore >= 0) {
                send(Store::StoreApplication, "show");
                taskDelay(ticksBefore);
            }
            send(Store::RenameApplication, "show", ticksBefore < 0 ? "copy" : "old");
            taskDelay(MINUTE);
            send(Store::SetApplicationBase, "/bd/appli");  // the page opens again
            taskDelay(MINUTE);
            EXPECT_EQ(carryOut(Store::DeleteApplication, "copy"), "deleting done.");
            EXPECT_EQ(carryOut(Store::StoreApplication, "last"), STORED);
            EXPECT_TRUE(disk->files().contains("appli/last/cp2/appli_cp.ini")) << ticksBefore;
        }
        {
            const ModelLock lock;
            CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS);
            settings->ClearSettings();  // as after a start, and the mainframe is away
            mainframe.plug(false);
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
        EXPECT_EQ(carryOut(Store::StoreApplication, "last"), SAVE_FAILED);
        for (int left = 10; left > 0; --left) {
            send(Store::RenameApplication, "last", "first");
            send(Store::RenameApplication, "first", "last");
        }
        std::string noted;
        io::readWhole("/ramdisk/lastappl.txt", noted);
        EXPECT_LT(noted.size(), 1000u) << "it grows whenever one gets a former name again";
        taskDelay(MINUTE);
        mainframe.plug(true);
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_EQ(carryOut(Store::StoreApplication, "last"), STORED);
        EXPECT_TRUE(disk->files().contains("appli/last/cp2/appli_cp.ini")) << "saved without the mainframe before";
    });
}

// It was off while the application was loaded from one stick and saved on another one. The mainframe doesn't ask it for
// what it works with, which is another application's.
TEST_F(KeptApplications, TellWhichPanelIsLeftOut)
{
    live([&](peer::Mainframe& mainframe) {
        constexpr const char* OTHER = "10.1.2.77";
        constexpr u8 APPLICATION = 1;  // a panel tells the number that the mainframe has given it, and works with 0
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        const Files withoutIt = afterStart(disk->files());
        Files files = withoutIt;
        auto& list = files["appli/show/devices.ini"];
        list = std::make_shared<const std::string>(*list + "CP2 = \"" + OTHER + "\"\r\n");
        files["appli/show/cp2"] = nullptr;
        files["appli/show/cp2/appli_cp.ini"] = std::make_shared<const std::string>("its keys");
        plug(files);
        ASSERT_EQ(carryOut(Store::LoadApplication), LOADED);
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        plug({});
        EXPECT_EQ(carryOut(Store::StoreApplication), STORED);

        CDeviceTable::GetInstance()->SetPongThreshold(0);  // it stays on the network
        Neighbour panel(2, OTHER);
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::IAmReady, std::array<u8, 6>{}, net::inet_addr(OTHER),
                  u8{0x1F}, std::string_view("Other"), mainframe.address, u32{0}, APPLICATION);
        panel.partner = setup.address;
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::ConnectMF, net::inet_addr(OTHER), u8{0x1F},
                  std::string_view("Other"));
        panel.say(AC_SET_ABSOLUTE, CSystem::ADDRESS, CSystem::PanelToNormalOperation);
        taskDelay(2 * SECOND);
        for (int repeats = 0; repeats < 2; ++repeats)
            EXPECT_EQ(carryOut(Store::StoreApplication), "IP77: save failed!");

        plug(withoutIt);
        ASSERT_EQ(carryOut(Store::LoadApplication), LOADED);
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_EQ(carryOut(Store::StoreApplication), STORED);
        panel.partner = "10.1.2.3";
        panel.say(AC_ANSWER, CAppControl::ADDRESS, CAppControl::LoadAppliReady, net::inet_addr(OTHER), u8{0},
                  std::string_view("Application load failed!"));
        taskDelay(SECOND);
        EXPECT_EQ(carryOut(Store::StoreApplication), "IP77: save failed!") << "it has told that it has no part";
    });
}

// Its mainframe lets it wait for files, and somebody saves meanwhile.
TEST_F(KeptApplications, AreNotReplacedByWhatComesLate)
{
    u32 late = 0;
    lan.loses = [&](const sockaddr_in& from, const sockaddr_in& to) {
        return from.sin_addr.s_addr == late && ntohs(to.sin_port) != MESSAGE_PORT;
    };
    live([&](peer::Mainframe& mainframe) {
        plug({});
        ASSERT_EQ(carryOut(Store::StoreApplication), STORED);
        SetApplicationDir("/bd/appli/show");
        const Files before = afterStart(disk->files());
        const Neighbour other(2, "10.1.2.77");
        for (const int seconds : {10, 24, 30}) {
            mainframe.set(KEY, CKey::KeyInvert, seconds % 4 == 0);
            late = mainframe.address;
            haveLoaded(other, mainframe);
            taskDelay(1);
            send(Store::StoreApplication, "show");
            taskDelay(seconds * SECOND);
            late = 0;
            taskDelay(MINUTE);
            EXPECT_TRUE(isSame(afterStart(disk->files()), before)) << seconds;
        }
    });
}
