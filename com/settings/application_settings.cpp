#include "com/settings/application_settings.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <algorithm>
#include <utility>

const KeywordTable& CAppSettings::keywords()
{
    using T = TAppSet;
    static constexpr u32 coupleModes[] = {0, 1, 2, 3, 4};
    static constexpr Special enable{.manner = resets | silent, .letter = 'O'};
    // The production crop: the part of the picture that the keyers work on, with its left, right, top and bottom edge,
    // for productions in 4:3 and then in 16:9.
    // clang-format off
    static constexpr PartRule edges[] = {
        {-4.18F, -4.318F,  -3.5F},  {4.18F, 3.5F,  4.318F},  {3.06F, 2.5F, 3.33F},  {-3.06F, -3.33F,  -2.5F},
        {-16.7F, -16.771F, -15.5F}, {16.7F, 15.5F, 16.771F}, {9.16F, 8.5F, 9.613F}, {-9.16F, -9.613F, -8.5F},
    };
    // clang-format on
    static constexpr auto crop = [](Kw edge) constexpr
    {
        const std::size_t place = edge - ProductionCrop4To3Left;
        Field field = AT(T, productionCrop[0]);
        field.offset = static_cast<u16>(field.offset + place * sizeof(float));
        return Keyword{edge, field, parts(std::span(edges).subspan(place, 1)), 0, {unmarked}};
    };
    // clang-format off
    static constexpr Keyword rows[] = {
        {ApplicationName,   TEXT(T, name), text(), "default", {.manner = answered,
                            .check = call<&CAppSettings::checkName>}},
        {StorageLocation,   TEXT(T, storageLocation),  text(), 0, {.actuate = call<&CAppSettings::setLocation>,
                            .answer = call<&CAppSettings::answerLocation>}},
        {ReportSP,          AT(T, reportAddress),      range(0, 0xFFFFFFFF), 0, {silent}},
        {ServerSP,          AT(T, serverAddress),      range(0, 0xFFFFFFFF), 0, {silent}},
        {AllocateDevice,    noEffect('A')},
        {GpiEnable,         AT(T, gpiEnable),          onOff, 1, enable},
        {EditEnable,        AT(T, editEnable),         onOff, 1, enable},
        {VtrEnable,         AT(T, vtrEnable),          onOff, 1, enable},
        {GpoEnable,         AT(T, gpoEnable),          onOff, 1, enable},
        {AuxCPEnable,       AT(T, auxEnable),          onOff, 1, enable},
        {NorvexPolymixMode, AT(T, norvexPolymixMode),  onOff, 0, {resets}},
        {ColorLimit,        AT(T, colorLimit),         range(0, 4095), 4095, {atOnce}},
        {ColLimitOn,        AT(T, colorLimitOn),       onOff, 1},
        {FieldDominance,    AT(T, fieldDominance),     range(0, 2), 1},
        {Format16To9,       AT(T, format16To9),        onOff},
        {AuxPvwBus,         AT(T, auxPvwBus),          range(0, 48)},
        {AuxPvwMode,        AT(T, auxPvwMode),         onOff},
        {VIntervalBlack,    AT(T, vIntervalBlack),     onOff},
        {ReplaceAsync,      AT(T, replaceAsync),       onOff},
        {AkaColor,          AT(T, akaAutoColor),       range(0, 1)},
        {AkaMode,           AT(T, akaAlignMode),       range(0, 1)},
        {KeyMemoryAutoSave, AT(T, keyMemoryAutoSave),  onOff, 1},
        {VIntervalBlackHD,  {.manner = unmarked, .actuate = call<&CAppSettings::setBlackMask>,
                            .answer = call<&CAppSettings::answerBlackMask>, .at = AT(T, vIntervalBlackHD)}},
        {DskOptionEnable,   AT(T, dskOptionEnable),    onOff},
        {HalfMeCoupleMode,  AT(T, halfMeCoupleMode),   oneOf(coupleModes), 0, {.then = call<&CAppSettings::findPartner>}},
        {HalfMeCoupledTo,   AT(T, halfMeCoupledTo),    range(0, 255, wraps), 255, {.then = call<&CAppSettings::leavePartner>}},
        crop(ProductionCrop4To3Left),  crop(ProductionCrop4To3Right),
        crop(ProductionCrop4To3Top),   crop(ProductionCrop4To3Bottom),
        crop(ProductionCrop16To9Left), crop(ProductionCrop16To9Right),
        crop(ProductionCrop16To9Top),  crop(ProductionCrop16To9Bottom),
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, ProductionCropUnity, usual, byRecord,
                                        {Refusal::onConsole, "   SYSTEM_ERROR",
                                         "CAppSettings::ParseMessage: Keyword not supported %s \n  ...CD=0x%x CO=0x%x "
                                         "KW=0x%x\n"});
    return table;
}

// --- messages ----------------------------------------------------------------------------------------------------

// Without an application only its name counts, and what belongs to the picture of any.
void CAppSettings::ParseMessage(CVideoObjectMsg& msg)
{
    const bool isNew = msg.actuates();
    if (msg.kw <= GetLastKeyword() && msg.bfd.actuate && msg.argumentClass != AC_ANSWER) {
        SYSTEM_ERROR("   SYSTEM_ERROR");
        io::printf("CAppSettings::ParseMessage: illegal argument class 0x%02x\n", msg.argumentClass);
    } else {
        const bool isForAny = msg.kw <= ApplicationName || msg.kw == VIntervalBlackHD || msg.kw > HalfMeCoupledTo;
        if (!isForAny && !IsRunning())
            msg.refuse();
        CVideoObject::ParseMessage(msg);
    }
    if (msg.kw == ApplicationName && has<TAppSet>() && (msg.changed || msg.bfd.check))
        CreateApplicationFiles();
    if (isNew && msg.kw != ColorLimit && msg.kw != ColLimitOn)  // of those the listeners take over nothing
        tell(EV_APPLICATION_SETTINGS);
}

void CAppSettings::tell(EGlobalEvent event) const
{
    CEventManager::GetInstance()->TriggerEvent(event, address.co,
                                               reinterpret_cast<Arg>(record(State::application).data()), 0xFFFF);
}

std::string_view CAppSettings::GetAppName() const { return textIn(appSet().name); }

// The default application always has a name.
void CAppSettings::checkName(CVideoObjectMsg& msg, const Keyword& row)
{
    TAppSet& now = appSet();
    msg.returnValue = check(row, msg.bfd.andInit);
    if (!hasVisible(textIn(now.name))) {
        storeText(now.name, row.start.text);
        msg.returnValue = CHK_INIT_OK;
    }
    if (msg.bfd.andInit)
        std::ranges::fill(now.aPanel, TPanelAllocation{});
}

void CAppSettings::setLocation(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    if (data.take(appSet().serverAddress))
        apply(row, msg, data);
}

void CAppSettings::answerLocation(CVideoObjectMsg& msg, const Keyword& row)
{
    std::array<u8, 256> data;
    Writer writer(data);
    writer.put(appSet().serverAddress);
    writer.putText(textIn(bytes(row.field)));
    answer(msg, writer.written());
}

// Masks say which bits the values set: both words, or only the first one.
void CAppSettings::setBlackMask(CVideoObjectMsg& msg, const Keyword&)
{
    const std::size_t words = msg.data.size() < 4 * sizeof(Stored<u32>) ? 1 : 2;
    if (msg.data.size() < words * 2 * sizeof(Stored<u32>))
        return;
    Reader masks(msg.data), values(msg.data.subspan(words * sizeof(Stored<u32>)));
    for (std::size_t i = 0; i < words; ++i) {
        const u32 mask = masks.take<u32>(), value = values.take<u32>();
        Stored<u32>& bits = appSet().vIntervalBlackHD[i];
        bits = (bits & ~mask) | (mask & value);
    }
}

void CAppSettings::answerBlackMask(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<u8, 2 * sizeof TAppSet::vIntervalBlackHD> data;
    data.fill(0xFF);
    std::memcpy(data.data() + data.size() / 2, appSet().vIntervalBlackHD, data.size() / 2);
    answer(msg, data);
}

// --- the half M/E works with another M/E, or alone -----------------------------------------------------------------

static constexpr u8 ALONE = 255;

static constexpr bool needsPartner(u8 mode) { return mode >= 1 && mode <= 3; }

void CAppSettings::findPartner(CVideoObjectMsg&, const Keyword&)
{
    TAppSet& now = appSet();
    if (!needsPartner(now.halfMeCoupleMode) || now.halfMeCoupledTo != ALONE)
        return;
    now.halfMeCoupledTo = CD_PP;
    feedbackBits.Set(HalfMeCoupledTo);
}

void CAppSettings::leavePartner(CVideoObjectMsg&, const Keyword&)
{
    TAppSet& now = appSet();
    const bool isAlone = now.halfMeCoupledTo == ALONE;
    if (isAlone ? !needsPartner(now.halfMeCoupleMode) : now.halfMeCoupleMode != 0)
        return;
    now.halfMeCoupleMode = isAlone ? 0 : 1;
    feedbackBits.Set(HalfMeCoupleMode);
}

// --- all at once -------------------------------------------------------------------------------------------------

void CAppSettings::ClearAppSettings(TAppSet& settings, EClearSettings what)
{
    const TAppSet before = settings;
    settings = {};
    if (what == CONTENT) {  // what an older file doesn't carry stays
        const auto keep = [&](auto TAppSet::*field) {
            std::memcpy(&(settings.*field), &(before.*field), sizeof(settings.*field));
        };
        keep(&TAppSet::name), keep(&TAppSet::storageLocation), keep(&TAppSet::serverAddress);
        keep(&TAppSet::reportAddress), keep(&TAppSet::aPanel), keep(&TAppSet::reserved1), keep(&TAppSet::vtrEnable);
        keep(&TAppSet::keyMemoryAutoSave), keep(&TAppSet::akaAutoColor), keep(&TAppSet::akaAlignMode);
        keep(&TAppSet::dvxChannels), keep(&TAppSet::vtrCtl), keep(&TAppSet::reserved2);
        keep(&TAppSet::productionCrop);
        settings.halfMeCoupledTo = ALONE;
        settings.videoStore.vkLevel = 400;
        settings.tally[0].indexes[1] = 0x400000;
    }
    for (TMeMiscApplication& misc : settings.misc) {
        misc.meCoupleTo = ALONE;
        misc.pvwAssignment[1] = 1;
        for (auto& cascade : misc.cascadeConfig)
            std::ranges::fill(cascade, u8{1});
    }
}

void CAppSettings::ClearSettings()
{
    ClearAppSettings(appSet(), ALL);
    feedbackBits.SetAllBits();
}

// Identity that the file lacks stays, and so does what no file carries.
void CAppSettings::DriveSettingsLoad(const TAppSet& loaded)
{
    TAppSet& now = appSet();
    const std::string name(GetAppName());
    TAppSet next = loaded;
    if (!asserted(loaded.name[0] > 0, "FALSE"))
        std::ranges::copy(now.name, next.name);
    if (loaded.storageLocation[0] == 0)
        std::ranges::copy(now.storageLocation, next.storageLocation);
    std::ranges::copy(now.aPanel, next.aPanel);
    std::ranges::copy(now.reserved1, next.reserved1);
    std::ranges::copy(now.dvxChannels, next.dvxChannels);
    std::ranges::copy(now.reserved2, next.reserved2);
    now = next;
    if (GetAppName() != name)
        CreateApplicationFiles();

    for (int kw = ApplicationName; kw < ProductionCropUnity; ++kw)
        if (KeywordType(kw) != '-' && kw != ReportSP && kw != ServerSP && kw != AllocateDevice)
            feedbackBits.Set(kw);
    tell(EV_APPLICATION_SETTINGS);
    tell(EV_APPLICATION_ALLOCATION);
}

bool takeSwitch(CVideoObject& device, Arg application, u8 TAppSet::*setting, u8& isOn)
{
    if (application != Arg{device.GetApplication()})
        return false;
    device.CheckStateData('A');
    const PVideoObject owner =
        CDataBase::GetInstance()->GetEntryVideoObject({CD_APPLICATION, static_cast<u8>(application)});
    if (!owner || owner->record(State::application).size() < sizeof(TAppSet))
        return false;
    const u8 before = std::exchange(isOn, owner->record<TAppSet>().*setting);
    return before != isOn;
}
