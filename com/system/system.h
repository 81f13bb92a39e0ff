// The object "SYSTEM", which every device on the installation's network has at the same address. So its keywords are
// how devices deal with each other: they announce themselves, attach a panel to its mainframe and a side panel to its
// panel, ask for a reset, and tell what hardware there is. It also keeps the panel's name, and the users.

#pragma once

#include "com/core/scheduler.h"
#include "com/messages/video_object.h"
#include "com/system/options.h"

#include <memory>

class UserList;
enum EDeviceType : u8;
struct TAppLoad;

struct TSystemEnvironment {
    static constexpr State state = State::environment;
    u8 DeviceName[33], americanizedKey, americanizedTMem, reserved[13];
};
static_assert(sizeof(TSystemEnvironment) == 48);

class CSystem : public CVideoObject, public HardwareOptions {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SYSTEM, 1};
    // clang-format off
    enum Kw : u8 {
        ITry = 1, IAm = 2, IAmReady = 3, ConnectMF = 4, ConnectMFAck = 5, AttachCP = 6, AttachCPAck = 7, DialMF = 8,
        DialMFAck = 9, StorePanelApplication = 10, LoadPanelApplication = 11, Reinit = 12, TryLater = 13, ByeBye = 15,
        LoginUser = 16, LoginGranted = 17, ListUser = 18, InstallUser = 19, InstallUserAck = 20, ChangePassword = 21,
        ChangePrivilege = 22, DeinstallUser = 23, SetDeviceName = 24, SetAmericanizedKey = 25, SetAmericanizedTMem = 26,
        Reset = 31, PanelToNormalOperation = 47, EmergencyOperating = 48, HWOptions = 49, SWOptions = 50, VQPing = 51,
        PeriodicMessagesCtrl = 52, BoardSerialNumber = 53, ExternHWAccessEnable = 55,
    };
    // clang-format on

    static CSystem* GetInstance();  // made with the first call; the object database takes it over

    void GetSysOptions();       // asks the mainframe for its hardware until it answers
    void beginWaitingCopies();  // the panel's parts of applications that others have saved or loaded meanwhile

    EDeviceType mainframeType() const;  // as it has announced itself, until it tells its hardware

    std::string_view GetDeviceName() const;  // empty: the operator gave none
    bool IsAmericanizedKey() const { return record<TSystemEnvironment>().americanizedKey != 0; }
    bool IsAmericanizedTMem() const { return record<TSystemEnvironment>().americanizedTMem != 0; }
    UserList& users() { return *userList; }

    bool Init(TCmdDestObj newAddress) override;
    void InitEnvironmentSettings() override;
    int SaveEnvironmentSettings(std::FILE* file) override;
    int RecallEnvironment(std::span<const u8> stored, unsigned version) override;
    std::span<const Setting> settings() const override;
    bool OnShowState() override;

private:
    CSystem();
    ~CSystem() override;
    static const KeywordTable& keywords();

    // --- the network ---

    void takeAnnouncement(CVideoObjectMsg& msg, const Keyword& row);
    void attachToMainframe(CVideoObjectMsg& msg, const Keyword&);
    void attachSidePanel(CVideoObjectMsg& msg, const Keyword&);
    void dismissSidePanel(CVideoObjectMsg& msg, const Keyword&);
    void dialMainframe(CVideoObjectMsg& msg, const Keyword&);
    void restart(CVideoObjectMsg&, const Keyword&);
    void answerPing(CVideoObjectMsg& msg, const Keyword&);

    // --- requests to the panel ---

    void copyApplication(CVideoObjectMsg& msg, const Keyword& row);
    bool isAcceptable(const TAppLoad& job) const;
    void resetBoard(CVideoObjectMsg& msg, const Keyword&);
    void switchPeriodicMessages(CVideoObjectMsg& msg, const Keyword&);
    void handleUsers(CVideoObjectMsg& msg, const Keyword& row);

    // --- what it keeps ---

    void takeOptions(CVideoObjectMsg& msg, const Keyword&);
    void askAgain(Arg, Arg, Arg);
    void takeSerialNumbers(CVideoObjectMsg& msg, const Keyword&);
    void announceName(CVideoObjectMsg&, const Keyword&);

    std::array<Stored<u16>, 3> boardSerialNumbers{0xFFFF, 0xFFFF, 0xFFFF};
    std::unique_ptr<UserList> userList;
    EDeviceType announcedType{};
    bool areOptionsTold = false;
    JobHandle nextQuestion = 0;  // for them
};
