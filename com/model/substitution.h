// Tables that name a substitute for a source. Who follows another bus may say by which table: a key bus that follows
// the program takes the key that belongs to its source.

#pragma once

#include "com/messages/video_object.h"

struct TSubsTabEntry {  // all ones: free, as is any that names no two different inputs
    TVideoInputNumber source, substitute;
};
struct TSrcSubstTable {
    static constexpr State state = State::application;
    TSubsTabEntry entries[255];
    u8 name[16];
};
static_assert(sizeof(TSrcSubstTable) == 2056);

class CSrcSubstTable : public CVideoObject {
public:
    enum Kw : u8 { SrcSubst = 1, TableName = 2 };
    CSrcSubstTable() : CVideoObject(keywords()) {}

    static bool SubstitutionValid(const TSubsTabEntry& entry);

    // The place of a source in the table, or of a free entry for it. NONE: there is none.
    static constexpr u8 NONE = 255;
    enum Create : bool { onlyExisting, orFree };
    u8 FindSourceInTab(TVideoInputNumber source, Create create = onlyExisting) const;

    std::span<const TextLine> applicationLines(std::string_view file) const override;
    void prepareSettings(std::span<u8> settings) const override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void substitute(CVideoObjectMsg& msg, const Keyword&);
    void answerEntries(CVideoObjectMsg& msg, const Keyword&);
};
