// The recorder's memory of clips and stills, which its six channels play and record. An SD mainframe tells of it in
// tables, an HD mainframe in a list.

#include "com/core/text.h"
#include "com/devices/ram_recorder.h"
#include "com/network/device_table.h"
#include "com/system/options.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/machines.h"

#include <algorithm>
#include <optional>

namespace peer {

namespace {

constexpr u16 FIRST_STILL = CRamRecCommonYhd::FIRST_STILL, NOWHERE = 0xFFFF;
constexpr int FIELDS_A_FRAME = 2, SECONDS = 120;  // that the memory has room for
constexpr TCmdDestObj COMMON = CRamRecCommon::ADDRESS;

struct Picture {
    std::string name;
    int frames = 1;
    std::optional<std::string> key = {};  // of a picture that was recorded with its key
};
struct Memory {
    std::map<u16, Picture> pictures{{1, {"Opener", 250}},
                                    {2, {"Bumper", 75, "Bumper key"}},
                                    {3, {"Ident", 125}},
                                    {FIRST_STILL, {"Logo"}},
                                    {FIRST_STILL + 1, {"Map"}},
                                    {FIRST_STILL + 2, {"Portrait"}}};
};

bool isStill(u16 id) { return id >= FIRST_STILL; }

class Recorder {
public:
    explicit Recorder(Mainframe& newMainframe) : mainframe(newMainframe), pictures(newMainframe.own<Memory>().pictures)
    {
    }

    Picture* find(u16 id)
    {
        const auto found = pictures.find(id);
        return found != pictures.end() ? &found->second : nullptr;
    }
    void put(u16 id, Picture picture)
    {
        pictures[id] = std::move(picture);
        tellAll();
    }
    void remove(u16 id)
    {
        pictures.erase(id);
        tellAll();
    }
    void removeSection(bool areStills, bool areClips)
    {
        std::erase_if(pictures, [=](const auto& one) { return isStill(one.first) ? areStills : areClips; });
        tellAll();
    }
    u16 firstFreeClip() const
    {
        u16 id = 1;
        while (pictures.contains(id))
            ++id;
        return id;
    }

    // The tables lie in the object's record, so that a file can be made of them.
    void fillTables()
    {
        TRamRecTables& tables = mainframe.unit(COMMON).record<TRamRecTables>();
        tables = {};
        for (auto& still : tables.virtualStills)
            still = {TRamRecTables::NONE, TRamRecTables::NONE};
        for (const auto& [id, picture] : pictures) {
            const u16 place = isStill(id) ? id - FIRST_STILL : id;
            if (isStill(id) && place < TRamRecTables::STILLS) {
                storeTerminated(tables.stills[place].image.name, picture.name);
                tables.virtualStills[place].still = place;
            } else if (!isStill(id) && place < TRamRecTables::CLIPS) {
                storeTerminated(tables.clips[place].name, picture.name);
                tables.clipLengths[place] = static_cast<u16>(picture.frames);
            }
        }
    }

    void tellAll()
    {
        fillTables();
        hasList() ? tellList() : tellTables();
        int used = 0;
        for (const auto& [id, picture] : pictures)
            used += picture.frames;
        const TBinaryTime left(std::max(SECONDS * 50 - used * FIELDS_A_FRAME, 0));
        mainframe.tell(COMMON, CRamRecCommon::FreeMemory, left.bcd());
        for (u8 co = FIRST_CHANNEL.co; co <= LAST_CHANNEL.co; ++co)
            mainframe.tell({CD_RECORDER, co}, CRamRecChannel::FreeNumOfFields, left.bcd());
    }

private:
    bool hasList() const { return mainframe.hardware[HardwareOptions::MF_TYPE] >> 4 == DEV_NORVEX_HD; }

    void tellTables()
    {
        constexpr int A_MESSAGE = 20;
        constexpr std::size_t PART = offsetof(TImage, remark);  // name, version and date
        const TRamRecTables& tables = mainframe.unit(COMMON).record<TRamRecTables>();
        const auto tellSome = [&](u8 kw, int count, auto imageAt, bool withLength) {
            for (int first = 0; first < count; first += A_MESSAGE) {
                Bytes data;
                for (int i = first; i < std::min(first + A_MESSAGE, count); ++i) {
                    const auto* const image = reinterpret_cast<const u8*>(&imageAt(i));
                    data.insert(data.end(), {static_cast<u8>(i), static_cast<u8>(i >> 8)});
                    data.insert(data.end(), image, image + PART);
                    if (const int length = withLength ? tables.clipLengths[i] + 0 : 0; withLength)
                        data.insert(data.end(), {static_cast<u8>(length), static_cast<u8>(length >> 8)});
                }
                mainframe.tell(COMMON, kw, data);
            }
        };
        tellSome(CRamRecCommon::ClipInfos, TRamRecTables::CLIPS, [&](int i) -> auto& { return tables.clips[i]; }, true);
        tellSome(CRamRecCommon::StillInfos, TRamRecTables::STILLS,
                 [&](int i) -> auto& { return tables.stills[i].image; }, false);
        mainframe.tell(COMMON, CRamRecCommon::RelatedStillTable,
                       {reinterpret_cast<const u8*>(tables.virtualStills), sizeof tables.virtualStills});
    }

    // In blocks with as many entries as a datagram holds. A key follows its picture, under the same number.
    void tellList()
    {
        constexpr std::size_t A_MESSAGE = 12;
        std::vector<TClip> all;
        for (const auto& [id, picture] : pictures) {
            TClip clip{};
            clip.id = id;
            clip.length = picture.frames;
            clip.loop = 1;
            storeTerminated(clip.name, picture.name);
            all.push_back(clip);
            if (picture.key) {
                clip.keyCode = TClip::KEY;
                storeTerminated(clip.name, *picture.key);
                all.push_back(clip);
            }
        }
        u16 block = 0;
        for (std::size_t first = 0; first == 0 || first < all.size(); first += A_MESSAGE) {
            const auto some = std::span(all).subspan(first, std::min(A_MESSAGE, all.size() - first));
            Bytes data(sizeof block + sizeof(s32) + some.size_bytes());
            Writer writer(data);
            writer.put(block++);
            writer.put(Stored<s32>(static_cast<s32>(some.size())));
            writer.putBytes({reinterpret_cast<const u8*>(some.data()), some.size_bytes()});
            mainframe.tell(COMMON, CRamRecCommon::GetListYhd, data);
        }
    }

    Mainframe& mainframe;
    std::map<u16, Picture>& pictures;
};

// A still's number may come without the mark of stills.
u16 idIn(const CVideoObjectMsg& msg) { return Reader(msg.data).take<u16>(); }
u16 stillIn(const CVideoObjectMsg& msg) { return idIn(msg) | FIRST_STILL; }

Bytes bytesOf(std::initializer_list<u16> numbers)
{
    Bytes data;
    for (const u16 number : numbers)
        data.insert(data.end(), {static_cast<u8>(number), static_cast<u8>(number >> 8)});
    return data;
}

// --- commands to a channel -----------------------------------------------------------------------------------------

bool loadClip(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Picture* const clip = Recorder(mainframe).find(idIn(msg));
    if (clip == nullptr)
        return true;
    mainframe.carryOut(msg);
    Machine(mainframe, msg.destination).load(clip->frames * FIELDS_A_FRAME);
    return true;
}

bool loadStill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (Recorder(mainframe).find(stillIn(msg)) == nullptr)
        return true;
    mainframe.carryOut(msg);
    Machine(mainframe, msg.destination).load(0);
    return true;
}

bool recordStill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u16 id = stillIn(msg);
    Recorder(mainframe).put(id, {"Still " + std::to_string(id - FIRST_STILL + 1)});
    return false;
}

bool deleteStill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Recorder(mainframe).remove(stillIn(msg));
    return true;
}

// --- commands to the recorder --------------------------------------------------------------------------------------

bool deleteClip(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Recorder(mainframe).remove(idIn(msg));
    return true;
}

bool deleteSection(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum : u8 { CLIPS = 1, STILLS = 2 };
    const u8 sections = Reader(msg.data).take<u8>();
    Recorder(mainframe).removeSection((sections & STILLS) != 0, (sections & CLIPS) != 0);
    return true;
}

bool rename(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    data.take<u16>();
    Recorder recorder(mainframe);
    const u16 id = msg.kw == CRamRecCommon::RenameStill ? stillIn(msg) : idIn(msg);
    if (const Picture* const named = recorder.find(id); named != nullptr && !data.rest().empty()) {
        Picture renamed = *named;
        renamed.name = data.takeText();
        recorder.put(id, renamed);
    }
    return true;
}

// From a place to another one. What is there already stays unless it shall be overwritten, and the answer says so.
bool move(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u16 from = data.take<u16>(), to = data.take<u16>();
    const bool overwrites = data.take<u8>() != 0;
    Recorder recorder(mainframe);
    const Picture* const moved = recorder.find(from);
    const bool isFree = overwrites || recorder.find(to) == nullptr;
    if (moved != nullptr && isFree) {
        const Picture picture = *moved;
        recorder.remove(from);
        recorder.put(to, picture);
    }
    const u16 target = moved != nullptr && isFree ? to : NOWHERE;
    mainframe.tell(COMMON, msg.kw, bytesOf({from, target}));
    return true;
}

// A key becomes a picture of its own, or a picture the key of another one.
bool joinOrSplit(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const bool splits = data.take<u8>() != 0;
    const u16 from = data.take<u16>(), to = data.take<u16>();
    const bool overwrites = data.take<u8>() != 0;
    Recorder recorder(mainframe);
    Picture* const picture = recorder.find(from);
    Picture* const other = recorder.find(to);
    const bool isDone = picture != nullptr && (splits ? picture->key && (overwrites || other == nullptr)
                                                      : other != nullptr && other != picture);
    if (isDone && splits) {
        const Picture key{*std::exchange(picture->key, {}), picture->frames};
        recorder.put(to, key);
    } else if (isDone) {
        picture->key = other->name;
        recorder.remove(to);
    }
    const u16 target = isDone ? to : NOWHERE;
    Bytes answer = bytesOf({from, target});
    answer.insert(answer.begin(), splits);
    mainframe.tell(COMMON, msg.kw, answer);
    return true;
}

// --- panels --------------------------------------------------------------------------------------------------------

bool fillTables(Mainframe& mainframe, const CVideoObjectMsg&)
{
    Recorder(mainframe).fillTables();
    return false;
}

bool tellPanel(Mainframe& mainframe, const CVideoObjectMsg&)
{
    Recorder(mainframe).tellAll();
    return false;
}

constexpr Behaviour rows[] = {
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::LoadClip, loadClip},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::LoadStill, loadStill},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::RecordStill, recordStill},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::StillDelete, deleteStill},
    {COMMON, COMMON, CRamRecCommon::ClipDelete, deleteClip},
    {COMMON, COMMON, CRamRecCommon::DeleteSection, deleteSection},
    {COMMON, COMMON, CRamRecCommon::RenameClip, rename},
    {COMMON, COMMON, CRamRecCommon::RenameStill, rename},
    {COMMON, COMMON, CRamRecCommon::MoveImage, move},
    {COMMON, COMMON, CRamRecCommon::JoinSplitKey, joinOrSplit},
    {PANEL_ATTACHED, PANEL_ATTACHED, PANEL_COMES, fillTables},
    {PANEL_ATTACHED, PANEL_ATTACHED, NORMAL_OPERATION, tellPanel},
};
const Behaviours recorder(rows);

}  // namespace

void keepRecorded(Mainframe& mainframe, TCmdDestObj channel, int fields)
{
    if (channel.cd != CD_RECORDER || channel.co < FIRST_CHANNEL.co || fields < FIELDS_A_FRAME)
        return;
    Recorder recorder(mainframe);
    const u16 chosen = mainframe.unit(channel).record<TRamRecChannel>().activeClip;
    const u16 id = chosen != 0 && chosen < TRamRecTables::CLIPS ? chosen : recorder.firstFreeClip();
    const Picture* const before = recorder.find(id);
    const std::string name = before != nullptr ? before->name : "Clip " + std::to_string(id);
    recorder.put(id, {name, fields / FIELDS_A_FRAME});
}

}  // namespace peer
