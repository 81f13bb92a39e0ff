#include "menu/controls/menu_page.h"

#include "menu/controls/kinds.h"
#include "menu/controls/questions.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/changes.h"
#include "menu/widgets/frame.h"
#include "panel/state/panel_state.h"
#include "platform/toolkit/application.h"

#include <algorithm>
#include <map>
#include <utility>

void Shown::update()
{
    if (table) {
        control.parm = parm;
        table->Name(control);
    }
    Look now = lookOf(control);
    if (now == look)
        return;
    look = std::move(now);
    apply(look);
}

void Shown::Ask()
{
    const CYMParameter parameter(control.parm);
    if (const TCmdDestObj now = parameter.GetAddress(); std::exchange(asked, now) == now)
        return;
    parameter.Ask();
}

Shown::Meaning Shown::GetMeaning()
{
    const auto* const widget = dynamic_cast<const ZafWindowObject*>(this);
    return {control, asked, widget ? widget->VisibleRegion() : ZAF_NOWHERE};
}

namespace {

std::map<const Page*, Remembered> memory;
Remembered& memoryOf(const Page& page) { return memory[page.twin ? page.twin : &page]; }

}  // namespace

int openGroup(const Page& page) { return memoryOf(page).group; }
void setOpenGroup(const Page& page, int group) { memoryOf(page).group = group; }

std::array<u8, 6> gangOf(const Page& page)
{
    return page.gang ? page.gang() : page.base ? gangOf(*page.base) : std::array<u8, 6>{};
}

std::string aboutNow(const Page& page)
{
    return page.about ? page.about() : page.base ? aboutNow(*page.base) : std::string();
}

// --- a page or sub-menu, with its own groups and tables ---

namespace {

// Lies over a part of its page, and shares the touches there: each is for what the operator sees.
class Submenu : public ZafGroup {
public:
    explicit Submenu(const Bounds& place) : ZafGroup(place.x, place.y, place.width, place.height, "")
    {
        SetBackgroundColor(ZAF_CLR_BACKGROUND);
    }
    bool IsHit(const ZafPositionStruct& position) override
    {
        return ZafGroup::IsHit(position) && FindMouseObject(position - Region().Corner() - ClientOrigin()) != nullptr;
    }
};

}  // namespace

class CYMMOMenu::Part {
public:
    Part(CYMMOMenu& newPage, const Page& newRows) : rows(newRows), page(newPage), remembered(memoryOf(newRows)) {}

    void Build(ZafWindow& window, int group);
    // Another group can be open now, or the open one can't any more.
    bool IsOutdated() const { return ToOpen() != open; }

    const Page& rows;
    const Item* open = nullptr;

private:
    struct Group {
        const Item* item;
        CYMButton* button;
        const Shown* shown;
    };
    // The group that was open last, or the first one that can be.
    const Item* ToOpen() const;
    void Open(ZafWindow& window);
    void Add(const Page& shared, ZafWindow& window);
    void Add(Layout items, ZafWindow& window);
    void Add(const Item& item, ZafWindow& window);
    void AddGroup(const Item& item, ZafWindow& window);
    void Put(ZafWindowObject* widget, ZafWindow& window);

    CYMMOMenu& page;
    Remembered& remembered;
    std::vector<Group> groups;
    ControlTable* table = nullptr;  // the last one
};

void CYMMOMenu::Part::Build(ZafWindow& window, int group)
{
    Add(rows, window);
    if (groups.empty())
        remembered.group = -1;  // the next layout with groups begins with its first one
    const auto has = [&](int number) {
        return std::ranges::any_of(groups, [=](const Group& each) { return each.item->control.number == number; });
    };
    if (has(group))
        remembered.group = group;
    else if (rows.leadsTo && !has(remembered.group))
        remembered.group = rows.leadsTo();
    open = ToOpen();
    for (const Group& each : groups)
        each.button->SetPressedState(each.item == open ? CYMButton::PRESSED : CYMButton::RELEASED);
    if (!open)
        return;
    remembered.group = open->control.number;
    Open(window);
}

const Item* CYMMOMenu::Part::ToOpen() const
{
    const Item* first = nullptr;
    for (const auto& [item, button, shown] : groups) {
        if (shown->look.disabled)
            continue;
        if (item->control.number == remembered.group)
            return item;
        first = first ? first : item;
    }
    return first;
}

// Its sub-menu, or its lines on the digipots.
void CYMMOMenu::Part::Open(ZafWindow& window)
{
    if (const Page* submenu = open->control.submenu) {
        auto* inside = new Submenu(submenu->place);
        window.Add(inside);
        Part& next = *page.m_parts.emplace_back(std::make_unique<Part>(page, *submenu));
        return next.Build(*inside, -1);
    }
    int number = 0;
    for (const auto& [line, inside] : open->inside)
        if (line.kind == Kind::line && line.knob >= 0 && page.Exists(line) && number < 4) {
            const Control knob = digipot(number++, line.text, line.parm).turns(line.turned);
            Put(new DigipotButton(line.isSmall ? knob.small() : knob, page), window);
        }
}

// What several pages have in common comes first.
void CYMMOMenu::Part::Add(const Page& shared, ZafWindow& window)
{
    if (shared.base)
        Add(*shared.base, window);
    Add(shared.controls, window);
}

void CYMMOMenu::Part::Add(Layout items, ZafWindow& window)
{
    for (const Item& item : items)
        if (page.Exists(item.control))
            Add(item, window);
}

void CYMMOMenu::Part::Add(const Item& item, ZafWindow& window)
{
    const Control& control = item.control;
    const Bounds& place = control.place;
    switch (control.kind) {
    case Kind::frame: {
        auto* frame = new CYMFrame(place.x, place.y, place.width, place.height, control.text, FONT_14);
        window.Add(frame);
        return Add(item.inside, *frame);
    }
    case Kind::group:
        return AddGroup(item, window);
    case Kind::digipot:
        return Put(new DigipotButton(control, page), window);
    case Kind::table:
        table = new ControlTable(item, page, remembered.tables[&item]);
        return Put(table, window);
    case Kind::modify:
        return table ? Put(makeModifyButton(control, page, *table), window) : void();
    case Kind::line:
        return;  // only in groups
    default:
        return Put(makeWidget(control, page), window);
    }
}

void CYMMOMenu::Part::AddGroup(const Item& item, ZafWindow& window)
{
    const auto add = [&](auto* button) {
        Put(button, window);
        button->update();
        groups.push_back({&item, button, button});
        return button;
    };
    if (item.inside.size() == 0) {
        add(new SubpageButton(item.control, page, remembered));
        return;
    }
    const auto isLine = [this](const Item& line) {
        return line.control.kind == Kind::line && page.Exists(line.control);
    };
    const auto lines = static_cast<std::size_t>(std::ranges::count_if(item.inside, isLine));
    GroupButton& group = *add(new GroupButton(item.control, page, lines, remembered));
    int number = 0;
    for (const Item& line : item.inside)
        if (isLine(line))
            Put(new LineLabel(line.control, page, group, number++), window);
}

void CYMMOMenu::Part::Put(ZafWindowObject* widget, ZafWindow& window)
{
    window.Add(widget);
    if (auto* shown = dynamic_cast<Shown*>(widget)) {
        page.m_shown.push_back(shown);
        if (shown->control.isOfLine && table)
            shown->Follow(*table);
    }
    if (auto* digipot = dynamic_cast<DigipotButton*>(widget))
        digipot->MoveToKnob();
}

// --- the page on the screen ---

CYMMOMenu::CYMMOMenu(const Page& page, int group)
    : m_page(page), m_layout(page.layout ? page.layout() : 0), m_workedOn(ObjectsNow()), m_about(aboutNow(page))
{
    m_parts.push_back(std::make_unique<Part>(*this, page));
    m_parts.front()->Build(*this, group);
    m_title = Title();
    UpdateDlgTitle();
    updateDisplay();
    CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::EACH_CHANGE);
}

// Digipots are free before the next page takes them.
CYMMOMenu::~CYMMOMenu()
{
    windowManager->Subtract(this);
    // What is open above a page that is built anew doesn't come back with it.
    const Cause cause = eventManager->GetCause();
    if (cause == Cause::REBUILD)
        eventManager->SetCause(Cause::ITSELF);
    TakeBackQuestion();
    m_shown.clear();
    Destroy();
    eventManager->SetCause(cause);
}

// Notes what it depends on.
bool CYMMOMenu::Exists(const Control& control)
{
    if (control.layouts != 0 && !(control.layouts & m_layout))
        return false;
    if (!control.exists)
        return true;
    const bool exists = control.exists();
    if (const std::pair condition{control.exists, exists}; std::ranges::count(m_conditions, condition) == 0)
        m_conditions.push_back(condition);
    return exists;
}

bool CYMMOMenu::Outdated() const
{
    if (m_page.instead && m_page.instead() != 0)
        return true;
    if (m_waits && m_question && m_question->IsOpen())
        return false;
    // Who chooses in a popup does so before other controls come, unless its own one goes.
    const bool isChoosing = std::ranges::any_of(m_shown, [](const Shown* each) {
        const auto* const client = dynamic_cast<const CYMPopupWindowClient*>(each);
        return client && client->HasPopup() && (!each->control.exists || each->control.exists());
    });
    const auto hasChanged = [](const auto& each) { return each.first() != each.second; };
    return m_rebuild || (m_page.layout && m_page.layout() != m_layout) ||
           (!isChoosing && std::ranges::any_of(m_conditions, hasChanged)) ||
           std::ranges::any_of(m_parts, [](const auto& part) { return part->IsOutdated(); });
}

std::string CYMMOMenu::Title() const
{
    std::string title = titleOf(m_page);
    for (const auto& part : m_parts)
        if (part != m_parts.front())
            if (const std::string inside = titleOf(part->rows); !inside.empty())
                title += " - " + inside;
    const Item* const open = m_parts.back()->open;
    if (open && !open->control.submenu && *open->control.title)
        title += std::string(" - ") + open->control.title;
    return title;
}

void CYMMOMenu::updateDisplay()
{
    const bool isFollowing = !WorksOnAnother();
    const Objects before = ObjectsNow();
    for (Shown* each : m_shown)
        each->update();
    if (ObjectsNow() != before)  // a control has led the page on: those before it look at that now
        for (Shown* each : m_shown)
            each->update();
    if (isFollowing)
        m_workedOn = ObjectsNow();  // what the page has gone on to by itself
    if (std::string title = Title(); title != m_title) {
        m_title = std::move(title);
        UpdateDlgTitle();
    }
}

void CYMMOMenu::receiveAd(EPublisherType, unsigned)
{
    const auto [object, kw] = CYMMsgDispatcher::GetInstance()->LastChange();
    for (const Page* page = &m_page; page; page = page->base)
        for (const auto& [parm, changed] : page->receive)
            if (parm.kw == kw && CYMParameter(parm).GetAddress() == object)
                changed();
}

// --- the objects worked on ---

CYMMOMenu::Objects CYMMOMenu::ObjectsNow()
{
    const LookAside aside;
    Objects objects{};
    for (std::size_t kind = 0; kind < objects.size(); ++kind)
        objects[kind] = workedOn(static_cast<::Last>(kind));
    return objects;
}

// Nobody who names an input is disturbed when the operator beside him goes on to another M/E.
bool CYMMOMenu::WorksOnAnother()
{
    const Objects now = ObjectsNow();
    for (std::size_t kind = 0; kind < now.size(); ++kind)
        if (!isAskedFor(static_cast<::Last>(kind)))
            m_workedOn[kind] = now[kind];
    return now != m_workedOn;
}

bool CYMMOMenu::MeansAnother() { return WorksOnAnother() || aboutNow(m_page) != m_about; }

std::array<TDelegation, 2> CYMMOMenu::Positions() const
{
    std::array<TDelegation, 2> all;
    for (std::size_t each = 0; each < all.size(); ++each)
        if (m_page.positions[each])
            all[each] = m_page.positions[each]();
    return all;
}

void CYMMOMenu::Follow()
{
    const unsigned before = std::exchange(m_choices, panelState().choices);
    const bool isAnother = WorksOnAnother(), isLed = m_choices == before;  // nobody here has gone on to another object
    eventManager->SetCause(isLed ? Cause::ITSELF : Cause::OPERATOR);
    // What was about to be chosen or typed is not meant for the new object. A question ends by itself when the page is
    // about something else.
    if (std::string about = aboutNow(m_page); std::exchange(m_about, about) != about || isAnother)
        ClosePopups();
    Lead(isAnother);
    LeadPositioner(isAnother);
    if (!isAnother)
        return;
    m_workedOn = ObjectsNow();
    TakeBackQuestion();
    const std::vector<Shown::Meaning> meantBefore = Meanings();
    for (Shown* each : m_shown)
        each->Ask();
    TurnOthers(meantBefore);
    AskSwitcher();
    updateDisplay();
}

// What has just been switched on is to be placed next, whoever has done so. When the page goes on to another object, the
// positioner goes along, unless a key has led it elsewhere. An M/E key leads it to the same object of that M/E, which the
// page may not have.
void CYMMOMenu::LeadPositioner(bool isAnother)
{
    const auto isAlong = [](TDelegation had, const TDelegation& next) {
        const bool isThere = isPositionerAt(had);
        had.cd = next.cd;
        return isThere || isPositionerAt(had);
    };
    const bool isTaken = std::exchange(m_takesPositioner, false);
    const auto now = Positions(), before = std::exchange(memoryOf(m_page).positions, now);
    for (std::size_t each = 0; each < now.size(); ++each) {
        const bool hasChanged = now[each] != before[each] && (!isAnother || isAlong(before[each], now[each]));
        if (now[each].IsValid() && (isTaken || hasChanged))
            delegatePositioner(now[each]);
    }
}

// But for those that lead to other pages: they are about nothing.
void CYMMOMenu::ClosePopups()
{
    for (Shown* each : m_shown)
        if (auto* client = dynamic_cast<CYMPopupWindowClient*>(each); client && each->control.kind != Kind::tabs)
            client->ClosePopup();
}

void CYMMOMenu::AskSwitcher()
{
    if (!m_page.asks)
        return;
    m_page.asks();
    updateDisplay();  // what it has chosen for that shows at once
}

void CYMMOMenu::TakePositioner() { m_takesPositioner = m_page.leadsPositioner; }

void CYMMOMenu::Opened()
{
    Lead(true);
    memoryOf(m_page).positions = Positions();
    Tell(&Page::opened);
}

std::vector<Shown::Meaning> CYMMOMenu::Meanings() const
{
    std::vector<Shown::Meaning> all;
    for (Shown* each : m_shown)
        all.push_back(each->GetMeaning());
    return all;
}

void CYMMOMenu::TurnOthers(const std::vector<Shown::Meaning>& before)
{
    for (Shown* each : m_shown)
        if (std::ranges::count(before, each->GetMeaning()) == 0)
            if (auto* const widget = dynamic_cast<ZafWindowObject*>(each))
                windowManager->Turn(*widget);
}

void CYMMOMenu::Tell(void (*Page::*event)())
{
    for (const Page* page = &m_page; page; page = page->base)
        if (page->*event) {
            (page->*event)();
            updateDisplay();
        }
}

void CYMMOMenu::Lead(bool isNew)
{
    if (!m_page.leadsTo)
        return;
    Remembered& remembered = memoryOf(m_page);
    const int group = m_page.leadsTo();
    if (std::exchange(remembered.led, group) != group || isNew)
        OpenGroup(remembered, group);
}

void CYMMOMenu::OpenGroup(Remembered& remembered, int group)
{
    TakePositioner();
    m_rebuild |= std::exchange(remembered.group, group) != group;
}

std::function<bool()> CYMMOMenu::WhileAboutTheSame() const
{
    return [this, about = aboutNow(m_page)] { return aboutNow(m_page) == about; };
}

// A number may mean something else when its control goes. A name doesn't, nor does what has a condition of its own.
Question& CYMMOMenu::AskOperator(std::function<bool()> makesSense)
{
    TakeBackQuestion();
    m_waits = makesSense != nullptr;
    if (!makesSense)
        makesSense = WhileAboutTheSame();
    m_question = std::make_unique<Question>(*this, std::move(makesSense));
    return *m_question;
}

void CYMMOMenu::TakeBackQuestion() { std::exchange(m_question, nullptr).reset(); }

CYMButtonBase* CYMMOMenu::ButtonOf(const Control& control) const
{
    const auto found = std::ranges::find(m_shown, &control, [](const Shown* each) { return &each->control; });
    return found == m_shown.end() ? nullptr : dynamic_cast<CYMButtonBase*>(*found);
}
