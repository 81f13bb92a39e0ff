#include "panel/system/diagnosis_lamps.h"

#include "com/core/database.h"
#include "com/system/diagnosis.h"
#include "panel/hardware/lamps.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

enum : int { DIAGNOSIS, CONNECTION, LAMPS };
constexpr unsigned FIRST_LAMP = 0x5A00;

Lamp CDiagnosisGroup::GetLamp(int lamp, const TDelegation&) const
{
    constexpr u32 CONNECTION_ERRORS = 0x0F;
    constexpr TCmdDestObj PANEL{CD_SYSTEM, 5};
    if (lamp == CONNECTION)
        return (sysErrorBitsGet() & CONNECTION_ERRORS) != 0 ? Lit : Dark;
    const CDiagnoseBase* const panel = CDataBase::GetInstance()->GetEntry(PANEL);
    return lamp == DIAGNOSIS && panel != nullptr && panel->HasErrors() ? Lit : Dark;
}

void CDiagnosisGroup::draw() const
{
    const bool isOn = panelState().IsGroupEnabled(GetGroupID());
    for (int lamp = 0; lamp < LAMPS; ++lamp)
        panelLamps().SetLamp(FIRST_LAMP + static_cast<unsigned>(lamp), isOn ? GetLamp(lamp, {}) : Dark);
}

bool CDiagnosisGroup::OnShowState()
{
    io::printf("CDiagnosisGroup\nconnection %d  diagnosis %d\n", GetLamp(CONNECTION, {}), GetLamp(DIAGNOSIS, {}));
    return true;
}

// Until the lamps are drawn the next time.
static void DiagLampTest(int connection, int diagnosis)
{
    panelLamps().SetLamp(FIRST_LAMP + CONNECTION, connection > 0 ? Lit : Dark);
    panelLamps().SetLamp(FIRST_LAMP + DIAGNOSIS, diagnosis > 0 ? Lit : Dark);
}
SHELL_COMMAND(DiagLampTest);
