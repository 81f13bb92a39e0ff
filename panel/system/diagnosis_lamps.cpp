#include "panel/system/diagnosis_lamps.h"

#include "com/core/database.h"
#include "com/system/diagnosis.h"
#include "panel/hardware/lamps.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

enum : int { DIAGNOSIS, CONNECTION, LAMPS };
constexpr unsigned FIRST_LAMP = electronics::addressOf(electronics::DIAGNOSIS, 0);

// Both lamps as a test has set them, for a second.
static struct {
    std::array<Lamp, LAMPS> lamps{};
    s64 end = 0;

    bool isOn() const { return ticksUp() < end; }
} test;

Lamp CDiagnosisGroup::GetLamp(int lamp, const TDelegation&) const
{
    constexpr u32 CONNECTION_ERRORS = 0x0F;
    constexpr TCmdDestObj PANEL = CDiagnoseBase::OF_PANEL;
    if (test.isOn() && lamp < LAMPS)
        return test.lamps.at(static_cast<std::size_t>(lamp));
    if (lamp == CONNECTION)
        return (sysErrorBitsGet() & CONNECTION_ERRORS) != 0 ? Lit : Dark;
    const CDiagnoseBase* const panel = CDataBase::GetInstance()->GetEntry(PANEL);
    return lamp == DIAGNOSIS && panel != nullptr && panel->HasErrors() ? Lit : Dark;
}

void CDiagnosisGroup::draw()
{
    const bool isOn = panelState().IsGroupEnabled(GetGroupID());
    for (int lamp = 0; lamp < LAMPS; ++lamp)
        panelLamps().SetLamp(FIRST_LAMP + static_cast<unsigned>(lamp), isOn ? GetLamp(lamp, {}) : Dark);
}

bool CDiagnosisGroup::OnShowState()
{
    io::printf("CDiagnosisGroup\n%sOnShowState() not implemented yet !\n%s", STARS, STARS);
    return true;
}

static void DiagLampTest(int connection, int diagnosis)
{
    test.lamps[CONNECTION] = Lamp(connection > 0);
    test.lamps[DIAGNOSIS] = Lamp(diagnosis > 0);
    test.end = ticksUp() + sysClkRateGet();
}
SHELL_COMMAND(DiagLampTest);
