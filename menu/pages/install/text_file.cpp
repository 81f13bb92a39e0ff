#include "menu/pages/install/text_file.h"

#include "com/network/addresses.h"
#include "menu/widgets/button.h"
#include "menu/widgets/text_box.h"
#include "platform/io/io.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

std::optional<std::string> fetchText(u32 device, const char* file, const char* scratch)
{
    const io::Descriptor copy(io::open(scratch, O_CREAT | O_RDWR | O_TRUNC, 0644));
    if (copy < 0 || tftpCopy(dotted(device).c_str(), 0, file, "get", "ascii", copy) != OK)
        return {};
    std::string text(static_cast<std::size_t>(std::max<long>(io::lseek(copy, 0, SEEK_CUR), 0)), '\0');
    io::lseek(copy, 0, SEEK_SET);
    const int size = io::read(copy, text.data(), text.size());
    text.resize(static_cast<std::size_t>(std::max(size, 0)));
    return text;
}

CYMRemoteTextFileDisplayDlg::CYMRemoteTextFileDisplayDlg(const char* title, const char* file)
    : CYMDialogBase(10, 10, 620, 460, title)
{
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    const std::string text = fetchText(mainframe, file, "/errtxt/temp.txt").value_or("failed to get file from E-Box");
    Add(new CYMButton(265, 380, new ZafStringData("OK"), S_DLG_OK, nullptr, CYMButton::TYPE_PLAIN, CYMButton::SIZE_90,
                      FONT_18));
    Add(new CYMText(10, 50, 600, 320, text.c_str(), -1));
}
