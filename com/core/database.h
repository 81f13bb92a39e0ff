// The register of all objects with an address. It is filled once, at the start, and then only read; the index of an
// object in it is its bit in the sets of objects with something new.

#pragma once

#include "com/core/objects.h"

#include <memory>
#include <vector>

class CDataBase : public CObject {
public:
    static CDataBase* GetInstance();
    static void DeleteInstance();  // and all objects

    static constexpr unsigned ALL_APPLICATIONS = 0xFF;

    struct SDataBaseEntry {
        int index = 0;
        TCmdDestObj address;
        PDataBaseEntry entry;
        PMessageTarget target;  // the same entry, if it takes messages; else null
        PVideoObject object;    // likewise, if it is a video object
        unsigned application = 0;
        unsigned attribute = 0;

        bool isOf(unsigned wanted) const { return application == wanted || application == ALL_APPLICATIONS; }
    };

    // --- the start ---

    // Answers the index, or -1 when it was refused. The database owns the object from then on.
    int Register(TCmdDestObj address, const char* name, CDataBaseEntry* entry, unsigned application = 0,
                 unsigned attribute = 0);
    void EndRegister();     // from here on objects are found by their address
    bool InitAllObjects();  // false: one of them failed

    // --- objects by address, by index, and all of them ---

    PDataBaseEntry GetEntry(TCmdDestObj address) const;  // null: there is none
    PDataBaseEntry GetEntryWithApplicationMask(TCmdDestObj address, unsigned application) const;
    PMessageTarget GetEntryMsgTarget(TCmdDestObj address) const;
    PVideoObject GetEntryVideoObject(TCmdDestObj address) const;
    PDataBaseEntry GetEntryWithIndex(int index) const;
    std::span<const SDataBaseEntry> GetEntries() const { return entries; }

    template <class Wanted, class Function>
    void forEach(Function function) const  // of this class, in the order in which they were registered
    {
        for (const SDataBaseEntry& entry : entries)
            if (Wanted* const object = dynamic_cast<Wanted*>(entry.entry.operator->()))
                function(*object);
    }

    // --- applications: objects that are loaded and stored together ---

    unsigned GetApplication(TCmdDestObj address) const;
    bool SetApplication(TCmdDestObj address, unsigned application);  // 0xFF as a code stands for all
    bool SetApplication();                                           // tells each object again to which one it belongs
    void SetCurrentAppNo(unsigned application) { currentApplication = application; }
    u8 GetCurrentAppNo() const { return static_cast<u8>(currentApplication); }
    bool HasVideoObjectInAppli(TCmdDestObj address, unsigned application) const;
    bool HasVideoObjectInAppli(TCmdDestObj address) const { return HasVideoObjectInAppli(address, currentApplication); }
    // An object that the panel doesn't know is one of the mainframe's and may be commanded.
    bool IsValidCommandTarget(TCmdDestObj address) const;

    // --- for the shell ---

    void PrintDataBaseContents() const;
    bool OnShowMenu() override;
    bool OnShowState() override;
    const char* GetName() const override { return "DATABASE"; }

private:
    CDataBase();
    ~CDataBase() override;

    const SDataBaseEntry* find(TCmdDestObj address) const
    {
        const auto& row = table[address.cd];
        return address.co < row.size() ? row[address.co] : nullptr;
    }
    const SDataBaseEntry* lookUp(TCmdDestObj address, const char* asker) const;  // and traces it
    void traceSearch(unsigned importance, const char* asker, TCmdDestObj address, const char* result) const;
    void assign(SDataBaseEntry& entry, unsigned application);

    std::vector<SDataBaseEntry> entries;
    std::array<std::vector<const SDataBaseEntry*>, 256> table;  // by class code and instance code
    unsigned currentApplication = 0;
};
