#include "menu/pages/pages.h"

#include "menu/device_control/device_page.h"
#include "menu/pages/home/identifiers.h"

namespace {

const Page* const s_pages[]{&CYMenuConfigMisc, &CYMenuConfigScalar, &CYMenuEditKeyMode};

template <class Wanted>
const Page* find(Wanted wanted)
{
    for (const Page* page : s_pages)
        if (wanted(page->id))
            return page;
    return nullptr;
}

}  // namespace

const Page* findPage(int id)
{
    return find([id](int each) { return each == (id & MID_PAGE); });
}

const Page* firstPageOf(int family)
{
    return find([family](int each) { return (each & MID_FAMILY) == family; });
}

std::unique_ptr<CYMWindowBase> makeWindow(int id)
{
    if ((id & MID_PAGE) == MID_DEVICE_CONTROL)
        return std::make_unique<CYMenuSlaveControl>();
    return nullptr;
}
