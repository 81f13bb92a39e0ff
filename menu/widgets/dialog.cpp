#include "menu/widgets/dialog.h"

#include "menu/widgets/host.h"
#include "menu/widgets/label.h"
#include "menu/widgets/radio.h"
#include "menu/widgets/text.h"
#include "platform/toolkit/display.h"

namespace {

constexpr int LINE_HEIGHT = 17;

struct Answer {
    const char* text;
    int x;
    ZafEventType answer;
};
constexpr Answer ANSWERS[][3]{
    {{"OK", 135, S_DLG_OK}},
    {{"OK", 80, S_DLG_OK}, {"Cancel", 190, S_DLG_CANCEL}},
    {{"Yes", 80, S_DLG_YES}, {"No", 190, S_DLG_NO}},
    {{"Yes", 25, S_DLG_YES}, {"No", 135, S_DLG_NO}, {"Cancel", 245, S_DLG_CANCEL}},
};

// Long lines become several, and the dialog grows with them: devices and files have names of any length.
std::string linesOf(std::string_view message, int width)
{
    ZafPaletteStruct palette;
    palette.font = GetFont(FONT_14);
    ZafWindowObject::display->SetPalette(palette);
    std::string lines;
    for (std::size_t begin = 0; begin <= message.size();) {
        const std::size_t end = std::min(message.find('\n', begin), message.size());
        ZafStringData line(std::string(message.substr(begin, end - begin)).c_str());
        WrapText(&line, width, ZafWindowObject::display, true);
        lines += (begin == 0 ? "" : "\n") + std::string(line.Text());
        begin = end + 1;
    }
    return lines;
}

}  // namespace

CYMDialogBase::CYMDialogBase(int left, int top, int width, int height, const char* text)
    : ZafDialogWindow(left, top, width, height)
{
    const u8 color = GetColor(COLOR_FRAME);
    SetBackgroundColor(color);
    constexpr int BESIDE_TEXT = 2 * (20 + 2);  // margin and border
    const std::string message = linesOf(text ? text : "", width - BESIDE_TEXT);
    m_extraHeight = LINE_HEIGHT * static_cast<int>(std::count(message.begin(), message.end(), '\n'));
    auto* label =
        new CYMLabel(20, 20, width - 40, FONT_14, message.c_str(), true, ZAF_CLR_BLACK, color, hzCenter, true);
    label->SetHeight(23 + m_extraHeight);
    label->SetVtJustify(vtCenter);
    Add(label);
    const int newTop = top - m_extraHeight / 2;
    SetRegion({left, newTop, left + width - 1, newTop + height + m_extraHeight - 1});
}

ZafEventType CYMDialogBase::Control(unsigned flags)
{
    const ZafEventType answer = ZafDialogWindow::Control(flags);
    return CYMMenuHost::s_host && CYMMenuHost::s_host->MeansAnother() ? ZafEventType{S_DLG_CANCEL} : answer;
}

ZafEventType CYMDialogBase::Event(const ZafEventStruct& event)
{
    if ((event.type >= S_DIALOG_USER && event.type <= S_DIALOG_LAST) || Navigate(event.type))
        return event.type;
    return ZafDialogWindow::Event(event);
}

ZafEventType CYMDialogBase::Draw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    DrawPanel(region, display);
    EndDraw();
    return code;
}

void CYMDialogBase::AddOkAndCancel()
{
    for (const auto& [label, x, answer] : {Answer{"OK", 410, S_DLG_OK}, Answer{"Cancel", 510, S_DLG_CANCEL}})
        Add(new CYMRadioButton(x, 380 + m_extraHeight, new ZafStringData(label), -1, answer, nullptr,
                               CYMButton::SIZE_90, FONT_18));
}

CYMDialog::CYMDialog(EDlgType type, const char* text)
    : CYMDialogBase(140, 160, 360, 160, text), isMessage(type == DLG_OK)
{
    for (const auto& [caption, x, answer] : ANSWERS[type])
        if (caption)
            Add(new CYMRadioButton(x, 65 + m_extraHeight, new ZafStringData(caption), 0, answer, nullptr,
                                   CYMButton::SIZE_90, FONT_18));
}

void tell(const std::string& text) { CYMDialog(CYMDialog::DLG_OK, text.c_str()).Control(); }
bool confirm(const std::string& question)
{
    return CYMDialog(CYMDialog::DLG_OK_CANCEL, question.c_str()).Control() == S_DLG_OK;
}
