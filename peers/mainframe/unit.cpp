#include "peers/mainframe/unit.h"

#include "com/core/text.h"
#include "com/messages/video_object.h"
#include "panel/start/objects.h"

#include <algorithm>
#include <utility>

namespace peer {

// --- its object --------------------------------------------------------------------------------------------------

// The classes whose functions work on their records alone. Others reach for files, devices or the panel: of them only
// the rows count, and what their functions do stands in a table of behaviours.
static constexpr struct {
    u8 firstClass, lastClass, first, last;
} SELF_CONTAINED[] = {
    {CD_PP, CD_HALF_ME, 1, 8},
    {CD_PP, CD_HALF_ME, 0x10, 0x5F},
    {CD_AUX_BUS, CD_AUX_BUS, 1, 48},
    {CD_INPUT, CD_INPUT, 0, 0xFF},
    {CD_COLOR_BACKGROUND, CD_COLOR_BACKGROUND, 1, 3},
    {CD_AUX_CORRECTION, CD_AUX_CORRECTION, 1, 48},
    {CD_SUBSTITUTION, CD_SUBSTITUTION, 1, 15},
    {CD_VIDEO_STORE, CD_VIDEO_STORE, 1, 0x15},
    {CD_RECORDER, CD_RECORDER, 0x10, 0x15},
    {CD_VTR_EMULATION, CD_VTR_EMULATION, 1, 5},
    {CD_PBUS, CD_PBUS, 1, 1},
    {CD_DISK_RECORDER, CD_DISK_RECORDER, 1, 4},
    {CD_AUX_BUS, CD_AUX_BUS, 0x90, 0x90},
    {CD_INPUT_SCALER, CD_OUTPUT_SCALER, 0xE0, 0xE0},
};

static std::unique_ptr<CMessageTarget> makeSelfContained(TCmdDestObj address)
{
    const auto isOne = [address](const auto& some) {
        return address.cd >= some.firstClass && address.cd <= some.lastClass && address.co >= some.first &&
               address.co <= some.last;
    };
    for (const ObjectRow& row : objectTable())
        if (row.address.cd == address.cd && address.co >= row.address.co && address.co < row.address.co + row.count &&
            std::ranges::any_of(SELF_CONTAINED, isOne)) {
            std::unique_ptr<CDataBaseEntry> made(row.make(address.co - row.address.co));
            if (auto* const target = dynamic_cast<CMessageTarget*>(made.get()); target != nullptr) {
                made.release();
                return std::unique_ptr<CMessageTarget>(target);
            }
        }
    return nullptr;
}

Unit::Unit(const CMessageTarget& original)
    : name(original.GetName()), object(makeSelfContained(original.GetCmdDestObj()))
{
    const KeywordTable& keywords = original.keywordTable();
    if (object == nullptr) {
        for (const Keyword& row : keywords.rows)
            if (row.field.size != 0 && (row.special.actuate == nullptr || row.special.actuate == takesAll)) {
                Keyword& plain = plainRows.emplace_back(row);
                plain.special.check = plain.special.answer = plain.special.then = nullptr;
                plain.special.manner = static_cast<Manner>(plain.special.manner & ~told);  // who tells also takes it
            }
        plainTable = std::make_unique<KeywordTable>(keywords.records, plainRows, keywords.last, keywords.manner,
                                                    keywords.letters);
        object = std::make_unique<CMessageTarget>(*plainTable);
    }
    object->CDataBaseEntry::Init(original.GetCmdDestObj());
    object->SetName(name.c_str());
    for (const State state : {State::operational, State::application, State::environment, State::own}) {
        if (!object->record(state).empty())
            continue;  // it lies in the object itself
        Bytes& record = records[static_cast<u8>(state)];
        record.resize(keywords.records.of[static_cast<u8>(state)].size);
        object->bind(state, record);
    }
    setAllToDefaults();
}

Unit::~Unit() = default;

void Unit::setToDefault(u8 kw)
{
    CVideoObjectMsg msg;
    msg.destination = object->GetCmdDestObj();
    msg.kw = kw;
    msg.bfd.check = msg.bfd.andInit = true;
    object->CMessageTarget::ParseMessage(msg);
    news.push_back(kw);
}

void Unit::setAllToDefaults()
{
    for (int kw = 1; kw <= object->keywordTable().last; ++kw)
        setToDefault(static_cast<u8>(kw));
    if (auto* const whole = dynamic_cast<CVideoObject*>(object.get()))
        whole->CheckStateDataConsistence(true);  // as the panel does with what it fetches
    object->feedbackBits.ResetAllBits();
    others.clear();
    news = {0};
}

void Unit::reset()
{
    const auto contentsOf = [this](State state) {
        const auto record = object->record(state);
        return Bytes(record.begin(), record.end());
    };
    const Bytes application = contentsOf(State::application), environment = contentsOf(State::environment);
    setAllToDefaults();
    std::ranges::copy(application, object->record(State::application).begin());
    std::ranges::copy(environment, object->record(State::environment).begin());
}

const Keyword* Unit::plainRow(u8 kw) const
{
    const Keyword* const found = object->row(kw);
    return found != nullptr && found->field.size != 0 && found->special.actuate == nullptr ? found : nullptr;
}

// --- commands ----------------------------------------------------------------------------------------------------

// A source key sends its input as one byte, and whether it was pressed or released. An aux control panel sends the byte
// alone.
static bool isOfKey(const Keyword* row, std::span<const u8> data)
{
    return row != nullptr && row->rule.kind == Rule::input && (data.size() == 1 || (data.size() == 2 && data[1] <= 1));
}

static bool keepsSomething(const Keyword& row)
{
    return row.field.size != 0 || row.special.check != nullptr || row.special.alsoMarks[0] != 0;
}

std::string Unit::take(CVideoObjectMsg msg)
{
    const KeywordTable& keywords = object->keywordTable();
    if ((!keywords.rows.empty() || plainTable == nullptr) && msg.kw > keywords.last)
        return "there is no such keyword";
    if (msg.kw == 0 && msg.argumentClass != AC_EVENT)
        return takeRecord(msg);
    if (msg.argumentClass != AC_EVENT)
        news.push_back(msg.kw);
    if (const Keyword* const plain = plainRow(msg.kw)) {
        others.erase(msg.kw);
        return msg.hasValue() ? takeValue(*plain, msg) : std::string();
    }
    const Keyword* const row = object->row(msg.kw);
    const bool isInRecord = row != nullptr && row->special.actuate == takesAll;
    if (msg.hasValue() && !msg.isStep() && !isInRecord)
        keep(msg.kw, msg.data);
    else
        others.erase(msg.kw);
    if (row != nullptr && keepsSomething(*row))
        apply(msg);
    return {};
}

// A value has the length of its field, and what can't be is a fault of the panel.
std::string Unit::takeValue(const Keyword& row, CVideoObjectMsg msg)
{
    if (row.rule.kind == Rule::parts)
        return takePart(row, msg);
    const std::size_t indexSize = row.field.count > 1 ? 1 : 0;
    if (indexSize != 0 && (msg.data.empty() || msg.data[0] >= row.field.count))
        return "there are " + std::to_string(row.field.count) + " values";
    const u8 index = indexSize != 0 ? msg.data[0] : u8{0};
    std::span<const u8> sent = msg.data.subspan(indexSize);

    std::array<u8, 5> pressed{index};
    const bool isKey = isOfKey(&row, sent);
    if (isKey && sent.size() == 2 && sent[1] == 0)
        return {};  // it has selected the source when it was pressed
    if (isKey) {
        pressed[indexSize] = sent[0];
        msg.data = std::span(pressed).first(indexSize + row.field.size);
        sent = msg.data.subspan(indexSize);
    }
    const bool isText = row.rule.kind == Rule::text;
    const std::size_t size = !isText ? row.field.size : sent.empty() ? 1 : sent[0] + std::size_t{1};
    if (sent.size() != size && !msg.isInterpolated())
        return "its value has " + std::to_string(size) + " bytes";
    apply(msg);

    const bool isAsSent =
        std::ranges::equal(sent, object->bytes(row.field, index).first(std::min<std::size_t>(size, row.field.size)));
    if (isAsSent || msg.argumentClass != AC_SET_ABSOLUTE || row.special.then != nullptr)
        return {};
    return isKey ? "there is no such input" : "it can't have this value";
}

// One value of a record, after its number, or the whole after the number 0.
std::string Unit::takePart(const Keyword& row, CVideoObjectMsg& msg)
{
    constexpr u8 TWINS = 16;
    const auto parts = row.rule.ofRecord;
    Reader data(msg.data);
    std::size_t number = parts.size() == 1 ? 1 : data.take<u8>(), size = object->allBytes(row.field).size();
    number -= row.rule.flags != 0 && number > TWINS ? TWINS : 0;
    if (number > parts.size())
        return "there are " + std::to_string(parts.size()) + " values";
    if (number != 0)
        size = msg.isStep() ? sizeof(s16) : parts[number - 1].size;
    if (data.rest().size() != size)
        return "its value has " + std::to_string(size) + " bytes";
    apply(msg);
    return {};
}

// Smooth changes are done at once.
void Unit::apply(CVideoObjectMsg& msg)
{
    const EArgClass asked = msg.argumentClass;
    if (msg.isInterpolated())
        msg.argumentClass = msg.isStep() ? AC_INCREMENT : AC_SET_ABSOLUTE;
    msg.bfd = {.actuate = true};
    object->CMessageTarget::ParseMessage(msg);
    msg.argumentClass = asked;
    for (int kw = 1; kw <= object->keywordTable().last; ++kw)
        if (object->feedbackBits[kw] && kw != msg.kw) {
            others.erase(static_cast<u8>(kw));
            news.push_back(static_cast<u8>(kw));
        }
    object->feedbackBits.ResetAllBits();
}

std::vector<u8> Unit::takeNews() { return std::exchange(news, {}); }

// Keyword 0 carries the operational record after its length.
std::string Unit::takeRecord(const CVideoObjectMsg& msg)
{
    Bytes& record = records[static_cast<u8>(State::operational)];
    Reader data(msg.data);
    const std::size_t size = data.take<u32>();
    if (size != data.rest().size() || (!record.empty() && size != record.size()))
        return "its record has " + std::to_string(record.size()) + " bytes";
    std::copy_n(data.rest().begin(), record.size(), record.begin());
    if (plainTable == nullptr)
        others.clear();  // they stood for values of the record before
    news.push_back(0);
    return {};
}

// --- answers -----------------------------------------------------------------------------------------------------

std::vector<Bytes> Unit::answers(u8 kw, int index) const
{
    const auto other = others.find(kw);
    const Keyword* const row = object->row(kw);
    if (const Bytes& record = records[static_cast<u8>(State::operational)]; kw == 0 && !record.empty()) {
        Bytes data(sizeof(Stored<u32>) + record.size());
        Writer writer(data);
        writer.put(static_cast<u32>(record.size()));
        writer.putBytes(record);
        return {data};
    }
    if (other != others.end())
        return {other->second};
    if (row == nullptr || row->field.size == 0)
        return {};
    if (row->special.actuate == takesAll) {
        Bytes data;
        for (int i = 0; i < row->field.count; ++i)
            std::ranges::copy(object->bytes(row->field, i), std::back_inserter(data));
        return {data};
    }
    std::vector<Bytes> all;
    if (row->rule.kind == Rule::parts) {
        const auto record = object->allBytes(row->field);
        Bytes data(row->rule.ofRecord.size() > 1 ? 1 : 0);
        data.insert(data.end(), record.begin(), record.end());
        return {data};
    }
    for (int i = 0; i < row->field.count; ++i) {
        if (index >= 0 && index != i)
            continue;
        Bytes data;
        if (row->field.count > 1)
            data.push_back(static_cast<u8>(i));
        const auto field = object->bytes(row->field, i);
        const auto value = row->rule.kind == Rule::text ? field.first(textIn(field).size() + 1) : field;
        data.insert(data.end(), value.begin(), value.end());
        all.push_back(std::move(data));
    }
    return all;
}

// --- for the reader of a test ------------------------------------------------------------------------------------

static std::string describePart(const Keyword& row, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    std::string text;
    const bool isNumbered = row.rule.ofRecord.size() > 1;
    const u8 number = isNumbered ? data.take<u8>() : u8{1};
    if (isNumbered)
        text += '[' + std::to_string(number) + ']';
    char value[32];
    const bool isByte = data.rest().size() == sizeof(u8);
    if (number == 0)
        return text + " = all";
    std::snprintf(value, sizeof value, "%g", msg.isStep() ? data.take<s16>() : isByte ? data.take<u8>() : data.take<float>());
    return text + (msg.isStep() ? " by " : " = ") + value;
}

std::string Unit::describe(const CVideoObjectMsg& msg) const
{
    static constexpr const char* VERBS[] = {"?", "set", "step", "read", "answer", "set slowly", "step slowly", "event"};
    std::string text = std::string(VERBS[msg.argumentClass]) + ' ' + name + ' ' + std::to_string(msg.kw);
    const Keyword* const row = plainRow(msg.kw);
    Reader data(msg.data);
    if (row != nullptr && row->rule.kind == Rule::parts && msg.hasValue())
        return text + describePart(*row, msg);
    if (row != nullptr && row->field.count > 1 && !data.rest().empty())
        text += '[' + std::to_string(data.take<u8>()) + ']';
    if (data.rest().empty())
        return text;
    text += msg.argumentClass == AC_EVENT ? ":" : msg.isStep() ? " by" : " =";
    if (const auto key = data.rest(); isOfKey(row, key))
        return text + ' ' + std::to_string(key[0]) + (key.size() == 1 || key[1] != 0 ? " pressed" : " released");
    const bool isNumber = row != nullptr && row->rule.kind != Rule::text && data.rest().size() >= row->field.size;
    if (row != nullptr && row->rule.kind == Rule::text)
        return text + " \"" + std::string(data.takeText()) + '"';
    if (isNumber) {
        u32 bits = 0;
        const auto value = data.takeBytes(row->field.size);
        std::ranges::copy(value, reinterpret_cast<u8*>(&bits));
        const auto unused = 32 - 8 * value.size();
        text += ' ' + (row->field.isSigned || msg.isStep() ? std::to_string(static_cast<s32>(bits << unused) >> unused)
                                                           : std::to_string(bits));
    }
    for (const u8 byte : data.rest()) {
        char hex[4];
        std::snprintf(hex, sizeof hex, " %02x", byte);
        text += hex;
    }
    return text;
}

}  // namespace peer
