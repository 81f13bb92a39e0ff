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
    static constexpr Known KNOWN[] = {
        {0, {0x22, 1}, "MF_ENVIR"},        {2, {0x23, 0}, "DEFAULT"},         {37, {3, 0x1B}, "ME3_kWIPE4"},
        {73, {3, 0xA0}, "ME3_TE_MASTER1"}, {74, {0x53, 1}, "TIMELINES_VIEW"}, {75, {0, 0x20}, "PP_KEY1"},
        {94, {4, 0x23}, "HALF_ME_KEY4"},   {95, {0, 0x24}, "EXT_DSK1"},       {247, {0x11, 0}, "BLCK"},
        {248, {0x11, 1}, "IN01"},          {343, {0x11, 96}, "IN96"},         {344, {0x11, 0x80}, "VSTO"},
        {407, {0x11, 0xDF}, "M3UC"},       {408, {0x11, 0xE0}, "VR00"},       {424, {0x11, 0xF0}, "WHIT"},
        {430, {0x17, 0x21}, "PORT1"},      {473, {0x19, 0x21}, "AUXCP_CP1"},  {617, {0x16, 0x86}, "PGO6"},
        {715, {0x10, 0x91}, "EABus0"},     {739, {0x30, 6}, "CPSYSTEM"},      {748, {4, 0x0E}, "MEH_MEMO"},
    };
    static constexpr std::pair<int, int> COUNTS[] = {
        // by class code
        {0, 32},    {1, 30},    {2, 30},     {3, 30},   {4, 9},    {0x10, 64}, {0x11, 180}, {0x12, 3},  {0x13, 8},
        {0x14, 11}, {0x15, 38}, {0x16, 134}, {0x17, 6}, {0x18, 5}, {0x19, 14}, {0x1A, 2},   {0x1B, 1},  {0x1C, 1},
        {0x1D, 11}, {0x1E, 1},  {0x1F, 4},   {0x20, 1}, {0x21, 6}, {0x22, 4},  {0x23, 1},   {0x25, 48}, {0x30, 7},
        {0x41, 1},  {0x43, 15}, {0x44, 1},   {0x47, 5}, {0x49, 1}, {0x4A, 31}, {0x4B, 13},  {0x53, 1},
    };
    run([] {
        createObjects();
        const auto entries = CDataBase::GetInstance()->GetEntries();
        for (const Known& known : KNOWN) {
            EXPECT_EQ(entries[known.index].address, known.address) << known.name;
            EXPECT_STREQ(entries[known.index].entry->GetName(), known.name);
        }
        std::map<int, int> counts;
        int ofAllApplications = 0;
        for (const auto& entry : entries) {
            ++counts[entry.address.cd];
            ofAllApplications += entry.application == CDataBase::ALL_APPLICATIONS;
        }
        EXPECT_EQ(counts, (std::map<int, int>(std::begin(COUNTS), std::end(COUNTS))));
        EXPECT_EQ(ofAllApplications, 8);
    });
}

}  // namespace
