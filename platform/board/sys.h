// The board's own functions: who it is, its switches, what it remembers, its clock, flash partitions, contacts, stick
// and logic. They answer for the one board that this process is.
//
// "0 or ERROR": 0 on success, -1 on failure, which leaves the outputs untouched. No call waits. All have C linkage, so
// that the shell and the modules find them by name.
#pragma once

#include "platform/kernel/kernel.h"

extern "C" {

// --- identity ---

// 16 bits. The panel's model is this type OR 16.
int sysDeviceTypeGet();
// Low byte: 1 mainframe, 2 control panel, 3 RAM recorder.
int sysDeviceGroupGet();
// 0x10 and 0x11 have a hard disk /hd0 and no logic to update.
int sysRackTypeGet();
int sysSerialNoGet();
const char* sysModel();

// 0 or ERROR. An empty text when there is no name; ends within `size`.
int sysDeviceNameGet(char* buffer, int size);
// 0 or ERROR. Kept over restarts.
int sysDeviceNameSet(const char* name);

// The panel's account on file servers for clips and stills: 0 or ERROR.
int sysFileServerUserGet(char* text, int size);
int sysFileServerPasswordGet(char* text, int size);

// 16 bits, 0 for none: then nothing can be installed.
int sysApplicationIDGet();
// 0 or ERROR. Kept over restarts.
int sysApplicationIDSet(int id);

// --- addresses: dotted texts without leading zeros, in buffers of 20 characters; masks as numbers in host order ---

// The first interface, at most 15 characters.
char* sysNetworkIfcGet();
// Unit 0; six bytes; 0 or ERROR.
int sysEnetAddrGet(int unit, u8* mac);

// 0 or ERROR.
int sysIPAddressGet(char* text, int interface = 0);
int sysGatewayGet(char* text, int interface = 0);
int sysSubnetMaskGet(u32* mask, int interface = 0);

// 0 or ERROR. Mode 1 changes the interface, 2 stores, 0 does both. When another host of the LAN has the address, a
// line of the log says so within 4 ticks.
int sysIPAddressSet(const char* text, int mode);
// 0 or ERROR; in force and stored, like the gateway.
int sysSubnetMaskSet(u32 mask, int interface);
int sysGatewaySet(const char* text, int interface);

// Takes the board off the network until the next start: its address belongs to somebody else.
int sys596Init(int unit);

// Not 0 when the board has a second network device. Without one the calls below answer ERROR.
int sysNetworkDevicePresent();
int sysNetworkDeviceMACGet(u8* mac);
int sysNetworkDeviceGroupGet();
int sysNetworkDeviceTypeGet();
int sysNetworkDeviceIPGet(char* text);
int sysNetworkDeviceIPSet(const char* text);
int sysNetworkDeviceNetmaskGet(u32* mask);
int sysNetworkDeviceNetmaskSet(u32 mask);
int sysNetworkDeviceGatewayGet(char* text);
int sysNetworkDeviceGatewaySet(const char* text);

// --- switches, error bits, debug level ---

// The switch as it stands now. Bit 1 banner in block letters, 4 no reset at a fatal fault, 6 JM layout of the aux
// section, 7 joystick fitted, 8 extended aux panel, 9 on-air highlighting, 10 matte keys open the extra menu,
// 11 first-pass key wiring.
u16 sysDilSwitchGet();
int sysPanelLockGet();  // the number that locks and unlocks the panel
// Not 0 while the test switch is set.
int sysTestSwitch();

// One word for all tasks: 0 to 3 what the connection lamp shows, 7 an assertion failed, 13 to 15 objects, tasks and
// start not yet complete. It starts as 0xE000.
void sysErrorBitSet(int bit, int value);
u32 sysErrorBitsGet();

// Above 0 nearly every step of the start prints a line and waits 30 ticks.
extern int sysDebugLevel;

// --- the running-light task, tLauflicht ---

// Calls `function` about once a second until it is removed, and writes its handle, which is never -1. -1 on failure.
int sysLauflichtTaskAdd(int* handle, int, int, FUNCPTR function, int, int);
// Sets the handle to -1; -1 when it was not registered. The function is not running any more when this returns.
int sysLauflichtTaskDel(int* handle, FUNCPTR function);

// --- resets ---

// Restart the board; they don't return to a task. Bits of the code: 0x1 a partition was activated, 0x2 kernel modules
// only, 0x4 sets 0x40 in the general-purpose register, 0x8 sets 0x40 and 0x80.
void sysHWReset(int code);
void sysSWReset(int code);
// The last start's cause: 0x80 power on, 0x10 panel keys, 0x08 reset key, 0x04 watchdog, 0x01 a call.
u8 sysResetIdent();
// For the start script: 0 start everything, 1 only the kernel modules (maintenance, logic update).
int sysStartModeGet();

// Kept over restarts, 0 after power on. 0x40: restarted for a logic update; 0x80: the update is forced.
u32 sysGPRGet();
void sysGPRSet(u32 value);

// --- kept memory: survives resets and power loss ---

// The start record, plain memory of 0x1000 bytes.
extern char* pBufferedSRAMStart;

// The state partition. The same sizes in the same order get the same addresses at every start, with their last
// contents.
PART_ID sysNVMemPartID();

struct SramRecord {
    u32 masterAddress;  // of the installation master that asked for the restart; network order
};
extern SramRecord* SRAM;

// Factory clears; 0 or ERROR. They wait for no other task.
int sysSRAMStateClear(int);
int sysSRAMRamdiskFormat();
int sysSRAMAppdiskFormat();
int sysSRAMClearAll(int);
int sysSRAMInit(int, int);

// --- date and time: the board's own, local; 0 or ERROR ---

int sysDateGet(int* year, int* month, int* day);
int sysTimeGet(int* hour, int* minute, int* second);
// ERROR, and nothing changes, for a day that does not exist.
int sysDateAndTimeSet(int year, int month, int day, int hour, int minute, int second);

// --- partitions: /flash0 holds the system, /flash1 and /flash2 the application; /flash is the running one ---

// /flash0, /flash1 or /flash2; 0 or ERROR.
int sysCurrentPartitionGet(char* directory);
// The next start runs from it. 0 or ERROR.
int sysPartitionActivate(const char* directory);
// Written: 1 being installed, 2 installed, 4 failed; 2 reads back with 0x100, complete. 0 when never written.
int sysPartitionStatusGet(const char* directory, u16* status);
int sysPartitionStatusSet(const char* directory, u16 status);

// The lowest version that may be installed.
int sysMinVersionToInstall();
int sysApplicationVersionGet(const char* directory, u16* version, u8* patch);
int sysApplicationVersionSet(const char* directory, u16 version, u8 patch);
// Reads a version record, four decimal numbers in one line; null pointers are skipped. 0 or ERROR.
int sysVersionGet(const char* file, int* number, int* version, int* build, int* patch);

// Sets 1 for each part of `directory` whose version record differs from the installed one. `compare` is not looked at.
int sysBootfilesUpdateCheck(const char* directory, int compare, int* bootrom, int* kernel, int* modules);
// Copy that part from a `boot` directory to /flash0; 0 or ERROR.
int sysBootromInstall(const char* directory);
int sysKernelInstall(const char* directory);
int sysModulesInstall(const char* directory);
// A copy of /flash0 while boot files are exchanged: made, put back whole, thrown away. 0 or ERROR.
int saveSystemFilesToRamdisk();
int restoreSystemFilesFromRamdisk();
int destroySystemFilesRamdisk();

// --- packages and file lists: a list is a file as dirList writes it ---

// 0 when the file or directory EXISTS, else not 0.
int sysFileExists(const char* path);
// 0 when the directory holds sw<number>.<version>; the highest version when there are several.
int sysDSVersionFind(const char* directory, int number, int* version);
int sysDSFileFind(const char* directory, int number, char* path);

// Over relative path and size of every entry but filelist.dat, whatever the order and wherever the tree lies.
int sysFileListChecksumGet(const char* list, int* checksum);
int sysFileListSizeGet(const char* list, u64* bytes);

struct SysFileList;
struct SysFileEntry {
    bool isDirectory;
    char name[256];  // a directory's path, a file's name in the directory before it
    u64 size;
};
// Walks a list in its order; null on failure. Next answers 0 while there is an entry.
SysFileList* sysFileListInfoPrepare(const char* list);
int sysFileListInfoNext(SysFileList* list, SysFileEntry* entry);
void sysFileListInfoEnd(SysFileList* list);

// The path relative to the base, "." for the base itself; ERROR when it lies elsewhere.
int sysBaseDirEtch(const char* path, const char* base, char* relative, int size);
void sysUSBIgnoreWriteProtection(int on);

// --- RAM disks ---

// An empty volume of that capacity, gone after a restart. One that exists keeps its files. 0 or ERROR.
int sysRAMDiskCreate(const char* name, u32 bytes, int flags);
int sysRAMDiskDelete(const char* name);

// --- touch screen ---

int sysTouchPanelAdjustmentSave(u16 minX, u16 maxX, u16 minY, u16 maxY, u16 checksum, u8 swap, u8 valid);
// All seven are 0 when nothing was stored.
int sysTouchPanelAdjustmentLoad(short* minX, short* maxX, short* minY, short* maxY, short* checksum, u8* swap,
                                u8* valid);
// 1: /pointer/0 is the touch screen; 0: it is a plain mouse.
extern int ps2modeAbsolute;

// --- contacts ---

// Six contacts, bit n-1 is PGIn, 1 active.
int sysGPIGet();
// All six outputs, bit n-1 is PGOn, 1 closed.
void sysGPOSet(int value);

// --- USB stick: the volume /bd, also named /usb ---

extern int BulkPlugged;
// Binary; given at every plug and unplug, and once for a stick that is there at the start.
extern SEM_ID BulkPluggedSema;

// --- temperature, I2C, delays ---

int sysBoardTemperatureTooHigh();
// 0 or ERROR, when nothing answers. 0x90 on bus 0 is the temperature in degrees, 160 on bus n the EEPROM of board n.
int i2cRead(int bus, int device, int offset, int length, u8* data);
int i2cWrite(int bus, int device, int offset, int length, const u8* data);
// Settling time of hardware: returns at once.
void sysUSecDelay(int microseconds);

// --- programmable logic ---

// The DS number of the logic in a switch board, 0 to 4; 0 none, 0xFFFF unreadable. 0 or ERROR.
int sysSwitchboardFirmwareGet(int board, int* number, int, int, int);
// Selects the switch board at that bus address for the next lcaLoad.
void lcaPrepare(u32 base, int, int, int, int, int);
// Gives the selected board its logic; 0xFF when the file can't be read. Without logic a board is dead.
int lcaLoad(const char* path, int);
// Loads the newest module of that number from /flash0/modules. 0 or ERROR.
int sysModuleLoad(int number);
// Sum of a file's bytes; below 1 on failure.
int sysFilesumGet(const char* file);
// The number in a checksum file; below 1 on failure.
int sysCSGet(const char* file);
int sysCPLDUpdateConfirm();
// Set while logic is being programmed.
extern int HWAccessForbidden;

struct PlxBridge {
    int revision;
};
extern PlxBridge PlxDevice;
void sysPlxIRDisable(int disable);

// Saves a trace buffer, which this board has not.
int sysEvtBufferSave(char* host);
}
