#include "panel/settings/file_transfer.h"

#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/io/file_set.h"
#include "platform/io/io.h"
#include "platform/kernel/job.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <cerrno>
#include <string>

namespace {

using Mode = FileCopy::Mode;
using enum FileCopy::Mode;
enum Error : u8 { NONE, LOCAL_FILE, CONNECTION, BROKEN };

struct Request {
    CMessageTarget& panel;
    Mode mode;
    u32 server;
    std::string local, remote;
};

class Transfer : Request {
public:
    explicit Transfer(Request request) : Request(std::move(request)) {}
    void run();

private:
    bool isFtp() const { return mode == FTP_GET || mode == FTP_PUT; }
    bool isDownload() const { return mode == TFTP_GET || mode == FTP_GET; }

    Error copyFile();
    bool connect();
    bool copyBlocks(int from, int to);
    bool confirm();

    // Waits for no reply: many servers hear this only after the file.
    void tell(std::string_view command) const { io::write(control, command.data(), static_cast<int>(command.size())); }
    void show(u8 kw) const  // the menu reads the panel's memory then
    {
        {
            const ModelLock model;
            panel.markToShow(kw);
        }
        semGive(semBSignalMenu);
    }

    io::Descriptor data, control;  // control of FTP; of TFTP what it has to say about errors
    int reminders = 0;             // that the panel is still there
};

int fetching = -1;  // the connection that a file comes through

bool isAborted() { return panelState().now.fileXferMode == ABORT; }

// --- the copy ----------------------------------------------------------------------------------------------------

void Transfer::run()
{
    TPanelStatic& now = panelState().now;
    now.fileXferError = NONE;
    show(CMpControlPanel::FileTransfer);
    show(CMpControlPanel::FileTransferError);
    if (const Error error = copyFile(); error != NONE) {
        now.fileXferError = error;
        show(CMpControlPanel::FileTransferError);
    }
    data.close();
    control.close();  // before the menu asks for the next copy: some servers take one client at a time
    now.fileXferMode = IDLE;
    show(CMpControlPanel::FileTransfer);
    now.fileXferBytesTransferred = 0;
    show(CMpControlPanel::FileTransferProgress);
}

// Clips and stills lie on the recorder's disk, and on the stick beside the software that devices install. Nothing else is
// anybody's to fetch or to replace.
bool mayCopy(const std::string& path)
{
    return path.starts_with("/bd/") ? net::tftpdTakes(path) : path.starts_with("/mfhdd/") && io::pathOk(path);
}

// A file that is fetched takes its place once it is whole.
Error Transfer::copyFile()
{
    io::Draft draft(local.c_str());
    io::Descriptor file;
    errno = EACCES;
    if (mayCopy(local))
        file = io::Descriptor(isDownload() ? io::creat(draft.path(), O_WRONLY) : io::open(local.c_str(), O_RDONLY));
    if (file < 0) {
        SYSTEM_ERROR("FTP Xfer - failed to %s local file %s, errno 0x%x", isDownload() ? "create" : "open",
                     local.c_str(), static_cast<unsigned>(errno));
        return LOCAL_FILE;
    }
    if (isDownload())  // a panel that lost its power has left its own on the mainframe's disk
        io::removeForgottenDrafts(draft.path());
    if (!connect()) {
        SYSTEM_ERROR("FTP Xfer failed, errno 0x%x", static_cast<unsigned>(errno));
        return CONNECTION;
    }
    constexpr timeval PATIENCE{30, 0};  // a server that is gone doesn't say so
    net::setsockopt(data, SOL_SOCKET, SO_RCVTIMEO, &PATIENCE, sizeof PATIENCE);
    fetching = isDownload() ? int{data} : -1;
    const bool isCopied = isDownload() ? copyBlocks(data, file) : copyBlocks(file, data);
    fetching = -1;
    const bool wasAborted = isAborted();  // and not afterwards, when it has failed already
    if (isFtp() && (!isCopied || wasAborted)) {
        tell("ABOR\r\n");
        taskDelay(sysClkRateGet() / 2);  // else the end of the data could pass for that of the file
    }
    if (wasAborted)
        return NONE;
    data.close();
    const bool isWhole = isCopied && confirm() && file.close() == OK && (!isDownload() || draft.place() == OK);
    return isWhole ? NONE : BROKEN;
}

bool Transfer::connect()
{
    char user[128], password[128];
    const std::string host = net::dotted(server);
    int dataSocket = -1, controlSocket = -1;
    int result = ERROR;
    if (!isFtp()) {
        result = tftpXfer(host.c_str(), 0, remote.c_str(), isDownload() ? "get" : "put", "binary", &dataSocket,
                          &controlSocket);
    } else if (sysFileServerUserGet(user, sizeof user) == OK &&
               sysFileServerPasswordGet(password, sizeof password) == OK) {
        const auto slash = remote.rfind('/');
        const std::string directory = remote.substr(0, slash == remote.npos ? 0 : slash);
        result = ftpXfer(host.c_str(), user, password, "", isDownload() ? "RETR %s" : "STOR %s", directory.c_str(),
                         remote.c_str() + slash + 1, &controlSocket, &dataSocket);
    }
    if (result == OK) {
        data = io::Descriptor(dataSocket);
        control = io::Descriptor(controlSocket);
    }
    return result == OK;
}

// The panel tells how far it has come every 11 blocks, and now and then the server that it is still there.
bool Transfer::copyBlocks(int from, int to)
{
    constexpr int BLOCKS_TO_SHOW = 11, BLOCKS_TO_STAY = 1001;
    std::array<char, 4096> block;
    u32 total = 0;
    for (int blocks = 1;; ++blocks) {
        const int count = io::read(from, block.data(), block.size());
        if (isAborted())
            return false;
        if (count < 0)
            SYSTEM_ERROR("FTP Xfer failed with read error, errno 0x%x", static_cast<unsigned>(errno));
        if (count <= 0)
            return count == 0;
        if (io::write(to, block.data(), count) != count) {
            if (!isAborted())
                SYSTEM_ERROR("FTP Xfer failed with write error, errno 0x%x", static_cast<unsigned>(errno));
            return false;
        }
        total += static_cast<u32>(count);
        if (blocks % BLOCKS_TO_SHOW == 0) {
            panelState().now.fileXferBytesTransferred = total;
            show(CMpControlPanel::FileTransferProgress);
        }
        if (isFtp() && blocks % BLOCKS_TO_STAY == 0) {
            tell("NOOP\r\n");
            ++reminders;
        }
    }
}

// What the server says at the end.
bool Transfer::confirm()
{
    constexpr int COMPLETE = 2;
    std::array<char, 512> fault;
    if (!isFtp())
        return io::read(control, fault.data(), fault.size()) == 0;
    const bool isWhole = ftpReplyAfter(control, reminders) == COMPLETE;
    int farewell = ftpCommand(control, "QUIT");
    for (; farewell > COMPLETE && reminders > 0; --reminders)  // it says only now that it doesn't know them
        farewell = ftpReplyGet(control);
    return farewell == COMPLETE && isWhole;
}

}  // namespace

// --- the request -------------------------------------------------------------------------------------------------

// One copy at a time. While it runs it can only be given up.
void transferFile(CMessageTarget& panel, CVideoObjectMsg& msg, const Keyword&)
{
    constexpr int PRIORITY = 215, STACK = 30000;
    u8& running = panelState().now.fileXferMode;
    Reader data(msg.data);
    const u8 mode = data.take<u8>();
    if (msg.argumentClass != AC_SET_ABSOLUTE)
        return;
    if (running != IDLE && mode == ABORT) {
        running = ABORT;
        // Whoever waits there waits no longer. A server that gets a file would take its end for that of the file.
        net::shutdown(fetching, 2);
    }
    if (running != IDLE || mode < TFTP_GET || mode > FTP_PUT)
        return;
    const u32 server = data.take<u32>();
    const std::string local(data.takeText()), remote(data.takeText());
    // Anybody on the network can ask, and for FTP the panel logs in with a password.
    if (mode >= FTP_GET && msg.sender != 0 && server != CIPAddress::GetInstance()->MyMFAddress())
        return;
    running = mode;
    Transfer transfer({panel, static_cast<Mode>(mode), server, local, remote});
    if (taskSpawnJob("tCPFileXfer", PRIORITY, STACK, [=, given = std::move(transfer)]() mutable { given.run(); }) ==
        ERROR)
        running = IDLE;
}
