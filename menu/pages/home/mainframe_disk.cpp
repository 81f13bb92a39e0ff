/*
 * Keeps the NFS mount of the mainframe's disk in step with the mainframe's address. A static
 * string holds the address that is mounted, and is empty when none is. One mutex covers the
 * comparison, the unmounting and the mounting, so the menu's job and a direct caller can't get in
 * each other's way.
 */
#include "menu/pages/home/mainframe_disk.h"

#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "platform/kernel/job.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <string>

static constexpr const char *HOST = "mainframe", *DISK = "/mfhdd";

bool mountMainframeDisk(bool anew)
{
    static const SEM_ID oneAtATime = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    static std::string mounted;  // the mainframe's address
    semTake(oneAtATime, WAIT_FOREVER);
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    const std::string address = dotted(mainframe);
    const bool hasDisk = mainframe != 0 && CSystem::GetInstance()->IsNorvexVO_DI();
    // Host name and mount point are the same for each mainframe, so the old pair must go before
    // another address can take them.
    if (!mounted.empty() && (anew || !hasDisk || mounted != address)) {
        nfsUnmount(DISK);
        hostDelete(HOST, mounted.c_str());
        mounted.clear();
    }
    if (hasDisk && mounted.empty()) {
        hostAdd(HOST, address.c_str());
        mounted = address;
        if (nfs2Mount(HOST, "/hd0", DISK) != OK) {
            SYSTEM_ERROR("Failed to mount YHD hard disk via NFS");
            // Without this the next call would take the disk as mounted and not try again.
            hostDelete(HOST, address.c_str());
            mounted.clear();
        }
    }
    const bool isThere = !mounted.empty();
    semGive(oneAtATime);
    return isThere;
}

void remountMainframeDisk()
{
    constexpr int PRIORITY = 200, STACK = 0x4000;
    taskSpawnJob("tYMenuDisk", PRIORITY, STACK, [] { mountMainframeDisk(true); });
}
