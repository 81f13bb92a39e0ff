// What the tables are written with: a function for each kind of row. A table's keywords stand in it by their names.
//
//     percent(KeyOpacity), percent(RedWhite, -100, 300).of(BUSES).between(-1024, 3071),
#pragma once

#include "com/core/text.h"
#include "com/messages/keywords.h"
#include "menu/params/choices.h"
#include "menu/params/definitions.h"
#include "menu/params/inputs.h"
#include "menu/runtime/command.h"

// Names such as `text` mean something else in the headers of the switcher's objects, so the tables live in here.
namespace shown {

using Row = CYMParameterDef;
using Units = std::array<Unit, 4>;

constexpr Units all(Unit unit) { return {unit, unit, unit, unit}; }
inline constexpr Units NONE{}, PERCENT = all(Unit::percent),
                               HUE_SATURATION_BRIGHTNESS{Unit::degrees, Unit::percent, Unit::percent, Unit::percent};

constexpr Row event(u8 kw) { return {.kw = kw, .form = Form::event}; }
constexpr Row onOff(u8 kw) { return {.kw = kw, .form = Form::bit}; }
constexpr Row number(u8 kw) { return {.kw = kw, .form = Form::number}; }
constexpr Row hex(u8 kw) { return {.kw = kw, .form = Form::hex}; }
constexpr Row megabytes(u8 kw) { return {.kw = kw, .form = Form::megabytes}; }
constexpr Row scaled(u8 kw, float low, float high, Units units = NONE)
{
    return {.kw = kw, .form = Form::scaled, .low = low, .high = high, .units = units};
}
constexpr Row percent(u8 kw, float low = 0, float high = 100) { return scaled(kw, low, high, PERCENT); }
constexpr Row degrees(u8 kw) { return scaled(kw, -180, 180, all(Unit::degrees)); }
constexpr Row real(u8 kw, Units units = NONE) { return {.kw = kw, .form = Form::real, .units = units}; }
constexpr Row choice(u8 kw, const CYMPopupElement* of) { return {.kw = kw, .form = Form::choice, .choices = of}; }
constexpr Row text(u8 kw) { return {.kw = kw, .form = Form::text}; }
constexpr Row time(u8 kw) { return {.kw = kw, .form = Form::time}; }
constexpr Row timecode(u8 kw) { return {.kw = kw, .form = Form::timecode}; }
constexpr Row effectTime(u8 kw) { return {.kw = kw, .form = Form::effectTime}; }
constexpr Row input(u8 kw, u8 which = INPUTS_ALL) { return {.kw = kw, .form = Form::input, .inputs = which}; }
constexpr Row port(u8 kw) { return {.kw = kw, .form = Form::port}; }
constexpr Row protocol(u8 kw) { return {.kw = kw, .form = Form::protocol}; }
constexpr Row options(u8 kw) { return {.kw = kw, .form = Form::options}; }
constexpr Row pattern(u8 kw) { return {.kw = kw, .form = Form::pattern}; }
constexpr Row bits(u8 kw) { return {.kw = kw, .form = Form::bits}; }
constexpr Row maskedBits(u8 kw) { return {.kw = kw, .form = Form::maskedBits}; }

// A record whose values have numbers and forms of their own.
constexpr Row record(u8 kw, u16 count, Definitions parts)
{
    return {.kw = kw, .form = Form::event, .count = count, .parts = parts};
}

// A text that ends with a zero, in place of a byte with its length in front.
inline constexpr Handling terminated{.text = [](const CYMParameter& value) {
    const CMessageTarget& object = *value.GetObject();
    return std::string(terminatedIn(object.bytes(object.row(value.GetParm().kw)->place(), value.GetParm().index)));
}};

// A command with these bytes, for a value that isn't sent as it is shown.
template <class... Bytes>
void send(const CYMParameter& value, Bytes... bytes)
{
    value.Send(AC_SET_ABSOLUTE, value.GetParm().kw, std::array{static_cast<u8>(bytes)...});
}

}  // namespace shown
