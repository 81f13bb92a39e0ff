// All sections that a panel can have, in the order in which they are made.

#include "panel/areas/aux/aux_section.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/dsk_transition/dsk_transition.h"
#include "panel/areas/fade_to_black/fade_to_black.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/areas/mask/mask.h"
#include "panel/areas/matte/matte.h"
#include "panel/areas/me_delegation/me_delegation.h"
#include "panel/areas/menu_keys/menu_keys.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/transition/transition.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/hardware/router.h"
#include "panel/system/diagnosis_lamps.h"
#include "platform/io/io.h"

// A section lives as long as the panel's software.
template <class Section>
static void create()
{
    static Section& section = *new Section;
    static_cast<void>(section);
}

template <class Section>
static void createRows()
{
    for (u8 row = 0; row < PANEL_ROWS; ++row)
        new Section(row);
}

// What these keys do stands in tables. The shell knows each menu by a name.
static void createMenuNames()
{
    static constexpr const char* CLASSES[] = {"CExtraMenu", "CWipeMenu", "CMontProcMenu", "CVideoStoreMenu"};
    const auto show = [](int menu) { io::printf("%s\n%s%s", CLASSES[menu], CObject::STARS, CObject::STARS); };
    static CShellObject extra("EXTRAMENU", show, 0), wipe("WIPE_MENU", show, 1), player1("MONTPROC1_MENU", show, 2),
        player2("MONTPROC2_MENU", show, 2), store("VSTORE_MENU", show, 3);
}

void createSections()
{
    createBusRows();
    createRows<CTransiGroup>();
    createRows<CKeyGroup>();
    createKeypads();
    create<CDskTransiGroup>();
    create<CAUXGroup>();
    create<CMachineControlGroup>();
    create<CFTBGroup>();
    create<CMatteGroup>();
    create<CTrackballGroup>();
    create<CWipeGroup>();
    create<CMaskGroup>();
    create<CDiagnosisGroup>();
    create<CMEDelegationGroup>();
    create<CYMenuGroup>();
    createMenuNames();
}
