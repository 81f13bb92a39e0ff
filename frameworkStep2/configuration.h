#pragma once

// The configuration manager tells the panel which protocols there are, and has the application of a protocol serve a
// new session.

#include "frameworkStep2/kernel.h"

inline constexpr const char* CONFIGURATION_CEP = "/srv/cfgmgr";

// What it is asked, as CSM_MSG_TYPE_CFG_MGR_SERVICE. Texts end with a zero.
enum CfgMgrService : u32 {
    CONFIGURATION_LIST = 1,          // answered with the number of names, then the names
    CONFIGURATION_SET_UP = 2,        // session number, configuration name, number of ports, and the ports
    CONFIGURATION_SET_UP_REPLY = 3,  // of the application: session number, status
};

enum SetUpStatus : u8 {
    SET_UP_DONE = 0,
    SET_UP_NO_PORT = 1,
    SET_UP_NO_BASIC_PORT = 2,  // told by the basic applications
    SET_UP_FULL = 3,
    SET_UP_UNKNOWN = 4,   // no module serves the configuration
    SET_UP_NO_ENTRY = 5,  // the module could not be started
    SET_UP_NO_CEP = 6,    // its application did not register
    SET_UP_NOT_LOADED = 7,
};

// A record for protocol modules; the environment itself keeps none.
class Config {
public:
    enum CfgType : u32 {};

    RetVal SetInfo(CfgType itsType, const char* first, const char* second, const CsmAddr& itsAddr);
    RetVal GetInfo(CfgType& itsType, char* first, char* second,
                   CsmAddr& itsAddr) const;  // the names take 256 characters
    void ClearInfo() { active = false; }
    bool IsActive() const { return active; }

private:
    static constexpr int NAME = 256;

    bool active = false;
    CfgType type{};
    char names[2][NAME] = {};
    CsmAddr addr;
};

int CfgMgrStart();
extern u8 CfgMgr_is_ready_;
