#include "com/tally/gpo.h"

#include "com/core/event_manager.h"
#include "com/core/scheduler.h"
#include "com/core/text.h"
#include "com/core/video_standard.h"
#include "com/logs/error_log.h"
#include "com/settings/application_settings.h"
#include "com/settings/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CGPO::keywords()
{
    using A = TGPOApplication;
    using E = TGPOEnvironment;
    static constexpr Special event{.actuate = call<&CGPO::setEvent>,
                                   .check = call<&CGPO::checkEvent>,
                                   .answer = call<&CGPO::answerEvent>,
                                   .letter = 'A'};
    static constexpr Step toRest = call<&CGPO::rest>;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Name,             TEXT(A, name),        text()},
        {TriggerEvent,     event},
        {RepresentedState, event},
        {Trigger,          {.manner = unmarked, .actuate = call<&CGPO::fire>, .letter = 'O'}},
        {Enable,           AT(TGPO, enabled),    onOff,         1},
        {Status,           AT(TGPO, status),     onOff,         0, {.manner = silent, .actuate = call<&CGPO::takeStatus>}},
        {Shape,            AT(E, shape),         onOff,         0, {.then = toRest}},
        {IdleState,        AT(E, idleState),     onOff,         0, {.then = toRest}},
        {PulseDuration,    AT(E, pulseDuration), range(0, 255), 2},
        {AttachedInput,    AT(E, attachedInput), range(0, 255)},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TGPO, A, E>(), rows, AttachedInput, answered, byRecord);
    return table;
}

std::span<const Setting> CGPO::settings() const
{
    using E = TGPOEnvironment;
    static constexpr Choice shapes[] = {{"Pulse", PULSE}, {"Static", STATIC}},
                            idleStates[] = {{"Open", 0}, {"Closed", 1}};
    // clang-format off
    static constexpr Setting all[] = {
        {"Shape",         AT(E, shape),         choice(shapes)},
        {"IdleState",     AT(E, idleState),     choice(idleStates)},
        {"PulseDuration", AT(E, pulseDuration), decimal(2, 255)},
        {"AttachedInput", AT(E, attachedInput), decimal(0, 62)},
    };
    // clang-format on
    return all;
}

int CGPO::SaveEnvironmentSettings(std::FILE* file)
{
    if (traces(TRACE_CALLS))
        DebugPrint("int CGPO::SaveEnvironmentSettings (FILE *)\n");
    return CVideoObject::SaveEnvironmentSettings(file);
}

// --- the event that an output follows, and the one it stands for ---------------------------------------------------

static constexpr u8 NO_EVENT = 0xFF, TALLY = 0x19;

// Their values in the order in which a message carries them.
static std::span<const Keyword> partsOf(u8 kw)
{
    using A = TGPOApplication;
    static constexpr u32 codes[] = {NO_EVENT, TALLY}, sources[] = {0, 1, 2, 3, CD_TALLY},
                         instances[] = {0, 8, 0, 1, 2, 3, 4};
    static constexpr auto partsAt = [](u16 distance) {
        const auto at = [distance](Field field) {
            field.offset += distance;
            return field;
        };
        return std::to_array<Keyword>({
            {0, at(AT(A, trigger.code)), oneOf(codes), NO_EVENT},
            {0, at(AT(A, trigger.source.cd)), oneOf(sources)},
            {0, at(AT(A, trigger.source.co)), oneOf(instances), 8},
            {0, at(AT(A, trigger.value1)), range(0, 2)},
            {0, at(AT(A, trigger.value2)), range(0, 0x200)},
        });
    };
    static constexpr auto trigger = partsAt(0), represented = partsAt(sizeof(UCdCoPlus));
    return kw == CGPO::TriggerEvent ? trigger : represented;
}

UCdCoPlus& CGPO::eventOf(const Keyword& row) const
{
    TGPOApplication& settings = record<TGPOApplication>();
    return row.kw == TriggerEvent ? settings.trigger : settings.represented;
}

void CGPO::setEvent(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    for (const Keyword& part : partsOf(row.kw))
        apply(part, msg, data);
    UCdCoPlus& event = eventOf(row);
    if (event.code != TALLY)
        event.value1 = event.value2 = 0;
}

void CGPO::checkEvent(CVideoObjectMsg& msg, const Keyword& row)
{
    if (eventOf(row).code == 0)
        eventOf(row).code = NO_EVENT;
    unsigned best = CHK_NOK;
    for (const Keyword& part : partsOf(row.kw))
        best = std::min(best, check(part, msg.bfd.andInit));
    msg.returnValue = best;
}

void CGPO::answerEvent(CVideoObjectMsg& msg, const Keyword& row)
{
    std::array<u8, 7> data;
    Writer writer(data);
    for (const Keyword& part : partsOf(row.kw))
        writer.putBytes(bytes(part.field));
    answer(msg, writer.written());
}

// --- the output --------------------------------------------------------------------------------------------------

static int outputs = 0;           // the panel's six contacts, as last written
static int fieldsPerSecond = 45;  // until a video standard is known

void CGPO::learnVideoStandard(Arg, Arg standard, Arg)
{
    traceFrom(1, "CGPO::VideoNormChanged(): newNorm=%d\n", static_cast<int>(standard));
    const VideoStandard* const row = findVideoStandard(static_cast<EVideoStandard>(standard));
    if (row != nullptr && row->timecodeFields > 0)
        fieldsPerSecond = row->timecodeFields;
}

bool CGPO::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    CEventManager& events = *CEventManager::GetInstance();
    if (address.co == FIRST_OF_PANEL)
        events.CallByEvent(EV_VIDEO_STANDARD, {this, &CGPO::learnVideoStandard});
    events.CallByEvent(EV_APPLICATION_SETTINGS, {this, &CGPO::applySettings});
    events.CallByEvent(EV_APPLICATION_ALLOCATION, {this, &CGPO::applySettings});
    return result;
}

void CGPO::DriveEnvirAndAppli() { SetGPO(record<TGPOEnvironment>().idleState); }

// The mainframe answers for its outputs itself.
void CGPO::ParseMessage(CVideoObjectMsg& msg)
{
    if (!isOfPanel())
        msg.bfd.feedback = false;
    CVideoObject::ParseMessage(msg);
}

// Of the mainframe's outputs only it knows.
void CGPO::takeStatus(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    if (isOfPanel() || msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    apply(row, msg, data);
}

void CGPO::SetGPO(bool isClosed)
{
    record<TGPO>().status = isClosed;
    if (!isOfPanel())
        return;
    const int bit = 1 << (address.co - FIRST_OF_PANEL);
    outputs = isClosed ? outputs | bit : outputs & ~bit;
    sysGPOSet(outputs);
}

// A new shape or idle state is in force at once.
void CGPO::rest(CVideoObjectMsg& msg, const Keyword&)
{
    const TGPOEnvironment& settings = record<TGPOEnvironment>();
    if (isOfPanel() && msg.changed && settings.shape == PULSE)
        SetGPO(settings.idleState);
}

// A level changes with each trigger, a pulse begins with the next tick.
void CGPO::fire(CVideoObjectMsg& msg, const Keyword&)
{
    const TGPO& output = record<TGPO>();
    if (!isOfPanel() || msg.argumentClass != AC_EVENT || output.enabled == 0)
        return;
    if (record<TGPOEnvironment>().shape == STATIC)
        SetGPO(output.status == 0);
    else
        CTickScheduler::GetInstance()->ScheduleAfter(0, nullptr, {this, &CGPO::pulse});
}

void CGPO::pulse(Arg, Arg, Arg)
{
    const TGPOEnvironment& settings = record<TGPOEnvironment>();
    SetGPO(settings.idleState == 0);
    const int ticks = sysClkRateGet() * settings.pulseDuration / fieldsPerSecond;
    CTickScheduler::GetInstance()->ScheduleAfter(ticks, nullptr, {this, &CGPO::endPulse});
}

void CGPO::endPulse(Arg, Arg, Arg) { SetGPO(record<TGPOEnvironment>().idleState); }

// New settings of the application: they also say whether outputs are enabled at all.
void CGPO::applySettings(Arg application, Arg settings, Arg receiver)
{
    traceFrom(10, "%s:Application%x Settings changed: p=%p\n", GetName(), static_cast<unsigned>(application),
              reinterpret_cast<const void*>(settings));
    const bool isMeant = receiver == 0xFFFF || receiver == Arg{address.word()};
    if (isMeant && takeSwitch(*this, application, &TAppSet::gpoEnable, record<TGPO>().enabled))
        feedbackBits.Set(Enable);
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void print(const char* title, const UCdCoPlus& event)
{
    io::printf(" %s = 0x%-2.2x 0x%-2.2x 0x%-2.2x 0x%-4.4x 0x%-4.4x", title, event.source.cd, event.source.co,
               event.code, event.value1 + 0, event.value2 + 0);
}

bool CGPO::OnShowState()
{
    const TGPO& output = record<TGPO>();
    const TGPOApplication& application = record<TGPOApplication>();
    const TGPOEnvironment& environment = record<TGPOEnvironment>();
    const std::string_view name = textIn(application.name);
    io::printf("\nState of CGPO instance %s\nFieldsPerSecond=%d\nOperational @ %p :\n"
               " status=%d  enabled=%d  s[0]=0x%-2.2x  s[1]=0x%2.2x\nApplication Settings @ %p : \n Name=\"%.*s\"\n",
               GetName(), fieldsPerSecond, static_cast<const void*>(&output), output.status, output.enabled,
               output.reserved[0], output.reserved[1], static_cast<const void*>(&application),
               static_cast<int>(name.size()), name.data());
    print("TriggerEvent", application.trigger);
    io::printf(", \n");
    print("RepresentedState", application.represented);
    io::printf("\nEnvironment Settings @ %p : \n shape=0x%-2.2x  idleState=0x%-2.2x  pulseDuration=0x%-2.2x  "
               "attachedInput=0x%-2.2x\n",
               static_cast<const void*>(&environment), environment.shape, environment.idleState,
               environment.pulseDuration, environment.attachedInput);
    for (int i = 0; i < 4; ++i)
        io::printf(" spare[%1d]=0x%-2.2x", i, environment.reserved[i]);
    io::printf("\naddress of GPO HW%p. Overall status 1..%d: ", static_cast<const void*>(&outputs), 6);
    for (int i = 0; i < 6; ++i)
        io::printf("%d", outputs >> i & 1);
    io::printf(". My Bit is %#x\n----------------------------------------------------------\n",
               isOfPanel() ? 1 << (address.co - FIRST_OF_PANEL) : 0);
    return true;
}
