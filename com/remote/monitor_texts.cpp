#include "com/remote/monitor_texts.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/devices/external_dve.h"
#include "com/devices/machine_port.h"
#include "com/model/input.h"
#include "com/model/transition.h"
#include "com/remote/monitor_displays.h"
#include "com/remote/sources.h"
#include "com/tally/tally.h"
#include "platform/io/io.h"

#include <algorithm>

// --- codes -------------------------------------------------------------------------------------------------------

namespace {

using K = MonitorKind;
constexpr int NO_TALLY = -1, HALF_ME = 4;

// Codes that follow each other, and how M/E or number, bus and tally bit grow with them.
struct Codes {
    unsigned first, count;
    K kind;
    int number, numberStep, bus, busStep, tally, tallyStep;
};

// clang-format off
constexpr Codes CODES[] = {
    {0x01, 32, K::input, 1, 1, 0, 0, 0x00, 1},   {0x21, 16, K::input, 33, 1, 0, 0, 0x28, 1},
    {0x31, 35, K::input, 49, 1, 0, 0, 0x50, 1},  {0x54, 7, K::input, 84, 1, 0, 0, 0x78, 1},
    {0x5B, 6, K::input, 91, 1, 0, 0, 0xE8, 1},

    // Of PP and the three M/Es.
    {0x80, 4, K::bus, 0, 1, 2, 0, 0xCB, 0x40},   {0x84, 4, K::bus, 0, 1, 3, 0, 0xCA, 0x40},
    {0x88, 4, K::bus, 0, 1, 4, 0, 0xCD, 0x40},   {0x8C, 4, K::bus, 0, 1, 5, 0, 0xCC, 0x40},
    {0x90, 1, K::bus, 0, 1, 6, 0, 0xCF, 0},      {0x91, 3, K::bus, 1, 1, 6, 0, NO_TALLY, 0},
    {0x94, 1, K::bus, 0, 1, 7, 0, 0xCE, 0},      {0x95, 3, K::bus, 1, 1, 7, 0, NO_TALLY, 0},
    {0x98, 1, K::bus, 0, 1, 8, 0, 0xD1, 0},      {0x99, 3, K::bus, 1, 1, 8, 0, NO_TALLY, 0},
    {0x9C, 1, K::bus, 0, 1, 9, 0, 0xD0, 0},      {0x9D, 3, K::bus, 1, 1, 9, 0, NO_TALLY, 0},
    {0xA0, 4, K::output, 0, 1, 0, 0, 0x20, 1},
    {0xA8, 4, K::bus, 0, 1, 0, 0, 0xC4, 0x40},   {0xAC, 4, K::bus, 0, 1, 1, 0, 0xC5, 0x40},
    {0xB0, 4, K::preview, 0, 1, 0, 0, 0xC2, 0x40},
    {0xB4, 4, K::bus, 0, 1, 10, 0, 0xDA, 0x40},  {0xB8, 4, K::bus, 0, 1, 11, 0, 0xDB, 0x40},

    {0xC0, 1, K::externalKeys, 0, 0, 0, 0, NO_TALLY, 0}, {0xC1, 1, K::effectsSend, 0, 0, 0, 0, NO_TALLY, 0},
    {0xC8, 4, K::timecode, 1, 1, 0, 0, NO_TALLY, 0},     {0xD0, 1, K::cleanFeed, 0, 0, 0, 0, 0x24, 0},
    {0xE0, 15, K::auxBus, 1, 1, 0, 0, 0x38, 1},          {0xD4, 5, K::auxBus, 16, 1, 0, 0, 0x73, 1},
    {0x100, 28, K::auxBus, 21, 1, 0, 0, 0x1B0, 1},
    {0xF0, 1, K::dveKey, 1, 0, 0, 0, NO_TALLY, 0},       {0xF1, 1, K::dveFill, 1, 0, 0, 0, NO_TALLY, 0},
    {0xF4, 1, K::dveKey, 2, 0, 0, 0, NO_TALLY, 0},       {0xF5, 1, K::dveFill, 2, 0, 0, 0, NO_TALLY, 0},
    {0xFE, 1, K::ownText, 0, 0, 0, 0, NO_TALLY, 0},

    // Of the half M/E.
    {0x130, 1, K::output, HALF_ME, 0, 0, 0, 0x1E0, 0},   {0x131, 2, K::bus, HALF_ME, 0, 0, 1, 0x1E4, 1},
    {0x133, 1, K::preview, HALF_ME, 0, 0, 0, 0x1E2, 0},
    {0x134, 4, K::bus, HALF_ME, 0, 2, 2, 0x1EB, 2},      {0x138, 4, K::bus, HALF_ME, 0, 3, 2, 0x1EA, 2},
};
// clang-format on

}  // namespace

std::optional<MonitorSource> findMonitorSource(unsigned code)
{
    for (const Codes& row : CODES)
        if (code >= row.first && code < row.first + row.count) {
            const int i = static_cast<int>(code - row.first);
            return MonitorSource{row.kind, row.number + i * row.numberStep, row.bus + i * row.busStep,
                                 row.tally == NO_TALLY ? NO_TALLY : row.tally + i * row.tallyStep};
        }
    return std::nullopt;
}

// --- names of pictures -------------------------------------------------------------------------------------------

static TVideoInputNumber sourceOf(int me, int bus)
{
    return sourceOn({static_cast<u8>(me), BUSES_OF_ME[bus].co}, BUSES_OF_ME[bus].kw);
}

static TVideoInputNumber sourceOfAux(int aux)
{
    return aux >= 1 && aux <= 48 ? TVideoInputNumber(sourceOn({CD_AUX_BUS, static_cast<u8>(aux)}))
                                 : TVideoInputNumber(0xFF, 0xFF, 0, 0);
}

// A signal inside an M/E, which is a source again.
static std::string nameOfInternal(TVideoInputNumber source)
{
    static constexpr const char *MES[] = {"PP", "ME1", "ME2", "ME3", "HME"}, *KEYERS[] = {"K1", "K2", "LA", "K4"};
    if (source.me >= std::size(MES) || source.signal < 1 || source.signal > 2)
        return "        ";
    const std::string me = MES[source.me];
    if (source.source == 1)
        return (source.me == 0 ? " " : "") + me + (source.signal == 1 ? "-PGM " : "-PST ");
    const int keyer = source.source - 0x20;
    if (keyer < 0 || keyer > 3)
        return "        ";
    const char signal = source.signal == 1 ? 'F' : 'K';
    if (source.me == CD_PP)
        return "DSK" + std::to_string(keyer + 1) + "   " + signal;
    return me + ' ' + (source.me == CD_HALF_ME && keyer == 2 ? "K3" : KEYERS[keyer]) + ' ' + signal;
}

static const CVideoInput* inputOf(TVideoInputNumber source)
{
    if (source.isExtended())
        return nullptr;
    return CDataBase::GetInstance()->GetEntryVideoObject({CD_INPUT, source.input});
}

static std::string nameOf(TVideoInputNumber source)
{
    if (source.isExtended())
        return nameOfInternal(source);
    const CVideoInput* const input = inputOf(source);
    return input != nullptr ? std::string(input->GetCurrentIdent()) : "        ";
}

static std::string shortNameOf(TVideoInputNumber source)
{
    const CVideoInput* const input = inputOf(source);
    std::string name = input != nullptr ? std::string(input->GetIdent()) : "....";
    name.resize(4, ' ');
    return name;
}

// --- what an M/E shows -------------------------------------------------------------------------------------------

namespace {

struct Text {
    std::string text;
    u8 blinking = 0;

    void put(std::size_t place, char letter, bool blinks = false)
    {
        text[place] = letter;
        blinking |= static_cast<u8>(blinks << place);
    }
};

enum Visible : u8 { OFF = 0, PARTLY = 1 };
constexpr int BACKGROUND = 0, FIRST_KEY = 2, KEYS = 4, FIRST_EXTERNAL = 6, EXTERNALS = 3;

// The keys by their layer. The first two are called A and B, as on the panel.
Text layers(const TUmdTransiStatus& me)
{
    Text shown{"--------"};
    for (int key = 0; key < KEYS; ++key)
        if (const u8 visible = me.transStat[FIRST_KEY + key]; visible != OFF)
            shown.put(2u * (me.layerPriority[key] < KEYS ? me.layerPriority[key] : 0u), "AB12"[key], visible == PARTLY);
    return shown;
}

// The background, and the keys in the order in which they lie over each other.
Text mix(const TUmdTransiStatus& me, const u8 (&visible)[9], const std::string& background, bool allBlinks)
{
    Text shown{background + "    "};
    std::array<int, KEYS> order{0, 1, 2, 3};
    std::ranges::stable_sort(order, {}, [&](int key) { return me.keyPriority[key]; });
    int count = 0;
    bool isAnyPartly = false;
    for (const int key : order) {
        count += visible[FIRST_KEY + key] != OFF;
        isAnyPartly |= visible[FIRST_KEY + key] == PARTLY;
    }
    if (count == 0)
        return shown;
    shown.put(4, '-');
    std::size_t place = 5;
    for (const int key : order)
        if (count == KEYS && place < 8) {
            shown.put(place, "all"[place - 5], allBlinks && isAnyPartly);
            ++place;
        } else if (count < KEYS && visible[FIRST_KEY + key] != OFF) {
            shown.put(place++, static_cast<char>('1' + key), visible[FIRST_KEY + key] == PARTLY);
        }
    return shown;
}

TUmdTransiStatus statusOf(int me)
{
    TUmdTransiStatus status{};
    const CTransi* const transition =
        CDataBase::GetInstance()->GetEntryVideoObject({static_cast<u8>(me), CTransi::INSTANCE});
    if (transition != nullptr && me < HALF_ME)
        transition->GetUmdStatusData(status);
    return status;
}

enum Clean : bool { WITH_CLEAN_FEED, WITHOUT_CLEAN_FEED };

Text program(int number, Clean clean)
{
    enum : u8 { CLEAN_FEED = 1 };
    const TUmdTransiStatus me = statusOf(number);
    if (clean == WITH_CLEAN_FEED && me.pgmConnector == CLEAN_FEED)
        return {"ME-Clean"};
    if (me.ftbActive != 0)
        return {"  FTB   "};
    if (me.layered != 0)
        return layers(me);
    if (me.componentsActive == 0)
        return {nameOf(sourceOf(number, 0))};
    const bool isBackgroundMixed = me.transStat[BACKGROUND] == PARTLY;
    return mix(me, me.transStat, isBackgroundMixed ? "BGND" : shortNameOf(sourceOf(number, 0)),
               clean == WITH_CLEAN_FEED);
}

// What comes next: the preset if the background takes part, otherwise the program, with the keys that will be there.
Text next(int number, const TUmdTransiStatus& me)
{
    if (me.layered != 0)
        return layers(me);
    const TVideoInputNumber source = sourceOf(number, me.nextTrans[0] != 0);
    const bool hasKeys = std::any_of(me.transStatPvw + FIRST_KEY, me.transStatPvw + FIRST_KEY + KEYS,
                                     [](u8 visible) { return visible != OFF; });
    if (me.transStatPvw[BACKGROUND] != PARTLY && !hasKeys)
        return {nameOf(source)};
    return mix(me, me.transStatPvw, me.transStatPvw[BACKGROUND] == PARTLY ? "BGND" : shortNameOf(source), false);
}

Text permanentKeys(const TUmdTransiStatus& me)
{
    constexpr int PLACES = 3;
    Text shown{"Perm    "};
    for (int key = 0; key < KEYS; ++key)
        if ((me.permDskPvw >> key & 1) != 0) {
            shown.put(4, '-');
            if (me.keyPriority[key] < PLACES)
                shown.put(5u + me.keyPriority[key], static_cast<char>('1' + key));
        }
    return shown;
}

Text preview(int number)
{
    enum Mode : u8 { LIKE_PROGRAM, NEXT, TRANSITION, FIRST_OF_KEYS, PERMANENT = 19 };
    static constexpr const char* OF_KEY[] = {" KEY # ", " key # ", " AKA # ", " MASK #"};
    const TUmdTransiStatus me = statusOf(number);
    if (me.previewMode == LIKE_PROGRAM)
        return program(number, WITHOUT_CLEAN_FEED);
    if (me.previewMode == NEXT)
        return next(number, me);
    if (me.previewMode == TRANSITION)
        return {" TRANS  "};
    if (me.previewMode == PERMANENT)
        return permanentKeys(me);
    if (me.previewMode > PERMANENT)
        return {"        "};
    std::string text = OF_KEY[(me.previewMode - FIRST_OF_KEYS) % 4];
    std::ranges::replace(text, '#', static_cast<char>('1' + (me.previewMode - FIRST_OF_KEYS) / 4));
    return {text + ' '};
}

// --- the others --------------------------------------------------------------------------------------------------

Text externalKeys()
{
    const TUmdTransiStatus program = statusOf(CD_PP);
    Text shown{"DSK:    "};
    for (int key = 0; key < EXTERNALS; ++key)
        if (const u8 visible = program.transStat[FIRST_EXTERNAL + key]; visible != OFF)
            shown.put(static_cast<std::size_t>(5 + key), static_cast<char>('5' + key), visible == PARTLY);
    return shown;
}

Text effectsSend()
{
    const u8 mode = statusOf(CD_PP).fxSend;
    const TVideoInputNumber preset = sourceOf(CD_PP, 1);
    if (mode == 1)
        return {preset.isExtended() || inputOf(preset) != nullptr ? nameOf(preset) : " DP_OUT "};
    return {mode == 0 ? " FxSend " : mode == 3 ? "CLEANF 2" : "########"};
}

Text timecode(int machine)
{
    TBinaryTime::Bcd time{};
    if (const CVtrCtl* const port = CDataBase::GetInstance()->GetEntry({CD_RECORDER, static_cast<u8>(machine)}))
        port->GetTimecode(time);
    std::string digits;
    for (const u8 byte : time)
        digits.append(1, static_cast<char>('0' + (byte >> 4))).append(1, static_cast<char>('0' + (byte & 15)));
    return {digits};
}

Text dve(int number, MonitorKind kind)
{
    const CExtDve* const device = CDataBase::GetInstance()->GetEntry({CD_DVE, static_cast<u8>(number)});
    if (device == nullptr || !device->has<TExtDveEnvironment>())
        return {"        "};
    const auto& settings = device->record<TExtDveEnvironment>();
    return {nameOf(sourceOfAux(kind == K::dveKey ? settings.auxBusKey1 : settings.auxBusVideo1))};
}

Text textOf(const MonitorSource& source, const TUmdEnvironment& settings, int display)
{
    switch (source.kind) {
    case K::input:
        return {nameOf(TVideoInputNumber(static_cast<u32>(source.number)))};
    case K::output:
        return program(source.number, WITH_CLEAN_FEED);
    case K::preview:
        return preview(source.number);
    case K::bus:
        return {nameOf(sourceOf(source.number, source.bus))};
    case K::auxBus:
        return {nameOf(sourceOfAux(source.number))};
    case K::externalKeys:
        return externalKeys();
    case K::effectsSend:
        return effectsSend();
    case K::timecode:
        return timecode(source.number);
    case K::cleanFeed:
        return {"CLEAN FD"};
    case K::ownText:
        return {std::string(textIn(settings.texts[display]))};
    default:
        return dve(source.number, source.kind);
    }
}

}  // namespace

// A short name stands in the middle. One that is empty leaves what is there.
CUmd::Content CUmd::contentOf(int display) const
{
    enum Mode : u8 { LIKE_RED, YELLOW, NO_LAMP };
    const TUmdEnvironment& settings = record<TUmdEnvironment>();
    Content content = shown[static_cast<std::size_t>(display)];
    content.blinking = 0;
    const auto source = findMonitorSource(settings.assignments[display]);
    if (!source) {
        if (settings.assignments[display] == TUmdEnvironment::NOTHING) {
            content.text.fill(' ');
            content.lamps = 0;
        }
        return content;
    }
    Text now = textOf(*source, settings, display);
    now.text.resize(std::min<std::size_t>(now.text.size(), content.text.size()));
    if (!now.text.empty()) {
        content.text.fill(' ');
        std::ranges::copy(now.text, content.text.begin() + static_cast<std::ptrdiff_t>((8 - now.text.size()) / 2));
    }
    content.blinking = now.blinking;

    const CTally* const tally = CDataBase::GetInstance()->GetEntry(CTally::OVERALL);
    const bool isRed = settings.isTallyOn != 0 && tally != nullptr && tally->isOn(CTally::RED, source->tally);
    const bool isSecond = settings.tallyMode == LIKE_RED ? isRed
                          : settings.tallyMode == NO_LAMP || settings.isTallyOn == 0 || tally == nullptr
                              ? false
                              : tally->isOn(CTally::YELLOW, source->tally);
    content.lamps = static_cast<u8>(isRed | isSecond << 1);
    return content;
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void print(const char* name, std::span<const u8> values)
{
    io::printf("\n %s =", name);
    for (const u8 value : values)
        io::printf(" %02x", value);
}

void printWhatMonitorsShow()
{
    constexpr int BUSES_SHOWN = 12;
    printSources("\naux crosspoints:", CD_AUX_BUS, 1, 48);
    printSourcesOfMes(BUSES_SHOWN);
    const auto auxBus = [](u8 number, u8 TExtDveEnvironment::*bus) {
        const CExtDve* const device = CDataBase::GetInstance()->GetEntry({CD_DVE, number});
        return device != nullptr ? device->record<TExtDveEnvironment>().*bus : 0;
    };
    io::printf("\ndve status: DVE1-key %d, DVE1-fill %d, DVE2-key %d, DVE2-fill %d",
               auxBus(1, &TExtDveEnvironment::auxBusKey1), auxBus(1, &TExtDveEnvironment::auxBusVideo1),
               auxBus(2, &TExtDveEnvironment::auxBusKey1), auxBus(2, &TExtDveEnvironment::auxBusVideo1));
    for (int number = CD_PP; number <= HALF_ME; ++number) {
        const TUmdTransiStatus me = statusOf(number);
        io::printf("\ntransition status ME%d:", number);
        io::printf("\n mixed = %x, ftb = %x, clean state = %x, pvwMode = %x, permanent keys = %x", me.componentsActive,
                   me.ftbActive, me.pgmConnector, me.previewMode, me.permDskPvw);
        print("nTB", me.nextTrans);
        io::printf("\n fxSend = %x, auxPvwBus = %x, videoComponent = %x, layeredMode = %x", me.fxSend, me.auxPvwBus,
                   me.loopedComp, me.layered);
        print("transStat", me.transStat);
        print("layerPriority", me.layerPriority);
        print("keyPriority", me.keyPriority);
        print("transStatPvw", me.transStatPvw);
    }
    if (const CTally* const tally = CDataBase::GetInstance()->GetEntry(CTally::OVERALL)) {
        print("red tally bits", tally->bits(CTally::RED));
        print("yellow tally bits", tally->bits(CTally::YELLOW));
    }
}
