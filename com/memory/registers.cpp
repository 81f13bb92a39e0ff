#include "com/memory/registers.h"

#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/object_file.h"
#include "platform/net/transfer.h"

static RegisterList ownList;

// Those of the four M/Es come first.
std::span<TRegisterListEntry, REGISTERS> registersOf(RegisterList& list, TCmdDestObj memory)
{
    constexpr std::size_t APPLICATION = 4, HALF_ME = 5;
    return list[memory.cd <= CD_ME3 ? memory.cd : memory.cd == CD_HALF_ME ? HALF_ME : APPLICATION];
}
std::span<TRegisterListEntry, REGISTERS> registersOf(TCmdDestObj memory) { return registersOf(ownList, memory); }

std::string_view shortNameOf(const TRegisterListEntry& entry)
{
    return terminatedIn(std::span(entry.shortName).first(4));
}
std::string_view nameOf(const TRegisterListEntry& entry) { return terminatedIn(std::span(entry.normName).first(8)); }
std::string_view longNameOf(const TRegisterListEntry& entry)
{
    return terminatedIn(std::span(entry.longName).first(31));
}

static std::unique_ptr<CObjectFile> file;

void installRegisterList()
{
    ObjectFile registers{"reglst.bin", "TMEM_REGLST_MF", "BIN_OBJECT"};
    registers.version = "VERSION: 1.1";
    registers.memory = {reinterpret_cast<u8*>(ownList.data()), sizeof ownList};
    registers.guard = semMVideoObject;
    file = std::make_unique<CObjectFile>(std::move(registers));
    tftpdDirectoryAdd("reglst");
}

void removeRegisterList() { file.reset(); }
