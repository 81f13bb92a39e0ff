/*
 * Compares the panel's model with what the simulated mainframe keeps, and changes the mainframe's
 * values so that the panel has something to follow. The three public functions share one walk,
 * forEachValue, which pairs each object of the mainframe with the panel's object of the same
 * address and goes through the keyword rows of its class. For each row, bytesOf cuts the same
 * piece out of both records, so values are compared as raw bytes. changeAll sends its new values
 * as messages, so the panel's model changes only when they have arrived; wait before calling
 * differences.
 */
#include "tests/panel/values.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/devices/transport.h"
#include "com/messages/video_object.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/remote/aux_panel.h"
#include "com/settings/application_settings.h"

#include <algorithm>
#include <sstream>

static constexpr std::string_view KEPT = "OAE";

// Some values move by themselves, are others wherever they are stored, or take nothing that anybody could choose.
static bool isSteady(const CMessageTarget& object, u8 kw)
{
    const TCmdDestObj address = object.GetCmdDestObj();
    const auto [cd, co] = address;
    // This relies on the numbering of the destinations: the M/Es come first and CD_HALF_ME is the
    // last of them.
    const bool isOfMe = cd <= CD_HALF_ME;
    const bool isMoving = dynamic_cast<const CVqVtrDev*>(&object) != nullptr || (isOfMe && co == CTransi::INSTANCE);
    const bool isFixed = cd == CD_INPUT && (co == 0 || co >= 0xF0);  // black, white and the flickering ones
    const bool hasFreePlaces = isOfMe && co == CMeMisc::INSTANCE && kw == CMeMisc::FlexiKeyAssignment;
    const bool isReport = cd == CD_AUX_PANEL && kw == CAuxCp::NoOfKeys;
    const bool isOfPlace = address == CAppSettings::ADDRESS && kw <= CAppSettings::ServerSP;  // its name and place
    const bool isPermanent = cd == CD_AUX_BUS && kw == CAuxCrosspoint::SetAux;  // the installation may decide it
    return !object.isOfPanel() && !isMoving && !isFixed && !hasFreePlaces && !isReport && !isOfPlace && !isPermanent;
}

// Each value that an object of the mainframe keeps, by the rows of its class.
template <class Function>
static void forEachValue(const peer::Mainframe& mainframe, std::string_view letters, Function function)
{
    for (const TCmdDestObj address : mainframe.objects()) {
        const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
        const peer::Unit& unit = mainframe.unit(address);
        // An int, because a u8 could never exceed a last keyword of 255 and the loop would not
        // end.
        for (int kw = 1; kw <= object->keywordTable().last; ++kw) {
            const Keyword* const row = object->row(static_cast<u8>(kw));
            // Keyword numbers may have gaps, for which row() answers null.
            const bool isMeant = row != nullptr && letters.find(unit.letter(row->kw)) != letters.npos;
            // Values in State::own are left out before a record is asked for.
            if (isMeant && row->place().state != State::own && isSteady(*object, row->kw))
                function(*object, unit, *row);
        }
    }
}

static std::span<const u8> bytesOf(std::span<const u8> record, const Keyword& row, int index)
{
    const Field& field = row.place();
    // Example: with offset 10 and distance 4, the element with index 2 starts at byte 18.
    const std::size_t place = field.offset + field.distance * static_cast<std::size_t>(index);
    // Where a record is too short there are no bytes. If that is so on both sides, they count as
    // equal.
    if (place + field.size > record.size())
        return {};
    const auto bytes = record.subspan(place, field.size);
    // A text counts up to the one byte that ends it, so remains of a longer text behind it make no
    // difference. The text has to be shorter than its field.
    return row.rule.kind == Rule::text ? bytes.first(textIn(bytes).size() + 1) : bytes;
}

static void print(std::ostream& text, std::span<const u8> bytes)
{
    for (const u8 byte : bytes)
        text << ' ' << int{byte};
}

std::string differences(const peer::Mainframe& mainframe, std::string_view letters)
{
    std::ostringstream text;
    forEachValue(mainframe, letters, [&](const CMessageTarget& object, const peer::Unit& unit, const Keyword& row) {
        const State state = row.place().state;
        // Elements are compared one by one, so an array gives a line for each element that
        // differs, the panel's bytes first: "CRSBAR_1 1[0]: 5, not 6".
        for (int i = 0; i < row.place().count; ++i) {
            const auto own = bytesOf(object.record(state), row, i), its = bytesOf(unit.record(state), row, i);
            if (std::ranges::equal(own, its))
                continue;
            text << object.GetName() << ' ' << int{row.kw} << '[' << i << "]:";
            print(text, own);
            text << ", not";
            print(text, its);
            text << '\n';
        }
    });
    return text.str();
}

std::string valuesOf(const peer::Mainframe& mainframe, std::string_view letters)
{
    std::ostringstream text;
    forEachValue(mainframe, letters, [&](const CMessageTarget& object, const peer::Unit& unit, const Keyword& row) {
        for (int i = 0; i < row.place().count; ++i) {
            text << object.GetName() << ' ' << int{row.kw} << '[' << i << "]:";
            print(text, bytesOf(unit.record(row.place().state), row, i));
            text << '\n';
        }
    });
    return text.str();
}

// --- changes -----------------------------------------------------------------------------------------------------

static Number another(const Rule& rule, Number now, int turn)
{
    // Steps on by the turn and starts again at the end. A count of 0 is taken as 1, as a division
    // by 0 would stop the program.
    const auto moved = [turn](Number place, Number count) { return (place + turn) % std::max<Number>(count, 1); };
    // Only an odd turn switches the value; an even one leaves it.
    if (rule.kind == Rule::onOff)
        return now ^ (turn & 1);
    // Stays within the inputs 1 to 30: 5 becomes 1 + (5 + 1) % 30 = 7 with turn 1.
    if (rule.kind == Rule::input)
        return 1 + moved(now & 0x0F, 30);
    // A value that isn't in the list is taken as the place behind its end, which the remainder
    // leads back into the list.
    if (rule.kind == Rule::list)
        return rule.values[static_cast<std::size_t>(
            moved(std::ranges::find(rule.values, now) - rule.values.begin(), std::ssize(rule.values)))];
    // With limits 10 and 12, turn 1 makes 12 into 10 + (2 + 1) % 3 = 10. A value below the lower
    // limit counts as that limit.
    return rule.low + moved(std::max(now - rule.low, Number{0}), rule.high - rule.low + 1);
}

// As the mainframe tells it, with another value at the end.
static peer::Bytes changed(const Keyword& row, peer::Bytes data, int turn)
{
    // A text is sent as its length and its letters, after an index if the field has several
    // places. Turn 3 gives the index, 2, 't' and '3'.
    if (row.rule.kind == Rule::text && row.field.size != 0) {
        const std::string name = "t" + std::to_string(turn);
        data.resize(row.field.count > 1 ? 1 : 0);
        data.push_back(static_cast<u8>(name.size()));
        data.insert(data.end(), name.begin(), name.end());
    } else if (row.field.size != 0 && row.field.size <= sizeof(u32) && row.special.answer == nullptr) {
        // The value is the end of the message, whatever stands in front of it. Copying it into the
        // wider Number fits because the low byte comes first.
        const auto value = std::span(data).last(row.field.size);
        Number now = 0;
        std::memcpy(&now, value.data(), value.size());
        now = another(row.rule, now, turn);
        std::memcpy(value.data(), &now, value.size());
    } else if (!data.empty()) {
        // Nothing is known about the form of these, so the last byte moves on and wraps round
        // after 255.
        data.back() = static_cast<u8>(data.back() + turn);
    }
    return data;
}

void changeAll(peer::Mainframe& mainframe, int turn)
{
    forEachValue(mainframe, KEPT, [&](const CMessageTarget& object, const peer::Unit& unit, const Keyword& row) {
        if (row.rule.kind == Rule::parts) {
            // Of a record with several parts the first one is changed, with its number 1 in front.
            // A single part goes without a number.
            const PartRule& part = row.rule.ofRecord[0];
            peer::Bytes data(row.rule.ofRecord.size() > 1 ? 1 : 0, 1);
            const float value = part.limited(part.start + static_cast<float>(turn));
            const auto* const bytes = reinterpret_cast<const u8*>(&value);
            // A part travels either as the four bytes of a float or as one byte with the whole
            // number.
            part.size == sizeof value ? void(data.insert(data.end(), bytes, bytes + sizeof value))
                                      : data.push_back(static_cast<u8>(value));
            mainframe.change(object.GetCmdDestObj(), row.kw, data);
            return void(taskDelay(1));
        }
        for (const peer::Bytes& data : unit.answers(row.kw))
            mainframe.change(object.GetCmdDestObj(), row.kw, changed(row, data, turn));
        taskDelay(1);  // what comes too fast is lost
    });
}
