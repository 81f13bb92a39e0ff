// How the devices of the installation network are told about: texts for everything that the installation master knows.
// Without a master, or when it can't tell, they are empty.
#pragma once

#include "installation/master/config_master.h"

#include <array>
#include <string>
#include <vector>

enum DeviceGroup { NO_DEVICE = 0, MAINFRAME = 1, CONTROL_PANEL = 2, RAM_RECORDER = 3 };
enum CommonStatus { APPLICATION_RUNS = 1, IS_INSTALLING = 2, UPDATES_LOGIC = 4 };

// The Ethernet address, which tells devices apart: when one has gone, another may take its slot. All 0: no device.
using DeviceId = std::array<u8, 6>;
DeviceId idOf(int slot);

int groupOf(int slot);
u16 statusOf(int slot);  // CommonStatus bits
std::string nameOf(int slot);
std::string typeOf(int slot);
std::string addressOf(int slot);
std::string netmaskOf(int slot);
std::string gatewayOf(int slot);
std::string dateOf(int slot, bool withSeconds);
std::string commonStatusOf(int slot);
std::string activeMarkOf(int slot, int partition);
std::string partitionStatusOf(int slot, int partition);
std::string versionOf(int slot, int partition);
std::string kernelOf(int slot);
std::string applicationIdOf(int slot);
std::string serialTitleOf(int slot);
std::string serialNumberOf(int slot);
std::string progressOf(int slot);

// What was reported last, with its code.
std::string errorOf(int slot, u32& code);
std::string errorOfMaster(u32& code);

// The slots in use, in their order.
std::vector<int> devices();
// Does the menu run on this device?
bool isThisBoard(int slot);
