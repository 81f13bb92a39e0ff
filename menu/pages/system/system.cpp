#include "menu/pages/system/system.h"

#include "menu/widgets/label.h"
#include "menu/widgets/text_box.h"
#include "platform/io/io.h"

#include <optional>

namespace {

class CYMenuStartupInfo : public CYMWindowBase {
public:
    explicit CYMenuStartupInfo(const std::string& text)
    {
        constexpr int HOME = 0;
        Add(new CYMText(10, 50, 620, 340, text.c_str(), -1));
        Add(new CYMButton(275, 400, new ZafStringData("OK"), YM_EVENT_GOTO_MENU + HOME, nullptr, CYMButton::TYPE_PLAIN,
                          CYMButton::SIZE_90, FONT_18));
        UpdateDlgTitle();
    }
    const char* GetDlgTitle() override { return "Information"; }
};

std::optional<std::string> contentsOf(const char* path)
{
    const std::unique_ptr<FILE, io::Closer> file(io::fopen(path, "r"));
    if (!file)
        return {};
    std::string text;
    char part[1024];
    while (const std::size_t size = fread(part, 1, sizeof part, file.get()))
        text.append(part, size);
    return text;
}

}  // namespace

std::unique_ptr<CYMWindowBase> makeStartupInfo()
{
    constexpr const char* PATH = "/flash/info.txt";
    if (const auto text = contentsOf(PATH))
        return std::make_unique<CYMenuStartupInfo>(*text);
    io::printf("\nno info file found at %s, skipping startup info dialog\n", PATH);
    return nullptr;
}

CYMenuPanelLock::CYMenuPanelLock() : CYMWindowBase(0, 0, 640, 480)
{
    Add(new CYMLabel(80, 230, 480, FONT_18, "Panel is LOCKED", true, ZAF_CLR_BLACK, GetColor(COLOR_FRAME), hzCenter,
                     true));
}
