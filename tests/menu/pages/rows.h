// Looks at the rows of a page, whatever its layout.
#pragma once

#include "menu/controls/menu_page.h"

#include <functional>
#include <ranges>

inline bool existsNow(const Control& control) { return !control.exists || control.exists(); }

// Each row of a page that exists with this mainframe: also those of its base, groups and sub-menus. The cells of a table show its first line.
inline void forEachRow(Layout items, const std::function<void(const Control&)>& visit);
inline void forEachRow(const Page& page, const std::function<void(const Control&)>& visit)
{
    if (page.base)
        forEachRow(*page.base, visit);
    forEachRow(page.controls, visit);
}

inline void forEachRow(Layout items, const std::function<void(const Control&)>& visit)
{
    for (const auto& [control, inside] : items) {
        if (!existsNow(control))
            continue;
        visit(control);
        if (control.submenu)
            forEachRow(*control.submenu, visit);
        if (control.kind != Kind::table) {
            forEachRow(inside, visit);
            continue;
        }
        if (control.lines && control.lines->count() == 0)
            continue;
        const Line line = lineOf(control, 0);
        for (Control cell : inside | std::views::transform(&Item::control)) {
            cell.line = line.value;
            cell.parm.co = line.co < 0 ? cell.parm.co : static_cast<u8>(line.co);
            cell.parm.cd = line.cd < 0 ? cell.parm.cd : static_cast<u8>(line.cd);
            cell.parm.index = static_cast<u16>(cell.parm.index + line.index);
            visit(cell);
        }
    }
}
