#include "com/system/system.h"

#include "com/files/application_load.h"
#include "com/system/users.h"
#include "tests/com/messages/tell.h"
#include "tests/com/system/installation.h"

namespace {

TEST(HardwareOptions, AreReadFromTheirBits)
{
    struct Options : HardwareOptions {
        Options& set(int entry, u8 value)
        {
            sysOptions[entry] = value;
            return *this;
        }
    };
    const Options unknown, small = Options().set(28, 0x72).set(25, 0), large = Options().set(28, 0x84).set(27, 0);
    const auto standard = [](int code) { return static_cast<EVideoStandard>(code); };
    const std::pair<bool, bool> cases[] = {
        {unknown.GetSysOptionInput(89) && !unknown.GetSysOptionInput(90) && unknown.GetSysOptionMaxAux() == 48, true},
        {unknown.IsNorvexMF(), false},
        {unknown.MEAvailable(3), true},
        {unknown.MEAvailable(5), false},
        {small.IsNorvexMF_SD() && !small.IsNorvexVO_DI(), true},
        {small.MEAvailable(0), true},
        {small.MEAvailable(1), false},
        {small.MEAvailable(2), false},
        {small.MEAvailable(4), true},
        {large.IsNorvexVO_DI() && large.IsNorvexMF(), true},
        {large.MEAvailable(2), true},
        {large.MEAvailable(3), false},
        {Options().set(40, 0x7F).GetSysOptionAuxBus(39), false},
        {Options().set(126, 0xFE).GetSysOptionAuxBus(40), false},
        {Options().set(126, 0xFE).GetSysOptionAuxBus(41), true},
        {Options().set(54, 0).set(55, 0).GetSysOptionKeyFullblown(2, 1), true},
        {Options().set(54, 0xB).GetSysOptionKeyFullblown(2, 2), false},
        {Options().set(55, 0xB).GetSysOptionKeyFullblown(3, 3), true},
        {unknown.GetSysOptionKeyFullblown(0, 4), false},
        {Options().set(59, 0xDF).GetSysOptionVideoStandard(standard(258)), false},
        {Options().set(58, 0x04).GetSysOptionVideoStandard(standard(45)), true},
        {unknown.GetSysOptionVideoStandard(standard(12345)), false},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(cases[i].first, cases[i].second) << "case " << i;
}

std::vector<u8> texts(std::initializer_list<std::string_view> all, std::initializer_list<u8> behind = {})
{
    std::vector<u8> data;
    for (const std::string_view text : all) {
        data.push_back(static_cast<u8>(text.size()));
        data.insert(data.end(), text.begin(), text.end());
    }
    data.insert(data.end(), behind);
    return data;
}

struct System : Installation {};

TEST_F(System, TakesWhatTheMainframeTells)
{
    runPanel([&] {
        Device mainframe(9);
        CSystem& system = *CSystem::GetInstance();
        std::vector<u8> options(130, 0);
        options[28] = 0x72;
        options[29] = 32;
        mainframe.send(SYSTEM, CSystem::HWOptions, options, AC_ANSWER);
        EXPECT_TRUE(system.GetSysOptionInput(31) && !system.GetSysOptionInput(32));
        EXPECT_TRUE(system.IsNorvexMF_SD());
        mainframe.send(SYSTEM, CSystem::HWOptions, std::vector<u8>(130, 9), AC_READ);
        EXPECT_TRUE(system.GetSysOptionInput(31) && !system.GetSysOptionInput(32));
        options[29] = 33;
        Device(5).send(SYSTEM, CSystem::HWOptions, options);
        EXPECT_FALSE(system.GetSysOptionInput(32)) << "another device can't know them";
        mainframe.send(SYSTEM, CSystem::HWOptions, options);
        EXPECT_TRUE(system.GetSysOptionInput(32)) << "the mainframe may tell them unasked";

        mainframe.send(SYSTEM, CSystem::BoardSerialNumber, {0x34, 0x12, 1, 0, 2, 0});
        mainframe.send(SYSTEM, CSystem::SetAmericanizedKey, {1});
        mainframe.send(SYSTEM, CSystem::SetAmericanizedTMem, {0}, AC_INCREMENT);
        EXPECT_TRUE(system.IsAmericanizedKey() && system.IsAmericanizedTMem());
        takeConsole();
        system.OnShowState();
        EXPECT_NE(console.find("  Controller : 4660 (0x1234)\n  Backplane  : 1 (0x0001)\n"), console.npos) << console;
        EXPECT_NE(console.find("\n29:NUM_INPUT:21  "), console.npos);

        // The panel tells its own option, to who asks and to all panels when it changes.
        mainframe.take();
        CMpCpSystem::GetInstance()->SetSOVec(1);
        mainframe.send(CPSYSTEM, CMpCpSystem::SysOptions, {}, AC_READ);
        EXPECT_EQ(mainframe.take(), "4 30:06.01 01");
        CEventManager::GetInstance()->TriggerEvent(EV_SYSTEM_OPTION_INDEX);
        CMsgBox::GetInstance()->SendFeedback();
        EXPECT_EQ(mainframe.take(), "4 30:06.01 01");
    });
}

TEST_F(System, KeepsTheNameItIsGiven)
{
    runPanel([&] {
        Device mainframe(9);
        CSystem& system = *CSystem::GetInstance();
        static int saves;
        saves = 0;
        CEventManager::GetInstance()->CallByEvent(
            EV_SAVE_ENVIRONMENT, +[](Arg, Arg, Arg) { ++saves; });
        mainframe.send(SYSTEM, CSystem::SetAmericanizedKey, {1});
        std::vector<u8> longName(41, 'N');
        longName[0] = 40;
        mainframe.send(SYSTEM, CSystem::SetDeviceName, longName);
        EXPECT_EQ(system.GetDeviceName(), std::string(32, 'N'));
        EXPECT_TRUE(system.IsAmericanizedKey());
        EXPECT_EQ(saves, 1);
        EXPECT_NE(mainframe.take().find("1 30:01.03 "), std::string::npos) << "everybody learns the new name";

        std::FILE* const file = io::fopen("/flash/envir_cp.ini", "w");
        EXPECT_EQ(system.SaveEnvironmentSettings(file), 1);
        std::fclose(file);
        EXPECT_EQ(contents("/flash/envir_cp.ini"), "[SYSTEM]\r\nDeviceName=" + std::string(32, 'N') + "\r\n");

        // A recalled environment is the mainframe's: it has no say in the name. Nor has a check of all values.
        std::vector<u8> record(48, 'X');
        record[33] = 0;
        record[34] = 1;
        EXPECT_EQ(system.RecallEnvironment(record, 0), 48);
        for (const char type : {'O', 'E'})
            system.SetStateDataToDefault(type);
        EXPECT_EQ(system.GetDeviceName(), std::string(32, 'N'));
        EXPECT_FALSE(system.IsAmericanizedKey());
        EXPECT_TRUE(system.IsAmericanizedTMem());
    });
}

TEST_F(System, HasOneSidePanel)
{
    runPanel([&] {
        Device first(5), second(6);
        CIPAddress& addresses = *CIPAddress::GetInstance();
        first.send(SYSTEM, CSystem::AttachCP, {0, 0, 0, 0});
        EXPECT_EQ(first.take(), "");
        first.send(SYSTEM, CSystem::AttachCP, {10, 1, 2, 5});
        EXPECT_TRUE(first.take().starts_with("1 30:01.07 0a01020900\n1 30:01.03 "));
        EXPECT_EQ(contents("/flash/mysp.txt"), "10.1.2.5");
        second.take();
        second.send(SYSTEM, CSystem::AttachCP, {10, 1, 2, 6});
        EXPECT_TRUE(first.take().starts_with("7 30:01.0f 0a010205\n1 30:01.03 ")) << "the former one is told";
        EXPECT_TRUE(second.take().starts_with("1 30:01.07 0a01020900\n1 30:01.03 "));
        first.send(SYSTEM, CSystem::ByeBye, {10, 1, 2, 6}, AC_EVENT);
        EXPECT_EQ(addresses.MySPAddress(), second.address) << "only the side panel itself may leave";
        second.take();

        second.send(SYSTEM, CSystem::DialMF, {10, 1, 2, 8});
        EXPECT_EQ(second.take(), "7 30:01.09 ");
        EXPECT_EQ(addresses.MyMFAddress(), net::inet_addr("10.1.2.8"));
        EXPECT_EQ(contents("/flash/mymf.txt"), "10.1.2.8");
        EXPECT_EQ(operationPhase, OP_INIT);
        operationPhase = OP_NORMAL;
        second.send(SYSTEM, CSystem::ByeBye, {10, 1, 2, 6}, AC_EVENT);
        EXPECT_EQ(addresses.MySPAddress(), 0u);
        addresses.ReadAddresses();
        EXPECT_EQ(addresses.MySPAddress(), 0u) << "the next attachment leaves it alone";
    });
}

TEST_F(System, AnswersPings)
{
    runPanel([&] {
        Device device(7);
        device.send(SYSTEM, CSystem::VQPing, {0x12, 0x34, 10, 1, 2, 7, 1}, AC_EVENT);
        EXPECT_EQ(device.take(), "7 30:01.33 12340a01020300");
        device.send(SYSTEM, CSystem::VQPing, {0x12, 0x34, 10, 1, 2, 7, 0}, AC_EVENT);
        device.send(SYSTEM, CSystem::VQPing, {0x12, 0x34, 10, 1}, AC_EVENT);
        EXPECT_EQ(device.take(), "");
    });
}

TEST_F(System, ResetsTheBoardWhenAskedByName)
{
    struct Case {
        EArgClass argumentClass;
        std::vector<u8> data;
        bool resets;
    };
    static const Case CASES[] = {
        {AC_EVENT, {2, 5, 'r', 'e', 's', 'e'}, false},
        {AC_EVENT, {1, 5, 'r', 'e', 's', 'e', 't'}, false},
        {AC_SET_ABSOLUTE, {2, 5, 'r', 'e', 's', 'e', 't'}, false},
        {AC_EVENT, {2, 6, 'r', 'e', 's', 'e', 't', 's'}, false},
        {AC_EVENT, {2, 5, 'R', 'E', 'S', 'E', 'T'}, true},
    };
    board::start(folder);
    const int result = kernel::run({.simulated = true}, [] {
        CSystem* const system = CSystem::GetInstance();
        system->Init(SYSTEM);
        for (const Case& row : CASES) {
            if (row.resets)
                io::close(io::creat("/flash/reached", O_WRONLY));
            tell(*system, CSystem::Reset, row.data, row.argumentClass);
        }
        return 0;
    });
    EXPECT_NE(result, 0) << "the board goes on";
    board::start(folder);
    kernel::run({.simulated = true}, [&] {
        struct stat found;
        EXPECT_EQ(io::stat("/flash/reached", &found), 0) << "it was reset too early";
        return 0;
    });
}

TEST_F(System, TakesRequestsToLoadAndStoreInNormalOperation)
{
    runPanel([&] {
        Device mainframe(9);
        CAppLoad& loader = *new CAppLoad;  // its task doesn't run: a job that was taken stays
        CDataBase& database = *CDataBase::GetInstance();
        database.Register({CD_SYSTEM, 3}, "APPLOAD", &loader);
        database.EndRegister();
        const auto request = [&](CSystem::Kw kw, u8 lastOctet, const std::string& location) {
            std::vector<u8> data{10, 1, 2, lastOctet, 10, 1, 2, 9, 10, 1, 2, 9, 0, 1};
            if (lastOctet == 0)
                std::fill_n(data.begin(), 4, u8{0});
            const auto names = texts({location, "NEWS"});
            data.insert(data.end(), names.begin(), names.end());
            mainframe.send(SYSTEM, kw, data, AC_EVENT);
        };
        const auto isLogged = [&](const char* error) {
            return contents("/ramdisk/error.log").find(error) != std::string::npos;
        };

        request(CSystem::StorePanelApplication, 8, "here");
        EXPECT_FALSE(loader.AppLoadActive()) << "another mainframe's";
        request(CSystem::StorePanelApplication, 9, "");
        EXPECT_TRUE(isLogged("incomplete storage data!"));
        request(CSystem::StorePanelApplication, 9, std::string(80, 'x'));
        EXPECT_TRUE(isLogged("storage location name to long"));
        request(CSystem::LoadPanelApplication, 0, "here");
        EXPECT_TRUE(isLogged("New mainframe address == 0!"));
        EXPECT_EQ(operationPhase, OP_NORMAL);
        request(CSystem::LoadPanelApplication, 8, "here");
        EXPECT_EQ(operationPhase, OP_INIT) << "a load begins with the attachment";
        EXPECT_EQ(CIPAddress::GetInstance()->MyMFAddress(), net::inet_addr("10.1.2.8"));
        request(CSystem::StorePanelApplication, 8, "here");
        EXPECT_FALSE(loader.AppLoadActive()) << "not now";
        operationPhase = OP_NORMAL;
        request(CSystem::StorePanelApplication, 8, std::string(79, 'x'));
        EXPECT_TRUE(loader.AppLoadActive());
    });
}

// --- users -------------------------------------------------------------------------------------------------------

TEST_F(System, LetsAdministratorsKeepTheUsers)
{
    runPanel([&] {
        Device desk(5), stranger(6);
        UserList& users = CSystem::GetInstance()->users();
        const auto install = [&](Device& from, const std::string& name) {
            std::vector<u8> data = texts({"chief", name});
            data.push_back(0);
            const auto rest = texts({"secret"}, {0, 1});
            data.insert(data.end(), rest.begin(), rest.end());
            from.send(SYSTEM, CSystem::InstallUser, data);
            return from.take();
        };
        EXPECT_EQ(install(desk, "ann"), "4 30:01.14 ff0000") << "nobody is there who might";
        ASSERT_EQ(users.install("chief", "boss", UserList::UserAdministration), UserList::DONE);
        EXPECT_EQ(install(desk, "ann"), "4 30:01.14 ff05636869656608") << "not logged in";
        desk.send(SYSTEM, CSystem::LoginUser, texts({"chief", "Boss"}));
        EXPECT_EQ(install(desk, "ann"), "4 30:01.14 ff05636869656608") << "wrong password";
        desk.send(SYSTEM, CSystem::LoginUser, texts({"chief", "boss"}));
        EXPECT_EQ(install(stranger, "ann"), "4 30:01.14 ff05636869656608") << "logged in elsewhere";
        EXPECT_EQ(install(desk, "ann"), "4 30:01.14 0003616e6e01");
        EXPECT_EQ(install(desk, "ann"), "4 30:01.14 0303616e6e01");
        EXPECT_EQ(install(desk, "Ann"), "4 30:01.14 0003416e6e01") << "letter case counts";

        desk.send(SYSTEM, CSystem::ChangePassword, texts({"ann", "wrong", "new"}));
        EXPECT_EQ(desk.take(), "");
        desk.send(SYSTEM, CSystem::ChangePassword, texts({"ann", "secret", "new"}));
        EXPECT_EQ(desk.take(), "4 30:01.15 03616e6e06736563726574036e6577");
        EXPECT_EQ(users.login("ann", "secret", 0), UserList::WRONG_PASSWORD);
        EXPECT_EQ(users.login("ann", "new", 0), UserList::GRANTED);
        desk.send(SYSTEM, CSystem::ChangePassword, texts({"ann", "new", std::string(39, 'x')}));
        EXPECT_EQ(desk.take(), "") << "47 bytes are too many";
        EXPECT_NE(contents("/ramdisk/error.log").find("Return message too long"), std::string::npos);

        desk.send(SYSTEM, CSystem::ChangePrivilege, texts({"nobody", "ann"}, {8}));
        EXPECT_EQ(desk.take(), "4 30:01.16 06");
        desk.send(SYSTEM, CSystem::ChangePrivilege, texts({"chief", "ann"}, {8}));
        EXPECT_EQ(desk.take(), "4 30:01.16 05636869656603616e6e08");

        stranger.send(SYSTEM, CSystem::DeinstallUser, texts({"chief", "ann"}));
        EXPECT_EQ(users.count(), 3u);
        desk.send(SYSTEM, CSystem::DeinstallUser, texts({"chief", "ann"}));
        EXPECT_EQ(users.count(), 2u);
        EXPECT_EQ(users.login("ann", "new", 0), UserList::UNKNOWN);
        while (users.install("user" + std::to_string(users.count()), "", 0) == UserList::DONE) {
        }
        EXPECT_EQ(users.count(), 25u);
        EXPECT_TRUE(install(desk, "late").starts_with("4 30:01.14 02"));
    });
}

}  // namespace
