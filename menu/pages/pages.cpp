#include "menu/pages/pages.h"

#include "menu/device_control/device_page.h"
#include "menu/pages/home/identifiers.h"

namespace {

const Page* const s_pages[]{&CYMenuConfigMisc, &CYMenuConfigScalar, &CYMenuEditKeyMode};

template <class Window>
std::unique_ptr<CYMWindowBase> make()
{
    return std::make_unique<Window>();
}
constexpr struct {
    int id;
    std::unique_ptr<CYMWindowBase> (*make)();
} s_windows[]{{MID_DEVICE_CONTROL, make<CYMenuSlaveControl>}};

}  // namespace

const Page* findPage(int id)
{
    for (const Page* page : s_pages)
        if (page->id == (id & MID_PAGE))
            return page;
    return nullptr;
}

std::unique_ptr<CYMWindowBase> makeWindow(int id)
{
    for (const auto& window : s_windows)
        if (window.id == (id & MID_PAGE))
            return window.make();
    return nullptr;
}

int firstOf(int family)
{
    for (const Page* page : s_pages)
        if ((page->id & MID_FAMILY) == family)
            return page->id;
    for (const auto& window : s_windows)
        if ((window.id & MID_FAMILY) == family)
            return window.id;
    return family;
}
