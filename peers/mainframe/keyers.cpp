// The keyers.

#include "com/core/database.h"
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/whole_objects.h"

namespace peer {

// The mode comes with its variant in the high bits, and is shown the other way round: 0x12 as 0x22.
static bool chooseMode(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 VARIANT = 2;
    const u8 sent = msg.data.empty() ? u8{0} : msg.data[0], mode = sent & 15;
    CVideoObjectMsg plain = msg;
    if (!msg.isStep())
        plain.data = {&mode, 1};
    mainframe.carryOut(plain);
    const Number now = mainframe.unit(msg.destination).value(CKey::KeyMode);
    const bool isVariant = !msg.isStep() && sent >> 4 != 0;
    mainframe.set(msg.destination, CKey::KeyModeDisplay, static_cast<u8>(now << 4 | (isVariant ? VARIANT : 0)));
    return true;
}

// Where a mask is the key, it is the mask that is inverted. A Norvex mainframe makes no difference.
static bool invert(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (mainframeKind() != OTHER_MF || mainframe.unit(msg.destination).value(CKey::KeyMode) != CKey::MASK_KEY)
        return false;
    CVideoObjectMsg ofMask = msg;
    ofMask.kw = CKey::MaskInvert;
    mainframe.carryOut(ofMask);
    return true;
}

// There is a cursor, and no picture whose colour could be measured below it.
static bool align(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 CURSOR = 1;
    return !msg.isStep() && !msg.data.empty() && msg.data[0] > CURSOR && decline(mainframe, msg);
}

// A Norvex mainframe freezes fill and key together, and releases them together.
static bool freezeBoth(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (mainframeKind() == OTHER_MF)
        return false;
    const Unit& keyer = mainframe.unit(msg.destination);
    const u8 isFrozen = keyer.value(CKey::ColorCancel1) == 0 || keyer.value(CKey::ColorCancel2) == 0;
    mainframe.set(msg.destination, CKey::ColorCancel1, isFrozen);
    mainframe.set(msg.destination, CKey::ColorCancel2, isFrozen);
    return true;
}

// --- key memories: a keyer has settings for each source --------------------------------------------------------------

struct KeyMemories {
    std::map<std::pair<unsigned, u32>, Bytes> of;  // by keyer and fill source
};

static Bytes& memoryOf(Mainframe& mainframe, TCmdDestObj keyer)
{
    const auto source = static_cast<u32>(mainframe.unit(keyer).value(CKey::FillSource));
    return mainframe.own<KeyMemories>().of[{keyer.word(), source}];
}

static bool saveMemory(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    memoryOf(mainframe, msg.destination) = contentsOf(mainframe, msg.destination);
    return confirm(mainframe, msg);
}

// Another source brings its settings along. Those of the last one may be saved by themselves.
static void chooseWithMemory(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr TCmdDestObj APPLICATION = CAppSettings::ADDRESS;
    const TCmdDestObj keyer = msg.destination;
    if (mainframe.unit(APPLICATION).value(CAppSettings::KeyMemoryAutoSave) != 0)
        memoryOf(mainframe, keyer) = contentsOf(mainframe, keyer);
    const Number before = mainframe.unit(keyer).value(CKey::FillSource);
    mainframe.carryOut(msg);
    Bytes saved = memoryOf(mainframe, keyer);
    if (saved.size() < sizeof(TKey) || mainframe.unit(keyer).value(CKey::FillSource) == before)
        return;
    reinterpret_cast<TKey*>(saved.data())->keyMemoryOn = 1;
    replaceAll(mainframe, {{keyer, saved}});
}

// The application says which source keys which, or the installation in the American way.
static u8 keyOf(Mainframe& mainframe, u8 fill)
{
    constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS;
    const Unit& input = mainframe.unit({CD_INPUT, fill});
    if (mainframe.unit(SYSTEM).record<TSystemEnvironment>().americanizedKey == 0)
        return input.record<TVideoInputApplication>().coupledKey;
    const TVideoInputEnvironment& installed = input.record<TVideoInputEnvironment>();
    return installed.keyKnown != 0 ? installed.keyCoupled : CVideoInput::NO_KEY;
}

// A fill brings the key that belongs to it, unless they are chosen apart.
static bool chooseFill(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum Coupling : u8 { SEPARATE, FILL_IS_KEY, KEY_SOURCE };
    if (mainframe.unit(msg.destination).value(CKey::KeyMemoryOn) != 0)
        chooseWithMemory(mainframe, msg);
    else
        mainframe.carryOut(msg);
    const TKey& keyer = mainframe.unit(msg.destination).record<TKey>();
    const TVideoInputNumber fill = keyer.fillSource;
    if (keyer.coupledMode == SEPARATE || CDataBase::GetInstance()->GetEntryMsgTarget({CD_INPUT, fill.input}) == nullptr)
        return true;
    const TVideoInputNumber key = keyer.coupledMode == FILL_IS_KEY ? fill : keyOf(mainframe, fill.input);
    if (key != keyer.keySource)
        mainframe.set(msg.destination, CKey::KeySource, key);
    return true;
}

static void passMemories(Mainframe& mainframe, Archive& archive)
{
    auto& memories = mainframe.own<KeyMemories>().of;
    std::vector<std::pair<std::pair<unsigned, u32>, Bytes>> all(memories.begin(), memories.end());
    archive.passAll(all, [&](auto& one) {
        archive.pass(one.first.first);
        archive.pass(one.first.second);
        archive.pass(one.second);
    });
    if (archive.replaces)
        memories = {all.begin(), all.end()};
}
static const Remembered keyMemories(3, passMemories);

static constexpr TCmdDestObj first{CD_PP, 0x20}, last{CD_HALF_ME, 0x23}, lastOutside{CD_HALF_ME, 0x26};
// clang-format off
static constexpr Behaviour rows[] = {
    {first, lastOutside, CKey::KeyMode,       chooseMode},
    {first, lastOutside, CKey::KeyInvert,     invert},
    {first, lastOutside, CKey::KeyReset,      reset},
    {first, lastOutside, CKey::MaskBoxCenter, toCentre<CKey::MaskPosH, CKey::MaskPosV>},
    {first, lastOutside, CKey::MaskBoxReset,  toDefaults<CKey::MaskPosH, CKey::MaskPosV, CKey::MaskLeft, CKey::MaskRight,
                                                         CKey::MaskTop, CKey::MaskBottom>},
    {first, last, CKey::NoiseReductionOn,     freezeBoth},
    {first, last, CKey::AutoAlign,            align},
    {first, last, CKey::KeyMemorySave,        saveMemory},
    {first, last, CKey::FillSource,           chooseFill},
    {first, last, CKey::ShadStoreCenter,      toCentre<CKey::ShadStorePosH, CKey::ShadStorePosV>},
    {first, last, CKey::PSSReset,             toDefaults<CKey::PSSPos, CKey::PSSSize, CKey::PSSSoft>},
    {first, last, CKey::AutoCurCenter,        toCentre<CKey::AutoCurPosH, CKey::AutoCurPosV>},
};
// clang-format on
static const Behaviours keyers(rows);

}  // namespace peer
