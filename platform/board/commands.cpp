// The board's functions that can be typed: all that take numbers and texts only.
#include "platform/board/snmp.h"
#include "platform/board/sys.h"
#include "platform/kernel/command.h"

// Functions that answer through a pointer, such as sysSubnetMaskGet, are left out, as a typed line
// has no buffer to give them.
SHELL_COMMAND(sysDeviceTypeGet);
SHELL_COMMAND(sysDeviceGroupGet);
SHELL_COMMAND(sysRackTypeGet);
SHELL_COMMAND(sysSerialNoGet);
SHELL_COMMAND(sysModel);
SHELL_COMMAND(sysDeviceNameSet);
SHELL_COMMAND(sysApplicationIDGet);
SHELL_COMMAND(sysApplicationIDSet);

SHELL_COMMAND(sysNetworkIfcGet);
// The second argument decides: 1 only puts the address in force, 2 only stores it.
SHELL_COMMAND(sysIPAddressSet);
SHELL_COMMAND(sysSubnetMaskSet);
SHELL_COMMAND(sysGatewaySet);
SHELL_COMMAND(sys596Init);
SHELL_COMMAND(sysNetworkDevicePresent);
SHELL_COMMAND(sysNetworkDeviceGroupGet);
SHELL_COMMAND(sysNetworkDeviceTypeGet);

SHELL_COMMAND(sysDilSwitchGet);
SHELL_COMMAND(sysTestSwitch);
SHELL_COMMAND(sysErrorBitSet);
SHELL_COMMAND(sysErrorBitsGet);
SHELL_VARIABLE(sysDebugLevel);

// Both resets end the process, so nothing typed after them on this start is carried out.
SHELL_COMMAND(sysHWReset);
SHELL_COMMAND(sysSWReset);
SHELL_COMMAND(sysResetIdent);
SHELL_COMMAND(sysStartModeGet);
SHELL_COMMAND(sysGPRGet);
SHELL_COMMAND(sysGPRSet);

// These act at once and don't ask. sysSRAMClearAll also formats both disks, while sysSRAMInit
// changes nothing.
SHELL_COMMAND(sysSRAMStateClear);
SHELL_COMMAND(sysSRAMRamdiskFormat);
SHELL_COMMAND(sysSRAMAppdiskFormat);
SHELL_COMMAND(sysSRAMClearAll);
SHELL_COMMAND(sysSRAMInit);
// Dates that don't exist are refused, such as 31 April.
SHELL_COMMAND(sysDateAndTimeSet);

SHELL_COMMAND(sysPartitionActivate);
SHELL_COMMAND(sysPartitionStatusSet);
SHELL_COMMAND(sysMinVersionToInstall);
SHELL_COMMAND(sysApplicationVersionSet);
SHELL_COMMAND(sysFileExists);
SHELL_COMMAND(sysRAMDiskCreate);
SHELL_COMMAND(sysRAMDiskDelete);

SHELL_COMMAND(sysGPIGet);
SHELL_COMMAND(sysGPOSet);
SHELL_COMMAND(sysBoardTemperatureTooHigh);
SHELL_VARIABLE(BulkPlugged);

SHELL_COMMAND(sysModuleLoad);
SHELL_COMMAND(sysFilesumGet);
SHELL_COMMAND(sysCSGet);
SHELL_COMMAND(sysCPLDUpdateConfirm);
SHELL_VARIABLE(HWAccessForbidden);

SHELL_COMMAND(sysSNMPContactSet);
SHELL_COMMAND(sysSNMPLocationSet);

// Typed alone they would take away what the board has.
SHELL_USAGE(sysDeviceNameSet, "sysDeviceNameSet \"NAME\"; \"\" takes it away");
// Only the low 16 bits are stored, so 0x10000 counts as 0 too.
SHELL_USAGE(sysApplicationIDSet, "sysApplicationIDSet NUMBER; with 0 nothing can be installed");
SHELL_USAGE(sysSNMPContactSet, "sysSNMPContactSet \"WHO\"; \"\" takes it away");
SHELL_USAGE(sysSNMPLocationSet, "sysSNMPLocationSet \"WHERE\"; \"\" takes it away");
