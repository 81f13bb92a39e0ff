// The services that all objects use. They exist before any object does.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/panel.h"
#include "com/core/scheduler.h"
#include "com/core/shared_numbers.h"
#include "com/core/start_record.h"
#include "com/core/tasks.h"
#include "com/devices/external_dve.h"
#include "com/files/application_control.h"
#include "com/logs/error_log.h"
#include "com/messages/actuation.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/message_box.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/remote/feedback_service.h"
#include "com/remote/hap.h"
#include "com/settings/application_settings.h"
#include "com/state/state_area.h"
#include "com/system/selftest.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/keypad/register_entry.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/transition/command_log.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/drive/drive.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/option_poller.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_attachments.h"
#include "panel/memory/macros.h"
#include "panel/settings/application_store.h"
#include "panel/settings/environment.h"
#include "panel/start/mixer.h"
#include "panel/start/version.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

// --- the software that ran here before ---------------------------------------------------------------------------

static bool isSoftwareNew = true;

bool isNewSoftware() { return isSoftwareNew; }

// The version is the first record of the panel's area, so that any version finds it.
static void checkVersion()
{
    constexpr TCmdDestObj VERSION{0xFF, 0xFF};
    constexpr int LENGTH = 128;
    CStateArea& area = stateArea(Area::panelVideo);
    area.Allocate(VERSION, LENGTH);
    isSoftwareNew = area.CheckAndUpdateSwVersion(VERSION, shortVersion().c_str()) != 1;
}

static void checkPanelState()
{
    constexpr int MOST_WRONG = 10;
    traceStart(1, "STRC-CMixer: creating panel state\n");
    if (isSoftwareNew)
        return panelState().ClearStateOperational();
    const int wrong = panelState().CheckStateOperational();
    traceStart(1, "STRC-CMixer: CheckPanelState : numErrors=%d\n", wrong);
    if (wrong > MOST_WRONG)
        panelState().ClearStateOperational();
}

static void createMacros()
{
    CMaKEMemoAttachment& attachments = *CMaKEMemoAttachment::GetInstance();
    if (isSoftwareNew)
        attachments.ClearAllAttachments();
}

// --- all services ------------------------------------------------------------------------------------------------

template <auto getInstance>
static const void* create()
{
    const void* const tool = getInstance();
    asserted(tool != nullptr, "pAnyClass != NULL");
    return tool;
}

template <auto run>
static const void* prepare()
{
    run();
    return nullptr;
}

// clang-format off
static constexpr struct {
    const char* name;
    const void* (*create)();
    const char* trace = nullptr;  // with a debug level
    int fromDebugLevel = 3;
} TOOLS[] = {
    {"CTickScheduler",                       create<[] { return CTickScheduler::GetInstance(20); }>, "CMixer:: created CTickScheduler %p\n", 2},
    {"semaphores",                           prepare<createSemaphores>},
    {"CITry",                                create<CITry::GetInstance>,          "\nCMixer::pcITry=%p\n"},
    {"CInitPhase",                           create<CInitPhase::CreateInstance>,  "CMixer::pcInitPhase=%p\n"},
    {"CMsgDispatcher",                       create<CMsgDispatcher::GetInstance>, "CMixer::pcMsgDispatcher=%p\n"},
    {"CMsgBox",                              create<CMsgBox::CreateInstance>,     "CMixer::CMsgBox::GetInstance ()=%p\n"},
    {"software version",                     prepare<checkVersion>},
    {"panel state",                          prepare<checkPanelState>},
    {"button attachments of the macros",     prepare<createMacros>},
    {"CVideoState",                          create<[] { return &stateArea(Area::video); }>, "STRC-CMixer::pcVideoState=%p\n"},
    {"CCpSysConfig",                         prepare<[] { CCpSysConfig::GetInstance()->Start(); }>},
    {"CActuate",                             create<CActuate::GetInstance>,       "CMixer::pcActuate=%p\n"},
    {"CSoftwareSelftest",                    create<[] { return new CSoftwareSelftest; }>, "CMixer::pcSoftwareSelftest=%p\n\n"},
};
// clang-format on

void createTools()
{
    for (const auto& tool : TOOLS) {
        noteStartDetail("%s", tool.name);
        const void* const created = tool.create();
        if (tool.trace != nullptr)
            traceStart(tool.fromDebugLevel, tool.trace, created);
    }
}

void deleteTools()
{
    CSoftwareSelftest::DeleteInstance();
    CDeviceTable::DeleteInstance();
    CActuate::DeleteInstance();
    CTickScheduler::DeleteInstance();
    CExtFeedbackBase::DeleteInstances();
    CDataBase::DeleteInstance();
    CHAPconv::DeleteInstance();
    CMsgDispatcher::DeleteInstance();
    CMsgBox::DeleteInstance();
    CEventManager::DeleteInstance();
}

// --- what the attachment and the model ask for -------------------------------------------------------------------

namespace {

class Panel final : public PanelPort {
    void clear() override
    {
        panelLamps().EnableDrive(false);
        CControlpanelHardware::GetInstance()->ClearControlpanel();
        panelDisplays().SetAccessLevel(CDisplay::PROGRESS);
        if (CAppControl* const control = CDataBase::GetInstance()->GetEntry(CAppControl::ADDRESS))
            control->breakOffSave();
    }
    void showProgress(const char* text) override { panelDisplays().PrintProgress(text); }
    void prepare() override
    {
        for (const u8 dve : {u8{1}, u8{2}})
            for (const u8 kw : {CExtDve::AuxBusVideo1, CExtDve::AuxBusKey1})
                CCommandSender().Send(TO_MAINFRAME, AC_READ, {CD_DVE, dve}, kw);
    }
    void wake() override
    {
        panelLamps().EnableDrive(true);
        panelDisplays().SetAccessLevel(CDisplay::ALL);
        followMEs();
        followMenuPanel();
        findPattern();
        panelRouter().DriveControlAreaGroups();
        if (CAppArchiveCPStoreSupport* const store =
                CDataBase::GetInstance()->GetEntry(CAppArchiveCPStoreSupport::ADDRESS))
            store->settle();
    }
    void drive(const CMessageTarget& object, u8 kw) override { driveFrom(object, kw); }
    void swapProgramPreset(u8 me) override { ::swapProgramPreset(me); }
    void confirmKeyMemory() override { CXBarGroup::confirmKeyMemory(); }
    void nameUserWipe(int number, std::string_view name) override { panelState().SetUserWipeName(number, name); }
    void readInputs(int bus, std::span<u8> to) const override { CAssign::GetInstance()->GetAssignment(bus, to); }
    void logTransitions(bool isOn) override
    {
        if (isOn)
            CTransitionErrorBox::ClearTransErrorBox();
        isOn ? CTransitionErrorBox::EnableTransErrorBox() : CTransitionErrorBox::DisableTransErrorBox();
    }
    void record(std::span<const u8> messages) override
    {
        CMaKEMemo& macros = *CMaKEMemo::GetInstance();
        if (macros.IsRecordOn())
            macros.Record(macros.GetRecordButtonNo(), messages);
    }
    void printEntry(TCmdDestObj memory) const override
    {
        if (const RegisterEntry* const entry = registerEntry(memory); entry != nullptr)
            io::printf("State: %d curIdx: %d\n", entry->state(), entry->current());
    }
};

}  // namespace

void connectPorts()
{
    static Panel panel;
    thePanel = &panel;
}
