#include "peers/mainframe/unit.h"

#include "com/messages/video_object.h"
#include "com/settings/application_text.h"
#include "com/system/diagnosis.h"
#include "com/system/system.h"
#include "panel/start/objects.h"

#include <algorithm>
#include <utility>

namespace peer {

// --- its object --------------------------------------------------------------------------------------------------

// What devices tell of themselves isn't the mainframe's to keep, and neither is what panels do for each other.
static bool isOfMainframe(const CMessageTarget& original)
{
    const TCmdDestObj address = original.GetCmdDestObj();
    return !original.isOfPanel() && address.cd != CD_SIDE_PANEL && address.cd != CD_STORE &&
           (address.cd != CD_SYSTEM || address == CDiagnoseBase::OF_MAINFRAME) &&
           dynamic_cast<const CVideoObject*>(&original) != nullptr;
}

static std::unique_ptr<CMessageTarget> makeObject(const CMessageTarget& original)
{
    const TCmdDestObj address = original.GetCmdDestObj();
    for (const ObjectRow& row : objectTable())
        if (isOfMainframe(original) && row.address.cd == address.cd && address.co >= row.address.co &&
            address.co < row.address.co + row.count)
            return std::unique_ptr<CMessageTarget>(
                dynamic_cast<CMessageTarget*>(row.make(address.co - row.address.co)));
    // The panels' system is one of a kind. They have it from the mainframe how keys and memories are worked.
    using S = TSystemEnvironment;
    static constexpr Keyword OF_SYSTEM[] = {
        {CSystem::SetAmericanizedKey, AT(S, americanizedKey), onOff},
        {CSystem::SetAmericanizedTMem, AT(S, americanizedTMem), onOff},
    };
    static constexpr KeywordTable system(records<S>(), OF_SYSTEM, 0xFF, usual, byRecord), nothing({}, {}, 0xFF);
    return std::make_unique<CMessageTarget>(address == CSystem::ADDRESS ? system : nothing);
}

Unit::Unit(const CMessageTarget& original, std::span<u8> applicationSettings)
    : name(original.GetName()), object(makeObject(original)), settings(applicationSettings)
{
    object->CDataBaseEntry::Init(original.GetCmdDestObj());
    object->SetName(name.c_str());
    if (auto* const whole = dynamic_cast<CVideoObject*>(object.get()); whole != nullptr && !applicationSettings.empty())
        whole->bindIn(applicationSettings);
    for (const State state : {State::operational, State::application, State::environment, State::own}) {
        if (!object->record(state).empty())
            continue;  // it lies in the object itself
        Bytes& record = records[static_cast<u8>(state)];
        record.resize(original.keywordTable().records.of[static_cast<u8>(state)].size);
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
    news.push_back({kw, {}});
}

void Unit::setAllToDefaults()
{
    auto* const whole = dynamic_cast<CVideoObject*>(object.get());
    if (whole != nullptr)
        whole->InitEnvironmentSettings();
    for (int kw = 1; kw <= object->keywordTable().last; ++kw)
        if (const Keyword* const row = object->row(static_cast<u8>(kw));
            row != nullptr && (row->field.size == 0 || row->field.state != State::environment))
            setToDefault(static_cast<u8>(kw));
    if (whole != nullptr)
        whole->CheckStateDataConsistence(true);  // as the panel does with what it fetches
    object->feedbackBits.ResetAllBits();
    news = {{0, {}}};
}

void Unit::reset()
{
    const auto contentsOf = [this](State state) {
        const auto record = object->record(state);
        return Bytes(record.begin(), record.end());
    };
    const Bytes application = contentsOf(State::application), environment = contentsOf(State::environment);
    std::ranges::fill(object->record(State::operational), u8{0});  // some values have no row of their own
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

// What a class applies by a function of its own may be a part of a value, or less. The panels are told it as it came, and
// do the same.
static bool isToldAsItCame(const Keyword& row, const CVideoObjectMsg& msg)
{
    return row.special.actuate != nullptr && row.special.actuate != takesAll && msg.hasValue() && !msg.isStep();
}

std::string Unit::take(const CVideoObjectMsg& msg)
{
    if (msg.kw > object->keywordTable().last)
        return "there is no such keyword";
    if (msg.kw == 0 && msg.argumentClass != AC_EVENT)
        return takeRecord(msg);
    if (const Keyword* const plain = plainRow(msg.kw); plain != nullptr && msg.hasValue()) {
        news.push_back({msg.kw, {}});
        return takeValue(*plain, msg);
    }
    const Keyword* const row = object->row(msg.kw);
    const bool isTaken = row != nullptr && apply(msg);
    if (isTaken && isToldAsItCame(*row, msg))
        news.push_back({msg.kw, {msg.data.begin(), msg.data.end()}});
    else if (msg.argumentClass != AC_EVENT)
        news.push_back({msg.kw, {}});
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
std::string Unit::takePart(const Keyword& row, const CVideoObjectMsg& msg)
{
    constexpr u8 TWINS = 16;
    const auto parts = row.rule.ofRecord;
    Reader data(msg.data);
    std::size_t number = parts.size() == 1 ? 1 : data.take<u8>(), size = object->allBytes(row.field).size();
    number -= (row.rule.flags & twins) != 0 && number > TWINS ? TWINS : 0;
    if (number > parts.size())
        return "there are " + std::to_string(parts.size()) + " values";
    if (number != 0)
        size = msg.isStep() ? sizeof(s16) : parts[number - 1].size;
    if (data.rest().size() != size)
        return "its value has " + std::to_string(size) + " bytes";
    apply(msg);
    return {};
}

// Smooth changes are done at once. What the mainframe is asked to set is what it answers: a class takes some values from
// nobody else.
bool Unit::apply(CVideoObjectMsg msg)
{
    if (msg.isInterpolated())
        msg.argumentClass = msg.isStep() ? AC_INCREMENT : AC_SET_ABSOLUTE;
    if (msg.argumentClass == AC_SET_ABSOLUTE)
        msg.argumentClass = AC_ANSWER;
    msg.bfd = {.actuate = true, .inMainframe = true};
    object->CMessageTarget::ParseMessage(msg);
    for (int kw = 1; kw <= object->keywordTable().last; ++kw)
        if (object->feedbackBits[kw] && kw != msg.kw)
            news.push_back({static_cast<u8>(kw), {}});
    object->feedbackBits.ResetAllBits();
    return msg.actuates();
}

// Keyword 0 carries the operational record after its length.
std::string Unit::takeRecord(const CVideoObjectMsg& msg)
{
    const auto record = object->record(State::operational);
    Reader data(msg.data);
    const std::size_t size = data.take<u32>();
    if (size != data.rest().size() || (!record.empty() && size != record.size()))
        return "its record has " + std::to_string(record.size()) + " bytes";
    std::copy_n(data.rest().begin(), record.size(), record.begin());
    news.push_back({0, {}});
    return {};
}

// --- what the panels are told ------------------------------------------------------------------------------------

// The newest of a keyword counts, and a record that fits into no datagram goes value by value.
std::vector<Unit::News> Unit::takeNews()
{
    constexpr std::size_t LARGEST = 1350;
    std::vector<News> told;
    const auto tell = [&](u8 kw) {
        for (Bytes& data : answers(kw))
            told.push_back({kw, std::move(data)});
    };
    const bool isAllNew =
        std::ranges::find(news, u8{0}, &News::kw) != news.end() && object->record(State::operational).size() > LARGEST;
    for (int kw = 1; isAllNew && kw <= object->keywordTable().last; ++kw)
        tell(static_cast<u8>(kw));
    for (auto each = news.begin(); each != news.end(); ++each) {
        if (!each->data.empty())
            told.push_back(std::move(*each));
        else if (!isAllNew && std::ranges::find(news.begin(), each, each->kw, &News::kw) == each)
            tell(each->kw);
    }
    news.clear();
    return told;
}

std::vector<Bytes> Unit::answers(u8 kw, std::span<const u8> question) const
{
    if (kw > object->keywordTable().last)
        return {};
    const auto record = object->record(State::operational);
    if (kw != 0 || record.empty())
        return object->answers(kw, question);
    Bytes data(sizeof(Stored<u32>) + record.size());
    Writer writer(data);
    writer.put(static_cast<u32>(record.size()));
    writer.putBytes(record);
    return {data};
}

char Unit::letter(u8 kw) const { return kw <= object->keywordTable().last ? object->KeywordType(kw) : '\0'; }

// Some values of the installation have another letter.
bool Unit::isOfInstallation(u8 kw) const
{
    const Keyword* const row = kw <= object->keywordTable().last ? object->row(kw) : nullptr;
    return letter(kw) == 'E' || (row != nullptr && row->place().size != 0 && row->place().state == State::environment);
}

// Lists have files of their own.
bool Unit::isInNoFile(u8 kw) const
{
    const Keyword* const row = letter(kw) != '\0' ? object->row(kw) : nullptr;
    if (row == nullptr || (row->field.count > 1 && row->special.actuate != takesAll))
        return false;
    const Field& place = row->place();
    if (place.size == 0)
        return row->special.answer != nullptr && letter(kw) == '-';
    const auto addressOf = [](std::span<const u8> bytes) { return reinterpret_cast<std::uintptr_t>(bytes.data()); };
    const std::size_t inSettings = addressOf(object->allBytes(place)) - addressOf(settings);
    const bool isAmongSettings = place.state == State::application && inSettings < settings.size();
    return place.state == State::own || (place.state == State::application && letter(kw) == '-') ||
           (isAmongSettings && !isInApplicationText(inSettings));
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
    std::snprintf(value, sizeof value, "%g",
                  msg.isStep() ? data.take<s16>()
                  : isByte     ? data.take<u8>()
                               : data.take<float>());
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
    u32 bits = 0;
    const bool isNumber = row != nullptr && row->rule.kind != Rule::text && row->field.size <= sizeof bits &&
                          data.rest().size() >= row->field.size;
    if (row != nullptr && row->rule.kind == Rule::text)
        return text + " \"" + std::string(data.takeText()) + '"';
    if (isNumber) {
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
