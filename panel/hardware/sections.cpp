// All sections that a panel can have, in the order in which they are made.

#include "panel/hardware/router.h"
#include "panel/start/work.h"

static constexpr Work SECTIONS[] = {
    {"CXBarPPGroup and CXBarGroup: bus rows", nullptr},
    {"CTransiGroup: transitions", nullptr},
    {"CKeyGroup: keyers", nullptr},
    {"CExtraGroup: keypads", nullptr},
    {"CDskTransiGroup: downstream keyers", nullptr},
    {"CAUXGroup: aux buses", nullptr},
    {"CMachineControlGroup: machines", nullptr},
    {"CFTBGroup: fade to black", nullptr},
    {"CMatteGroup: mattes", nullptr},
    {"CTrackballGroup: positioner", nullptr},
    {"CWipeGroup: wipes", nullptr},
    {"CMaskGroup: masks", nullptr},
    {"CDiagnosisGroup: connection and diagnosis lamps", nullptr},
    {"CMEDelegationGroup: M/E delegation", nullptr},
    {"CYMenuGroup: menu panel", nullptr},
};

void createSections() { runAll(SECTIONS); }

void showMissingSections() { showMissing("section", SECTIONS); }
