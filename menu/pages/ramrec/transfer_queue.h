// Clips and stills on their way between the recorder and a file server: the panel's USB stick, or the disk of an HD
// mainframe. They go one after the other. The recorder is asked first whether it takes what shall come, then the panel
// copies the file; the menu only follows.
//
// Whatever becomes of a transfer, the next one begins: a table says what each event means for the one that runs, and
// what no event ends, time does.
#pragma once

#include "menu/pages/ramrec/ramrec.h"
#include "menu/widgets/publisher.h"
#include "platform/toolkit/application.h"

#include <deque>

enum EXferEvent { XFER_SLOT_OCCUPIED, XFER_NAME_EXISTS };
enum EXferProgState { XFER_IDLE, XFER_UPLOADING, XFER_DOWNLOADING, XFER_CANCELLING };

// Asked when the recorder refuses what it has queued. It forgets the queue when it goes.
class CYMRamTransferHandlerClient {
public:
    virtual ~CYMRamTransferHandlerClient();
    virtual void handleXferEvent(EXferEvent event) = 0;
};

struct FileServer {
    bool isRemote = false;  // the disk of the mainframe

    const char* directory(Images images) const;
    const char* volume() const { return isRemote ? "/mfhdd" : "/bd"; }
    // Empty when the name can't be one of a file: whoever gets it opens nothing.
    std::string file(Images images, std::string_view name) const;
    bool operator==(const FileServer&) const = default;
};
inline constexpr const char *PICTURE_END = ".Quelto", *KEY_END = "__K";  // of files, and before it of those with a key

class CYMRamTransferHandler : CYMSubscriber, ZafDevice {
public:
    static CYMRamTransferHandler* GetInstance();

    // The server that the operator works with.
    FileServer server;

    // So many transfers are about to be queued, behind those that still run.
    void setItemCount(int count);

    // The SD mainframe has the key of a still in a file of its own, which follows.
    static int filesOf(Images images, bool hasKey) { return images.areStills && hasKey && isSDMainframe() ? 2 : 1; }

    // Names are those of files, without their ending; numbers are those that the operator knows.
    struct ToRAM {
        Images images;
        std::string localName, remoteName;
        int number;
        int frames = 1;
        bool forceOverwrite = false;
        bool hasKey = false;
    };
    void PutToRAM(const ToRAM& transfer, CYMRamTransferHandlerClient* client = nullptr);
    void GetFromRAM(Images images, const std::string& localName, int number);

    void StopTransfer();
    void removeClient(CYMRamTransferHandlerClient* client);

    // Also while a transfer is being given up.
    bool IsBusy() const;
    struct Progress {
        EXferProgState state;
        int currentItem, failedItems, itemCount;  // the one that runs counts as current
    };
    Progress GetProgress() const;

    void showQueue() const;

private:
    // clang-format off
    enum EItemType { ITEM_CLIP_TO_RAM, ITEM_STILL_TO_RAM, ITEM_CLIP_TO_USB, ITEM_STILL_TO_USB };
    enum State { ASKED, WAITING, RUNNING, GIVEN_UP };
    enum Event { ACCEPTED, OCCUPIED, NAME_EXISTS, PANEL_IDLE, PANEL_ABORTS, SILENCE };
    // clang-format on
    struct CTransferItem {
        EItemType type;
        std::string localName, remoteName;
        std::string assocName = {};  // of a key: the still's name in the recorder
        u16 targetSlot;
        int number;
        bool isKey = false;
        int frames = 0;
        bool forceOverwrite = false;
        FileServer server = {};
        CYMRamTransferHandlerClient* client = nullptr;
        State state = ASKED;
        s64 since = 0;  // tick of its begin

        bool isToRAM() const { return type <= ITEM_STILL_TO_RAM; }
        Images images() const { return {type == ITEM_STILL_TO_RAM || type == ITEM_STILL_TO_USB}; }
        std::string remotePath() const;  // empty: the recorder doesn't have it any more
    };
    struct Step {
        State state;
        Event event;
        void (CYMRamTransferHandler::*act)();
    };
    static const Step steps[];

    CYMRamTransferHandler();
    void receiveAd(EPublisherType publisher, unsigned key) override;
    void Poll() override;
    void Happens(Event event);

    void enqueueItem(CTransferItem item);
    void enqueueWithKey(CTransferItem item, bool hasKey);
    void processNextItem();
    bool Start(CTransferItem& item);
    bool StartCopy(CTransferItem& item);

    void Copy();
    void Finish();
    void Fail();
    void GiveUp();
    template <EXferEvent reason>
    void Refuse();
    void Remove(bool isFailed);

    std::deque<CTransferItem> items;  // the first one runs
    int m_currentItem = 0, m_failedItems = 0, m_itemCount = 0;
};
