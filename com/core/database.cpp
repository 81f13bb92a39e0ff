#include "com/core/database.h"

#include "com/core/start_record.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "platform/io/io.h"

#include <algorithm>

// --- the one database --------------------------------------------------------------------------------------------

static CDataBase* instance = nullptr;

CDataBase* CDataBase::GetInstance()
{
    if (instance == nullptr)
        instance = new CDataBase;
    return instance;
}

void CDataBase::DeleteInstance()
{
    delete instance;
    instance = nullptr;
}

CDataBase::CDataBase() { entries.reserve(E_MAX_VID_OBJECTS); }  // so that an entry stays where it is

CDataBase::~CDataBase()
{
    for (const SDataBaseEntry& entry : entries)
        delete entry.entry.operator->();
}

// --- the start ---------------------------------------------------------------------------------------------------

int CDataBase::Register(TCmdDestObj address, const char* name, CDataBaseEntry* entry, unsigned application,
                        unsigned attribute)
{
    if (entry == nullptr) {
        SYSTEM_ERROR("pointer equal NULL");
        return -1;
    }
    if (entries.size() >= E_MAX_VID_OBJECTS) {
        SYSTEM_ERROR("array too small");
        return -1;
    }
    const int index = static_cast<int>(entries.size());
    entries.push_back({index, address, entry, dynamic_cast<CMessageTarget*>(entry), dynamic_cast<CVideoObject*>(entry),
                       application, attribute});
    entry->SetName(name);
    entry->SetApplication(application);
    entry->SetDBIndex(index);
    return index;
}

void CDataBase::EndRegister()
{
    table = {};
    for (const SDataBaseEntry& entry : entries) {
        auto& row = table[entry.address.cd];
        row.resize(std::max<std::size_t>(row.size(), entry.address.co + 1u));
        row[entry.address.co] = &entry;
    }
}

bool CDataBase::InitAllObjects()
{
    bool result = true;
    for (const SDataBaseEntry& entry : entries) {
        traceStart(3, "STRC-%s->Init\n", entry.entry->GetName());
        noteStartDetail("%s->Init", entry.entry->GetName());
        result &= entry.entry->Init(entry.address);
    }
    return result;
}

// --- finding objects ---------------------------------------------------------------------------------------------

void CDataBase::traceSearch(unsigned importance, const char* asker, TCmdDestObj address, const char* result) const
{
    if (tracesFlood(0x8, importance))
        DebugPrint("%s Cd=0x%x Co=0x%x%s\n", asker, address.cd, address.co, result);
}

const CDataBase::SDataBaseEntry* CDataBase::lookUp(TCmdDestObj address, const char* asker) const
{
    const SDataBaseEntry* const entry = find(address);
    entry != nullptr ? traceSearch(1, asker, address, "") : traceSearch(3, asker, address, " not found !!!");
    return entry;
}

PDataBaseEntry CDataBase::GetEntry(TCmdDestObj address) const
{
    const SDataBaseEntry* const entry = lookUp(address, "Database::GetEntry");
    return entry != nullptr ? entry->entry : nullptr;
}

PDataBaseEntry CDataBase::GetEntryWithApplicationMask(TCmdDestObj address, unsigned application) const
{
    const SDataBaseEntry* const entry = lookUp(address, "Database->Get");
    if (entry == nullptr || entry->application == application)
        return entry != nullptr ? entry->entry : nullptr;
    traceSearch(3, "Database->Get", address, " has not the right AppNo !!!");
    return nullptr;
}

PMessageTarget CDataBase::GetEntryMsgTarget(TCmdDestObj address) const
{
    const SDataBaseEntry* const entry = find(address);
    return entry != nullptr ? entry->target : nullptr;
}

PVideoObject CDataBase::GetEntryVideoObject(TCmdDestObj address) const
{
    const SDataBaseEntry* const entry = find(address);
    return entry != nullptr ? entry->object : nullptr;
}

PDataBaseEntry CDataBase::GetEntryWithIndex(int index) const
{
    return index >= 0 && index < std::ssize(entries) ? entries[index].entry : nullptr;
}

// --- applications ------------------------------------------------------------------------------------------------

void CDataBase::assign(SDataBaseEntry& entry, unsigned application)
{
    entry.application = application;
    entry.entry->SetApplication(application);
}

unsigned CDataBase::GetApplication(TCmdDestObj address) const
{
    if (const SDataBaseEntry* const entry = lookUp(address, "Database->GetApplication"))
        return entry->application;
    io::printf("\nDBEntry CD:%02x CO:%02x not found in database (maxPos:%d).", address.cd, address.co,
               static_cast<int>(entries.size()));
    asserted(false, "FALSE");
    return ALL_APPLICATIONS;
}

bool CDataBase::SetApplication(TCmdDestObj address, unsigned application)
{
    constexpr u8 ALL = 0xFF;
    if (address.cd == ALL && address.co != ALL) {
        SYSTEM_ERROR("   SYSTEM_ERROR");
        return false;
    }
    const bool isSingle = address.co != ALL && address.cd > CD_ME3;  // the objects of an M/E stay together
    const SDataBaseEntry* const single = isSingle ? find(address) : nullptr;
    if (isSingle && (single == nullptr || single->application == ALL_APPLICATIONS)) {
        traceSearch(3, "Database->SetApplication", address,
                    single == nullptr ? " not found !!!" : " has no application");
        return false;
    }
    for (SDataBaseEntry& entry : entries)
        if (entry.application != ALL_APPLICATIONS && (address.cd == ALL || entry.address.cd == address.cd) &&
            (!isSingle || &entry == single))
            assign(entry, application);
    return true;
}

bool CDataBase::SetApplication()
{
    io::printf("CDataBase::SetApplication() : driving all objects\n");
    for (SDataBaseEntry& entry : entries) {
        if (entry.application == ALL_APPLICATIONS)
            continue;
        assign(entry, entry.application);
        if (entry.object != nullptr)
            entry.object->InitApplicationSettings();
    }
    return true;
}

bool CDataBase::HasVideoObjectInAppli(TCmdDestObj address, unsigned application) const
{
    const SDataBaseEntry* const entry = find(address);
    return entry != nullptr && entry->isOf(application);
}

bool CDataBase::IsValidCommandTarget(TCmdDestObj address) const
{
    const SDataBaseEntry* const entry = find(address);
    return entry == nullptr || entry->isOf(currentApplication);
}

// --- for the shell -----------------------------------------------------------------------------------------------

static const char RULE[] = "--------------------------------------------------------------------------------\n";

static void printTitle(const char* title)
{
    io::printf("%s                        %s\n%s"
               "No   CD  CO  TYPE  APP  ATT0  ATT1  ATT2  ATT3  ATT4   Ptr      Name        \n",
               RULE, title, RULE);
}

static void print(int number, const CDataBase::SDataBaseEntry& entry)
{
    io::printf("%3i. %2x  %2x  %4x%5i %5i %5i %5i %5i %5i  %8p  %s\n", number, entry.address.cd, entry.address.co,
               entry.entry->GetRuntimeType(), entry.application, entry.attribute, 0, 0, 0, 0,
               static_cast<const void*>(entry.entry.operator->()), entry.entry->GetName());
}

void CDataBase::PrintDataBaseContents() const
{
    io::printf("\n");
    printTitle("DataBase Contents");
    for (const SDataBaseEntry& entry : entries)
        print(entry.index, entry);

    printTitle("DataBase Contents Sorted");
    int number = 0;
    for (const auto& row : table)
        for (const SDataBaseEntry* const entry : row)
            if (entry != nullptr)
                print(number++, *entry);
    io::printf("%scurrentAppNo=%d\n%s", RULE, static_cast<int>(currentApplication), RULE);
}

bool CDataBase::OnShowMenu() { return OnShowState(); }

bool CDataBase::OnShowState()
{
    PrintDataBaseContents();
    return true;
}
