// The recorder's memory of clips and stills, which its six channels play and record. An SD mainframe tells of it in
// tables, an HD mainframe in a list.

#include "com/core/text.h"
#include "com/devices/ram_recorder.h"
#include "com/network/device_table.h"
#include "com/system/options.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/machines.h"
#include "peers/mainframe/pictures.h"

#include <algorithm>
#include <optional>

namespace peer {

namespace {

// Clips and stills share one range of numbers. The code uses this one both as the lower bound of
// the stills and as a mark that is set with | and cleared with & ~, so it has to be a single bit
// above the number of any clip.
constexpr u16 FIRST_STILL = CRamRecCommonYhd::FIRST_STILL;
constexpr int FIELDS_A_FRAME = 2, SECONDS = 120;  // that the memory has room for
constexpr TCmdDestObj COMMON = CRamRecCommon::ADDRESS;

// In place of a picture's number: there is none, or why something can't be done.
// clang-format off
enum : u16 { NONE = 0xFFFF, IS_OCCUPIED = NONE, IS_EMPTY = NONE, HAS_THAT_NAME = 0xFFFE, IS_TOO_LONG = 0xFFFD, HAS_KEY = 0xFFFB };
// clang-format on

// How a clip is played, as it was saved with it.
struct Playing {
    u8 mode, readOut, bounce;
    Stored<u16> loops;
    TBinaryTime::Bcd offset;
};
struct Picture {
    std::string name;
    int frames = 1;
    // Holds the name of the key, not its content. Without a value the picture has no key, and
    // joinOrSplit and the file's header go by that.
    std::optional<std::string> key = {};  // of a picture that was recorded with its key
    // One bit for each group, the lowest for group A: 3 means A and B, as fileOf spells them out.
    u8 audioGroups = 0;
    std::optional<Playing> playing = {};
    // Shared, so that a copy of a picture, which nearly every command makes, doesn't copy the
    // bytes of its file. While one is null, readPicture makes up a file instead.
    std::shared_ptr<const std::string> file = {}, keyFile = {};  // as they came, until the recorder changes the picture
};
// Takes a copy, so the picture in the memory stays as it is until put replaces it. A change of
// frames or key has to go through here, or readPicture would go on handing out the old file.
Picture withoutFiles(Picture picture)
{
    picture.file = picture.keyFile = nullptr;
    return picture;
}
// What a panel has asked for, and sends or fetches next.
struct Transfer {
    u16 id = 0;
    std::string name = {};
    int frames = 1;
    bool isKey = false;
};
struct Memory {
    // The map's order matters: clips come before stills, and stillBeside and fillTables rely on
    // it.
    std::map<u16, Picture> pictures{{1, {"Opener", 250, {}, 3}}, {2, {"Bumper", 75, "Bumper key"}},
                                    {3, {"Ident", 125}},         {FIRST_STILL, {"Logo"}},
                                    {FIRST_STILL + 1, {"Map"}},  {FIRST_STILL + 2, {"Portrait"}}};
    // Except on an HD mainframe the path is the same for every picture, so there a new
    // announcement takes the place of one whose file hasn't come yet.
    std::map<std::string, Transfer> announced = {};  // by the path of their file
    Transfer wanted = {};
};

// NONE is the highest number of all and would otherwise pass for a still.
bool isStill(u16 id) { return id >= FIRST_STILL && id != NONE; }

bool isHD(const Mainframe& mainframe) { return mainframe.hardware[HardwareOptions::MF_TYPE] >> 4 == DEV_NORVEX_HD; }

// Letter by letter, whatever they are: a picture is fetched by its name.
void putName(TClip& clip, std::string_view name)
{
    // The rest of the field must be zero, as tellList uses the same entry again for the key, whose
    // name may be shorter. A name that fills the field is cut there and has no zero at its end.
    std::ranges::fill(clip.name, u8{0});
    name.copy(reinterpret_cast<char*>(clip.name), sizeof clip.name);
}

// In blocks with as many entries as a datagram holds. A key follows its picture, under the same number.
void tellList(const Mainframe& mainframe)
{
    constexpr std::size_t A_MESSAGE = 12;
    std::vector<TClip> all;
    for (const auto& [id, picture] : mainframe.own<Memory>().pictures) {
        TClip clip{};
        clip.id = id;
        clip.length = picture.frames;
        clip.loop = 1;
        clip.audioInGroup = picture.audioGroups;
        putName(clip, picture.name);
        all.push_back(clip);
        if (picture.key) {
            clip.keyCode = TClip::KEY;
            putName(clip, *picture.key);
            all.push_back(clip);
        }
    }
    u16 block = 0;
    // An empty memory is told too, as one block with a count of 0. With 30 entries there are three
    // blocks, numbered 0 to 2, with 12, 12 and 6 of them.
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

void tellTables(const Mainframe& mainframe)
{
    constexpr int A_MESSAGE = 20;
    constexpr std::size_t PART = offsetof(TImage, remark);  // name, version and date
    const TRamRecTables& tables = mainframe.unit(COMMON).record<TRamRecTables>();
    // Sends a whole table, empty places included. An entry is its number with the low byte first,
    // then the start of the image, and for clips the length in frames. The images have to come by
    // reference, since their bytes are read in place.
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
    tellSome(
        CRamRecCommon::ClipInfos, TRamRecTables::CLIPS, [&](int i) -> auto& { return tables.clips[i]; }, true);
    tellSome(
        CRamRecCommon::StillInfos, TRamRecTables::STILLS, [&](int i) -> auto& { return tables.stills[i].image; },
        false);
    mainframe.tell(COMMON, CRamRecCommon::RelatedStillTable,
                   {reinterpret_cast<const u8*>(tables.virtualStills), sizeof tables.virtualStills});
}

void tellPictures(const Mainframe& mainframe) { isHD(mainframe) ? tellList(mainframe) : tellTables(mainframe); }
const Greeting pictureList(tellPictures);

// Holds nothing but references into the mainframe, so each command makes one for itself and they
// all work on the same memory. Pictures are replaced through put and remove, which also bring the
// tables, the panels and the free room up to date.
class Recorder {
public:
    explicit Recorder(Mainframe& newMainframe) : mainframe(newMainframe), pictures(newMainframe.own<Memory>().pictures)
    {
    }

    // The pointer leads into the map. It outlives changes to other pictures, but after a put under
    // the same number it shows the new content, and after a remove it is dangling. Callers copy
    // what they still need before that.
    Picture* find(u16 id)
    {
        const auto found = pictures.find(id);
        return found != pictures.end() ? &found->second : nullptr;
    }
    bool has(std::string_view name, bool asStill) const
    {
        return std::ranges::any_of(
            pictures, [&](const auto& one) { return isStill(one.first) == asStill && one.second.name == name; });
    }
    void put(u16 id, Picture picture)
    {
        pictures[id] = std::move(picture);
        tellAll();
    }
    // A channel that shows it has nothing any more, or the picture that has taken its place.
    void remove(u16 id, u16 instead = NONE)
    {
        // An unknown number does no harm here, but the channels are still looked through and the
        // panels told. The picture that takes its place has to be in the memory already, or show
        // would load a length of 0.
        pictures.erase(id);
        for (u8 co = FIRST_CHANNEL.co; co <= LAST_CHANNEL.co; ++co)
            if (const TCmdDestObj channel{CD_RECORDER, co}; shownOn(channel) == id)
                show(channel, instead);
        tellAll();
    }
    void removeSection(bool areStills)
    {
        // The numbers are gathered first, because remove erases from the map and would pull the
        // iterator from under a loop over it.
        std::vector<u16> all;
        for (const auto& [id, picture] : pictures)
            if (isStill(id) == areStills)
                all.push_back(id);
        for (const u16 id : all)
            remove(id);
    }
    // Asks about the number alone, not whether a clip is there. Place 0 counts on an HD mainframe
    // but not on an SD one, and NONE is beyond the limit of 2400.
    bool isPlaceOfClip(u16 id) const
    {
        constexpr u16 CLIPS = 2400;
        return isSD() ? id > 0 && id < TRamRecTables::CLIPS : id < CLIPS;
    }
    // A channel may be recording the one that it shows.
    u16 firstFreeClip() const
    {
        // With clips 1 to 3 in the memory this gives 4, or 5 while a channel shows the empty place
        // 4. The search has no upper end, so the result can lie beyond the last place, and move
        // asks isPlaceOfClip about it.
        u16 id = 1;
        while (pictures.contains(id) || isShown(id))
            ++id;
        return id;
    }
    bool isShown(u16 id) const
    {
        u8 co = FIRST_CHANNEL.co;
        while (co <= LAST_CHANNEL.co && shownOn({CD_RECORDER, co}) != id)
            ++co;
        return co <= LAST_CHANNEL.co;
    }
    // Goes round in a circle: after the last still comes the first, and before the first the last.
    // That works because stills are the end of the map. A still that has been deleted gives its
    // own number back, which also keeps std::prev away from an empty map.
    u16 stillBeside(u16 still, bool isNext) const
    {
        const auto first = pictures.lower_bound(FIRST_STILL), found = pictures.find(still);
        if (found == pictures.end())
            return still;
        if (isNext)
            return std::next(found) != pictures.end() ? std::next(found)->first : first->first;
        return found != first ? std::prev(found)->first : std::prev(pictures.end())->first;
    }

    // --- its channels ---

    // An SD mainframe has a clip that stands for any still. Others have the number of a still only while it is shown.
    u16 shownOn(TCmdDestObj channel) const
    {
        // The mark of stills is put back with |, since an SD mainframe's record has the number
        // without it. Adding 0 turns the stored number into a plain one, so that both branches
        // have the same type.
        const TRamRecChannel& record = mainframe.unit(channel).record<TRamRecChannel>();
        const bool hasStill = isSD() ? record.activeClip == A_STILL : isStill(record.activeStill);
        return hasStill ? record.activeStill | FIRST_STILL : record.activeClip + 0;
    }
    void choose(TCmdDestObj channel, u16 id) const
    {
        // Both numbers are set each time, as shownOn needs the two to agree. For the third still,
        // an SD mainframe gets still 2 and clip 0xFF, an HD one still FIRST_STILL + 2 and clip
        // NONE. If clip 3 follows, both get still 2 without its mark and clip 3, so the last still
        // is remembered but no longer counts as shown.
        const u16 before = mainframe.unit(channel).record<TRamRecChannel>().activeStill;
        const u16 still = static_cast<u16>((isStill(id) ? id : before) & ~FIRST_STILL);
        const u16 clip = !isStill(id) ? id : isSD() ? A_STILL : u16{NONE};
        mainframe.set(channel, CRamRecChannel::LoadStill, !isSD() && isStill(id) ? id : still);
        mainframe.set(channel, CRamRecChannel::LoadClip, clip);
    }
    void show(TCmdDestObj channel, u16 id)
    {
        // There needn't be a picture under the number: chooseClip and move show an empty place to
        // record into it, and remove shows NONE.
        const Picture* const picture = find(id);
        choose(channel, id);
        // A picture for which nothing was saved leaves the channel's settings as the one before it
        // had them.
        if (picture != nullptr && picture->playing) {
            const auto& [mode, readOut, bounce, loops, offset] = *picture->playing;
            mainframe.set(channel, CRamRecChannel::PlayMode, mode);
            mainframe.set(channel, CRamRecChannel::ReadOutPlay, readOut);
            mainframe.set(channel, CRamRecChannel::Bounce, bounce);
            mainframe.set(channel, CRamRecChannel::PlayLoopCount, loops);
            mainframe.set(channel, CRamRecChannel::PlayOffset, offset);
        }
        // Has to come after choose, because lengthShown asks the channel's record which clip it
        // shows. A still or an empty place loads with length 0.
        Machine(mainframe, channel).load(lengthShown(mainframe, channel));
    }

    // The tables lie in the object's record, so that a file can be made of them. Keys have the last places.
    void fillTables()
    {
        TRamRecTables& tables = mainframe.unit(COMMON).record<TRamRecTables>();
        // Built anew from the map each time, so that a deleted or moved picture leaves nothing
        // behind in its old place.
        tables = {};
        for (auto& still : tables.virtualStills)
            still = {TRamRecTables::NONE, TRamRecTables::NONE};
        // One beyond the last place, as the search below steps down before it looks. It goes on
        // from there for the next key, so no two keys get the same place.
        u16 keyPlace = TRamRecTables::STILLS;
        for (const auto& [id, picture] : pictures) {
            const u16 place = isStill(id) ? id - FIRST_STILL : id;
            // A picture whose number is beyond the table stays in the memory but isn't listed in
            // it.
            if (isStill(id) && place < TRamRecTables::STILLS) {
                storeTerminated(tables.stills[place].image.name, picture.name);
                tables.virtualStills[place].still = place;
                // Looks downwards for a place that no still has. If the last place is free the
                // first key goes there, and the next key one lower. At 0 the search ends without a
                // place, and the still is listed without its key. As the places are worked out
                // anew each time, a key can move when the stills change.
                while (picture.key && keyPlace > 0 && pictures.contains(--keyPlace | FIRST_STILL)) {
                }
                if (!picture.key || keyPlace == 0)
                    continue;
                storeTerminated(tables.stills[keyPlace].image.name, *picture.key);
                tables.stills[keyPlace].isKey = 1;
                tables.virtualStills[place].key = keyPlace;
            } else if (!isStill(id) && place < TRamRecTables::CLIPS) {
                storeTerminated(tables.clips[place].name, picture.name);
                tables.clipLengths[place] = static_cast<u16>(picture.frames);
            }
        }
    }

    void tellAll()
    {
        // Comes first, because tellTables sends what lies in the record, not what is in the map.
        fillTables();
        tellPictures(mainframe);
        tellRoom();
    }
    // In fields: 120 seconds of 50 make 6000. The pictures of a new memory have 250 + 75 + 125 + 3
    // = 453 frames or 906 fields, which leaves 5094. A still counts as one frame and a key as
    // nothing. More than the memory holds gives 0, not a negative room.
    int room() const
    {
        int used = 0;
        for (const auto& [id, picture] : pictures)
            used += picture.frames;
        return std::max(SECONDS * 50 - used * FIELDS_A_FRAME, 0);
    }
    void tellRoom() const
    {
        const TBinaryTime left(room());
        mainframe.change(COMMON, CRamRecCommon::FreeMemory, left.bcd());
        for (u8 co = FIRST_CHANNEL.co; co <= LAST_CHANNEL.co; ++co)
            mainframe.change({CD_RECORDER, co}, CRamRecChannel::FreeNumOfFields, left.bcd());
    }

    // Not the opposite of isHD. A mainframe of another type is told tables like an SD one, but its
    // channels number their stills as on an HD one.
    bool isSD() const { return mainframe.hardware[HardwareOptions::MF_TYPE] >> 4 == DEV_NORVEX_SD; }
    bool isHD() const { return peer::isHD(mainframe); }

private:
    static constexpr u16 A_STILL = 0xFF;  // in place of a clip

    Mainframe& mainframe;
    std::map<u16, Picture>& pictures;
};

// A still's number may come without the mark of stills.
u16 idIn(const CVideoObjectMsg& msg) { return Reader(msg.data).take<u16>(); }
// With | a number that has the mark already stays the same, where adding would spoil it.
u16 stillIn(const CVideoObjectMsg& msg) { return idIn(msg) | FIRST_STILL; }

// The low byte goes first, whatever the machine: 0x0102 becomes 02 01.
Bytes bytesOf(std::initializer_list<u16> numbers)
{
    Bytes data;
    for (const u16 number : numbers)
        data.insert(data.end(), {static_cast<u8>(number), static_cast<u8>(number >> 8)});
    return data;
}

// What a channel records and shows: a pair of them can do it with the key, or with the key alone.
enum PairMode : u8 { VIDEO, VIDEO_AND_KEY, KEY_ONLY };
// Two neighbouring channels share one mode: the first and second have entry 0, the third and
// fourth entry 1, the last two entry 2.
PairMode pairMode(Mainframe& mainframe, TCmdDestObj channel)
{
    const int pair = (channel.co - FIRST_CHANNEL.co) / 2;
    return static_cast<PairMode>(mainframe.unit(COMMON).record<TRamRecCommon>().videoKeyMode[pair]);
}

// --- commands to a channel -----------------------------------------------------------------------------------------

template <u16 (*idOf)(const CVideoObjectMsg&)>
bool load(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    // Which numbers are meant is settled in the table of commands, by idIn or stillIn. A number
    // without a picture changes nothing on the channel, unlike in chooseClip.
    Recorder recorder(mainframe);
    if (const u16 id = idOf(msg); recorder.find(id) != nullptr)
        recorder.show(msg.destination, id);
    return true;
}

// The next clip shall have this number.
bool chooseClip(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Recorder recorder(mainframe);
    // The place may well be empty, since move then records there instead of looking for another
    // one.
    if (const u16 id = idIn(msg); recorder.isPlaceOfClip(id))
        recorder.show(msg.destination, id);
    return true;
}

// Also one after the other, while the channel goes on showing its input.
bool recordStill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u16 id = stillIn(msg);
    const PairMode mode = pairMode(mainframe, msg.destination);
    Recorder recorder(mainframe);
    const Picture* const before = recorder.find(id);
    // A key alone needs a still that it can belong to.
    if (mode == KEY_ONLY && before == nullptr)
        return true;
    // With the key alone the still keeps its name and what else it has, apart from its files.
    // Otherwise a fresh picture replaces all of the old one, its key included, and is named by its
    // place, as "Still 2" for FIRST_STILL + 2.
    Picture still = mode == KEY_ONLY ? withoutFiles(*before) : Picture{"Still " + std::to_string(id - FIRST_STILL)};
    if (mode != VIDEO)
        still.key = still.name + " key";
    recorder.put(id, still);
    // Not show, which would also load the machine and disturb what the channel is doing.
    recorder.choose(msg.destination, id);
    return true;
}

// Without a still as key, the next channel records the key for as long as this one its video.
bool setStaticKey(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    // Comes first, so that the record read below has the new value already.
    mainframe.carryOut(msg);
    const auto& channel = mainframe.unit(msg.destination).record<TRamRecChannel>();
    if (channel.staticKey == 0 && msg.destination.co < LAST_CHANNEL.co)
        mainframe.set({CD_RECORDER, static_cast<u8>(msg.destination.co + 1)}, CRamRecChannel::RecordLen,
                      channel.recordLength);
    return true;
}

bool deleteStill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u16 id = stillIn(msg);
    Recorder recorder(mainframe);
    const Picture* const still = recorder.find(id);
    // In this mode only the key is deleted. The still is put back with nothing but its name, and
    // so without key and files.
    if (still != nullptr && pairMode(mainframe, msg.destination) == KEY_ONLY)
        recorder.put(id, {still->name});
    else if (still != nullptr)
        recorder.remove(id);
    return true;
}

// What lies outside the marks goes, or what lies between them.
void trim(Mainframe& mainframe, TCmdDestObj channel, bool isOutside)
{
    Recorder recorder(mainframe);
    Machine machine(mainframe, channel);
    const u16 id = recorder.shownOn(channel);
    const Picture* const clip = isStill(id) ? nullptr : recorder.find(id);
    if (clip == nullptr)
        return;
    // Marks and length are counted in fields, the picture's frames in pairs of them.
    const int length = clip->frames * FIELDS_A_FRAME, in = machine.markOf(CVqVtrDev::InMark),
              out = machine.markOf(CVqVtrDev::OutMark);
    // A mark that isn't set is -1 and stands for the start or the end of the clip. With 200 fields
    // and marks at 40 and 100 there are 60 between them: trimming the outside leaves 30 frames,
    // trimming the inside 140 fields or 70 frames.
    const int between = std::min(out < 0 ? length : out, length) - std::max(in, 0);
    const int left = isOutside ? between : length - between;
    // Marks in the wrong order, or less than a whole frame left over: the clip and its marks stay
    // as they are.
    if (between <= 0 || left < FIELDS_A_FRAME)
        return;
    // The marks were positions in the old clip and mean nothing in the shorter one.
    for (const u8 mark : {CVqVtrDev::InMark, CVqVtrDev::OutMark})
        machine.setMark(mark, -1);
    Picture trimmed = withoutFiles(*clip);
    trimmed.frames = left / FIELDS_A_FRAME;
    recorder.put(id, trimmed);
    // Loads the clip again, since the machine still has the length from before. This has to follow
    // put, from which the new length comes.
    recorder.show(channel, id);
}

// A new clip gets the number that was chosen for it, or else the first free one.
bool move(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (!msg.hasValue() || msg.data.empty())
        return true;
    const TCmdDestObj channel = msg.destination;
    const u8 motion = msg.data[0];
    Recorder recorder(mainframe);
    Machine machine(mainframe, channel);
    const u16 shown = recorder.shownOn(channel);
    // Plain recording goes into the clip that is shown, even if it has content. A new place is
    // needed when the channel shows no clip's place, or when a new clip is asked for and this
    // place is taken. An empty place that chooseClip has set is used in both cases.
    const bool isNew = !recorder.isPlaceOfClip(shown) || (motion == TAPE_RECORD_NEW && recorder.find(shown) != nullptr);
    switch (motion) {
    case TAPE_STEP_FORWARD:
    case TAPE_STEP_REVERSE:
        // A still has no frames to step through, so the same keys lead to the still beside it.
        if (isStill(shown))
            recorder.show(channel, recorder.stillBeside(shown, motion == TAPE_STEP_FORWARD));
        else
            machine.move(motion);
        return true;
    case TAPE_TRIM_OUTER:
    case TAPE_TRIM_INNER:
        trim(mainframe, channel, motion == TAPE_TRIM_OUTER);
        return true;
    case TAPE_RECORD:
    case TAPE_RECORD_NEW:
        // A channel that is recording already keeps its place, or a second command would send the
        // rest of the recording to another clip.
        if (isNew && machine.record().tmcState != TAPE_RECORD) {
            const u16 place = recorder.firstFreeClip();
            if (!recorder.isPlaceOfClip(place))
                return true;  // all are taken
            recorder.show(channel, place);
        }
        // The place is settled now, and the machine starts recording like any other motion.
        [[fallthrough]];
    default:
        machine.move(motion);
        return true;
    }
}

bool leaveLoop(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u8 where = mainframe.unit(msg.destination).record<TRamRecChannel>().breakOutPreselect;
    // No way out of the loop has been chosen, so nothing is done and nothing is answered.
    if (where == 0)
        return true;
    Machine(mainframe, msg.destination).leaveLoop(where);
    mainframe.tell(msg.destination, msg.kw, {&where, 1});
    return true;
}

// Whoever loads the clip again plays it in the same way.
bool savePlaying(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const TRamRecChannel& channel = mainframe.unit(msg.destination).record<TRamRecChannel>();
    Recorder recorder(mainframe);
    // Written straight into the picture, without put: neither the list nor the room depends on it,
    // and the files stay valid. The values are in the order of Playing, from which show takes them
    // again.
    if (Picture* const picture = recorder.find(recorder.shownOn(msg.destination)); picture != nullptr)
        picture->playing = {channel.playMode, channel.readOutPlay, channel.bounce, channel.playLoopCount,
                            channel.playOffset};
    return confirm(mainframe, msg);
}

// --- commands to the recorder --------------------------------------------------------------------------------------

bool deleteClip(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Recorder(mainframe).remove(idIn(msg));
    return true;
}

bool deleteSection(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 CLIPS = CRamRecCommon::CLIPS_SECTION, STILLS = CRamRecCommon::STILLS_SECTION;
    // One bit for each section, so a single command can clear both.
    const u8 sections = Reader(msg.data).take<u8>();
    for (const u8 section : {CLIPS, STILLS})
        if ((sections & section) != 0)
            Recorder(mainframe).removeSection(section == STILLS);
    return true;
}

// A picture always has a name.
bool rename(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    // Skips the number, which idIn or stillIn reads below with a reader of its own, to get to the
    // text.
    data.take<u16>();
    const std::string_view name = data.takeText();
    Recorder recorder(mainframe);
    const u16 id = msg.kw == CRamRecCommon::RenameStill ? stillIn(msg) : idIn(msg);
    if (const Picture* const named = recorder.find(id); named != nullptr && !name.empty()) {
        // The copy keeps the files, as only the name is different.
        Picture renamed = *named;
        renamed.name = name;
        recorder.put(id, renamed);
    }
    return true;
}

// From a place to another one. The answer says what has become of it.
bool moveImage(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u16 from = data.take<u16>(), to = data.take<u16>();
    const bool overwrites = data.take<u8>() != 0;
    Recorder recorder(mainframe);
    const Picture* const moved = recorder.find(from);
    if (moved == nullptr || from == to)
        return true;
    const bool changesKind = isStill(from) != isStill(to);
    // The first reason that applies is the one that is told. A clip of several frames can't become
    // a still. The name matters only on the way to the other kind: within its own kind the picture
    // would be found itself and refused.
    const u16 refusal = changesKind && isStill(to) && moved->frames > 1         ? IS_TOO_LONG
                        : changesKind && recorder.has(moved->name, isStill(to)) ? HAS_THAT_NAME
                        : !overwrites && recorder.find(to) != nullptr           ? IS_OCCUPIED
                                                                                : 0;
    if (refusal == 0) {
        const Picture picture = *moved;
        // Put before remove, so that channels which showed the old place find the picture at its
        // new one and load it with its right length.
        recorder.put(to, picture);
        recorder.remove(from, to);
    }
    mainframe.tell(COMMON, msg.kw, bytesOf({from, refusal != 0 ? refusal : to}));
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
    const Picture *const picture = recorder.find(from), *const other = recorder.find(to);
    // To split, the picture must have a key; to join, it must not have one yet. Otherwise there
    // isn't even an answer.
    if (picture == nullptr || from == to || picture->key.has_value() != splits)
        return true;
    // Splitting needs a free place or leave to overwrite it. Joining needs a picture there, and
    // one without a key of its own.
    const u16 refusal = splits             ? other != nullptr && !overwrites ? IS_OCCUPIED : 0
                        : other == nullptr ? IS_EMPTY
                        : other->key       ? HAS_KEY
                                           : 0;
    if (refusal == 0) {
        Picture changed = withoutFiles(*picture);
        // Copied before the put below, which overwrites the picture that the key's name comes
        // from. Splitting "Bumper" into place 4 leaves 2 without a key, and makes 4 "Bumper key"
        // with the same 75 frames.
        const Picture key{splits ? *picture->key : "", picture->frames};
        // The other picture's name is read while it still exists, since joining removes it further
        // down.
        changed.key = splits ? std::nullopt : std::optional(other->name);
        recorder.put(from, changed);
        splits ? recorder.put(to, key) : recorder.remove(to);
    }
    Bytes answer = bytesOf({from, refusal != 0 ? refusal : to});
    answer.insert(answer.begin(), splits);
    mainframe.tell(COMMON, msg.kw, answer);
    return true;
}

// --- files ---------------------------------------------------------------------------------------------------------

constexpr std::string_view PASSAGE = "/pix/ramrec", END = ".Quelto", KEY_END = "__K";

// On an HD mainframe the file of a picture has its name.
std::string pathOf(const Recorder& recorder, const Transfer& transfer)
{
    // A clip and a still may have the same name, so their directories keep the paths apart, as in
    // "/clips/Opener.Quelto".
    const std::string directory = isStill(transfer.id) ? "/stills/" : "/clips/";
    return recorder.isHD() ? directory + transfer.name + std::string(END) : std::string(PASSAGE);
}

// The recorder takes a picture that a panel announces, or says why not. The key of a still is announced with the still's
// number.
bool announce(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const bool asStill = msg.kw == CRamRecCommon::PixTransferWriteStill;
    const auto field = data.takeBytes(sizeof TImage::name);
    Recorder recorder(mainframe);
    // The order of reading is that of the message: the name, then the frames, which only a clip
    // has.
    Transfer transfer{.name = std::string(terminatedIn(field)), .frames = asStill ? 1 : data.take<u16>()};
    // A clip for an SD mainframe comes without a number and the recorder picks one. Nothing may be
    // taken from the message in that case, or the flag after it would be misread.
    transfer.id = !asStill && recorder.isSD() ? recorder.firstFreeClip() : data.take<u16>();
    // Kept before the mark is added, so that the panel gets a still's number back in the form it
    // sent.
    const u16 answered = transfer.id;
    transfer.id |= asStill ? FIRST_STILL : 0;
    const bool overwrites = data.take<u8>() != 0 || recorder.isSD();
    const Picture* const before = recorder.find(transfer.id);
    // On an SD mainframe the name alone tells a key from a still. takePicture then adds it to the
    // still under this number.
    transfer.isKey = recorder.isSD() && asStill && transfer.name.ends_with(KEY_END);
    // A picture may be replaced by one of the same name in the same place; the name is refused
    // only if it belongs to another one of its kind.
    const bool isTaken = recorder.has(transfer.name, asStill) && !(before != nullptr && before->name == transfer.name);
    const u16 refusal = isTaken ? HAS_THAT_NAME : before != nullptr && !overwrites ? IS_OCCUPIED : 0;
    // Nothing is in the memory yet. The picture arrives with its file in takePicture, which finds
    // it by this path.
    if (refusal == 0)
        mainframe.own<Memory>().announced[pathOf(recorder, transfer)] = transfer;
    Bytes answer(field.begin(), field.end());
    const u16 outcome = refusal != 0 ? refusal : answered;
    const Bytes told = asStill ? bytesOf({outcome}) : bytesOf({static_cast<u16>(transfer.frames), outcome});
    answer.insert(answer.end(), told.begin(), told.end());
    mainframe.tell(COMMON, msg.kw, answer);
    return true;
}

// The next file that a panel of an SD mainframe fetches is this picture, or its key.
bool want(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const bool isOfStill = msg.kw == CRamRecCommon::PixTransferReadStill;
    const u16 id = data.take<u16>();
    // The path of the file doesn't say which picture is meant, so it is remembered here until
    // readPicture is asked. For a still, a 0 after the number means its key.
    mainframe.own<Memory>().wanted = {.id = isOfStill ? u16(id | FIRST_STILL) : id,
                                      .isKey = isOfStill && data.take<Stored<s32>>() == 0};
    return true;
}

// A recorded picture becomes a file with a short piece in place of each frame.
std::string fileOf(u16 id, const Picture& picture, bool isKey)
{
    constexpr std::size_t A_FRAME = 512;
    // For "Bumper" this gives "numframes=75 standard=1080x50i ID=2 kNumframes=75". takePicture
    // looks for the last of these words, so a picture that is fetched and sent back keeps having a
    // key.
    std::string text = "numframes=" + std::to_string(picture.frames) +
                       " standard=1080x50i ID=" + std::to_string(isStill(id) ? id - FIRST_STILL : id);
    text += picture.key ? " kNumframes=" + std::to_string(picture.frames) : "";
    for (int group = 0; group < 4; ++group)
        if ((picture.audioGroups >> group & 1) != 0)
            text += std::string(" a") + static_cast<char>('A' + group) + "Group";
    std::string file = "device:VQ70\r\nREZODARIV_MF\r\nBIN_PIX";
    // The zeros are added as characters, since a literal would end at the first one.
    file += std::string(5, '\0') + text + '\0';
    // The filling depends on frame, number and key, so neighbouring frames differ, and so do a
    // picture and its key: frame 1 of clip 2 is filled with 9, and that of its key with 10.
    for (int frame = 0; frame < picture.frames; ++frame)
        file += std::string(A_FRAME, static_cast<char>(frame * 7 + id + isKey));
    return file;
}

// --- panels --------------------------------------------------------------------------------------------------------

void switchOn(Mainframe& mainframe)
{
    constexpr u16 OPENER = 1;
    Recorder recorder(mainframe);
    // Not tellAll, which would send the whole list as well. The tables have to be filled before a
    // greeting can tell them.
    recorder.fillTables();
    recorder.tellRoom();
    auto& itsAddress = mainframe.unit(COMMON).record<TRamRecCommonEnvironment>().ipAddress;
    std::memcpy(itsAddress, &mainframe.address, sizeof mainframe.address);  // it is reached there as well
    for (u8 co = FIRST_CHANNEL.co; co <= LAST_CHANNEL.co; ++co)
        recorder.show({CD_RECORDER, co}, OPENER);
}
const Beginning loadedRecorder(switchOn);

// Some functions serve two commands: rename, announce and want look at the message's keyword to
// see whether a clip or a still is meant, so a new row for one of them needs a look inside it.
constexpr Behaviour rows[] = {
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::LoadClip, load<idIn>},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::LoadStill, load<stillIn>},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::RecordClip, chooseClip},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::RecordStill, recordStill},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::StaticKey, setStaticKey},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::StillDelete, deleteStill},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::BreakOut, leaveLoop},
    {FIRST_CHANNEL, LAST_CHANNEL, CRamRecChannel::SavePlayPosition, savePlaying},
    {FIRST_CHANNEL, LAST_CHANNEL, CVqVtrDev::TapeMotion, move},
    {COMMON, COMMON, CRamRecCommon::ClipDelete, deleteClip},
    {COMMON, COMMON, CRamRecCommon::DeleteSection, deleteSection},
    {COMMON, COMMON, CRamRecCommon::RenameClip, rename},
    {COMMON, COMMON, CRamRecCommon::RenameStill, rename},
    {COMMON, COMMON, CRamRecCommon::PixTransferWriteClip, announce},
    {COMMON, COMMON, CRamRecCommon::PixTransferWriteStill, announce},
    {COMMON, COMMON, CRamRecCommon::PixTransferReadClip, want},
    {COMMON, COMMON, CRamRecCommon::PixTransferReadStill, want},
    {COMMON, COMMON, CRamRecCommon::MoveImage, moveImage},
    {COMMON, COMMON, CRamRecCommon::JoinSplitKey, joinOrSplit},
};
const Behaviours recorder(rows);

}  // namespace

std::string readPicture(Mainframe& mainframe, const std::string& path)
{
    const Memory& memory = mainframe.own<Memory>();
    // Through the common path the picture is the one that want has noted. Otherwise the path has
    // the name in it, and a key can't be asked for.
    const bool isPassage = path == PASSAGE, isKey = isPassage && memory.wanted.isKey;
    for (const auto& [id, picture] : memory.pictures) {
        if (isPassage ? id != memory.wanted.id : path != pathOf(Recorder(mainframe), {id, picture.name}))
            continue;
        const auto& file = isKey ? picture.keyFile : picture.file;
        // A picture that came as a file goes out unchanged, byte for byte. One that was recorded
        // or altered here gets a made-up file.
        return file ? *file : fileOf(id, picture, isKey);
    }
    return "";
}

bool takePicture(Mainframe& mainframe, const std::string& path, const std::string& file)
{
    // Taken out of the map, so one announcement admits one file. A file that nobody has announced
    // is turned away.
    const auto found = mainframe.own<Memory>().announced.extract(path);
    if (!found)
        return false;
    // The function holds its own copies of the transfer and the file, so it doesn't depend on what
    // the caller passed still being there when it runs. The picture then shares that copy of the
    // file.
    mainframe.after(0, [&mainframe, transfer = found.mapped(), file = std::make_shared<const std::string>(file)] {
        Recorder recorder(mainframe);
        Picture picture{.name = transfer.name, .frames = std::max(transfer.frames, 1), .file = file};
        // A key joins the still that is already there and leaves its name and file alone. If there
        // is none, it is stored as a picture of its own.
        if (transfer.isKey && recorder.find(transfer.id) != nullptr) {
            picture = *recorder.find(transfer.id);
            picture.key = transfer.name;
            picture.keyFile = file;
        } else if (file->find("kNumframes") < 1024) {
            // The word stands near the start of a file that includes a key. If it is missing, find
            // gives npos, which is far above 1024, so no key is assumed.
            picture.key = transfer.name + " key";
        }
        recorder.put(transfer.id, picture);
    });
    return true;
}

int lengthShown(Mainframe& mainframe, TCmdDestObj channel)
{
    Recorder recorder(mainframe);
    // In fields, so "Opener" with its 250 frames gives 500. Stills and empty places have no length
    // to play.
    const u16 id = recorder.shownOn(channel);
    const Picture* const clip = isStill(id) ? nullptr : recorder.find(id);
    return clip != nullptr ? clip->frames * FIELDS_A_FRAME : 0;
}

int roomToRecord(Mainframe& mainframe) { return Recorder(mainframe).room(); }

// What was there already stays, with the new part in it.
int keepRecorded(Mainframe& mainframe, TCmdDestObj channel, int fields)
{
    // Other machines have no clips in this memory, so their length goes back as it came.
    if (channel.cd != CD_RECORDER || channel.co < FIRST_CHANNEL.co)
        return fields;
    Recorder recorder(mainframe);
    const u16 id = recorder.shownOn(channel);
    const Picture* const before = recorder.find(id);
    // Recording 60 frames into a clip of 250 leaves it at 250, while 300 frames make it longer. An
    // odd field at the end is dropped.
    const int frames = std::max(before != nullptr ? before->frames : 0, fields / FIELDS_A_FRAME);
    // Less than one frame into an empty place leaves no clip behind.
    if (frames == 0)
        return 0;
    Picture clip = before != nullptr ? withoutFiles(*before) : Picture{"Clip " + std::to_string(id)};
    clip.frames = frames;
    // The groups that the channel records now replace those the clip had before.
    clip.audioGroups = mainframe.unit(channel).record<TRamRecChannel>().audioRecordEnable;
    if (pairMode(mainframe, channel) != VIDEO)
        clip.key = clip.name + " key";
    recorder.put(id, clip);
    // The length of the whole clip, which can be more than what was just recorded.
    return frames * FIELDS_A_FRAME;
}

}  // namespace peer
