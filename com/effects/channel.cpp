/*
 * Describes in compile-time tables what the transform engine's global objects and keyer channels
 * can be told, and words the complaints when a message doesn't fit. Each constructor hands its
 * class's table to CVideoObject, and a message enters through ParseMessage, which reports keywords
 * without a row and then passes everything on to the base class. Most rows tie a keyword to a
 * field of a record and to a rule for its values; the source and target views, whose values lie
 * scattered, have functions of their own. refuseParts runs in two layers, the common one first and
 * the channel's after it. The view code works by byte offsets in the operational record, so the
 * rows, the offset lists and the record's layout have to change together.
 */
#include "com/effects/channel.h"

#include "platform/io/io.h"

#include <algorithm>

// --- what the values may be ---------------------------------------------------------------------------------------

namespace {

// Stands as a bound where a value has no real limit of its own. It is finite, so a rule with FAR
// still keeps a value between minus and plus a million.
constexpr float FAR = 1e6;
// The second and third numbers are the bounds. fraction, whole and half share the bounds 0 to 1
// and differ only in the first number, which lies within the bounds in every rule here. Of all the
// rules only hue has wraps, and misfitOf depends on that: it takes a group whose first part wraps
// for a colour.
constexpr PartRule anything{0, -FAR, FAR}, fraction{0, 0, 1}, whole{1, 0, 1}, half{.5, 0, 1}, hue{0, 0, 360, 16, wraps},
    aspect{0, -1, 1}, phase{0, -255, 255}, tuning{0, -10, 10};

// From keyframe to keyframe a value goes in a line, in one with soft ends, in a curve, or in a line up to a pause.
constexpr PartRule pathParts[] = {tuning, tuning, tuning, {2, 0, 4, 1, restarts, 1}, {0, 0, 1, 1, stops, 1}};
// A path has five parts, in the order of PathPart from TENSION to HOLD. The twins flag opens a
// second set of numbers 16 higher, so 17 is the tension of all axes together and 21 the hold.
// anyNumber lets through the whole range of a u32.
constexpr Rule path = parts(pathParts, twins), anyNumber = range(0, 0xFFFFFFFF);

// clang-format off
constexpr PartRule
    frame[] = {anything, anything, anything, anything, {1, .01, 100}, {4, -FAR, FAR}, {-4, -FAR, FAR}, {3, -FAR, FAR},
               {-3, -FAR, FAR}, fraction, fraction, fraction, fraction},
    light[] = {{0, 0, 3, 1, restarts, 1}, {0, 0, 1, 1, stops, 1}, anything, anything, anything, anything, anything,
               anything, whole, half, half, hue, fraction, whole, fraction, fraction, hue, fraction, whole},
    colour[]          = {hue, whole, whole},
    shadowOffset[]    = {{.5, -FAR, FAR}, {-.5, -FAR, FAR}, {1, .001, 100}, half},
    shadowCrop[]      = {{4, 0, FAR}, {-4, -FAR, 0}, {3, 0, FAR}, {-3, -FAR, 0}},
    softness[]        = {fraction, fraction, fraction, fraction},
    shadowColour[]    = {hue, fraction, fraction, half},
    pageTurn[]        = {{1, .125, 8}, {.1, -FAR, FAR}, anything},
    pageTurnAxis[]    = {{0, -16, 16}, {0, -9, 9}},
    centre[]          = {anything, anything, anything},
    modulation[]      = {{1, 0, 999.99}, {.1, 0, FAR}, phase},
    phaseSpeed[]      = {{0, -20, 20}},
    slitsModulation[] = {{0, 0, 999.99}, {1, 0, 14.76}, phase},
    slits[]           = {{0, 0, FAR}, {50, 1, 500}, {0, -16, 16}},
    slitsAngle[]      = {anything, fraction},
    separation[]      = {{0, -16, 16}, {0, -16, 16}, {0, -12, 12}},
    sides[]           = {{0, -16, 16}, {0, -16, 16}, {0, -12, 12}, {0, -12, 12}},
    splitAxis[]       = {{0, -17, 17}, {0, -10, 10}},
    defocus[]         = {{.25, 0, 1}, aspect, aspect},
    glow[]            = {{.25, 0, 1}, aspect, whole, half},
    ambient[]         = {hue, fraction, fraction, whole},
    decay[]           = {half, fraction, fraction},
    strobe[]          = {{20, 1, 600, 64}, whole},
    wind[]            = {{.125, -FAR, FAR, 2048}, {5, 0, 200}},
    ripple[]          = {{1, 0, 999.99}, {1, 0, 14.76}, phase},
    ripplePosition[]  = {{0, -23, 23}, {0, -23, 23}},
    rippleAngle[]     = {anything, aspect},
    sphereSize[]      = {{1, 0, FAR}, aspect},
    anyTwo[]          = {anything, anything},
    sphereWrap[]      = {{1, 0, FAR}, {1, 0, FAR}},
    recursionColour[] = {hue, whole, whole, {3, -100, 100}};
// clang-format on

}  // namespace

// --- rows --------------------------------------------------------------------------------------------------------

// Global objects and channels have them.
struct ViewRows {
    using T = CTEBasicDataPlusUserView;
    using Kw = CTECommonVidObj::Kw;

    // The values as the operator turned them come in one message, and lie in several places.
    struct View {
        // Byte offsets from the start of the operational record, one for each float, in the order
        // in which the message carries them. The value with number n lies at places[n - 1]:
        // TargetPart's PERSPECTIVE_X is 13, so its place is TARGET_PLACES[12], which is 112.
        std::span<const u8> places;
        const char *tooShort, *notWhole, *taken;
    };
    // The views are static constants because they serve as template arguments by reference. SOURCE
    // has ten places, so its message is 1 + 40 = 41 bytes; TARGET has eighteen, which makes 73. A
    // null text for taken means that taking the view leaves no such trace.
    static constexpr View SOURCE{CTECommonVidObj::SOURCE_PLACES,
                                 "\nERROR: CTECommonVidObj::KwTE3DSourceParams msg.GetDataSize()==%d and "
                                 "(sizeof(mSourceViewPayload)+1)==%d ",
                                 "\nERROR: CTECommonVidObj::KwTE3DSourceParams with unsupported index=%d", nullptr},
        TARGET{CTECommonVidObj::TARGET_PLACES,
               "\nERROR: CTECommonVidObj::KwTE3DTargetParams msg.GetDataSize()==%d and "
               "(sizeof(mTargetViewPayload)+1)==%d ",
               "\nERROR: CTECommonVidObj::KwTE3DTargetParams set panel with unsupported index=%d",
               ":actuate, paramIndex = %d  "};

    // Takes a whole view at once: a byte 0 for the whole, then all floats one after the other.
    // Single values by their own number are refused here. The view is a template argument so that
    // its size and the question whether it has a third text are settled at compile time.
    template <const View& view>
    static void takeView(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
    {
        constexpr int SIZE = sizeof(float) * view.places.size();
        Reader data(msg.data);
        // The number comes first in the message, so it has to be read before the values. Reading
        // in the other order would take the number's byte for part of the first float.
        const int index = data.take<u8>();
        const auto values = data.takeBytes(SIZE);
        // The number is judged before the length, so a message that is wrong in both ways is
        // reported only for its number. An empty result from takeBytes stands for a message too
        // short to hold all the floats.
        if (index != 0)
            object.traceFrom(1, view.notWhole, index);
        else if (values.empty())
            object.traceFrom(1, view.tooShort, static_cast<int>(msg.data.size()), SIZE + 1);
        // This comes before the refusal below, so a target message that is then refused is traced
        // here as well.
        if constexpr (view.taken != nullptr)
            object.traceFrom(2, view.taken, index);
        // Both tests have to be over before the first float is copied. Otherwise a refused message
        // could leave the record with some values new and some old.
        if (index != 0 || values.empty())
            return msg.refuse();
        // The floats are neighbours in the message but not in the record, hence one copy for each.
        // With SOURCE the first float, bytes 1 to 4 of the message, goes to offset 60, the second,
        // bytes 5 to 8, to offset 0, and the eighth, bytes 29 to 32, to offset 88. memcpy is used
        // because bytes of a message needn't be aligned for a float.
        for (std::size_t i = 0; i < view.places.size(); ++i)
            std::memcpy(object.record(State::operational).data() + view.places[i], values.data() + sizeof(float) * i,
                        sizeof(float));
    }
    // The reverse of takeView, over the same list of places, so what one writes the other reads
    // back in the same order. A place added to a view changes both at once, and with them the
    // length of the message.
    template <const View& view>
    static void answerView(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
    {
        // The braces clear the array, and the loop begins at byte 1, so byte 0 stays 0. That is
        // the number of the whole, the only one that takeView accepts.
        std::array<u8, 1 + sizeof(float) * view.places.size()> data{};
        for (std::size_t i = 0; i < view.places.size(); ++i)
            std::memcpy(data.data() + 1 + sizeof(float) * i, object.record(State::operational).data() + view.places[i],
                        sizeof(float));
        object.answer(msg, data);
    }
    // Both views name this one field, but it doesn't tell where their values lie. takeView and
    // answerView ignore the row they are given and go by the places of their View.
    static constexpr Field record{0, 1, 0, State::operational, offsetof(T, mRotate), false};
    // Two instances of the same pair of templates. The view named for actuate and the one named
    // for answer must be the same, or the object would answer with other values than it took.
    static constexpr Special source{
        .manner = told, .actuate = takeView<SOURCE>, .answer = answerView<SOURCE>, .at = record},
        target{.manner = told, .actuate = takeView<TARGET>, .answer = answerView<TARGET>, .at = record};

    // clang-format off
    static constexpr std::array<Keyword, 15> all{{
        {Kw::EnabledState,             AT(T, mEnabledState),     range(0, 1)},
        {Kw::SourceParams,             source},
        {Kw::TargetParams,             target},
        {Kw::LocatePath,               AT(T, mLocatePath),       path},
        {Kw::RotatePath,               AT(T, mRotatePath),       path},
        {Kw::SourceSpinXPath,          AT(T, mSpinXSourcePath),  path},
        {Kw::SourceSpinYPath,          AT(T, mSpinYSourcePath),  path},
        {Kw::SourceSpinZPath,          AT(T, mSpinZSourcePath),  path},
        {Kw::TargetSpinXPath,          AT(T, mSpinXTargetPath),  path},
        {Kw::TargetSpinYPath,          AT(T, mSpinYTargetPath),  path},
        {Kw::TargetSpinZPath,          AT(T, mSpinZTargetPath),  path},
        {Kw::PerspectivePath,          AT(T, mPerspectivePath),  path},
        {Kw::PostTransformPath,        AT(T, mPostPath),         path},
        {Kw::ApplyEditToAllXFormPaths, AT(CTECommonVidObj::Own, m_bApplyEditToAllXFormPaths), onOff},
        {Kw::SetToDefaults,            noEffect('O')},
    }};
    // clang-format on
    static constexpr Records records = ::records<T, CTECommonVidObj::Own>();
};

// The table comes from outside so that a channel can give its own, larger one to CVideoObject,
// while a global object passes the common one through the public constructor.
CTECommonVidObj::CTECommonVidObj(const KeywordTable& newKeywords) : CVideoObject(newKeywords)
{
    // This has to wait for the body: own is a member of this class, so it doesn't exist yet while
    // the base class is being constructed. A channel's transport state lies in the same bytes, and
    // is bound here along with the rest.
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
}

// Static because it is called for a constructor's argument, when there is no object yet to call it
// on. The table is built at compile time and lives as long as the program, so all global objects
// can share it by reference.
const KeywordTable& CTECommonVidObj::keywords()
{
    // The last row is SetToDefaults, 16, but the range goes on to 31, just below CropOn, 32, the
    // first of the channel's own keywords. Through this the numbers after 16 still count as gaps
    // in ParseMessage, whereas 32 and above lie outside the table.
    constexpr u8 LAST = 31;
    // The first member is the keyword a line is for, with eachKeyword for one that holds for all.
    // Keyword 0 has a line of its own, and ParseMessage too leaves it out of its complaints.
    static constexpr TraceLine traces[] = {
        {eachKeyword, 4, "CTECommonVidObj::ParseMessage() "},
        {eachKeyword, 3, " actuate: kw=0x%x \n", TraceLine::actuating},
        {0, 3, "\n CTECommonVidObj  KwNull called", TraceLine::actuating},
        {SourceParams, 3, " paramIndex = %d ", TraceLine::actuating},
        {TargetParams, 3, " paramIndex = %d ", TraceLine::actuating},
        {eachKeyword, 5, " check: kw=0x%x \n", TraceLine::checked},
        {eachKeyword, 5, " drive: kw=0x%x \n", TraceLine::driven},
    };
    // The channel's table is built from the same kinds of arguments and differs in records, rows,
    // last keyword and traces. A change to the other arguments here doesn't reach channels, which
    // state them again.
    static constexpr KeywordTable table(ViewRows::records, ViewRows::all, LAST, nearest, allOperational,
                                        refusedOnConsole, traces);
    return table;
}

// Numbers between the keywords stand for nothing.
void CTECommonVidObj::ParseMessage(CVideoObjectMsg& msg)
{
    // The transport's numbers are left out of the complaint below even when the object's own table
    // has no row for them, as with a global object, whose rows don't include any for a transport.
    const bool isTransport = msg.kw >= CVqVtrDev::TapeMotion && msg.kw <= CVqVtrDev::IsFileHandling;
    // Only a number inside the table can be a gap. For a global object 40 lies past the last, 31,
    // so nothing is printed for it here; for a channel 40 is BackVideoSource and has a row.
    // Keyword 0 is a valid message of its own.
    if (msg.kw != 0 && msg.kw <= keywordTable().last && keywordTable().of(msg.kw).empty() && !isTransport) {
        if (msg.actuates())
            io::printf("ERROR CKWParam::actuate called\n");
        // A message with both flags isn't reported as driven, so the second text is for those that
        // drive alone.
        if (msg.bfd.drive && !msg.bfd.actuate)
            io::printf("ERROR CKWParam::drive called\n");
    }
    // The texts above don't stop anything. The message goes on to the base class in every case,
    // and what becomes of it is decided there.
    CVideoObject::ParseMessage(msg);
}

// --- what doesn't fit a record -------------------------------------------------------------------------------------

// The texts for a part that the record doesn't have, for a whole one that is cut short, and for a class of message that
// doesn't set it: the whole, where the mainframe alone sets that, else a part.
struct Misfit {
    // The key by which misfitOf finds a special entry: it compares the address of the array, not
    // its contents. Entries that are chosen by the number of parts leave it null. A null text
    // means that this kind of misfit is passed over in silence.
    const PartRule* parts;
    const char *noPart, *tooShort = nullptr, *otherClass = nullptr;
};

// Looks first for an entry made for exactly this array, then goes by the kind and number of parts.
// The order matters, since wind and strobe have two parts like many others but need texts of their
// own. A new group must have 3 or 4 parts if it starts with a hue, and 2 to 4 if not; with any
// other number it needs an entry in SPECIAL, or the index below would leave its table.
static const Misfit& misfitOf(std::span<const PartRule> parts)
{
    // Static so that its address is a constant, which the constexpr tables below need in order to
    // point to it.
    static constexpr char OTHER_CLASS[] = "ERROR: unsupported argumentClass ==%d\n";
    // clang-format off
    static constexpr Misfit SPECIAL[] = {
        {path.ofRecord.data(), " illegal paramIndx in CKWParamPathTCB::actuate =%hhu\n",
         "ERROR: CKWParamPathTCB msg.GetDataSize()==%d and (sizeof(CTLPathTCB)+1)==%d\n"},
        {frame, "CTEChannelVidObj::actuateKeyerFrameParams invalid paramIndex =%hhu\n"},
        {light, "CTEChannelVidObj::actuateLightParams invalid paramIndex =%hhu\n"},
        {wind, "CKWParamVectorF2Wind illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF2Wind msg.GetDataSize()==%d and (sizeof(CVectorF2)+1)==%d\n", OTHER_CLASS},
        {strobe, "CKWParamVectorF2StrobePeriodDutyCycle illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF2StrobePeriodDutyCycle msg.GetDataSize()==%d and (sizeof(CVectorF2)+1)==%d\n", OTHER_CLASS},
    };
    // Chosen by the number of parts less 3: colour, with three, gets the first entry and
    // shadowColour, with four, the second.
    static constexpr Misfit COLOURS[] = {
        {nullptr, "CKWParamVectorF3 illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF3HueSatBright msg.GetDataSize()==%d and (sizeof(CVectorF3)+1)==%d\n", OTHER_CLASS},
        {nullptr, "CKWParamVectorF4 illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF4HueSatBrightPlus msg.GetDataSize()==%d and (sizeof(CVectorF4)+1)==%d\n", OTHER_CLASS},
    };
    // Chosen by the number of parts less 2: pageTurnAxis gets the first, pageTurn the second and
    // glow the third. The first has only one text, so a group of two that is cut short or comes in
    // another class of message prints nothing.
    static constexpr Misfit OTHERS[] = {
        {nullptr, "CKWParamVectorF2 illegal paramIndex =%hhd\n"},
        {nullptr, "CKWParamVectorF3 illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF3 msg.GetDataSize()==%d and (sizeof(CVectorF3)+1)==%d\n", OTHER_CLASS},
        {nullptr, "CKWParamVectorF4 illegal paramIndex =%hhd\n",
         "ERROR: CKWParamVectorF4 actuate: msg.GetDataSize() = %d but sizeof(CVectorF4) + 1 =%d\n",
         "ERROR: CKWParamVectorF4 actuate: expected AC_ANSWER argumentClass but got%d\n"},
    };
    // clang-format on
    const auto special = std::ranges::find(SPECIAL, parts.data(), &Misfit::parts);
    // A special entry wins over the choice by number. path, frame and light must be found here,
    // because with 5, 13 and 19 parts they have no place in the other two tables.
    if (special != std::end(SPECIAL))
        return *special;
    // The first part alone tells a colour from other groups. light has hues too, but not in front,
    // and has been dealt with above.
    return parts.front().ends == wraps ? COLOURS[parts.size() - 3] : OTHERS[parts.size() - 2];
}

// Refuses the message in any case; all that follows only picks the text to print, at most one. It
// changes nothing in the record. A class that overrides this has to call it, or refuse the message
// itself.
void CTECommonVidObj::refuseParts(CVideoObjectMsg& msg, const Keyword& row) const
{
    msg.refuse();
    // A rule with a single part, such as phaseSpeed, has no text for a misfit. Leaving here also
    // keeps misfitOf from being asked about a group too small for its tables.
    if (row.rule.ofRecord.size() == 1)
        return;
    const Misfit& misfit = misfitOf(row.rule.ofRecord);
    // The first byte is the part's number, 0 for the whole, so the message must hold at least that
    // byte. For a path last is 5 + 16 = 21, for frame it is 13. whole counts the number's byte and
    // the field's bytes, like the sizeof + 1 that the texts speak of.
    const int number = msg.data[0], size = static_cast<int>(msg.data.size()),
              last = static_cast<int>(row.rule.ofRecord.size()) + ((row.rule.flags & twins) != 0 ? 16 : 0),
              whole = 1 + static_cast<int>(allBytes(row.field).size());
    // isTold marks a group whose whole only an answer from the mainframe sets. sets is true for a
    // message that brings a value and isn't such an answer, which is how a single part is changed.
    const bool isTold = (row.rule.flags & toldWhole) != 0, sets = msg.hasValue() && msg.argumentClass != AC_ANSWER;
    // The order decides which text a message gets. Take shadowCrop, four parts and told whole:
    // number 5 has no part; number 0 with too few bytes is too short; number 0 at full length can
    // only have come in the wrong class; number 2 prints nothing. With colour, which isn't told
    // whole, it is the other way round: number 2 in an answer gets the text about the class, and a
    // complete number 0 gets none.
    if (number > last)
        io::printf(misfit.noPart, number);
    else if (number == 0 && size < whole && misfit.tooShort != nullptr && (isTold || (msg.hasValue() && !msg.isStep())))
        io::printf(misfit.tooShort, size, whole);
    else if ((number == 0 ? isTold : !isTold && !sets) && misfit.otherClass != nullptr)
        io::printf(misfit.otherClass, msg.argumentClass);
}

// Adds traces for the frame and the lights, whose entries in misfitOf have a text only for a
// number that is too high. The other misfits of these rows are therefore reported here.
void CTEChannelVidObj::refuseParts(CVideoObjectMsg& msg, const Keyword& row) const
{
    // Has to come first, as it is what refuses the message; the early return below would otherwise
    // leave it unrefused.
    CTECommonVidObj::refuseParts(msg, row);
    const bool isFrame = row.kw == FrameParams;
    // Only FrameParams and the four lights have onlyWhole, so other rows end here. The frame is
    // traced only when it came as an answer, a light in any class of message.
    if ((row.rule.flags & onlyWhole) == 0 || (isFrame && msg.argumentClass != AC_ANSWER))
        return;
    // one counts lights from 0, so Light3 gives 154 - 152 = 2. For FrameParams it has no meaning,
    // and the branches for the frame don't use it.
    const int number = msg.data[0], size = static_cast<int>(msg.data.size()), whole = 1 + row.field.size,
              one = row.kw - Light1;
    // Number 0 means the whole was refused, and both lengths are traced. Numbers that do belong to
    // a part, up to 13 for the frame and 19 for a light, are traced as unsupported, since these
    // groups are taken only whole. Anything higher has already had its text from the common
    // refuseParts, so it gets no second one.
    if (isFrame && number == 0)
        traceFrom(1,
                  "\nERROR: CTEChannelVidObj::KwTEKeyerFrameParams msg.GetDataSize()==%d and "
                  "(sizeof(CTEKeyerFrameParams)+1)==%d ",
                  size, whole);
    else if (number == 0)
        traceFrom(1,
                  "\nERROR: CTEChannelVidObj:: TELight KW=%d for light%d,msg.GetDataSize()==%d and "
                  "(sizeof(CLightSource)+1)==%d ",
                  row.kw, one, size, whole);
    else if (isFrame && number <= CROP_SOFT_BOTTOM)
        traceFrom(4, "\nERROR: CTEChannelVidObj::KwTEKeyerFrameParams Panel with unsupported index=%d", number);
    else if (!isFrame && number <= FLARE_BRIGHTNESS)
        traceFrom(4, "\nERROR: CTEChannelVidObj:: TELight KW=%d for light%d with unsupported index=%d", row.kw, one,
                  number);
}

// A channel understands all that a global object does, and its own rows, a transport and files
// besides. The rows are joined at compile time into one table that all channels share. The array's
// size must equal the number of rows written: with fewer, the rest would be empty rows, and with
// more it doesn't compile.
const KeywordTable& CTEChannelVidObj::keywords()
{
    using T = TEffectChannel;
    // clang-format off
    static constexpr std::array<Keyword, 120> own{{
        {CropOn,                           AT(T, mCropOn),                           onOff},
        {FrontHorizRevOn,                  AT(T, mFrontHorizRevOn),                  onOff},
        {FrontVertRevOn,                   AT(T, mFrontVertRevOn),                   onOff},
        {BackHorizRevOn,                   AT(T, mBackHorizRevOn),                   onOff},
        {BackVertRevOn,                    AT(T, mBackVertRevOn),                    onOff},
        {FrontVideoSource,                 AT(T, mFrontVideoSource),                 anyNumber},
        {BackVideoSource,                  AT(T, mBackVideoSource),                  anyNumber},
        {FrameParams,                      AT(T, mFrameParams),                      parts(frame, toldWhole | onlyWhole)},
        {FrontVideoKey,                    AT(T, mFrontVideoKey),                    anyNumber, 240},
        {BackVideoKey,                     AT(T, mBackVideoKey),                     anyNumber, 240},
        {KeyerFlag,                        AT(T, mKeyerFlagKw2C),                    onOff},
        {ChannelPriority,                  AT(T, mChannelPriority),                  range(0, 3)},
        {SkewPath,                         AT(T, mSkewPath),                         path},
        {AspectPath,                       AT(T, mAspectPath),                       path},
        {CropPath,                         AT(T, mCropPath),                         path},
        {ShadowOn,                         AT(T, mTEShadowOn),                       onOff},
        {ShadowCropState,                  AT(T, mTEShadowCropState),                range(1, 2, restarts), 1},
        {ShadowOffsetXOffsetYScaleOpac,    AT(T, mShadowOffsetXOffsetYScaleOpac),    parts(shadowOffset, toldWhole)},
        {ShadowCropRightLeftTopBottom,     AT(T, mShadowCropRightLeftTopBottom),     parts(shadowCrop, toldWhole)},
        {ShadowCropSoftRightLeftTopBottom, AT(T, mShadowCropSoftRightLeftTopBottom), parts(softness, toldWhole)},
        {ShadowHueSatBrightSoftness,       AT(T, mShadowHueSatBrightSoftness),       parts(shadowColour)},
        {ShadowPath,                       AT(T, mShadowPath),                       path},
        {EasyCubeOn,                       AT(T, mbEasyCubeOn),                      onOff},
        {WarpMode,                         AT(T, mWarpMode),                         range(0, 6, restarts)},
        {YurlWarpPath,                     AT(T, mYurlWarpPath),                     path},
        {PageTurnShowSides,                AT(T, mPageTurnShowSides),                range(0, 2, restarts)},
        {PageBackIsMatte,                  AT(T, mbPageBackIsMatte),                 onOff},
        {PageTurnDirection,                AT(T, mPageTurnDirection),                range(0, 1, restarts)},
        {PageTurnSplitAxisHor,             AT(T, mbPageTurnSplitAxisHor),            onOff},
        {PageTurnSplitAxisVert,            AT(T, mbPageTurnSplitAxisVert),           onOff},
        {PageTurnRadiusAngleOffset,        AT(T, mPageTurnRadiusAngleOffset),        parts(pageTurn)},
        {PageTurnBackHueSatBright,         AT(T, mPageTurnBackHueSatBright),         parts(colour)},
        {PageTurnSplitAxisPosHorVert,      AT(T, mPageTurnSplitAxisPosHorVert),      parts(pageTurnAxis, toldWhole)},
        {ModHorMode,                       AT(T, mModHorMode),                       range(0, 2, restarts)},
        {ModHorPattern,                    AT(T, mModHorPattern),                    range(0, 7, restarts)},
        {ModHorPhaseLocked,                AT(T, mbModHorPhaseLocked),               onOff},
        {ModHorPatternPlusOnly,            AT(T, mbModHorPatternPlusOnly),           onOff},
        {ModHorCycleLimitEnable,           AT(T, mbModHorCycleLimitEnable),          onOff},
        {ModVertModeFollowHor,             AT(T, mbModVertModeFollowHor),            onOff},
        {ModVertMode,                      AT(T, mModVertMode),                      range(0, 2, restarts)},
        {ModVertPattern,                   AT(T, mModVertPattern),                   range(0, 7, restarts)},
        {ModVertPhaseLocked,               AT(T, mbModVertPhaseLocked),              onOff},
        {ModVertPatternPlusOnly,           AT(T, mbModVertPatternPlusOnly),          onOff},
        {ModVertCycleLimitEnable,          AT(T, mbModVertCycleLimitEnable),         onOff},
        {ModHorCenterXCenterYAngle,        AT(T, mModHorCenterXCenterYAngle),        parts(centre)},
        {ModHorAmpFreqPhase,               AT(T, mModHorAmpFreqPhase),               parts(modulation)},
        {ModHorPhaseSpeed,                 AT(T, mModHorPhaseSpeed),                 parts(phaseSpeed)},
        {ModHorCycleCount,                 AT(T, mModHorCycleCount),                 range(1, 128), 1},
        {ModVertCenterXCenterYAngle,       AT(T, mModVertCenterXCenterYAngle),       parts(centre)},
        {ModVertAmpFreqPhase,              AT(T, mModVertAmpFreqPhase),              parts(modulation)},
        {ModVertPhaseSpeed,                AT(T, mModVertPhaseSpeed),                parts(phaseSpeed)},
        {ModVertCycleCount,                AT(T, mModVertCycleCount),                range(1, 128), 1},
        {SlitsPattern,                     AT(T, mSlitsPattern),                     range(0, 7, restarts)},
        {SlitsModPhaseLocked,              AT(T, mbSlitsModPhaseLocked),             onOff},
        {SlitsPatternPlusOnly,             AT(T, mbSlitsPatternPlusOnly),            onOff},
        {SlitsCycleLimitEnable,            AT(T, mbSlitsCycleLimitEnable),           onOff},
        {SlitsModAmpFreqPhase,             AT(T, mSlitsModAmpFreqPhase),             parts(slitsModulation)},
        {SlitsPosOffsetNumberPhase,        AT(T, mSlitsPosOffsetNumberPhase),        parts(slits)},
        {SlitsAngleRandomness,             AT(T, mSlitsAngleRandomness),             parts(slitsAngle, toldWhole)},
        {SlitsModPhaseSpeed,               AT(T, mSlitsModPhaseSpeed),               parts(phaseSpeed)},
        {SlitsCycleCount,                  AT(T, mSlitsCycleCount),                  range(1, 128), 1},
        {SplitsMode,                       AT(T, mbSplitsMode),                      onOff},
        {SplitsDoubleImage,                AT(T, mbSplitsDoubleImage),               onOff},
        {SplitsMirrorRight,                AT(T, mbSplitsMirrorRight),               onOff},
        {SplitsMirrorLeft,                 AT(T, mbSplitsMirrorLeft),                onOff},
        {SplitsMirrorTop,                  AT(T, mbSplitsMirrorTop),                 onOff},
        {SplitsMirrorBottom,               AT(T, mbSplitsMirrorBottom),              onOff},
        {SplitsMirrorPath,                 AT(T, mSplitsMirrorPath),                 path},
        {SplitsSepAllHorVert,              AT(T, mSplitsSepAllHorVert),              parts(separation)},
        {SplitsSepRightLeftTopBottom,      AT(T, mSplitsSepRightLeftTopBottom),      parts(sides, toldWhole)},
        {SplitsAxisHorVert,                AT(T, mSplitsAxisHorVert),                parts(splitAxis, toldWhole)},
        {DefocusMode,                      AT(T, mDefocusMode),                      range(0, 3, restarts)},
        {DefocusNAMMatteEnable,            AT(T, mbDefocusNAMMatteEnable),           onOff},
        {DefocusVideoAmountAspectNAMRatio, AT(T, mDefocusVideoAmountAspectNAMRatio), parts(defocus)},
        {DefocusNAMMatteHueSatBright,      AT(T, mDefocusNAMMatteHueSatBright),      parts(colour)},
        {DefocusPath,                      AT(T, mDefocusPath),                      path},
        {GlowMode,                         AT(T, mTEGlowMode),                       range(0, 3, restarts)},
        {GlowWidthAspectOpac,              AT(T, mTEGlowWidthAspectOpac),            parts(glow, toldWhole)},
        {GlowHueSatBright,                 AT(T, mTEGlowHueSatBright),               parts(colour)},
        {GlowPath,                         AT(T, mTEGlowPath),                       path},
        {AmbientHueSatBrightIntensity,     AT(T, mAmbientHueSatBrightIntensity),     parts(ambient)},
        {AmbientShadingPath,               AT(T, mAmbientShadingPath),               path},
        {Light1,                           AT(T, mLight[0]),                         parts(light, onlyWhole)},
        {Light2,                           AT(T, mLight[1]),                         parts(light, onlyWhole)},
        {Light3,                           AT(T, mLight[2]),                         parts(light, onlyWhole)},
        {Light4,                           AT(T, mLight[3]),                         parts(light, onlyWhole)},
        {Light1PositionPath,               AT(T, mLightPositionPath[0]),             path},
        {Light2PositionPath,               AT(T, mLightPositionPath[1]),             path},
        {Light3PositionPath,               AT(T, mLightPositionPath[2]),             path},
        {Light4PositionPath,               AT(T, mLightPositionPath[3]),             path},
        {Light1AttribPath,                 AT(T, mLightAttribPath[0]),               path},
        {Light2AttribPath,                 AT(T, mLightAttribPath[1]),               path},
        {Light3AttribPath,                 AT(T, mLightAttribPath[2]),               path},
        {Light4AttribPath,                 AT(T, mLightAttribPath[3]),               path},
        {ORMatteMode,                      AT(T, mORMatteMode),                      range(0, 2, restarts)},
        {ORLoopOn,                         AT(T, mbORLoopOn),                        onOff, 1},
        {ORForceStrobe,                    AT(T, mbORForceStrobe),                   onOff},
        {ORShowPicture,                    AT(T, mbORShowPicture),                   onOff, 1},
        {ORLoopReset,                      AT(T, mbORLoopReset),                     onOff},
        {ORMode,                           AT(T, mORMode),                           range(0, 4, restarts)},
        {ORStrobeType,                     AT(T, mORStrobeType),                     range(0, 2, restarts), 1},
        {ORLayeringMode,                   AT(T, mORLayeringMode),                   range(0, 2, restarts)},
        {ORDecayStarDecayBlur,             AT(T, mORDecayStarDecayBlur),             parts(decay)},
        {ORStrobePeriodDutyCycle,          AT(T, mORStrobePeriodDutyCycle),          parts(strobe)},
        {ORTrailWindDirectionSpeed,        AT(T, mORTrailWindDirectionSpeed),        parts(wind)},
        {ORPath,                           AT(T, mORPath),                           path},
        {RipplePattern,                    AT(T, mRipplePattern),                    range(0, 7, restarts)},
        {RipplePatternPlusOnly,            AT(T, mbRipplePatternPlusOnly),           onOff},
        {RippleCycleLimitEnable,           AT(T, mbRippleCycleLimitEnable),          onOff},
        {RipplePhaseLocked,                AT(T, mbRipplePhaseLocked),               onOff},
        {RippleAmpFreqPhase,               AT(T, mRippleAmpFreqPhase),               parts(ripple)},
        {RipplePhaseSpeed,                 AT(T, mRipplePhaseSpeed),                 parts(phaseSpeed)},
        {RipplePosHorPosVert,              AT(T, mRipplePosHorPosVert),              parts(ripplePosition, toldWhole)},
        {RippleAngleAspect,                AT(T, mRippleAngleAspect),                parts(rippleAngle, toldWhole)},
        {RippleCycleCount,                 AT(T, mRippleCycleCount),                 range(1, 128), 1},
        {SphereSizeAspect,                 AT(T, mSphereSizeAspect),                 parts(sphereSize, toldWhole)},
        {SpherePosHorPosVert,              AT(T, mSpherePosHorPosVert),              parts(anyTwo, toldWhole)},
        {SphereHorWrapVertWrap,            AT(T, mSphereHorWrapVertWrap),            parts(sphereWrap, toldWhole)},
        {ORMatteHueSatBrightSpeed,         AT(T, mORMatteHueSatBrightSpeed),         parts(recursionColour)},
        {InterpolationMode,                AT(T, mTEInterpolationMode),              range(0, 2, restarts)},
    }};
    // clang-format on
    static constexpr auto rows =
        joined(ViewRows::all, joined(own, joined(transportRows(TRANSPORT(Own, transport)), fileRows<6>())));
    // A copy of the common records in which only the operational one grows, to the size of
    // TEffectChannel. The common rows and the places of the views keep the offsets they have in
    // CTEBasicDataPlusUserView, so a channel's record has to begin with that same layout. The
    // object's own state needs no change, as Own already has room for the transport.
    static constexpr Records records = [] {
        Records all = ViewRows::records;
        all.of[static_cast<u8>(State::operational)].size = sizeof(T);
        return all;
    }();
    // The lights are counted from 0 in these texts, as in refuseParts, so the line for Light1 says
    // Light 0. FrameParams alone names a last part as well, CROP_SOFT_BOTTOM, which has to follow
    // if the frame ever gets more parts.
    static constexpr TraceLine traces[] = {
        {eachKeyword, 5, "CTEChannelVidObj::ParseMessage() kw=%x"},
        {eachKeyword, 3, " actuate: kw=0x%x \n", TraceLine::actuating},
        {0, 3, "\n CTEChannelVidObj  kKwNull called", TraceLine::actuating},
        {SourceParams, 3, " paramIndex = %d ", TraceLine::actuating},
        {TargetParams, 3, " paramIndex = %d ", TraceLine::actuating},
        {FrameParams, 3, " paramIndex = %d ", TraceLine::actuating, TRACE_STEPS, CROP_SOFT_BOTTOM},
        {Light1, 3, " Light 0 : paramIndex = %d ", TraceLine::actuating},
        {Light2, 3, " Light 1 : paramIndex = %d ", TraceLine::actuating},
        {Light3, 3, " Light 2 : paramIndex = %d ", TraceLine::actuating},
        {Light4, 3, " Light 3 : paramIndex = %d ", TraceLine::actuating},
        {eachKeyword, 5, " check: kw=0x%x \n", TraceLine::checked},
        {eachKeyword, 5, " drive: kw=0x%x \n", TraceLine::driven},
        {eachKeyword, 4, "\nCTEChannelVidObj::RecallExtra", TraceLine::recalled},
    };
    // InterpolationMode, 192, is the highest keyword in Kw and so the end of the table. A keyword
    // added after it needs this argument raised too, because ParseMessage takes numbers past the
    // last for none of its concern.
    static constexpr KeywordTable table(records, rows, InterpolationMode, nearest, allOperational, refusedOnConsole,
                                        traces);
    return table;
}
