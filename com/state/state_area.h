// State areas. Each is one block of memory with the records of many objects back to back:
//
//     class code, instance code, size in four bytes, and so many bytes of data
//
// Most lie in kept memory. The same objects ask for the same sizes in the same order at every start, so each finds what
// it left there. A whole area is also the content of a state file.

#pragma once

#include "com/core/objects.h"

#include <vector>

// The switcher's objects have three areas, and so have the panel's own: what they do now, and two kinds of settings.
// Also called CVideoState, CVideoCpState, CExtendedVideoState, CApplicationState, CApplicationCpState,
// CEnvironmentState and CEnvironmentStateCp.
enum class Area { video, panelVideo, extendedVideo, application, environment, panelApplication, panelEnvironment };

struct TStateRecordHeader {
    TCmdDestObj address;
    Stored<u32> size;
};
static_assert(sizeof(TStateRecordHeader) == 6);

struct StateRecord {
    TCmdDestObj address;
    std::span<u8> data;
};
bool takeRecord(std::span<u8>& left, StateRecord& record);  // off the front. False: there is no whole one

class CStateArea : public CObject {
public:
    enum Memory : bool { kept, ordinary };  // ordinary memory starts with zeros
    CStateArea(const char* newName, int size, Memory memory);

    // A new record with whatever lies at its place; empty, and reported, when it doesn't fit.
    std::span<u8> Allocate(TCmdDestObj address, int size);
    std::span<u8> GetData(TCmdDestObj address);  // empty: there is none. Of several the last one

    std::span<u8> GetUsed() const { return area.first(used); }
    std::size_t GetCapacity() const { return area.size(); }
    int GetFreeBytes() const { return static_cast<int>(area.size() - used); }
    int GetObjectCount() const { return objectCount; }
    int CheckStateFrame() const;  // counts the records; -1: they don't end where they should
    int Checksum() const;

    // Compares the text in a record with that of the running software and puts this one there. 1: it was the same.
    // 0: it was another one or none. -1: it doesn't fit.
    int CheckAndUpdateSwVersion(TCmdDestObj address, const char* current);

    // A record as text on the console, and back from there. With the address 0, 0 the whole area.
    int PrintContents(TCmdDestObj address);
    int ScanContents(TCmdDestObj address);

    int GetStatus() const override { return used < area.size() ? 0 : 2; }
    const char* GetName() const override { return name; }
    bool OnShowState() override;

private:
    std::span<u8> printedPart(TCmdDestObj address);

    const char* name;
    std::vector<u8> memory;  // of an area that isn't kept
    std::span<u8> area;
    std::size_t used = 0;
    int objectCount = 0;
    std::array<std::vector<std::span<u8>>, 256> table;  // by class code and instance code
};

CStateArea& stateArea(Area which);  // the first call makes all of them
