#include "platform/board/kept.h"

#include "platform/io/io.h"
#include "platform/kernel/host.h"

#include <cstring>
#include <fcntl.h>
#include <stdexcept>
#include <sys/mman.h>
#include <unistd.h>

namespace board {

namespace {

constexpr std::uintptr_t ADDRESS = 0x50000000;  // free in ordinary and in sanitized builds
constexpr std::size_t START_RECORD = 0, OWN = 0x1000, STATE = 0x10000, SIZE = 0x90000;
constexpr u32 SIGNATURE = 0x4B455054;
static_assert(sizeof(Kept) <= 0x1000);

enum Cause : u8 { POWER_ON = 0x80, CALL = 0x01 };
enum Code { KERNEL_MODULES_ONLY = 0x2, LOGIC_UPDATE = 0x4, FORCED_LOGIC_UPDATE = 0x8 };
enum GeneralPurpose { RESTARTED_FOR_LOGIC = 0x40, UPDATE_FORCED = 0x80 };

alignas(8) char unmapped[SIZE];  // until the first start
char* memory = unmapped;
int lock = -1;
PART_ID state = nullptr;

[[noreturn]] void refuse(const std::string& what) { throw std::runtime_error(what + ": " + std::strerror(errno)); }

// Memory that was without its battery holds anything but the signature. A new file holds zeros only.
void clearNoise()
{
    if (kept().signature != SIGNATURE && kept().signature != 0) {
        std::memset(memory, 0, SIZE);
        printErr("the kept memory has lost its contents; the panel starts as a new one\n");
    }
    kept().signature = SIGNATURE;
}

void settleCause()
{
    Kept& own = kept();
    if (own.resetAsked) {
        if (own.resetCode & (LOGIC_UPDATE | FORCED_LOGIC_UPDATE))
            own.generalPurpose |= RESTARTED_FOR_LOGIC;
        if (own.resetCode & FORCED_LOGIC_UPDATE)
            own.generalPurpose |= UPDATE_FORCED;
    } else {
        own.resetCause = POWER_ON;
        own.resetCode = 0;
        own.generalPurpose = 0;
        own.contacts = own.degreesAbove40 = own.isTooHot = own.isBatteryLow = 0;
        own.stick[0] = 0;
    }
    own.resetAsked = 0;
}

}  // namespace

Kept& kept() { return *reinterpret_cast<Kept*>(memory + OWN); }

bool keptLock(const std::string& folder)
{
    const std::string file = folder + "/kept.bin";
    if (lock >= 0)
        close(lock);
    lock = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    if (lock < 0)
        refuse("can't write " + file);
    struct flock whole {};  // of the process, so that it goes over to the one that takes its place after a reset
    whole.l_type = F_WRLCK;
    return fcntl(lock, F_SETLK, &whole) == 0;
}

void keptOpen(const std::string& folder, int type)
{
    if (memory != unmapped)
        munmap(memory, SIZE);
    memory = unmapped;
    std::string file = folder + "/kept.bin";
    int mapped = lock;
    if (type != 0) {
        file = folder + "/kept." + std::to_string(type) + ".bin";
        mapped = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
        if (mapped < 0)
            refuse("can't write " + file);
    }
    errno = posix_fallocate(mapped, 0, SIZE);  // a hole in the file would end the process when the disk is full
    if (errno)
        refuse("can't write " + file);
    void* const wanted = reinterpret_cast<void*>(ADDRESS);
    void* const found = mmap(wanted, SIZE, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED_NOREPLACE, mapped, 0);
    if (found == MAP_FAILED)
        refuse("can't map " + file + " at its address");
    if (mapped != lock)
        close(mapped);
    memory = static_cast<char*>(found);
    pBufferedSRAMStart = memory + START_RECORD;
    SRAM = &kept().sram;
    clearNoise();
    state = memPartCreate(memory + STATE, SIZE - STATE);
    settleCause();
}

}  // namespace board

using namespace board;

char* pBufferedSRAMStart = unmapped + START_RECORD;
SramRecord* SRAM = &kept().sram;

PART_ID sysNVMemPartID()
{
    if (!state)
        state = memPartCreate(memory + STATE, SIZE - STATE);
    return state;
}

// --- resets ---

void sysHWReset(int code)
{
    Kept& own = kept();
    own.resetAsked = 1;
    own.resetCause = CALL;
    own.resetCode = code;
    kernel::stop(0x100 + code);
}

void sysSWReset(int code) { sysHWReset(code); }

u8 sysResetIdent() { return kept().resetCause; }

int sysStartModeGet() { return kept().resetCode & KERNEL_MODULES_ONLY ? 1 : 0; }

u32 sysGPRGet() { return kept().generalPurpose; }

void sysGPRSet(u32 value) { kept().generalPurpose = value; }

// --- factory clears: the board's own page tells the next start what to do and stays ---

int sysSRAMStateClear(int)
{
    std::memset(memory + STATE, 0, SIZE - STATE);
    return OK;
}

int sysSRAMRamdiskFormat() { return dosFsVolFormat("/ramdisk", 5); }

int sysSRAMAppdiskFormat() { return dosFsVolFormat("/appdisk", 5); }

int sysSRAMClearAll(int)
{
    std::memset(pBufferedSRAMStart, 0, OWN - START_RECORD);
    sysSRAMStateClear(0);
    const int ramdisk = sysSRAMRamdiskFormat(), appdisk = sysSRAMAppdiskFormat();
    return ramdisk == OK && appdisk == OK ? OK : ERROR;
}

int sysSRAMInit(int, int)
{
    return OK;  // what was cleared is usable as it is
}
