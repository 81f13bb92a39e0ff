#include "menu/controls/menu_page.h"

#include "menu/controls/typing.h"
#include "menu/controls/kinds.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/frame.h"
#include "platform/toolkit/application.h"

#include <algorithm>
#include <map>
#include <utility>

void Shown::update()
{
    Look now = lookOf(control);
    if (now == look)
        return;
    look = std::move(now);
    apply(look);
}

namespace {

std::map<const Page*, Remembered> memory;

}  // namespace

// --- the page ---

CYMMOMenu::CYMMOMenu(const Page& page) : m_page(page), m_built(Now()), m_positions(Positions())
{
    m_title = titleOf(page);
    UpdateDlgTitle();
    Build(page, *this);
    updateDisplay();
}

/// Digipots are free before the next page takes them.
CYMMOMenu::~CYMMOMenu()
{
    windowManager->Subtract(this);
    m_shown.clear();
    Destroy();
}

CYMMOMenu::Basis CYMMOMenu::Now() const
{
    Basis now{m_page.layout ? m_page.layout() : 0, {}};
    for (std::size_t kind = 0; kind < now.workedOn.size(); ++kind)
        now.workedOn[kind] = workedOn(static_cast<::Last>(kind));
    return now;
}

void CYMMOMenu::updateDisplay()
{
    for (Shown* each : m_shown)
        each->update();
    if (const std::string title = titleOf(m_page); title != m_title) {
        m_title = title;
        UpdateDlgTitle();
    }
}

std::array<TDelegation, 2> CYMMOMenu::Positions() const
{
    std::array<TDelegation, 2> all;
    for (std::size_t each = 0; each < all.size(); ++each)
        if (m_page.positions[each])
            all[each] = m_page.positions[each]();
    return all;
}

void CYMMOMenu::LeadPositioner()
{
    const auto before = std::exchange(m_positions, Positions());
    if (!WorksOnAnother())
        for (std::size_t each = 0; each < before.size(); ++each)
            if (m_positions[each] != before[each] && m_positions[each].IsValid())
                delegatePositioner(m_positions[each]);
}

void CYMMOMenu::OpenGroup(Remembered& remembered, int group)
{
    m_rebuild |= std::exchange(remembered.group, group) != group;
}

void CYMMOMenu::Type(const Control& control)
{
    if (!m_typing)
        m_typing = std::make_unique<Typing>();
    m_typing->Open(control);
}

void CYMMOMenu::Put(ZafWindow& window, ZafWindowObject* widget)
{
    window.Add(widget);
    if (auto* shown = dynamic_cast<Shown*>(widget))
        m_shown.push_back(shown);
    if (auto* digipot = dynamic_cast<DigipotButton*>(widget))
        digipot->MoveToKnob();
}

void CYMMOMenu::Build(const Page& part, ZafWindow& window)
{
    Remembered& remembered = memory[&part];
    std::vector<Group> groups;
    Build(part, remembered, window, groups);

    // The group that was open, or the first one that can be.
    const Group* open = nullptr;
    for (const Group& group : groups)
        if (!lookOf(group.first->control).disabled && (!open || group.first->control.number == remembered.group))
            open = &group;
    if (!open)
        return;
    const auto& [item, button] = *open;
    remembered.group = item->control.number;
    button->SetPressedState(CYMButton::PRESSED);
    if (const Page* submenu = item->control.submenu) {
        const Bounds& place = submenu->place;
        auto* inside = new ZafGroup(place.x, place.y, place.width, place.height, "");
        inside->SetBackgroundColor(ZAF_CLR_BACKGROUND);
        window.Add(inside);
        return Build(*submenu, *inside);
    }
    int number = 0;
    for (const Item& line : item->inside)
        if (line.control.kind == Kind::line && Exists(line.control) && number < 4)
            Put(window, new DigipotButton(digipot(number++, line.control.text, line.control.parm), *this));
}

/// What it has in common with others comes first.
void CYMMOMenu::Build(const Page& part, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    if (part.base)
        Build(*part.base, remembered, window, groups);
    Build(part.controls, remembered, window, groups);
}

void CYMMOMenu::Build(Layout items, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    for (const Item& item : items)
        if (Exists(item.control))
            AddControl(item, remembered, window, groups);
}

void CYMMOMenu::AddControl(const Item& item, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    const Control& control = item.control;
    const Bounds& place = control.place;
    switch (control.kind) {
    case Kind::frame: {
        auto* frame = new CYMFrame(place.x, place.y, place.width, place.height, control.text, FONT_14);
        window.Add(frame);
        return Build(item.inside, remembered, *frame, groups);
    }
    case Kind::group:
        return AddGroup(item, remembered, window, groups);
    case Kind::digipot:
        return Put(window, new DigipotButton(control, *this));
    case Kind::table:
        return Put(window, ControlTable::make(item, *this, remembered));
    case Kind::modify:
        for (ZafWindowObject* sibling = window.First(); sibling; sibling = sibling->Next())
            if (auto* table = dynamic_cast<ControlTable*>(sibling))
                window.Add(makeModifyButton(control, *table));
        return;
    case Kind::line:
        return;  // only in groups
    default:
        return Put(window, makeWidget(control, *this));
    }
}

void CYMMOMenu::AddGroup(const Item& item, Remembered& remembered, ZafWindow& window, std::vector<Group>& groups)
{
    const auto isLine = [this](const Item& line) { return line.control.kind == Kind::line && Exists(line.control); };
    const auto lines = static_cast<std::size_t>(std::ranges::count_if(item.inside, isLine));
    auto* group = new GroupButton(item.control, *this, lines, remembered);
    Put(window, group);
    groups.emplace_back(&item, group);
    int number = 0;
    for (const Item& line : item.inside)
        if (isLine(line))
            Put(window, new LineLabel(line.control, *this, *group, number++));
}
