#include "panel/memory/macro_attachments.h"

#include "com/core/lines.h"
#include "com/core/panel.h"
#include "com/messages/command.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"

#include <algorithm>
#include <charconv>

CMaKEMemoAttachment* CMaKEMemoAttachment::GetInstance()
{
    static CMaKEMemoAttachment* const instance = new CMaKEMemoAttachment;
    return instance;
}

CMaKEMemoAttachment::CMaKEMemoAttachment()
{
    constexpr u32 BLINK_TICKS = 300;
    SetDebug(0xFFFC);
    LoadFile();
    CTickScheduler::GetInstance()->RunBlink(BLINK_TICKS, nullptr, CTickScheduler::AFTER_PERIOD,
                                            {this, &CMaKEMemoAttachment::blink});
}

// --- the table -------------------------------------------------------------------------------------------------------

static TDelegation objectOf(unsigned key) { return panelRouter().worksOn(key); }

// The keys of the key row stand for macros themselves. Only panels with a key row in each row of the panel let it serve
// something else, and then they can have macros as well.
static bool IsValidAttachButton(unsigned key)
{
    constexpr unsigned FIRST = 0x80, LAST = 0xA2, EDIT_KEYS[] = {0xAF, 0xBC, 0xBD};
    if (!isNorvexPanel())
        return key < FIRST || key > LAST;
    const unsigned inRow = key & 0xFFF, base = key & 0xF000;
    const int row = static_cast<int>(key >> 12);
    const bool isOfKeyRow =
        (inRow >= FIRST && inRow <= LAST) || std::ranges::find(EDIT_KEYS, inRow) != std::end(EDIT_KEYS);
    return !isOfKeyRow || row > 3 || (hasKeyRow(row) && objectOf(base + 0x9F).address() != CMpMaKEMemo::ADDRESS);
}

auto CMaKEMemoAttachment::find(unsigned key, const TDelegation& object) const -> const AttachmentStruct*
{
    const AttachmentStruct wanted{static_cast<u16>(key), object};
    const auto found = std::ranges::lower_bound(table, wanted, std::less());
    return found != table.end() && !(wanted < *found) ? &*found : nullptr;
}

u8 CMaKEMemoAttachment::GetAttachment(unsigned key, const TDelegation& object, When when) const
{
    const AttachmentStruct* const found = find(key, object);
    return found != nullptr ? found->macros[when] : NO_MACRO;
}

bool CMaKEMemoAttachment::InsertAttachment(unsigned key, const TDelegation& object, int macro, When when)
{
    traceFrom(
        1,
        "CMaKEMemoAttachment::InsertAttachment() : bu=%-4.4x cd=%-2.2x co=%-2.2x kw=%-2.2x lv=%-2.2x macro=%-2.2x "
        "post=%d numAtt=%d\n",
        key, object.cd, object.co, object.keyword, object.level, macro, when, static_cast<int>(table.size()));
    if (!IsValidAttachButton(key) || macro < 0 || macro >= CMaKEMemo::MACROS)
        return false;
    const AttachmentStruct wanted{static_cast<u16>(key), object};
    auto place = std::ranges::lower_bound(table, wanted, std::less());
    if (place == table.end() || wanted < *place) {
        if (table.size() == MOST)
            return false;
        place = table.insert(place, wanted);
    }
    place->macros[when] = static_cast<u8>(macro);
    SaveFile();
    return true;
}

bool CMaKEMemoAttachment::DeleteAttachment(unsigned key, const TDelegation& object, When when)
{
    traceFrom(1,
              "CMaKEMemoAttachment::DeleteAttachment() : bu=%-4.4x cd=%-2.2x co=%-2.2x kw=%-2.2x lv=%-2.2x post=%d "
              "numAtt=%d\n",
              key, object.cd, object.co, object.keyword, object.level, when, static_cast<int>(table.size()));
    const AttachmentStruct* const found = find(key, object);
    if (found == nullptr || found->macros[when] == NO_MACRO)
        return false;
    const auto place = table.begin() + (found - table.data());
    place->macros[when] = NO_MACRO;
    if (place->isEmpty())
        table.erase(place);
    SaveFile();
    return true;
}

void CMaKEMemoAttachment::ClearAllAttachments()
{
    FlashMacroButtons(false);
    table.clear();
    SaveFile();
}

// --- the file --------------------------------------------------------------------------------------------------------

static constexpr char PATH[] = "/appdisk/upk/attachbu.upk", MAGIC[] = "#BUT";

bool CMaKEMemoAttachment::SaveFile()
{
    traceFrom(1, "CMaKEMemoAttachment::SaveFile() : attachmentStructSize=%ld\n", long{sizeof(AttachmentStruct)});
    std::string file = printed("%s\nBeginHeader\nNumAttachments=%d\nVersion=1.00\nEndHeader\n#BUT CD CO KW L PR PO\n",
                               MAGIC, static_cast<int>(table.size()));
    for (const auto& [key, object, macros] : table) {
        file += printed("%04X %02X %02X %02X %d %02d %02d", key + 0u, object.cd, object.co, object.keyword,
                        object.level, macros[BEFORE], macros[AFTER]);
        file += object.option != 0 ? printed(" %d\n", object.option) : "\n";
    }
    io::mkdir(CMaKEMemo::DIRECTORY);
    const bool isWritten = io::writeWhole(PATH, file) == OK;
    FeedbackAttachments();
    return isWritten;
}

// A line of the file has up to eight numbers; the first four are hexadecimal. Those that are missing are 0.
static std::array<int, 8> numbersIn(std::string_view line)
{
    std::array<int, 8> numbers{};
    const char *at = line.data(), *const end = line.data() + line.size();
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        at = std::find_if(at, end, [](char each) { return each != ' '; });
        const auto [behind, failure] = std::from_chars(at, end, numbers[i], i < 4 ? 16 : 10);
        if (failure != std::errc())
            break;
        at = behind;
    }
    return numbers;
}

bool CMaKEMemoAttachment::LoadFile()
{
    std::string file;
    table.clear();
    if (io::readWhole(PATH, file) != OK)
        return false;
    if (!file.starts_with(MAGIC)) {
        io::printf("CMaKEMemoAttachment::LoadFile() : invalid magic number !\n");
        return false;
    }
    std::string_view rest = file;
    while (!rest.empty() && !takeLine(rest).starts_with("EndHeader")) {
    }
    while (!rest.empty() && table.size() < MOST) {
        const std::string_view line = takeLine(rest);
        if (line.empty() || !std::isxdigit(static_cast<u8>(line.front())))
            continue;
        const auto [key, cd, co, keyword, level, before, after, option] = numbersIn(line);
        const auto byte = [](int number) { return static_cast<u8>(number); };
        const auto macro = [](int number) {
            return number >= 0 && number < CMaKEMemo::MACROS ? static_cast<u8>(number) : NO_MACRO;
        };
        table.push_back({static_cast<u16>(key),
                         TDelegation{byte(cd), byte(co), byte(keyword)}.onLevel(level).withOption(option),
                         {macro(before), macro(after)}});
    }
    std::ranges::stable_sort(table, std::less());
    return true;
}

// As many as a message holds.
void CMaKEMemoAttachment::FeedbackAttachments() const
{
    constexpr std::size_t HEADS = 16, MOST_SENT = (CCommandComposer::ROOM - HEADS) / sizeof(AttachmentStruct);
    const std::size_t count = std::min(table.size(), MOST_SENT);
    CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::AttachmentSet,
                          Stored<u16>(static_cast<u16>(count)), Stored<u16>(sizeof(AttachmentStruct)),
                          std::span(reinterpret_cast<const u8*>(table.data()), count * sizeof(AttachmentStruct)));
}

// --- the keys that have macros ---------------------------------------------------------------------------------------

static int playMode() { return panelState().personal->maKEMemoAttachmentPlayMode; }
enum PlayMode { FUNCTION_ONLY, FUNCTION_AND_MACRO, MACRO_ONLY };

void CMaKEMemoAttachment::play(unsigned key, const TDelegation& object, When when)
{
    if (playMode() == FUNCTION_ONLY)
        return;
    const u8 macro = GetAttachment(key, object, when);
    traceFrom(1, "CMaKEMemoAttachment::PlayMacro() : buttonNo=0x%-4.4x macro=%d post=%d\n", key, macro, when);
    if (macro != NO_MACRO)
        CMaKEMemo::GetInstance()->Play(macro);
}

bool CMaKEMemoAttachment::replaces(unsigned key, const TDelegation& object) const
{
    return playMode() == MACRO_ONLY && find(key, object) != nullptr;
}

// Those that work now on the object for which they have one.
std::vector<unsigned> CMaKEMemoAttachment::shownKeys() const
{
    std::vector<unsigned> keys;
    for (const AttachmentStruct& each : table)
        if (objectOf(each.key) == each.object)
            keys.push_back(each.key);
    return keys;
}

void CMaKEMemoAttachment::FlashMacroButtons(bool on)
{
    if (std::exchange(isFlashing, on) == on)
        return;
    panelLamps().EndOverrides();
    flashing.clear();
    draw();
}

void CMaKEMemoAttachment::draw()
{
    if (!isFlashing)
        return;
    std::vector<unsigned> keys = shownKeys();
    if (keys == flashing)
        return;
    panelLamps().EndOverrides();
    for (const unsigned key : keys)
        panelLamps().Override(key, Fast);
    flashing = std::move(keys);
}

// For a moment they show the contrary, if the operator wants to be reminded.
void CMaKEMemoAttachment::blink(Arg, Arg, Arg)
{
    constexpr u32 TICKS = 3;
    if (isFlashing || panelState().personal->maKEMemoAttachmentBlinking == 0 || playMode() == FUNCTION_ONLY)
        return;
    for (const unsigned key : shownKeys())
        panelLamps().Override(key, panelLamps().GetLamp(key) == Dark ? Lit : Dark);
    CTickScheduler::GetInstance()->ScheduleAfter(TICKS, nullptr, {this, &CMaKEMemoAttachment::endBlink});
}

void CMaKEMemoAttachment::endBlink(Arg, Arg, Arg)
{
    if (!isFlashing)
        panelLamps().EndOverrides();
}

// --- for the shell ---------------------------------------------------------------------------------------------------

bool CMaKEMemoAttachment::OnShowState()
{
    io::printf("CMaKEMemoAttachment\n%sindex | button   cd co kw lv   pr po\n------+---------------------\n", STARS);
    int index = 0;
    for (const auto& [key, object, macros] : table)
        io::printf("%-5.5d | 0x%-4.4x   %-2.2x %-2.2x %-2.2x  %-1.1d   %-2.2d %-2.2d\n", index++, key + 0, object.cd,
                   object.co, object.keyword, object.level, macros[BEFORE], macros[AFTER]);
    io::printf("%s", STARS);
    return true;
}
