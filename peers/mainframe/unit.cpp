#include "peers/mainframe/unit.h"

#include "com/core/text.h"

#include <algorithm>

namespace peer {

Unit::Unit(const CMessageTarget& original) : CMessageTarget(original.keywordTable()), name(original.GetName())
{
    Init(original.GetCmdDestObj());
    for (const State state : {State::operational, State::application, State::environment, State::own}) {
        Bytes& record = records[static_cast<u8>(state)];
        record.resize(keywords.records.of[static_cast<u8>(state)].size);
        bind(state, record);
    }
    for (const Keyword& row : keywords.rows)
        if (row.field.size != 0)
            check(row, true);
}

const Keyword* Unit::plainRow(u8 kw) const
{
    const Keyword* const found = row(kw);
    return found != nullptr && found->field.size != 0 && found->special.actuate == nullptr ? found : nullptr;
}

// --- commands ----------------------------------------------------------------------------------------------------

// A source key sends its input as one byte, and whether it was pressed or released.
static bool isOfKey(const Keyword* row, std::span<const u8> data)
{
    return row != nullptr && row->rule.kind == Rule::input && data.size() == 2 && data[1] <= 1;
}

std::string Unit::take(CVideoObjectMsg msg)
{
    if (!keywords.rows.empty() && msg.kw > keywords.last)
        return "there is no such keyword";
    if (msg.kw == 0 && msg.argumentClass != AC_EVENT)
        return takeRecord(msg);
    const Keyword* const row = plainRow(msg.kw);
    if (row == nullptr || msg.argumentClass == AC_EVENT) {
        keep(msg.kw, msg.data);
        return {};
    }
    Reader data(msg.data);
    u8 index = 0;
    if (row->field.count > 1 && (!data.take(index) || index >= row->field.count))
        return "there are " + std::to_string(row->field.count) + " values";
    if (isOfKey(row, data.rest()) && data.rest()[1] == 0)
        return {};  // it has selected the source when it was pressed
    if (isOfKey(row, data.rest())) {
        const std::array<u8, 4> input{data.rest()[0]};
        Reader whole(input);
        apply(*row, msg, whole, index);
        return value(row->field, index) == input[0] ? std::string() : "there is no such input";
    }
    const std::span<const u8> sent = data.rest();
    const bool isText = row->rule.kind == Rule::text;
    const std::size_t size = isText ? (sent.empty() ? 1 : sent[0] + std::size_t{1}) : row->field.size;
    if (sent.size() != size && !msg.isInterpolated())
        return "its value has " + std::to_string(size) + " bytes";
    apply(*row, msg, data, index);
    const auto now = bytes(row->field, index).first(std::min(size, std::size_t{row->field.size}));
    return msg.argumentClass == AC_SET_ABSOLUTE && !std::ranges::equal(sent, now) ? "it can't have this value"
                                                                                  : std::string();
}

// Keyword 0 carries the operational record behind its length.
std::string Unit::takeRecord(const CVideoObjectMsg& msg)
{
    Bytes& record = records[static_cast<u8>(State::operational)];
    Reader data(msg.data);
    const std::size_t size = data.take<u32>();
    if (size != data.rest().size() || (!record.empty() && size != record.size()))
        return "its record has " + std::to_string(record.size()) + " bytes";
    std::copy_n(data.rest().begin(), record.size(), record.begin());
    return {};
}

// --- answers -----------------------------------------------------------------------------------------------------

std::vector<Bytes> Unit::answers(u8 kw, int index) const
{
    const auto other = others.find(kw);
    const Keyword* const row = this->row(kw);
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
    std::vector<Bytes> all;
    for (int i = 0; i < row->field.count; ++i) {
        if (index >= 0 && index != i)
            continue;
        Bytes data;
        if (row->field.count > 1)
            data.push_back(static_cast<u8>(i));
        const auto field = bytes(row->field, i);
        const auto value = row->rule.kind == Rule::text ? field.first(textIn(field).size() + 1) : field;
        data.insert(data.end(), value.begin(), value.end());
        all.push_back(std::move(data));
    }
    return all;
}

// --- for the reader of a test ------------------------------------------------------------------------------------

std::string Unit::describe(const CVideoObjectMsg& msg) const
{
    static constexpr const char* VERBS[] = {"?", "set", "step", "read", "answer", "set slowly", "step slowly", "event"};
    std::string text = std::string(VERBS[msg.argumentClass]) + ' ' + name + ' ' + std::to_string(msg.kw);
    const Keyword* const row = plainRow(msg.kw);
    Reader data(msg.data);
    if (row != nullptr && row->field.count > 1 && !data.rest().empty())
        text += '[' + std::to_string(data.take<u8>()) + ']';
    if (data.rest().empty())
        return text;
    text += msg.argumentClass == AC_EVENT ? ":" : msg.isStep() ? " by" : " =";
    if (isOfKey(row, data.rest()))
        return text + ' ' + std::to_string(data.rest()[0]) + (data.rest()[1] != 0 ? " pressed" : " released");
    const bool isNumber = row != nullptr && row->rule.kind != Rule::text && data.rest().size() >= row->field.size;
    if (row != nullptr && row->rule.kind == Rule::text)
        return text + " \"" + std::string(data.takeText()) + '"';
    if (isNumber) {
        u32 bits = 0;
        const auto value = data.takeBytes(row->field.size);
        std::ranges::copy(value, reinterpret_cast<u8*>(&bits));
        const auto unused = 32 - 8 * value.size();
        text += ' ' + (row->field.isSigned || msg.isStep()
                           ? std::to_string(static_cast<s32>(bits << unused) >> unused)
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
