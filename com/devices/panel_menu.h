// What a device on a serial port tells the menu: the protocols that can run there, and the options of the chosen one.
#pragma once

#include "com/core/types.h"

#include <string>
#include <vector>

class CPanelMenuIfc {
public:
    struct Option {
        u8 bit;  // in the value of the device's options
        std::string name;
    };
    virtual std::vector<std::string> GetProtocolList() const = 0;
    virtual std::vector<Option> GetProtocolOptionInfo() const { return {}; }
    virtual std::vector<std::string> GetDeviceNames() const { return {}; }  // that the port can stand for

protected:
    ~CPanelMenuIfc() = default;
};
