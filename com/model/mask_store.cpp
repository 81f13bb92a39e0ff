/*
 * Ties the keywords of the mask store to the fields of its operational record and adds the effects
 * that one keyword has on other fields. A message enters through ParseMessage and goes on to the
 * base class, which was given the table of rows at construction. Rows that need more than a plain
 * store name a step, and those steps are the private methods here. They share the record:
 * paintMode and paintCursorOn are stored first, and the follow-up steps then derive freezeOn and
 * the cursor from them.
 */
#include "com/model/mask_store.h"

#include "platform/io/io.h"

const KeywordTable& CMaskStore::keywords()
{
    using T = TMaskStore;
    static constexpr u32 sources[] = {0, 1, 2, 3, 4, 5, 6};
    // Both steps serve two rows. The method learns from its row argument which keyword it is
    // working for.
    static constexpr Step ofKey = call<&CMaskStore::setForKey>, follow = call<&CMaskStore::followMode>;
    // Answers in the layout that setForKey reads, a key byte and then the value, with the key
    // given as 0. A cursor that is on is answered as {0, 1}.
    static constexpr Step answerForKey = [](CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row) {
        object.answer(msg, std::array<u8, 2>{0, static_cast<u8>(object.value(row.field))});
    };
    // Center has no field of its own, so there is no stored value that could be wrong and the
    // check comes out as CHK_OK.
    static constexpr Step isCentered = [](CMessageTarget&, CVideoObjectMsg& msg, const Keyword&) {
        msg.returnValue = CHK_OK;
    };
    // clang-format off
    static constexpr Keyword rows[] = {
        {StoreSource,        AT(T, storeSource),   oneOf(sources),     2},
        {PaintMode,          AT(T, paintMode),     range(0, 3),        0, {.then = follow}},
        {PaintCursor,        AT(T, paintCursorOn), onOff,              0, {.actuate = ofKey, .answer = answerForKey,
                             .then = call<&CMaskStore::freezeWithCursor>}},
        {Freeze,             AT(T, freezeOn),      onOff},
        {OutputMode,         AT(T, outputMode),    range(0, 2, wraps)},
        {PositionH,          AT(T, positionH),     range(-2048, 2047)},
        {PositionV,          AT(T, positionV),     range(-2048, 2047)},
        {Center,             {.actuate = call<&CMaskStore::center>, .check = isCentered,
                              .alsoMarks = {PositionH, PositionV}}},
        {PaintModeAndCursor, AT(T, paintMode),     range(0, 3),        0, {.actuate = ofKey, .answer = untold, .then = follow}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {
        {PaintMode, 1, "CMaskStore : PaintMode=%d\n", TraceLine::actuated},
        {PaintCursor, 1, "CMaskStore : KwPaintCursor()\n"},
        {PaintModeAndCursor, 1, "CMaskStore : PaintMode=%d\n", TraceLine::actuated},
    };
    static constexpr KeywordTable table(records<T>(), rows, PaintModeAndCursor, unmarked, allOperational,
                                        refusedOnConsole, traces);
    return table;
}

// It answers nobody: who wants to know asks the mainframe.
void CMaskStore::ParseMessage(CVideoObjectMsg& msg)
{
    // Cleared first, so that the flag is already off while the base class handles the message.
    msg.bfd.feedback = false;
    CVideoObject::ParseMessage(msg);
}

// Which key the paint cursor serves comes first, and only the mainframe needs it.
void CMaskStore::setForKey(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    // The key is read only to step over it. The same reader then goes to apply, standing on the
    // value: {2, 1} stores 1, and the 2 is dropped. An empty message is refused before anything is
    // stored.
    if (u8 key = 0; !data.take(key))
        return msg.refuse();
    apply(row, msg, data);
}

// Who paints sees a frozen mask; with the cursor's own keyword the cursor appears as well. Who shifts has no cursor.
void CMaskStore::followMode(CVideoObjectMsg&, const Keyword& row)
{
    TMaskStore& store = record<TMaskStore>();
    const bool paints = store.paintMode == PAINT || store.paintMode == RUBOUT;
    // Freezing is only ever added here. After PAINT has set freezeOn to 1, a change to FREE leaves
    // it at 1, and it takes the Freeze keyword to release the mask.
    store.freezeOn |= paints;
    if (store.paintMode == SHIFT)
        store.paintCursorOn = 0;
    else if (paints && row.kw == PaintModeAndCursor)
        store.paintCursorOn = 1;
}

// Goes by the stored paintCursorOn, so it has to run after the value was applied. The message is
// read again from its start merely for the trace. Switching the cursor off leaves freezeOn as it
// was.
void CMaskStore::freezeWithCursor(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 key = data.take<u8>(), isOn = data.take<u8>();
    traceFrom(1, "CMaskStore : KwPaintCursor() msg={0x%-2.2x, 0x%-2.2x}\nkeyCO=0x%-2.2x\n", key, isOn, key);
    record<TMaskStore>().freezeOn |= record<TMaskStore>().paintCursorOn;
}

// Both positions, only the horizontal one, or only the vertical one.
void CMaskStore::center(CVideoObjectMsg& msg, const Keyword&)
{
    enum : Number { BOTH, HORIZONTAL, VERTICAL };
    static constexpr u32 choices[] = {BOTH, HORIZONTAL, VERTICAL};
    s8 sent = 0;
    // The choice is read as a signed byte, so that a step can also go backwards.
    if (!Reader(msg.data).take(sent) || !msg.hasValue())
        return msg.refuse();
    // The choice isn't kept anywhere, so a step counts from BOTH each time.
    const Number choice = oneOf(choices, wraps).applied(BOTH, sent, msg.isStep(), sizeof sent);
    TMaskStore& store = record<TMaskStore>();
    // Each test names the choice that spares its axis. BOTH passes the two tests, HORIZONTAL only
    // this one.
    if (choice != VERTICAL)
        store.positionH = 0;
    if (choice != HORIZONTAL)
        store.positionV = 0;
}

bool CMaskStore::OnShowState()
{
    static constexpr const char *SOURCES[] = {"pattern 1",     "pattern 2",     "key 1",   "key 2",
                                              "key 3/layer A", "key 4/layer B", "mask bus"},
                                *MODES[] = {"free", "paint", "rubout", "shift"},
                                *OUTPUTS[] = {"frame", "field 1", "field 2"};
    // A number beyond the list gives an empty text instead of a read past its end, so a damaged
    // record can still be shown.
    const auto name = [](std::span<const char* const> names, u8 i) { return i < names.size() ? names[i] : ""; };
    const TMaskStore& store = record<TMaskStore>();
    // Adding 0 turns the Stored positions into plain integers, which is what printf needs for %d.
    io::printf("CMaskStore : OnShowState()\n-----------------------------\nState :\n"
               "  positionH    =%d\n  positionV    =%d\n  storeSource  =0x%-2.2x (%s)\n  paintMode    =%d (%s)\n"
               "  paintCursorOn=%d\n  freezeOn     =%d\n  outputMode   =%d (%s)\n-----------------------------\n",
               store.positionH + 0, store.positionV + 0, store.storeSource, name(SOURCES, store.storeSource),
               store.paintMode, name(MODES, store.paintMode), store.paintCursorOn, store.freezeOn, store.outputMode,
               name(OUTPUTS, store.outputMode));
    return true;
}
