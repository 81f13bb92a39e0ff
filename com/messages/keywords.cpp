// What happens to every keyword: the rows of a class say what is special, everything else happens here.

#include "com/messages/keywords.h"

#include "com/core/inputs.h"
#include "com/core/low32.h"
#include "com/core/panel.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "com/messages/actuation.h"
#include "com/messages/command.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"

#include <algorithm>

TBitArray_E_MAX_VID_OBJECTS cObjectsToDriveList, cMenuObjectsToDriveList;

// --- what a value may become -------------------------------------------------------------------------------------

static Number numberOf(std::span<const u8> bytes, bool isSigned)
{
    u32 bits = 0;
    if (bytes.empty())
        return 0;
    std::memcpy(&bits, bytes.data(), bytes.size());
    const auto unused = 32 - 8 * bytes.size();
    return isSigned ? Number{static_cast<s32>(bits << unused) >> unused} : Number{bits};
}

static float realIn(std::span<const u8> bytes)
{
    if (bytes.size() == sizeof(u8))
        return bytes[0];
    float real = 0;
    std::memcpy(&real, bytes.data(), sizeof real);
    return real;
}

static void storeReal(std::span<u8> to, float real)
{
    if (to.size() == sizeof(u8))
        to[0] = static_cast<u8>(real);
    else
        std::memcpy(to.data(), &real, sizeof real);
}

static std::span<u8> placeOf(const PartRule& part, std::span<const PartRule> parts, std::span<u8> record)
{
    std::size_t offset = 0;
    for (const PartRule* before = parts.data(); before != &part; ++before)
        offset += before->size;
    return record.subspan(offset, part.size);
}

// Each part of a record with twins has a second number.
constexpr u8 TWINS = 16;

// A single part needs no number. Null: there is none with this one.
static const PartRule* partNumbered(const Rule& rule, int number)
{
    const auto parts = rule.ofRecord;
    if (parts.size() == 1)
        return &parts[0];
    const int place = number - 1 - ((rule.flags & twins) != 0 && number > TWINS ? TWINS : 0);
    return place >= 0 && place < std::ssize(parts) ? &parts[static_cast<std::size_t>(place)] : nullptr;
}

bool Rule::lists(Number number) const
{
    const TVideoInputNumber source(static_cast<u32>(number));
    if (isSpecialInput(source) || (number == 0xFF && (flags & noInput) != 0))
        return true;
    return (!source.isExtended() || (flags & allInputs) != 0) && GetInputListIndex(source) >= 0;
}

// The video input that a set or a step leads to. A step stays among those that the value may be, and a byte
// holds plain ones only.
static Number appliedInput(const Rule& rule, Number now, Number sent, bool asStep, int size)
{
    const auto plain = [](Number number) {
        return (number & 0xFF) == 0xFF || isSpecialInput(number) ? number : number & 0xFF;
    };
    if (!asStep && !rule.lists(sent))
        asserted(rule.flags != plainInputs, "extended || ignoreFF");
    if (!asStep)
        return rule.lists(sent) ? plain(sent) : rule.lists(now) ? plain(now) : 0;
    if (isSpecialInput(static_cast<u32>(now)))
        return now;
    const auto all = inputList();
    const Number count = size > 1 && (rule.flags & allInputs) != 0
                             ? std::ssize(all)
                             : std::ranges::find_if(all, &TVideoInputNumber::isExtended) - all.begin();
    const Number place = std::max(GetInputListIndex(static_cast<u32>(now)), 0);
    return all[range(0, count - 1, rule.ends).applied(place, static_cast<s8>(sent), true, size)].number();
}

// What is no number at all becomes the lowest one.
float PartRule::limited(float value) const { return value > low ? std::min(value, high) : low; }

// A whole number has no place between its limits to go to: beyond them it becomes the default.
float PartRule::applied(float now, float sent, bool asStep) const
{
    const float next = asStep ? now + sent / stepsOfOne : sent;
    if (ends == restarts)
        return next >= low && next <= high ? next : start;
    if (ends == wraps && asStep && (next < low || next > high))
        return limited(next < low ? high - (low - next) : low + (next - high));
    return limited(next);
}

Number Rule::applied(Number now, Number sent, bool asStep, int size) const
{
    const auto moved = [&](Number from, Number first, Number last) {
        const Number count = last - first + 1, next = from + sent;
        if (ends == restarts)
            return next >= first && next <= last ? next : first;
        return ends == stops ? std::clamp(next, first, last) : first + ((next - first) % count + count) % count;
    };
    if (kind == onOff)
        return asStep ? !now : sent != 0;
    if (kind == range)
        return asStep ? moved(now, low, high) : std::clamp(sent, low, high);
    if (kind == input)
        return appliedInput(*this, now, sent, asStep, size);
    if (asStep) {
        const auto place = std::ranges::find(values, now) - values.begin();
        return values[moved(place < std::ssize(values) ? place : 0, 0, std::ssize(values) - 1)];
    }
    if (size == 2)
        return *std::ranges::min_element(values, {}, [sent](Number value) { return std::abs(value - sent); });
    return allows(sent & keptBits) ? sent & keptBits : now;
}

// --- values in records -------------------------------------------------------------------------------------------

void CMessageTarget::bind(State state, std::span<u8> record)
{
    areas[static_cast<u8>(state)] = record;
    const bool isThere = !record.empty() && record.size() >= keywords.records.of[static_cast<u8>(state)].size;
    bound = static_cast<u8>((bound & ~(1 << static_cast<u8>(state))) | isThere << static_cast<u8>(state));
}

const Keyword* CMessageTarget::row(u8 kw) const
{
    for (const Keyword& row : keywords.of(kw))
        if (row.special.on == 0 || (row.special.on & variant()) != 0)
            return isBound(row) ? &row : nullptr;
    return nullptr;
}

// The records come one after the other at the start: a value needs only its own. A row without a value has only
// functions, and they may look at all records.
bool CMessageTarget::isBound(const Keyword& row) const
{
    return row.field.size != 0 ? (bound >> static_cast<u8>(row.field.state) & 1) != 0 : hasAllRecords();
}

bool CMessageTarget::missesRecord(State state) const
{
    SYSTEM_ERROR("%s: no record %d\n", GetName(), static_cast<int>(state));
    return false;
}

std::span<u8> CMessageTarget::bytes(const Field& field, int index) const
{
    const auto record = areas[static_cast<u8>(field.state)];
    const std::size_t place = field.offset + field.distance * static_cast<std::size_t>(index);
    const bool isInside = index >= 0 && index < field.count && place + field.size <= record.size();
    return isInside ? record.subspan(place, field.size) : std::span<u8>();
}

std::span<u8> CMessageTarget::allBytes(const Field& field) const
{
    const auto first = bytes(field), last = bytes(field, field.count - 1);
    return last.empty() ? last : std::span(first.data(), last.data() + last.size());
}

Number CMessageTarget::value(const Field& field, int index) const
{
    return field.size > sizeof(u32) ? 0 : numberOf(bytes(field, index), field.isSigned);
}

Number CMessageTarget::value(u8 kw, int index) const
{
    const Keyword* const row = this->row(kw);
    const bool isNumber = row != nullptr && row->rule.kind != Rule::text;
    return isNumber ? value(row->place(), index) : 0;
}

CMessageTarget::Limits CMessageTarget::limits(const Keyword& row, int number) const
{
    if (row.rule.kind == Rule::range)
        return {static_cast<double>(row.rule.low), static_cast<double>(row.rule.high)};
    const PartRule* const part = row.rule.kind == Rule::parts ? partNumbered(row.rule, number) : nullptr;
    return part != nullptr ? Limits{part->low, part->high} : Limits{};
}

std::string_view CMessageTarget::textValue(u8 kw, int index) const
{
    const Keyword* const row = this->row(kw);
    const bool isText = row != nullptr && (row->rule.kind == Rule::text || row->special.at.size > sizeof(u32));
    return isText ? textIn(bytes(row->place(), index)) : std::string_view();
}

void CMessageTarget::store(const Field& field, int index, Number number)
{
    const auto to = bytes(field, index);
    if (!to.empty() && to.size() <= sizeof(u32))
        std::memcpy(to.data(), &number, to.size());
}

char CMessageTarget::KeywordType(int kw) const
{
    if (keywords.letters == byRecord &&
        !asserted(kw >= 0 && kw <= keywords.last, "keyword < (int) NELEMENTS(kwSettingType)"))
        return '-';
    const char letter = keywords.letter(static_cast<u8>(kw));
    return isOfPanel() && letter != '-' ? static_cast<char>(letter | 0x20) : letter;
}

void keepWhatStays(const KeywordTable& keywords, std::span<const u8> before, std::span<u8> recalled)
{
    for (const Keyword& row : keywords.rows)
        for (std::size_t i = 0; (row.special.manner & stays) != 0 && i < row.field.count; ++i) {
            const std::size_t place = row.field.offset + i * row.field.distance;
            if (row.field.state == State::operational && place + row.field.size <= recalled.size())
                std::ranges::copy(before.subspan(place, row.field.size), recalled.subspan(place).begin());
        }
}

// --- a message ---------------------------------------------------------------------------------------------------

void CMessageTarget::ParseMessage(CVideoObjectMsg& msg)
{
    const bool isTraced = GetDebugLevel() != 0 && !keywords.traces.empty();
    if (isTraced)
        tell(TraceLine::heard, msg);
    if (msg.kw > keywords.last)
        return refuseKeyword(msg);
    if (msg.bfd.check)
        msg.returnValue = CHK_UNSUPPORTED;
    if (msg.bfd.actuate && msg.bfd.drive) {
        markToShow(msg.kw);
        msg.bfd.drive = false;
    }
    if (msg.kw == 0)
        takeWholeRecord(msg);
    if (isTraced && msg.actuates())
        tell(TraceLine::actuating, msg);
    if (isTraced && msg.bfd.check)
        tell(TraceLine::checked, msg);

    if (const Keyword* const row = this->row(msg.kw)) {
        const Manner manner = row->special.manner | keywords.manner;
        if (msg.actuates() && (msg.argumentClass != AC_ANSWER || takesAnswers()))
            actuate(*row, msg, manner);
        if (isTraced && msg.actuates())
            tell(TraceLine::actuated, msg);
        if (msg.bfd.check && row->special.check != nullptr)
            row->special.check(*this, msg, *row);
        else if (msg.bfd.check && row->field.size != 0)
            msg.returnValue = check(*row, msg.bfd.andInit, manner);
        if (msg.answers != nullptr || (msg.bfd.feedback && (manner & answered)))
            row->special.answer != nullptr ? row->special.answer(*this, msg, *row) : answerRow(msg, *row);
    }
    if (msg.bfd.drive && hasAllRecords()) {
        if (isTraced)
            tell(TraceLine::driven, msg);
        drive(msg);
        thePanel->drive(*this, msg.kw);
    }
}

// The places of these texts are counted, so that a class gives nothing but its text.
static long placesIn(std::string_view text) { return std::ranges::count(text, '%'); }

void CMessageTarget::refuseKeyword(const CVideoObjectMsg& msg) const
{
    const auto& [to, error, line] = keywords.refusal;
    if (error != nullptr)
        CErrorBox::GetInstance()->SystemError(__FILE__, __LINE__, "ParseMessage", "%s", error);
    const std::string text = placesIn(line) == 4 ? printed(line, GetName(), address.cd, address.co, msg.kw)
                                                 : printed(line, address.cd, address.co, msg.kw);
    if (to == Refusal::inLog)
        CErrorBox::GetInstance()->WriteToLogFile("%s", text.c_str());
    else if (to == Refusal::onConsole)
        io::printf("%s", text.c_str());
    else if (to == Refusal::inTrace)
        traceFrom(3, "%s", text.c_str());
}

void CMessageTarget::tell(TraceLine::Moment moment, const CVideoObjectMsg& msg) const
{
    const Keyword* const row = this->row(msg.kw);
    const bool hasIndex =
        row != nullptr && row->place().count > 1 && row->special.actuate != takesAll && !msg.data.empty();
    std::array<u8, 6> data{};
    std::ranges::copy(msg.data.first(std::min(msg.data.size(), data.size())), data.begin());
    for (const TraceLine& each : keywords.traces) {
        if (each.moment != moment || data[0] > each.upTo || !traces(each.category, each.fromLevel))
            continue;
        const long places = placesIn(each.text);
        if (each.kw == msg.kw && (places > 1 || moment == TraceLine::actuating))
            DebugPrint(each.text, data[0], data[1], data[2], data[3], data[4], data[5]);
        else if (each.kw == msg.kw && row != nullptr && row->rule.kind == Rule::parts)
            DebugPrint(each.text, double{real(msg.kw)});
        else if (each.kw == msg.kw)
            DebugPrint(each.text, static_cast<int>(value(msg.kw, hasIndex ? data[0] : 0)));
        else if (each.kw == eachKeyword && places < 2)
            DebugPrint(each.text, msg.kw);
        else if (each.kw == eachKeyword)
            DebugPrint(each.text, address.co, msg.kw, keywords.last);
    }
}

// The kind of the values says how much the log tells.
void CMessageTarget::refuseIndex(CVideoObjectMsg& msg, int index, int count) const
{
    const Keyword* const row = this->row(msg.kw);
    SYSTEM_ERROR("illegal index!");
    if (row != nullptr && row->rule.kind == Rule::onOff)
        CErrorBox::GetInstance()->WriteToLogFile("index=%i, size=%i, ac=%i \n", index, count, msg.argumentClass);
    else if (row != nullptr && row->place().isSigned)
        CErrorBox::GetInstance()->WriteToLogFile("   index=0x%x,  size=0x%x\n", static_cast<unsigned>(index),
                                                 static_cast<unsigned>(count));
    msg.refuse();
}

void CMessageTarget::markToShow(u8 kw)
{
    driveBits.Set(kw);
    menuBits.Set(kw);
    if (GetDBIndex() >= 0) {
        cObjectsToDriveList.Set(GetDBIndex());
        cMenuObjectsToDriveList.Set(GetDBIndex());
    }
}

// --- actuate -----------------------------------------------------------------------------------------------------

void CMessageTarget::actuate(const Keyword& row, CVideoObjectMsg& msg, Manner manner)
{
    Reader data(msg.data);
    u8 index = 0;
    if ((manner & told) != 0 && msg.argumentClass != AC_ANSWER && !msg.bfd.inMainframe)
        msg.refuse();
    else if (row.special.actuate != nullptr)
        row.special.actuate(*this, msg, row);
    else if (row.rule.kind == Rule::parts)
        applyParts(row, msg);
    else if (row.field.count > 1 && !data.take(index))
        msg.refuse();
    else if (row.field.count > 1 && index >= row.field.count)
        refuseIndex(msg, index, row.field.count);
    else if (!msg.isInterpolated() || !row.field.isSigned || (manner & atOnce) || data.rest().size() < row.field.size)
        apply(row, msg, data, index);
    else if (CActuate::GetInstance()->interpolate(address, row.kw, row.field.count > 1 ? index : -1, msg,
                                                  numberOf(data.rest().first(row.field.size), true),
                                                  value(row.field, index)))
        msg.refuse();  // the change comes in steps, each a message of its own
    else
        apply(row, msg, data, index);

    if (msg.actuates() && row.special.then != nullptr)
        row.special.then(*this, msg, row);
    if (!msg.actuates() || msg.bfd.feedback)
        return;
    if (!(manner & unmarked) || (manner & marked))
        feedbackBits.Set(row.kw);
    for (const u8 kw : row.special.alsoMarks)
        if (kw != 0)
            feedbackBits.Set(kw);
    msg.bfd.feedback = isOfPanel() && msg.argumentClass != AC_ANSWER;
}

void CMessageTarget::apply(const Keyword& row, CVideoObjectMsg& msg, Reader& data, int index)
{
    if (row.rule.kind == Rule::text) {
        const auto field = bytes(row.field, index);
        if (!data.rest().empty())
            msg.changed = storeText(field, data.takeText(), row.rule.flags == neverBlank);
        return;
    }
    const auto next = data.takeBytes(row.field.size);
    if (next.empty())
        return;
    if (!msg.hasValue())
        return CActuate::GetInstance()->refuseClass(row, msg);
    Number sent = numberOf(next, row.field.isSigned || msg.isStep());
    if (row.field.isSigned && msg.isStep() && row.rule.kind == Rule::range)
        sent %= row.rule.high - row.rule.low + 1;  // a digipot goes round once at most
    const Number now = value(row.field, index);
    store(row.field, index, row.rule.applied(now, sent, msg.isStep(), row.field.size));
    msg.changed = value(row.field, index) != now;
    CActuate::GetInstance()->trace(*this, row, msg, sent, value(row.field, index));
}

// What the panel's picture of a record takes. The mainframe has the record itself, and takes all.
static bool takesPart(const Rule& rule, u8 number, const CVideoObjectMsg& msg)
{
    if (number == 0 && (rule.flags & (onlyWhole | toldWhole)) == onlyWhole)
        return true;
    if (!msg.hasValue() || (number == 0 && msg.isStep()))
        return false;
    const bool isAnswer = msg.argumentClass == AC_ANSWER;
    if (number > rule.ofRecord.size() || msg.bfd.inMainframe || rule.ofRecord.size() == 1)
        return number <= rule.ofRecord.size();
    return number == 0 ? isAnswer || (rule.flags & toldWhole) == 0
                       : (rule.flags & onlyWhole) == 0 && (!isAnswer || (rule.flags & twins) != 0);
}

// One value of a record, or the whole as the mainframe tells it: what moves from keyframe to keyframe may swing beyond
// the limits that hold for the operator.
void CMessageTarget::applyParts(const Keyword& row, CVideoObjectMsg& msg)
{
    const auto parts = row.rule.ofRecord;
    const auto record = allBytes(row.field);
    Reader data(msg.data);
    u8 number = parts.size() == 1 ? 1 : 0;
    if (number == 0 && !data.take(number))
        return msg.refuse();
    if ((row.rule.flags & twins) != 0 && number > TWINS)
        number -= TWINS;
    if (!takesPart(row.rule, number, msg))
        return refuseParts(msg, row);

    const auto place = number == 0 ? record : placeOf(parts[number - 1u], parts, record);
    const auto sent = data.takeBytes(number != 0 && msg.isStep() ? sizeof(s16) : place.size());
    if (sent.empty())
        return refuseParts(msg, row);
    if (number == 0) {
        msg.changed = !std::ranges::equal(sent, place);
        std::ranges::copy(sent, place.begin());
        return;
    }
    const float now = realIn(place), value = msg.isStep() ? static_cast<float>(numberOf(sent, true)) : realIn(sent);
    storeReal(place, parts[number - 1u].applied(now, value, msg.isStep()));
    msg.changed = realIn(place) != now;
}

void takeAllValues(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    for (int i = 0; i < row.field.count; ++i)
        object.apply(row, msg, data, i);
}

// Keyword 0 carries the length of the operational record, then the record.
void CMessageTarget::takeWholeRecord(const CVideoObjectMsg& msg)
{
    const auto record = areas[static_cast<u8>(State::operational)];
    if (!msg.bfd.actuate || record.empty())
        return;
    feedbackBits.ResetAllBits();
    feedbackBits.Set(0);
    Reader data(msg.data);
    const std::size_t size = data.take<u32>();
    if (size == 0)
        return;
    if (size != record.size())
        SYSTEM_ERROR("CVideoObject::KwNull operational state size error");
    const auto sent = data.rest().first(std::min({size, data.rest().size(), record.size()}));
    std::ranges::copy(sent, record.begin());
}

// --- check: whatever lies in the record is a value afterwards -------------------------------------------------------

// The worst result of all values. That the default is sound, the compiler has seen to.
unsigned CMessageTarget::check(const Keyword& row, bool andInit, Manner manner)
{
    const bool restart = andInit || (manner & resets);
    unsigned result = restart ? CHK_INIT_OK : CHK_OK;
    if (row.rule.kind == Rule::parts) {
        const bool isSound = checkParts(row, restart);
        if (!isSound && !(manner & nearest))
            checkParts(row, true);
        return isSound || restart ? result : CHK_NOK;
    }
    for (int i = 0; i < row.field.count; ++i) {
        if (row.rule.kind == Rule::text) {
            result = std::max(result, checkText(row, i, restart));
            continue;
        }
        const Number now = value(row.field, i);
        Number kept = now & row.rule.keptBits;
        if (row.rule.kind == Rule::input && (now & 0xFF) != 0xFF && !isSpecialInput(static_cast<u32>(now)))
            kept &= 0xFF;
        const bool isSound = row.rule.allows(kept);
        if (restart || (!isSound && !(manner & nearest)))
            kept = row.start.of(row.field.count > 1 ? i : address.co & 3);
        else if (!isSound)
            kept = std::clamp(kept, row.rule.low, row.rule.high);
        store(row.field, i, kept);
        if (!isSound && !restart)
            result = CHK_NOK;
    }
    return manner & silent ? CHK_UNSUPPORTED : result;
}

// True: all were sound.
bool CMessageTarget::checkParts(const Keyword& row, bool restart)
{
    const auto parts = row.rule.ofRecord;
    bool isSound = true;
    for (const PartRule& part : parts) {
        const auto place = placeOf(part, parts, allBytes(row.field));
        const float now = realIn(place), kept = restart ? part.start : part.applied(now, now, false);
        isSound &= kept == now;
        storeReal(place, kept);
    }
    return isSound;
}

unsigned CMessageTarget::checkText(const Keyword& row, int index, bool andInit)
{
    const auto field = bytes(row.field, index);
    const char* const start = row.start.text != nullptr ? row.start.text : GetName();
    const bool isBlank = row.rule.flags == neverBlank && !hasVisible(textIn(field));
    if (andInit || isBlank)
        storeText(field, start, row.rule.flags == neverBlank);
    return andInit ? CHK_INIT_OK : repairText(field) && !isBlank ? CHK_OK : CHK_NOK;
}

// --- answer ------------------------------------------------------------------------------------------------------

std::vector<std::vector<u8>> CMessageTarget::answers(u8 kw, std::span<const u8> question)
{
    std::vector<std::vector<u8>> all;
    CVideoObjectMsg msg;
    msg.argumentClass = AC_READ;
    msg.destination = address;
    msg.kw = kw;
    msg.data = question;
    msg.bfd.feedback = true;
    msg.answers = &all;
    CMessageTarget::ParseMessage(msg);
    return all;
}

void CMessageTarget::answer(const CVideoObjectMsg& msg, std::span<const u8> data) const
{
    if (msg.answers != nullptr)
        msg.answers->emplace_back(data.begin(), data.end());
    else if (isOfPanel())
        CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, address, msg.kw, data);
    else
        CCommandSender().Answer(msg, data);
}

// One of several values goes out after its index. Each has a message of its own, and who asks may ask for one of them.
void CMessageTarget::answerRow(const CVideoObjectMsg& msg, const Keyword& row) const
{
    if (row.field.size == 0)
        return;
    const auto valueOf = [&](int i) -> std::span<const u8> {
        const auto field = bytes(row.field, i);
        return row.rule.kind == Rule::text ? field.first(textIn(field).size() + 1) : field;
    };
    if (row.rule.kind == Rule::parts) {
        std::array<u8, 256> data{};  // the whole after the number 0
        const auto record = allBytes(row.field);
        std::ranges::copy(record, data.begin() + 1);
        return answer(msg, row.rule.ofRecord.size() == 1 ? record : std::span<const u8>(data).first(record.size() + 1));
    }
    if (row.field.count == 1)
        return answer(msg, valueOf(0));
    if ((row.special.manner & together) != 0 || row.special.actuate == takesAll)
        return answer(msg, {valueOf(0).data(), valueOf(row.field.count - 1).data() + row.field.size});

    const bool asksForOne = msg.bfd.feedback && !msg.data.empty();
    for (int i = 0; i < row.field.count; ++i) {
        std::array<u8, 256> data;
        Writer writer(data);
        writer.put(static_cast<u8>(i));
        writer.putBytes(valueOf(i));
        if (!asksForOne || msg.data[0] == i)
            answer(msg, writer.written());
    }
}

void answerAsItIs(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    object.answer(msg, object.allBytes(row.place()));
}

void answerBits(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row, u8 count)
{
    const Number bits = object.value(row.place());
    for (u8 bit = 0; bit < count; ++bit)
        object.answer(msg, std::array<u8, 2>{bit, static_cast<u8>(bits >> bit & 1)});
}

// --- what is new, taken one by one ----------------------------------------------------------------------------------

bool CMessageTarget::DriveDevice(CVideoObjectMsg& msg, int& position)
{
    const int kw = driveBits.TakePos(position);
    if (kw < 0 || kw > GetLastKeyword())
        return false;
    msg.kw = static_cast<u8>(kw);
    msg.destination = address;
    msg.data = {};
    ParseMessage(msg);
    return true;
}

int CMessageTarget::GetNextMenuBit()
{
    const int kw = menuBits.TakePos(menuPosition);
    if (kw >= 0 && kw <= GetLastKeyword())
        return kw;
    menuPosition = 0;
    return -1;
}

// --- sets that others couple to the feedback bits --------------------------------------------------------------

void CMessageTarget::CoupleExtFeedbackList(TBitArray_256* list)
{
    TBitArray_256* last = &feedbackBits;
    for (; last != list && last->GetCouple() != nullptr; last = last->GetCouple()) {
    }
    if (last != list)
        last->Couple(list);
}

bool CMessageTarget::DecoupleExtFeedbackList(TBitArray_256* list)
{
    for (TBitArray_256* set = &feedbackBits; set != nullptr; set = set->GetCouple())
        if (set->GetCouple() == list && list != nullptr) {
            set->Couple(list->GetCouple());
            list->Couple(nullptr);
            return true;
        }
    return false;
}

void CMessageTarget::PrintCouples() const
{
    io::printf("%08x -> ", low32(&feedbackBits));
    for (const TBitArray_256* set = feedbackBits.GetCouple(); set != nullptr; set = set->GetCouple())
        io::printf(" %08x -> ", low32(set));
    io::printf(" NULL\n");
}
