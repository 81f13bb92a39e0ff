#include "com/devices/external_dve.h"

#include "com/core/low32.h"
#include "com/core/paging.h"
#include "com/core/text.h"
#include "com/devices/device_port.h"
#include "com/messages/check_result.h"
#include "platform/io/io.h"

#include <algorithm>

const KeywordTable& CExtDve::keywords()
{
    using T = TExtDve;
    using A = TAppSetDve;
    using E = TExtDveEnvironment;
    static constexpr u16 EFFECTS = std::size(A{}.effects), DISTANCE = sizeof(effectInfoType);
    static constexpr Rule port = range(0, 15), auxBus = range(0, 48), anyInput = range(0, 0xFF);
    static constexpr Special sends{.actuate = call<&CExtDve::setSends>,
                                   .check = call<&CExtDve::checkSends>,
                                   .answer = call<&CExtDve::answerSends>,
                                   .letter = 'O'};
    // clang-format off
    static constexpr Keyword own[] = {
        {Fill,          AT(T, fill),          input(),         0, {.manner = stays, .then = call<&CExtDve::sendOne>}},
        {Key,           AT(T, key),           input(),         0, {stays}},
        {Control,       AT(T, control),       range(0, 32767)},
        {EffectNo,      AT(T, effectNo),      range(0, EFFECTS - 1)},
        {FillFar,       AT(T, fillFar),       input(),         0, {stays}},
        {KeyFar,        AT(T, keyFar),        input(),         0, {stays}},
        {EffectIdent,   TEXT(A, effects[0].identifier).each(EFFECTS, DISTANCE), text(), "", {.manner = unmarked, .check = call<&CExtDve::checkNames>}},
        {EffectAssign,  AT(A, effects[0].assignment).each(EFFECTS, DISTANCE), range(0, 0xFFFF).keptUpTo(EFFECTS - 1), {0, 1}, {.manner = unmarked, .actuate = call<&CExtDve::setAssignment>, .answer = call<&CExtDve::answerAssignments>}},
        {EffectReverse, AT(A, effects[0].reverse).each(EFFECTS, DISTANCE), onOff, 0, {unmarked}},
        {VideoIn,       AT(E, videoInput),    anyInput},
        {KeyIn,         AT(E, keyInput),      anyInput},
        {Port,          AT(E, port),          port},
        {Delay,         AT(E, delay),         range(0, 255),   6},
        {Type,          TEXT(E, type),        text(),          "None", onlyProtocol},
        {Tally,         AT(E, tally),         range(0, 2)},
        {CtrlPort,      AT(E, controlPort),   port},
        {CtrlType,      TEXT(E, controlType), text(),          "", onlyProtocol},
        {CtrlDelay,     AT(E, controlDelay),  range(0, 16)},
        {EffectStart,   noEffect('A')},
        {EffectEnd,     noEffect('A')},
        {AuxBusMapping, AT(A, auxBusMap),     range(1, 48),    {1, 1}, {.manner = unmarked, .actuate = call<&CExtDve::mapAuxBus>, .answer = call<&CExtDve::answerAuxBusMap>}},
        {KeyBusCoupled, AT(A, keyBusCoupled), onOff,           0, {unmarked}},
        {AuxBusVideo1,  AT(E, auxBusVideo1),  auxBus},
        {AuxBusKey1,    AT(E, auxBusKey1),    auxBus},
        {AuxBusVideo2,  AT(E, auxBusVideo2),  auxBus},
        {AuxBusKey2,    AT(E, auxBusKey2),    auxBus},
        {ExtFill,       sends},
        {ExtKey,        sends},
    };
    // clang-format on
    static constexpr auto rows = joined(own, withLetter('-', transportRows(TRANSPORT(T, transport)),
                                                        {TrackBall, TransportTBar, Goto, InMark, OutMark, AutoCue}));
    static constexpr KeywordTable table(records<T, A, E>(), rows, TransportState, usual, byRecord);
    return table;
}

bool CExtDve::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    transport() = {};
    CheckStateDataConsistence(true);
    feedbackBits.Set(TransportState);
    return result;
}

// The port answers for it, whatever the device does.
bool CExtDve::CheckStateDataConsistence(bool)
{
    transport().vtrState.connected = 1;
    return true;
}

// --- what it is sent ---------------------------------------------------------------------------------------------

void CExtDve::sendOne(CVideoObjectMsg&, const Keyword&) { record<TExtDve>().extNum = 0; }

// The first source is the one that a single send has; up to six more may follow.
static constexpr Field sendAt(u8 kw, int place)
{
    const Field first = kw == CExtDve::ExtFill ? AT(TExtDve, fill) : AT(TExtDve, key);
    Field more = kw == CExtDve::ExtFill ? AT(TExtDve, extFill) : AT(TExtDve, extKey);
    if (place == 0)
        return first;
    more.offset = static_cast<u16>(more.offset + (place - 1) * more.distance);
    more.count = 1;
    return more;
}

void CExtDve::setSends(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr std::size_t MOST = 7;
    Reader data(msg.data);
    const std::size_t count = data.take<u8>();
    if (!msg.hasValue() || count < 1 || count > MOST || data.rest().size() < count * sizeof(TVideoInputNumber))
        return msg.refuse();
    record<TExtDve>().extNum = static_cast<u8>(count - 1);
    for (std::size_t i = 0; i < count; ++i)
        apply({row.kw, sendAt(row.kw, static_cast<int>(i)), input()}, msg, data);
}

void CExtDve::checkSends(CVideoObjectMsg& msg, const Keyword& row)
{
    TExtDve& dve = record<TExtDve>();
    if (dve.extNum > std::size(dve.extFill))
        dve.extNum = 0;
    msg.returnValue = CHK_OK;
    for (int i = 0; i <= dve.extNum; ++i)
        msg.returnValue = std::max(msg.returnValue, check({row.kw, sendAt(row.kw, i), input()}, msg.bfd.andInit));
}

void CExtDve::answerSends(CVideoObjectMsg& msg, const Keyword& row)
{
    const int count = std::min<int>(record<TExtDve>().extNum, std::size(TExtDve{}.extFill)) + 1;
    std::vector<u8> data{static_cast<u8>(count)};
    for (int i = 0; i < count; ++i)
        std::ranges::copy(bytes(sendAt(row.kw, i)), std::back_inserter(data));
    answer(msg, data);
}

// --- its effects -------------------------------------------------------------------------------------------------

// The device's own number for an effect comes in a byte.
void CExtDve::setAssignment(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 effect = 0, number = 0;
    if (!msg.hasValue() || !data.take(effect) || !data.take(number))
        return msg.refuse();
    if (effect >= row.field.count)
        return refuseIndex(msg, effect, row.field.count);
    const Number now = value(row.field, effect), sent = msg.isStep() ? Number{static_cast<s8>(number)} : Number{number};
    store(row.field, effect, row.rule.applied(now, sent, msg.isStep(), row.field.size));
}

void CExtDve::answerAssignments(CVideoObjectMsg& msg, const Keyword& row)
{
    for (u8 effect = 0; effect < row.field.count; ++effect)
        answer(msg, std::array{effect, static_cast<u8>(value(row.field, effect))});
}

void CExtDve::checkNames(CVideoObjectMsg& msg, const Keyword&)
{
    bool isSound = true;
    for (int number = 0; auto& effect : record<TAppSetDve>().effects) {
        ++number;
        isSound &= repairText(effect.identifier);
        if (msg.bfd.andInit)
            storeText(effect.identifier, "EfctNo" + std::to_string(number));
    }
    msg.returnValue = checkResult(msg, isSound);
}

// Both the bus and what it is called there are counted from 1.
void CExtDve::mapAuxBus(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const u8 bus = data.take<u8>(), assigned = data.take<u8>();
    feedbackBits.Reset(row.kw);
    if (bus >= 1 && bus <= row.field.count && row.rule.allows(assigned))
        store(row.field, bus - 1, assigned);
}

void CExtDve::answerAuxBusMap(CVideoObjectMsg& msg, const Keyword& row)
{
    for (u8 bus = 1; bus <= row.field.count; ++bus)
        answer(msg, std::array{bus, static_cast<u8>(value(row.field, bus - 1))});
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CExtDve::OnShowState()
{
    const TExtDve& d = record<TExtDve>();
    const TExtDveEnvironment& e = record<TExtDveEnvironment>();
    const TAppSetDve& a = record<TAppSetDve>();
    const auto print = [](const char* format, std::span<const u8> field) {
        const std::string text(textIn(field));
        io::printf(format, static_cast<int>(text.size()), text.c_str());
    };
    printTransport();
    io::printf("\n----------------- ExtDve state ----------------------\n name = '%s', this = %#x"
               "\n----------------- Operational -----------------------\n ptExtDve = %#x"
               "\n fill = %#x, key = %#x, fillFar = %#x, keyFar = %#x\n extNum = %#x",
               GetName(), low32(this), low32(&d), d.fill.input, d.key.input, d.fillFar.input, d.keyFar.input, d.extNum);
    for (std::size_t i = 0; i < std::min<std::size_t>(d.extNum, std::size(d.extFill)); ++i)
        io::printf("\n extFill = %#x, extKey = %#x", d.extFill[i].input, d.extKey[i].input);
    io::printf("\n control = %#x, effectNo = %#x", d.control + 0u, d.effectNo);
    if (PressQEnterToQuit() != 0)
        return true;
    io::printf("\n----------------- Environment -----------------------\n ptEnvExtDve = %#x", low32(&e));
    print("\n type = %d '%s'", e.type);
    print("\n ctrType = %d '%s'", e.controlType);
    io::printf("\n port = %#x, delay = %#x, ctrlPort = %#x, ctrlDelay = %#x, tally = %#x"
               "\n videoInput = %#x, keyInput = %#x\n auxBusVideo1 = %#x, auxBusKey1 = %#x"
               "\n auxBusVideo2 = %#x, auxBusKey2 = %#x\n",
               e.port, e.delay, e.controlPort, e.controlDelay, e.tally, e.videoInput, e.keyInput, e.auxBusVideo1,
               e.auxBusKey1, e.auxBusVideo2, e.auxBusKey2);
    if (PressQEnterToQuit() != 0)
        return true;
    io::printf("\n----------------- Application -----------------------\n ptAppExtDve = %#x"
               "\nAux Bus Map [Aux1..Aux20]:",
               low32(&a));
    for (const u8 bus : a.auxBusMap)
        io::printf(" %02d", bus);
    io::printf("\nkeyBusCoupled = %2x\n", a.keyBusCoupled);
    const auto time = [](const char* name, const TBinaryTime& t) {
        io::printf("\n%s[hmsf] = [%2x] [%2x] [%2x] [%2x]", name, t.hours, t.minutes, t.seconds, t.fields);
    };
    for (int i = 0; const effectInfoType& effect : a.effects) {
        if (i % 4 == 0 && PressQEnterToQuit() != 0)
            return true;
        io::printf("\n ident[%d] =", i++);
        print(" %d '%s'", effect.identifier);
        time(" start", effect.start);
        time("  end ", effect.end);
        io::printf("\n remoteNo = %#x\n reverse = %#x\n", effect.assignment + 0u, effect.reverse);
    }
    io::printf("\n");
    return true;
}
