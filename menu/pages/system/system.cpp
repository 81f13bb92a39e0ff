#include "menu/pages/system/system.h"

#include "com/core/shared_numbers.h"
#include "menu/widgets/label.h"
#include "menu/widgets/text_box.h"
#include "platform/io/io.h"

namespace {

class CYMenuStartupInfo : public CYMWindowBase {
public:
    explicit CYMenuStartupInfo(const std::string& text)
    {
        Add(new CYMText(10, 50, 620, 340, text.c_str(), -1));
        Add(new CYMButton(275, 400, new ZafStringData("OK"), YM_EVENT_GOTO_MENU + MID_HOME, nullptr,
                          CYMButton::TYPE_PLAIN, CYMButton::SIZE_90, FONT_18));
        UpdateDlgTitle();
    }
    const char* GetDlgTitle() override { return "Information"; }
};

}  // namespace

std::unique_ptr<CYMWindowBase> makeStartupInfo()
{
    constexpr const char* PATH = "/flash/info.txt";
    std::string text;
    if (io::readWhole(PATH, text) == OK)
        return std::make_unique<CYMenuStartupInfo>(text);
    io::printf("\nno info file found at %s, skipping startup info dialog\n", PATH);
    return nullptr;
}

CYMenuPanelLock::CYMenuPanelLock() : CYMWindowBase(0, 0, 640, 480)
{
    Add(new CYMLabel(80, 230, 480, FONT_18, "Panel is LOCKED", true, ZAF_CLR_BLACK, GetColor(COLOR_FRAME), hzCenter,
                     true));
}
