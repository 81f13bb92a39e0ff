/*
 * Checks, describes as text and prints 32 stored sets of scaler values, each with a comment. The
 * checks have no rules of their own for the values: they borrow the rows of CScaler and shift each
 * field to where it lies in a set. The text lines and the printout work on the same record, so a
 * new scaler value needs a place in the structures, a row in CScaler and an entry in the list of
 * values here.
 */
#include "com/model/scaler_settings.h"

#include "com/core/text.h"
#include "com/settings/parser.h"
#include "platform/io/io.h"

#include <algorithm>

using T = TScalerSettings;

const KeywordTable& CScalerSettings::keywords()
{
    // The check of this one row covers the whole record, all sets and all comments; the other two
    // keywords are known but change nothing.
    static constexpr Keyword rows[] = {{CheckAndInit, {.check = call<&CScalerSettings::checkSets>, .letter = 'A'}},
                                       {SettingDefault, noEffect('A')},
                                       {SettingComment, noEffect('A')}};
    static constexpr TraceLine traces[] = {
        {eachKeyword, 2, "CScalerSettings::ParseMessage() : co=0x%-2.2x kw=0x%-2.2x (max: %x)\n"}};
    static constexpr KeywordTable table(records<T>(), rows, 10, unmarked, byRecord, {}, traces);
    return table;
}

// The rows that check a scaler check its part of all sets. What depends on where a scaler stands is none of their
// business: the standard that it sees, and its offsets.
void CScalerSettings::checkSets(CVideoObjectMsg& msg, const Keyword&)
{
    // Initialised sets start with this input standard instead of the start value that the scaler's
    // own row gives.
    constexpr int NEW_STANDARD = 258;
    // This has to come before the loop, which puts start values into the record. It also clears
    // what no row below reaches: the reserved bytes and the fields that are skipped as depending
    // on the place.
    if (msg.bfd.andInit)
        std::ranges::fill(record(State::application), u8{0});
    // Each row is taken as a copy, because it is rewritten below and the table itself goes on
    // serving the real scalers.
    for (Keyword row : CScaler::keywords().rows) {
        const bool isOfPlace = row.kw == CScaler::CurrentInputVideoStandard || row.kw == CScaler::VRefOffset ||
                               row.kw == CScaler::HRefOffset;
        // Rows of state own point into the command structure of a scaler, which has no counterpart
        // in a set.
        if (row.field.state == State::own || isOfPlace)
            continue;
        // Within a set the operational part follows the 16 bytes of the application part, so zoom
        // moves from offset 24 to 40. The state must still be the row's own here; the next line
        // overwrites it.
        row.field.offset += row.field.state == State::operational ? sizeof(TScalerApplication) : 0;
        row.field.state = State::application;
        // One field now stands for 32, a set apart. A set has 16 + 60 = 76 bytes, so the zoom of
        // set 2 lies at 2 * 76 + 40 = 192.
        row.field = row.field.each(T::COUNT, sizeof *T::sets);
        row.start = row.kw == CScaler::InputVideoStandard ? Start(NEW_STANDARD) : row.start;
        check(row, msg.bfd.andInit);
    }
    // The comments lie behind the sets and have no row in CScaler, so a row is made up for them on
    // the spot.
    check({0, TEXT(T, comments[0]).each(T::COUNT, sizeof *T::comments), text(), ""}, msg.bfd.andInit);
}

// --- in the application's file -----------------------------------------------------------------------------------

std::span<const TextLine> CScalerSettings::applicationLines(std::string_view file) const
{
    // clang-format off
    static constexpr Field values[] = {
        AT(T, sets[0].application.inputVideoStandard),       AT(T, sets[0].application.outputVideoStandard),
        AT(T, sets[0].application.bypass),                   AT(T, sets[0].operational.aspectRatioConversion),
        AT(T, sets[0].operational.deInterlacerMode),         AT(T, sets[0].operational.detailEnhancementOn),
        AT(T, sets[0].operational.detailEnhancement),        AT(T, sets[0].operational.detailEnhancementThreshold),
        AT(T, sets[0].operational.noiseReductionOn),         AT(T, sets[0].operational.noiseReduction),
        AT(T, sets[0].operational.freeze),                   AT(T, sets[0].operational.panoramaLeft),
        AT(T, sets[0].operational.panoramaRight),            AT(T, sets[0].operational.panoramaTop),
        AT(T, sets[0].operational.panoramaBottom),           AT(T, sets[0].operational.zoom),
        AT(T, sets[0].operational.zoomAspect),               AT(T, sets[0].operational.pan),
        AT(T, sets[0].operational.tilt),                     AT(T, sets[0].operational.size),
        AT(T, sets[0].operational.aspect),                   AT(T, sets[0].operational.hPosition),
        AT(T, sets[0].operational.vPosition),                AT(T, sets[0].operational.limit),
        AT(T, sets[0].operational.limitOn),                  AT(T, sets[0].operational.hue),
        AT(T, sets[0].operational.chroma),                   AT(T, sets[0].operational.lum),
        AT(T, sets[0].operational.illegal),                  AT(T, sets[0].operational.cropLeft),
        AT(T, sets[0].operational.cropRight),                AT(T, sets[0].operational.cropTop),
        AT(T, sets[0].operational.cropBottom),               AT(T, sets[0].operational.cropOn),
    };
    // clang-format on
    static constexpr TextLine lines[] = {
        {"Set## = %i",
         values,
         {.repeated = {T::COUNT, sizeof *T::sets}, .tooMany = "CScalerSettings::OnEntryInt unknown parameterIndex\n"}},
        {"Comment## = \"%s\"", TEXT(T, comments[0]), {.repeated = {T::COUNT, sizeof *T::comments}}},
    };
    // The fields name set 0, and the repetition adds the distance to the others. The order of the
    // values is the order within a line of the file, so moving one changes what existing files
    // mean.
    return file == "appli.ini" ? std::span(lines) : std::span<const TextLine>();
}

bool CScalerSettings::OnShowState()
{
    io::printf("******* CScalerSettings *******\n");
    for (int set = 0; set < T::COUNT; ++set) {
        io::printf("Setting %d:\n----------\n", set);
        printScaler(record<T>().sets[set].application, record<T>().sets[set].operational);
        const auto comment = textIn(record<T>().comments[set]);
        // The length is passed along, so the text needs no closing zero.
        io::printf("   comment: %.*s\n", static_cast<int>(comment.size()), comment.data());
    }
    io::printf("**************************\n");
    return true;
}
