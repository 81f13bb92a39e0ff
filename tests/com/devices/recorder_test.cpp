// The recorder's clips and stills, and the areas of its channels.

#include "com/core/text.h"
#include "com/devices/ram_recorder.h"
#include "com/files/object_file.h"
#include "com/network/addresses.h"
#include "com/settings/mainframe_environment.h"
#include "platform/io/io.h"
#include "tests/com/model/model_test.h"

#include <numeric>
#include <random>

namespace {

using RecorderTest = ModelTest;
using Kw = CRamRecCommon;
constexpr TCmdDestObj COMMON = CRamRecCommon::ADDRESS, CHANNEL{CD_RECORDER, 0x12};

// Builds the data of one list message: two bytes of block number, four bytes with the count of
// clips, then the clips themselves. The count is that of the full block, also when a test cuts the
// data afterwards.
std::vector<u8> block(int number, std::span<const TClip> clips)
{
    std::vector<u8> data(6 + clips.size_bytes());
    Writer writer(data);
    writer.put(static_cast<u16>(number));
    writer.put(Stored<s32>(static_cast<s32>(clips.size())));
    for (const TClip& clip : clips)
        writer.put(clip);
    return data;
}

// 2400 entries in blocks that may be cut off or come twice, while a page reads an older list.
TEST_F(RecorderTest, TheListOfClipsComesInBlocks)
{
    constexpr int ENTRIES = 2400, A_BLOCK = 12;
    runModel([] {
        const CRamRecCommonYhd& list = get<CRamRecCommon>(COMMON).GetClipList();
        // The fixed seed gives the same cuts and repeats in each run, so a failure can be
        // repeated.
        std::mt19937 chance(5);
        CRamRecCommonYhd shown;
        for (int round = 0; round < 3; ++round) {
            // The numbers of the clips that arrive whole in this round. Clips from the round
            // before must be gone if their block was cut this time, so the set starts empty.
            std::set<int> expected;
            for (int number = 0; number < ENTRIES / A_BLOCK; ++number) {
                std::array<TClip, A_BLOCK> clips{};
                // Numbers start at 1 and run on from block to block: block 2 carries clips 25 to
                // 36.
                for (int id = number * A_BLOCK; auto& clip : clips) {
                    clip.id = ++id;
                    clip.name[0] = static_cast<u8>('A' + round);
                }
                std::vector<u8> data = block(number, clips);
                // The first round stays whole, because its list of 2400 is the one that is copied
                // below.
                const bool isCut = round > 0 && chance() % 5 == 0;
                // The 6 bytes of the header stay and at least one byte of the clips is lost. The
                // cut may fall inside a clip.
                if (isCut)
                    data.resize(6 + chance() % (data.size() - 6));
                // The division drops a clip that has come in part, and the list must do the same.
                const int whole = static_cast<int>((data.size() - 6) / sizeof(TClip));
                for (int i = 0; i < whole; ++i)
                    expected.insert(number * A_BLOCK + i + 1);
                for (int times = number > 0 && chance() % 4 == 0 ? 2 : 1; times > 0; --times)
                    send(COMMON, Kw::GetListYhd, AC_ANSWER, data);
                // The page's copy is empty during the first round and keeps all 2400 afterwards,
                // even while the list itself is being filled anew.
                EXPECT_EQ(shown.NumberOfClips(), round == 0 ? 0 : ENTRIES) << "a copy stays as it was";
            }
            ASSERT_EQ(list.NumberOfClips(), std::ssize(expected)) << round;
            // Compares the numbers alone, in ascending order, since the set is sorted.
            EXPECT_TRUE(std::ranges::equal(list.all(), expected, {}, [](const auto& one) { return one.first; }));
            if (round == 0)
                shown = list;
        }
        // By now the list has been filled twice more, with names "B" and "C", but the copy still
        // has the name from the first round.
        EXPECT_EQ(shown.GetNameClip(1), "A");
    });
}

// The panel sends its password there.
TEST_F(RecorderTest, OnlyTheMainframeTellsWhereTheRecorderIs)
{
    runModel([] {
        constexpr u32 MAINFRAME = 0x0A000001, STRANGER = 0x0A000002;
        CIPAddress::GetInstance()->SetMyMFAddress(MAINFRAME);
        // A reference into the record, so the check below sees what each message has changed.
        const auto& address = get<CRamRecCommon>(COMMON).record<TRamRecCommonEnvironment>().ipAddress;
        // The mainframe comes first and tells an address that ends in 1. The stranger then tells
        // one that ends in 2, and the 1 must stay.
        for (const u32 sender : {MAINFRAME, STRANGER}) {
            const std::array<u8, 4> told{10, 0, 0, static_cast<u8>(sender)};
            CVideoObjectMsg msg;
            msg.argumentClass = AC_ANSWER;
            msg.destination = COMMON;
            msg.kw = Kw::IpAddr;
            msg.data = told;
            msg.bfd.fromSocket = msg.bfd.actuate = true;
            msg.sender = sender;
            get<CRamRecCommon>(COMMON).ParseMessage(msg);
            EXPECT_EQ(address[3], 1);
        }
    });
}

TEST_F(RecorderTest, AKeyBelongsToTheClipBeforeIt)
{
    // The entry is zeroed first, which also ends the name, as memcpy brings no terminator. The
    // name has to be shorter than its field.
    const auto clip = [](s32 id, const char* name, s32 keyCode = 0) {
        TClip made{};
        made.id = id;
        made.keyCode = keyCode;
        made.length = id;
        std::memcpy(made.name, name, std::strlen(name));
        return made;
    };
    CRamRecCommonYhd list;
    // A key whose clip isn't there yet makes no entry.
    list.AddClip(clip(3, "early", TClip::KEY));
    EXPECT_EQ(list.NumberOfClips(), 0);
    // The key has the same number as its clip and is told apart by keyCode. It is kept with clip 3
    // and not counted, so four entries make three. Bit 0x8000 marks a still: 0x8005 is still 5.
    for (const TClip& one : {clip(3, "Goal"), clip(3, "Goal key", TClip::KEY), clip(1, "Opener"), clip(0x8005, "Goal")})
        list.AddClip(one);
    EXPECT_EQ(list.NumberOfClips(), 3);
    EXPECT_TRUE(list.GetClip(3)->key && !list.GetClip(1)->key);
    EXPECT_EQ(list.GetLastClipID(), 3);
    EXPECT_EQ(list.GetLastStillID(), 5);
    EXPECT_TRUE(list.FindName("Goal", CRamRecCommonYhd::STILLS));
    // The last argument leaves clip 3 out of the search, and the still of the same name doesn't
    // count among the clips.
    EXPECT_FALSE(list.FindName("Goal", CRamRecCommonYhd::CLIPS, 3));
    list.AddClip(clip(3, "New"));
    EXPECT_FALSE(list.GetClip(3)->key) << "the key went with its clip";
}

// After the first block the others may come in any order and more than once. Each clip has a key, often in the next block.
TEST_F(RecorderTest, TheOrderOfBlocksDoesNotMatter)
{
    runModel([] {
        constexpr int CLIPS = 40, A_BLOCK = 5;
        const CRamRecCommonYhd& list = get<CRamRecCommon>(COMMON).GetClipList();
        std::mt19937 chance(7);
        for (int round = 0; round < 50; ++round) {
            // 40 clips and their 40 keys make 80 entries, or 16 blocks of 5.
            std::vector<int> order(2 * CLIPS / A_BLOCK);
            std::iota(order.begin(), order.end(), 0);
            // Three blocks come a second time, at places that the shuffle decides.
            order.insert(order.end(), {3, 8, 11});
            // Block 0 is kept out of the shuffle, because the list begins with it.
            std::shuffle(order.begin() + 1, order.end(), chance);
            for (const int number : order) {
                std::array<TClip, A_BLOCK> clips{};
                // Even halves are clips and odd ones their keys. With 5 to a block pairs are torn
                // apart: clip 8 ends block 2 and its key begins block 3, which may well come
                // first.
                for (int half = number * A_BLOCK; auto& clip : clips) {
                    clip.id = half / 2 + 1;
                    clip.keyCode = half++ % 2 != 0 ? TClip::KEY : 0;
                    clip.audioInGroup = 3;
                }
                send(COMMON, Kw::GetListYhd, AC_ANSWER, block(number, clips));
            }
            ASSERT_EQ(list.NumberOfClips(), CLIPS) << "round " << round;
            // Every entry was sent with audioInGroup 3. The clip must keep it, while its key must
            // end up with 0.
            for (const auto& [id, entry] : list.all())
                ASSERT_TRUE(entry.clip.keyCode == 0 && entry.clip.audioInGroup == 3 && entry.key &&
                            entry.key->keyCode == TClip::KEY && entry.key->audioInGroup == 0)
                    << "round " << round << ", clip " << id;
        }
    });
}

TEST_F(RecorderTest, GroupsOfChannelsMustFitTogether)
{
    runModel([] {
        const auto& groups = get<CRamRecCommon>(COMMON).record<TRamRecCommon>().architectureGroup;
        // Six values are needed, so four can't be taken, and 3 followed by 2 is refused. A refused
        // message must leave the groups from the one before.
        for (const auto& [sent, isTaken] : {std::pair<std::vector<u8>, bool>{{3, 3, 4, 8, 16, 32}, true},
                                            {{3, 2, 4, 8, 16, 32}, false},
                                            {{1, 2, 4, 8}, false},
                                            {{1, 2, 12, 12, 48, 48}, true}}) {
            send(COMMON, Kw::ArchitectureGroup, SET, sent);
            EXPECT_EQ(std::ranges::equal(groups, sent), isTaken) << testing::PrintToString(sent);
        }
    });
}

// The file replaces the tables only when all of it has come.
TEST_F(RecorderTest, TablesComeWholeOrNotAtAll)
{
    runModel([] {
        CRamRecCommon& recorder = get<CRamRecCommon>(COMMON);
        // One mark in each table: a clip, a still, and a virtual still 2 that points to still 7.
        storeTerminated(recorder.tables().clips[4].name, "Before");
        storeTerminated(recorder.tables().stills[7].image.name, "Flag");
        recorder.tables().virtualStills[2].still = u16{7};
        CObjectFile file({"/rr_meta.bin", "RAM_REC_BIN", "BIN_OBJECT", "YSD1"});
        const std::string whole = contents("/rr_meta.bin");
        EXPECT_GT(whole.size(), 53824u);
        // Empties the tables after the file was read, so that whatever is found later must have
        // come from writing it back.
        recorder.tables() = {};
        // Writes the text as a new file and returns the result of close, since it is there that
        // the file tells whether it was taken.
        const auto write = [](std::string_view text) {
            const int opened = io::open("/rr_meta.bin", O_WRONLY | O_CREAT | O_TRUNC);
            io::write(opened, text.data(), static_cast<int>(text.size()));
            return io::close(opened);
        };
        // Cut by one byte, by half and by 16000 bytes: close must fail each time, and the name
        // must still be empty.
        for (const std::size_t length : {whole.size() - 1, whole.size() / 2, whole.size() - 16000}) {
            EXPECT_EQ(write(std::string_view(whole).substr(0, length)), ERROR);
            EXPECT_EQ(recorder.tables().clips[4].name[0], 0) << length;
        }
        EXPECT_EQ(write(whole), OK);
        EXPECT_EQ(terminatedIn(recorder.tables().clips[4].name), "Before");
        // Virtual still 2 leads to still 7, whose name is "Flag". Number 100 leads to none, which
        // gives an empty name and NONE.
        EXPECT_EQ(recorder.GetStillName(2), "Flag");
        EXPECT_EQ(recorder.GetStillName(100), "");
        EXPECT_EQ(recorder.GetKeyHWStill(100), TRamRecTables::NONE);
    });
}

// Whatever is set: what is played lies inside what is recorded, and both inside the picture.
TEST_F(RecorderTest, AreasLieInsideEachOther)
{
    runModel([] {
        // This standard sets the limits that are checked below, 720 across and 576 down.
        get<CMfEnvironment>({CD_MAINFRAME, 1}).record<TMfEnvrnmStatus>().currentStandard = static_cast<u16>(VS_625);
        std::mt19937 chance(9);
        const TRamRecChannel& channel = get<CRamRecChannel>(CHANNEL).record<TRamRecChannel>();
        constexpr u8 KEYWORDS[] = {8, 9, 10, 11, 12, 13, 20, 21};
        // The channel isn't reset between rounds, so each value meets the areas that the earlier
        // ones have left.
        for (int round = 0; round < 3000; ++round) {
            const u8 kw = KEYWORDS[chance() % std::size(KEYWORDS)];
            // From -100 to 1099, so that values fall outside the picture on both sides. They are
            // sent as 16 bits with the low byte first, negative ones in two's complement.
            const int value = static_cast<int>(chance() % 1200) - 100;
            send(CHANNEL, kw, SET, {static_cast<u8>(value), static_cast<u8>(value >> 8)});
            // Checked after each single message, for both axes. What is recorded may equal what is
            // played, but what is played may not be empty.
            for (const int axis : {0, 1})
                ASSERT_TRUE(0 <= channel.recordStart[axis] && channel.recordStart[axis] <= channel.playStart[axis] &&
                            channel.playStart[axis] < channel.playEnd[axis] &&
                            channel.playEnd[axis] <= channel.recordEnd[axis] &&
                            channel.recordEnd[axis] <= (axis == 0 ? 720 : 576))
                    << "round " << round << ", keyword " << int{kw} << " = " << value;
        }
    });
}

// What the mainframe tells after a new standard is meant for it, although the panel shows both only later.
TEST_F(RecorderTest, ANewStandardIsInForceAtOnce)
{
    runModel([] {
        auto& environment = get<CMfEnvironment>(CMfEnvironment::ADDRESS);
        const CRamRecChannel& channel = get<CRamRecChannel>(CHANNEL);
        // The position and the mark follow each standard directly, before the environment is
        // driven, so the channel has to judge them by the standard just told.
        for (const u8 standard : {0x0D, 0x0C}) {  // of 50 and 60 fields
            tell(environment, CMfEnvironment::CurrentStandard, {standard, 0}, AC_ANSWER, Tell::driven);
            send(CHANNEL, CRamRecChannel::ActiveAreaPlayOutPosX, AC_ANSWER, {100, 0});
            send(CHANNEL, CVqVtrDev::InMark, AC_ANSWER, {1, 0, 0, 1, 0x27});
        }
        CVideoObjectMsg drive;
        drive.bfd.drive = true;
        // DriveDevice does its work in portions and keeps its place in position. The loop goes on
        // until it reports that nothing is left.
        for (int position = 0; environment.DriveDevice(drive, position);) {
        }
        EXPECT_EQ(channel.record<TRamRecChannel>().playStart[0], 100);
        EXPECT_TRUE(channel.hasInMark());
    });
}

}  // namespace
