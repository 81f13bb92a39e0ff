// Keys and lamps of an aux control panel.
//
// The device sends the states of all its keys, and gets the states of all its lamps. The input keys exist three times,
// on pages: key 3 of page 1 is key 3 plus the keys of a page. A lamp shows what the mainframe reports of the bus or
// memory that the keys work on, never the press.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "com/remote/aux_panel.h"
#include "com/remote/feedback_service.h"
#include "com/remote/sources.h"

#include <algorithm>

enum Topic : u8 { KEY_COUNTS = 2, KEYS = 3 };
enum Group : u8 { INPUT_KEYS, DELEGATION_KEYS };
static constexpr u16 FIRST_DELEGATION = 0x100;  // in the numbers of lamps

std::string CAuxCp::GetMenuType() const
{
    return "Aux CP " + std::to_string(isOfPanel() ? address.co - 32 : address.co);
}

void CAuxCp::StopSession()
{
    traceFrom(1, "ReleaseAllDelegatedFeedbacks (%s)\n", GetName());
    if (feedback != nullptr)
        std::exchange(feedback, nullptr)->ReleaseAllFeedbacks(this, CExtFeedbackBase::AND_SERVICE);
    CRseSession::StopSession();
}

void CAuxCp::SessionInitCallback()
{
    inputStates.fill(0);
    delegationStates.fill(0);
    followDelegations();
    sendAddress();
    UpdateLamps(true);
}

void CAuxCp::sendAddress()
{
    const TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    std::array<u8, 7> message;
    Writer writer(message);
    writer.put(KEY_COUNTS);
    writer.put(u8{1});
    writer.put(settings.port);
    writer.put(settings.mpkAddress);
    SessionMsg(writer.written());
}

void CAuxCp::SessionMsgCallback(std::span<const u8> data)
{
    traceBytes(1, "CAuxCp::SessionMsgCallback: ", data);
    if (data.size() < 2)
        return;
    const bool isGreeting = data[0] == KEY_COUNTS && data.size() >= 4;
    if (data[0] == KEYS && data[1] == INPUT_KEYS)
        pressInputKeys(data.subspan(2));
    else if (data[0] == KEYS && data[1] == DELEGATION_KEYS)
        pressDelegationKeys(data.subspan(2));
    else if (isGreeting)
        takeKeyCounts(data.subspan(1));
    UpdateLamps(isGreeting);  // a device that has just come is dark
}

// --- keys --------------------------------------------------------------------------------------------------------

static void forEachPressed(std::span<const u8> states, std::span<u8> before, auto press)
{
    for (std::size_t key = 0; key < std::min(states.size(), before.size()); ++key)
        if (const u8 last = std::exchange(before[key], states[key]); states[key] != 0 && states[key] != last)
            press(static_cast<int>(key));
}

void CAuxCp::pressInputKeys(std::span<const u8> states)
{
    forEachPressed(states, inputStates, [this](int key) {
        if (record<TAuxPanel>().enabled != 0 && operationPhase == OP_NORMAL)
            select(key + keysOfPage * record<TAuxPanel>().page);
    });
}

void CAuxCp::select(int key)
{
    const TAuxPanelDelegation& delegation = record<A>().delegations[activeDelegation()];
    if (key >= A::INPUTS)
        return;
    const u8 input = record<A>().inputs[key], number = static_cast<u8>(key);
    const auto traceInput = [&](u8 kw, int value) {
        traceFrom(1, "\n\rAUXCP: Send NCS to %2X%2X kw %2X input %d", delegation.cd, delegation.co, kw, value);
    };
    CCommandSender sender;
    if (delegation.function == TO_BUS && input != A::NO_INPUT) {
        traceInput(delegation.kw, input);
        sender.Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, delegation.object(), delegation.kw, input);
    } else if (delegation.function == TO_EXTERNAL_BUS) {
        traceInput(1, number + 1);
        sender.Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, delegation.object(), 1, static_cast<u8>(number + 1));
    } else if (delegation.function == TO_MEMORY) {
        traceFrom(1, "\n\rAUXCP: Send NCS to %2X%2X kw %2X param %d %d", delegation.cd, delegation.co, 1, 0, number);
        sender.Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, delegation.object(), 1, u8{0}, number);
    }
}

std::size_t CAuxCp::activeDelegation() const
{
    return std::min<std::size_t>(record<TAuxPanel>().activeDelegation, A::DELEGATIONS - 1);
}

bool CAuxCp::isPageKey(int delegation) const
{
    const u8 function = record<A>().delegations[delegation].function;
    return function == TO_PAGE_1 || function == TO_PAGE_2;
}

// Without a key that chooses pages nobody could come back to the first one.
void CAuxCp::leavePagesWithoutKey(int delegations)
{
    bool hasKey = false;
    for (int i = 0; i < delegations; ++i)
        hasKey |= isPageKey(i);
    if (!hasKey)
        record<TAuxPanel>().page = 0;
}

void CAuxCp::pressDelegationKeys(std::span<const u8> states)
{
    forEachPressed(states, delegationStates, [this](int key) {
        TAuxPanel& state = record<TAuxPanel>();
        const u8 function = record<A>().delegations[key].function;
        if (key >= record<TAuxPanelEnvironment>().delegationKeys || function == NOT_DELEGATED)
            return;
        if (isPageKey(key))
            state.page = state.page == function ? u8{0} : function;  // a second press leads back to the first page
        else
            state.activeDelegation = static_cast<u8>(key);
    });
}

// --- how many keys there are -------------------------------------------------------------------------------------

void CAuxCp::takeKeyCounts(std::span<const u8> counts)
{
    constexpr int PAGES = 3;
    TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    physicalInputs = std::min<int>(counts[0], A::INPUTS);
    physicalDelegations = std::min<int>(counts[1], A::DELEGATIONS);
    keysOfPage = std::min<int>(counts[2], A::INPUTS);
    settings.inputKeyOffset = static_cast<u8>(physicalInputs);
    settings.inputKeys = static_cast<u8>(std::min<int>(PAGES * physicalInputs, A::INPUTS));
    fitDelegations();
}

// Two delegation keys that both choose pages leave none for a bus: then there is a third one, which is always active.
void CAuxCp::fitDelegations()
{
    TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    settings.delegationKeys = static_cast<u8>(physicalDelegations);
    leavePagesWithoutKey(physicalDelegations);
    if (physicalDelegations == 2 && isPageKey(0) && isPageKey(1))
        settings.delegationKeys = 3;
    if (record<TAuxPanel>().activeDelegation >= settings.delegationKeys)
        record<TAuxPanel>().activeDelegation = 0;
    chooseUsableDelegation();
    tellKeyCounts();
}

void CAuxCp::chooseUsableDelegation()
{
    u8& active = record<TAuxPanel>().activeDelegation;
    if (active >= A::DELEGATIONS)
        active = 0;
    for (u8 i = 0; isPageKey(active) && i < std::min<u8>(record<TAuxPanelEnvironment>().delegationKeys, A::DELEGATIONS);
         ++i)
        if (!isPageKey(i))
            active = i;
}

void CAuxCp::tellKeyCounts()
{
    const TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, address, NoOfKeys, settings.inputKeys, settings.delegationKeys,
                          settings.inputKeyOffset);
    markToShow(NoOfKeys);
}

void CAuxCp::setDelegation(CVideoObjectMsg& msg, const Keyword&)
{
    traceBytes(1, "CAuxCp::KwDelegationFunct: ", msg.data, "%x ");
    Reader data(msg.data);
    const u8 key = data.take<u8>();
    u8 function;
    const bool hasFunction = data.take(function), hasObject = data.rest().size() >= 3;
    if (!hasFunction || key >= A::DELEGATIONS || function > WITHOUT_FUNCTION || (function >= TO_BUS && !hasObject))
        return;  // who asked still hears how it is
    TAuxPanelDelegation& delegation = record<A>().delegations[key];
    const TAuxPanelDelegation before = delegation;
    if (isPageKey(key) && function != delegation.function)
        record<TAuxPanel>().page = 0;
    delegation.function = function;
    data.take(delegation.cd);
    data.take(delegation.co);
    data.take(delegation.kw);
    current[key] = UNKNOWN;

    TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    const bool hasTwoPageKeys = isPageKey(0) && isPageKey(1);
    if (physicalDelegations == 2 && (settings.delegationKeys == 2 || settings.delegationKeys == 3)) {
        if (settings.delegationKeys != (hasTwoPageKeys ? 3 : 2))
            record<TAuxPanel>().activeDelegation = hasTwoPageKeys ? u8{2} : key;
        settings.delegationKeys = hasTwoPageKeys ? 3 : 2;
        if (msg.argumentClass != AC_ANSWER)
            tellKeyCounts();
    }
    chooseUsableDelegation();
    unfollow(before);
    follow(delegation);
}

// --- what the mainframe reports ----------------------------------------------------------------------------------

static bool isFollowed(const TAuxPanelDelegation& delegation) { return delegation.function > TO_PAGE_2; }

void CAuxCp::followDelegations()
{
    if (!SessionIsReady())
        return;
    traceFrom(1, "RequestAllDelegatedFeedbacks (%s)\n", GetName());
    if (feedback == nullptr) {
        feedback = CExtFeedbackBase::Get(CExtFeedbackBase::NORMAL);
        if (feedback == nullptr)
            traceFrom(1, "CAuxCp::SessionInitCallback: getting ExtRequestIfc failed\n");
    } else
        feedback->ReleaseAllFeedbacks(this, CExtFeedbackBase::ONLY_VALUES);
    for (const TAuxPanelDelegation& delegation : record<A>().delegations)
        follow(delegation);
}

void CAuxCp::follow(const TAuxPanelDelegation& delegation)
{
    if (feedback != nullptr && isFollowed(delegation))
        feedback->RequestFeedback(delegation.object(), delegation.kw, this);
}

void CAuxCp::unfollow(const TAuxPanelDelegation& delegation)
{
    const auto isSame = [&](const TAuxPanelDelegation& other) {
        return isFollowed(other) && other.object() == delegation.object() && other.kw == delegation.kw;
    };
    if (feedback != nullptr && isFollowed(delegation) && std::ranges::none_of(record<A>().delegations, isSame))
        feedback->ReleaseFeedback(delegation.object(), delegation.kw, this);
}

// An object with a single bus tells of it with any keyword.
static bool isBusOfMe(u8 co, u8 kw)
{
    return std::ranges::count(BUSES_OF_ME, co, &BusOfMe::co) == 1 ||
           std::ranges::any_of(BUSES_OF_ME, [&](BusOfMe bus) { return bus.co == co && bus.kw == kw; });
}

// A bus tells its source first, a memory its register after the side that it is on.
void CAuxCp::SendMessage(const CVideoObjectMsg& answer)
{
    traceBytes(1, "CAuxCp::SendMessage: ", answer.whole);
    if (answer.data.empty())
        return;
    const ModelLock model;
    const TCmdDestObj object = answer.destination;
    if (object.cd <= CD_HALF_ME && object.co != CMemo::INSTANCE && !isBusOfMe(object.co, answer.kw))
        return traceFrom(1, "CAuxCp::SendMessage: cannot update (%02x, %02x, %02x)\n", object.cd, object.co, answer.kw);
    for (std::size_t i = 0; i < current.size(); ++i) {
        const TAuxPanelDelegation& delegation = record<A>().delegations[i];
        if (delegation.object() == object && delegation.kw == answer.kw)
            current[i] = delegation.function == TO_MEMORY ? answer.data.back() : answer.data.front();
    }
    UpdateLamps();
}

// --- lamps -------------------------------------------------------------------------------------------------------

void CAuxCp::lightInputs()
{
    const u8 function = record<A>().delegations[activeDelegation()].function;
    const int now = current[activeDelegation()];
    if (function <= TO_PAGE_2 || function >= TO_BUS)
        inputLamps.fill(0);
    if (function == NOT_DELEGATED)
        delegationLamps.fill(0);
    if (now == UNKNOWN)
        return;
    for (int key = 0; key < A::INPUTS; ++key)
        if ((function == TO_BUS && record<A>().inputs[key] == now) || (function == TO_EXTERNAL_BUS && key + 1 == now) ||
            (function == TO_MEMORY && key == now))
            inputLamps[key] = 1;
}

void CAuxCp::lightDelegations()
{
    const TAuxPanel& state = record<TAuxPanel>();
    for (std::size_t i = 0; i < delegationLamps.size(); ++i) {
        const u8 function = record<A>().delegations[i].function;
        if (function == TO_PAGE_1 || function == TO_PAGE_2)
            delegationLamps[i] = state.page == function;
        else if (function != NOT_DELEGATED)
            delegationLamps[i] = function >= TO_BUS && function <= TO_MEMORY && state.activeDelegation == i;
    }
}

// The device shows both groups at once, so new delegation lamps take the input lamps with them.
void CAuxCp::UpdateLamps(bool isForced)
{
    lightInputs();
    lightDelegations();
    const bool areDelegationsNew = isForced || delegationLamps != sentDelegations;
    if (areDelegationsNew) {
        std::array<u8, 2 + A::DELEGATIONS> message{KEYS, DELEGATION_KEYS};
        std::ranges::copy(sentDelegations = delegationLamps, message.begin() + 2);
        traceBytes(1, "CAuxCp::UpdateLamps: ", message);
        SessionMsg(message);
    }
    std::array<u8, A::INPUTS> onPage{};
    const std::size_t first = static_cast<std::size_t>(keysOfPage) * record<TAuxPanel>().page;
    if (first >= inputLamps.size())
        return;
    std::copy(inputLamps.begin() + static_cast<std::ptrdiff_t>(first), inputLamps.end(), onPage.begin());
    if (areDelegationsNew || onPage != sentInputs) {
        std::array<u8, 2 + A::INPUTS> message{KEYS, INPUT_KEYS};
        std::ranges::copy(sentInputs = onPage, message.begin() + 2);
        traceBytes(1, "CAuxCp::UpdateLamps: ", message);
        SessionMsg(message);
    }
}

void CAuxCp::setLamps(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u16 ALL = 0xFFFF;
    Reader data(msg.data);
    const u16 lamp = data.take<u16>();
    const u8 isLit = data.take<u8>();
    if (lamp == ALL) {
        inputLamps.fill(isLit);
        delegationLamps.fill(isLit);
    } else if (lamp < inputLamps.size()) {
        inputLamps[lamp] = isLit;
    } else if (lamp >= FIRST_DELEGATION && lamp - FIRST_DELEGATION < A::DELEGATIONS) {
        delegationLamps[static_cast<std::size_t>(lamp - FIRST_DELEGATION)] = isLit;
    }
    UpdateLamps();
}

void CAuxCp::answerLamp(CVideoObjectMsg& msg, const Keyword&)
{
    const u16 lamp = Reader(msg.data).take<u16>();
    if (lamp < inputLamps.size())
        answer(msg, std::span(inputLamps).subspan(lamp, 1));
    else if (lamp >= FIRST_DELEGATION && lamp - FIRST_DELEGATION < A::DELEGATIONS)
        answer(msg, std::span(delegationLamps).subspan(static_cast<std::size_t>(lamp - FIRST_DELEGATION), 1));
}
