#pragma once

// The module manager knows the protocol modules among the board's files, and loads one when its protocol is asked for.
// Only files that it has found itself are ever loaded, and they stay loaded.
//
// A protocol module is a shared object, built apart: it finds by name what it calls of the environment, as the headers
// of kernel.h, clock.h, log.h, basic_application.h, protocol_driver.h, timecode.h and mpk/ show it.
//
//   * It lies in /flash/appli, or as a driver in /flash/drv. Its name is a base of up to 15 characters, a '.' and its
//     number, as "xy.3". Of several that serve a protocol the one with the highest number is loaded.
//   * It holds the text of information.h: a block for each protocol, or one for a driver.
//   * Its routine xy_V3Start(), or XY_V3Start(), is called once. An application registers its end point within
//     60 ticks; a driver makes its protocol drivers.

#include "frameworkStep2/information.h"
#include "frameworkStep2/types.h"

class CModMgrIc {
public:
    static CModMgrIc* GetInstance();

    bool IsReady() const { return ready; }
    bool Init();  // false: there are no modules
    void Rescan();

    // The number of configurations, then their names.
    std::vector<u8> FormulateConfigList() const;
    // Loads and starts the newest module that serves the configuration. Answers a SetUpStatus and its end point.
    u8 FindConfigName(const std::string& name, std::string& cep);

    // Protocol modules mark their configuration; 3: there is none of that name.
    int IsActive(const char* configuration);
    int SetActive(const char* configuration) { return mark(configuration, true); }
    int SetInActive(const char* configuration) { return mark(configuration, false); }

    void ShowApplications() const;
    void ShowDrivers() const;
    void ShowAll() const;
    RetVal LoadApplications(std::string_view file);  // all when it is empty

private:
    struct Module {
        std::string file, date;
        ModuleInformation information;
        bool active = false;
    };

    bool scan(const char* folder, bool isApplication, std::vector<Module>& modules) const;
    Module* find(std::string_view configuration);
    const Module* driverOf(const Module& application) const;
    int relationsOf(const Module& driver) const;
    int mark(const char* configuration, bool isActive);
    u8 loadWithDriver(const Module& application) const;

    std::vector<Module> applications, drivers;
    bool ready = false;
};

bool ModMgrStart();
extern u8 ModMgr_is_ready_;
