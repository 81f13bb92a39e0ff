#include "panel/settings/environment_transfer.h"

#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/text.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/messages/warning_dialog.h"
#include "com/network/addresses.h"
#include "panel/settings/turns.h"
#include "panel/start/mixer.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <string>

static constexpr char FILE_NAME[] = "envir_cp.ini", ON_RAM_DISK[] = "/ramdisk/envir_cp.ini";

namespace {

constexpr EArgClass GIVES_UP = AC_SET_ABSOLUTE;  // in place of the event that asks for a transfer

struct Request {
    const CObject* environment;  // has its steps traced
    u32 host = 0, asker = 0;     // network addresses
    std::string remote = {};
    std::vector<u8> command = {};

    // One answer, which sends the command again, or the one that gives up what it has begun.
    void ask(const char* title, const char* line1, const char* line2, const char* label, const char* text) const
    {
        constexpr u8 LENGTH = 31;
        std::vector<u8> cancel = command;
        if (!cancel.empty())
            cancel[0] = static_cast<u8>((cancel[0] & LENGTH) | GIVES_UP << 5);
        CWarningDialog dialog;
        dialog.New(1, title, line1, line2);
        dialog.AddChoice(label, text, command);
        dialog.AddChoice("Cancel", "", cancel);
        dialog.Execute(asker);
    }
};

// False, and reported, when there is no path for a file.
bool take(const CVideoObjectMsg& msg, Request& request)
{
    constexpr std::size_t LONGEST = 46;
    Reader data(msg.data);
    request.host = data.take<u32>();
    request.environment->traceFrom(3, "IPAddr = 0x%08x\n", static_cast<unsigned>(ntohl(request.host)));
    const std::string_view text = data.takeText();
    std::array<u8, LONGEST + 1> path{};
    if (text.empty() || text.size() > LONGEST) {
        SYSTEM_ERROR("illegal path");
        return false;
    }
    storeText(path, text);
    request.remote = std::string(textIn(path)) + '\\' + FILE_NAME;
    request.environment->traceFrom(3, "remoteName = %s\n", request.remote.c_str());
    request.asker = msg.sender != 0 ? msg.sender : CIPAddress::GetInstance()->MyAddress();
    request.command.assign(msg.whole.begin(), msg.whole.end());
    return true;
}

// The panel goes on working meanwhile.
void start(Request&& request, void (*run)(const Request&))
{
    constexpr int PRIORITY = 215, STACK = 20000;
    static const Turns& turns = *new Turns;
    turns.start("tEnvXfer", PRIORITY, STACK, [run, given = std::move(request)] { run(given); });
}

bool copyFile(const Request& request, const char* command, int file)
{
    constexpr int REPEATS = 3, PAUSE_TICKS = 3;
    request.environment->traceFrom(2, "TFTP Copy %s\n", request.remote.c_str());
    const bool isGood = appTFTPCopy(net::dotted(request.host).c_str(), request.remote.c_str(), command, file, REPEATS,
                                    PAUSE_TICKS) == OK;
    request.environment->traceFrom(2, isGood ? "TFTP Copy ok!\n" : "TFTP Copy failed!\n");
    return isGood;
}

}  // namespace

// --- to another device -------------------------------------------------------------------------------------------

// What went wrong, or null. The file is written anew, since the operator may have changed a setting a moment ago.
static const char* storeFile(const Request& request)
{
    if (!writeEnvironment())
        return "Unknown Error";
    request.environment->traceFrom(2, "Try to store %s (pos1) to SP\n", ON_RAM_DISK);
    const io::Descriptor file(io::open(ON_RAM_DISK, O_RDONLY));
    if (file < 0) {
        request.environment->traceFrom(2, "File not found\n");
        SYSTEM_ERROR("open environment file failed!");
        return "Environment file not found";
    }
    return copyFile(request, "put", file) ? nullptr : "TFTP copy failed";
}

static void store(const Request& request)
{
    awaitNormalOperation();
    if (const char* const failure = storeFile(request))
        request.ask("Store Environment Error", "Store failed", failure, "retry", "retry to store");
}

void storeEnvironment(CMessageTarget& environment, CVideoObjectMsg& msg, const Keyword&)
{
    Request request{&environment};
    if (msg.argumentClass == AC_EVENT && take(msg, request))
        start(std::move(request), store);
}

// --- from there ----------------------------------------------------------------------------------------------------

static std::vector<u8> asked;        // the command whose question was shown last
static bool isResetPending = false;  // the file is there, and the operator pulls the stick

static const char* loadFile(const Request& request)
{
    request.environment->traceFrom(2, "Try to Load remote file from %s\n", ON_RAM_DISK);
    io::Draft draft(ON_RAM_DISK);
    io::Descriptor file(io::creat(draft.path(), O_WRONLY));
    if (file < 0) {
        request.environment->traceFrom(2, "Can not create File\n");
        SYSTEM_ERROR("create environment file failed!");
        return "Can not create environment file !";
    }
    const bool isCopied = copyFile(request, "get", file) && file.close() == OK && loadEnvironmentFrom(draft);
    return isCopied ? nullptr : "TFTP copy failed !";
}

// These panels would start from a stick.
static bool mustPullStick() { return isNorvexPanel() && BulkPlugged != 0; }

static void load(const Request& request)
{
    if (const char* const failure = loadFile(request)) {
        request.ask("Load Environment Error", "Load failed", failure, "retry", "retry to load");
    } else if (mustPullStick()) {
        isResetPending = true;
        request.ask("Load Environment", "Remove USB stick",
                    "Environment settings have been loaded. Please remove the USB stick and press OK to reset the "
                    "control panel.",
                    "OK", "Reset");
    } else {
        sysHWReset(0);
    }
}

// The operator's answer is the same command once more, while the question is still open.
void loadEnvironment(CMessageTarget& environment, CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass == GIVES_UP) {
        isResetPending = false;
        return keepOwnEnvironment();
    }
    Request request{&environment};
    if (msg.argumentClass != AC_EVENT || !take(msg, request))
        return;
    if (!CWarningDialog::IsDialogOn() || request.command != asked) {
        isResetPending = false;
        asked = request.command;
        request.ask("WARNING!", "Load Environment",
                    "You are about to load a new environment. After loading the control panel will be reset. Do you "
                    "really want to continue?",
                    "Load", "Load and Reset");
    } else if (isResetPending) {
        sysHWReset(0);
    } else {
        start(std::move(request), load);
    }
}
