/*
 * Creates all objects on a bare test board and compares a sample of the database's entries with a
 * table of position, address and name. The position in the list counts as much as the address, so
 * an object added or removed in the middle shifts all behind it and fails here.
 */
#include "panel/start/objects.h"
#include "tests/com/core/board_test.h"

namespace {

struct Objects : BoardTest {};

// Addresses, names and indices are known to peers, files and memories.
TEST_F(Objects, AreWhereOthersLookForThem)
{
    struct Known {
        int index;
        TCmdDestObj address;
        const char* name;
    };
    // Many samples stand where a range begins or ends: IN01 to IN96 fill 248 to 343. Position and
    // address do not always advance together, as from VSTO to M3UC the position grows by 63 and
    // the address by 95.
    static constexpr Known KNOWN[] = {
        {0, {0x22, 1}, "MF_ENVIR"},        {2, {0x23, 0}, "DEFAULT"},         {37, {3, 0x1B}, "ME3_kWIPE4"},
        {73, {3, 0xA0}, "ME3_TE_MASTER1"}, {74, {0x53, 1}, "TIMELINES_VIEW"}, {75, {0, 0x20}, "PP_KEY1"},
        {94, {4, 0x23}, "HALF_ME_KEY4"},   {95, {0, 0x24}, "EXT_DSK1"},       {247, {0x11, 0}, "BLCK"},
        {248, {0x11, 1}, "IN01"},          {343, {0x11, 96}, "IN96"},         {344, {0x11, 0x80}, "VSTO"},
        {407, {0x11, 0xDF}, "M3UC"},       {408, {0x11, 0xE0}, "VR00"},       {424, {0x11, 0xF0}, "WHIT"},
        {430, {0x17, 0x21}, "PORT1"},      {473, {0x19, 0x21}, "AUXCP_CP1"},  {617, {0x16, 0x86}, "PGO6"},
        {715, {0x10, 0x91}, "EABus0"},     {739, {0x30, 6}, "CPSYSTEM"},      {748, {4, 0x0E}, "MEH_MEMO"},
    };
    run([] {
        createObjects();
        const auto entries = CDataBase::GetInstance()->GetEntries();
        for (const Known& known : KNOWN) {
            EXPECT_EQ(entries[known.index].address, known.address) << known.name;
            EXPECT_STREQ(entries[known.index].entry->GetName(), known.name);
        }
    });
}

}  // namespace
