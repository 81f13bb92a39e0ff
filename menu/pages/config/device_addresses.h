// An application's "devices.ini" names the devices that it works with:
//
//     [Devices]
//     MF1 = "10.0.0.9"
//
// Here the operator has each of them stand for another device of the installation. All else in the file stays as it is.
#pragma once

#include <string>
#include <vector>

struct DeviceEntry {
    std::string kind;  // "MF", "CP"
    int number = 0;
    std::string address;
    std::size_t place = 0;  // of the address in the text
};
std::vector<DeviceEntry> devicesIn(const std::string& text);  // the first 20

// Shows the devices of the file in a dialog, and writes it when the operator ends with OK.
void editDeviceAddresses(const std::string& path);
