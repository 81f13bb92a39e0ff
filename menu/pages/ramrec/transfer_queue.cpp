/*
 * Copies clips and stills between the recorder and the file server, one file after the other.
 * Callers announce the number of files with setItemCount, then PutToRAM and GetFromRAM append a
 * picture and its key. The item at the front is the one at work: the recorder is told or asked
 * where that is needed, then the panel copies by FTP. receiveAd turns the recorder's answers into
 * events, Poll does so with the panel's mode and the time, and Happens looks up in `steps` what
 * follows from them. When an item ends it is removed, and processNextItem starts the next.
 */
#include "menu/pages/ramrec/transfer_queue.h"

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/core/shared_numbers.h"
#include "com/core/text.h"
#include "com/network/addresses.h"
#include "menu/runtime/changes.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/file_transfer.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <utility>

namespace {

constexpr TCmdDestObj PANEL = PanelObject::ADDRESS;
using enum FileCopy::Mode;
constexpr std::size_t LONGEST_PATH = 255;

int panelMode() { return panelState().now.fileXferMode; }

// The pages look again.
void show() { CYMMsgDispatcher::GetInstance()->notify(CYMMsgDispatcher::ANY_CHANGE); }

// A name fills its field up to the last byte, which is zero.
std::array<u8, 32> nameField(std::string_view name)
{
    std::array<u8, 32> field{};
    std::ranges::copy(name.substr(0, LONGEST_NAME), field.begin());
    return field;
}

// Of the FTP server: the HD mainframe's recorder has one of its own.
std::array<u8, 4> serverAddress()
{
    // Stays zero for an HD mainframe whose recorder has no entry. That is why the second branch
    // asks for the mainframe again: without it, this case would get the mainframe's own address.
    std::array<u8, 4> address{};
    const CRamRecCommon* const recorder = CDataBase::GetInstance()->GetEntry(CRamRecCommon::ADDRESS);
    if (isHDMainframe() && recorder)
        std::ranges::copy(recorder->record<TRamRecCommonEnvironment>().ipAddress, address.begin());
    else if (const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress(); !isHDMainframe())
        std::memcpy(address.data(), &mainframe, address.size());
    return address;
}

}  // namespace

CYMRamTransferHandlerClient::~CYMRamTransferHandlerClient()
{
    // A queued item may still point to this client, and Refuse would call it.
    CYMRamTransferHandler::GetInstance()->removeClient(this);
}

const char* FileServer::directory(Images images) const
{
    return isRemote           ? (images.areStills ? "/mfhdd/stills" : "/mfhdd/clips")
           : images.areStills ? "/bd/stills"
                              : "/bd/clips";
}

std::string FileServer::file(Images images, std::string_view name) const
{
    // An empty result means that there can be no such file: the name is empty or not allowed, or
    // the path is longer than LONGEST_PATH. Start and the dialog's search for conflicts test for
    // it.
    const std::string whole = std::string(name) + PICTURE_END, path = std::string(directory(images)) + "/" + whole;
    return !name.empty() && io::nameOk(whole) && path.size() <= LONGEST_PATH ? path : "";
}

// --- what is to be done ----------------------------------------------------------------------------------------------

CYMRamTransferHandler* CYMRamTransferHandler::GetInstance()
{
    // Made at the first call and not deleted. The constructor needs the event manager, so that
    // call must not come before the menu has one.
    static auto* const one = new CYMRamTransferHandler;
    return one;
}

CYMRamTransferHandler::CYMRamTransferHandler() : ZafDevice(D_ON)
{
    // receiveAd looks at the last change alone, so it has to hear of each one.
    CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::EACH_CHANGE);
    ZafWindowObject::eventManager->Add(this);
}

void CYMRamTransferHandler::setItemCount(int count)
{
    // The counters start anew with an empty queue. Otherwise the new files join the run: 2 more on
    // top of 3 make 5. Called after the first item was queued, it would no longer reset them.
    if (items.empty())
        m_currentItem = m_failedItems = m_itemCount = 0;
    m_itemCount += count;
}

void CYMRamTransferHandler::PutToRAM(const ToRAM& transfer, CYMRamTransferHandlerClient* client)
{
    const auto& [images, localName, remoteName, number, frames, forceOverwrite, hasKey] = transfer;
    // targetSlot is also what the recorder answers with when it accepts, so receiveAd compares
    // against it.
    enqueueWithKey({.type = images.areStills ? ITEM_STILL_TO_RAM : ITEM_CLIP_TO_RAM,
                    .localName = localName,
                    .remoteName = remoteName.substr(0, LONGEST_NAME),
                    .targetSlot = images.id(number),
                    .number = number,
                    .frames = frames,
                    .forceOverwrite = forceOverwrite,
                    .server = server,
                    .client = client},
                   hasKey);
}

void CYMRamTransferHandler::GetFromRAM(Images images, const std::string& localName, int number)
{
    // remoteName keeps what stands at this number now. remotePath compares it again when the
    // item's turn comes.
    enqueueWithKey({.type = images.areStills ? ITEM_STILL_TO_USB : ITEM_CLIP_TO_USB,
                    .localName = localName,
                    .remoteName = images.name(number),
                    .targetSlot = images.id(number),
                    .number = number,
                    .server = server},
                   images.hasKey(number));
}

void CYMRamTransferHandler::enqueueItem(CTransferItem item)
{
    items.push_back(std::move(item));
    // With others before it, the item waits until Remove or Refuse gets to it.
    if (items.size() == 1)
        processNextItem();
}

void CYMRamTransferHandler::enqueueWithKey(CTransferItem item, bool hasKey)
{
    // The picture goes first and its key right behind it, as an item of its own. The item is
    // passed as a copy, since it is changed into the key below.
    enqueueItem(item);
    if (filesOf(item.images(), hasKey) == 1)
        return;
    item.isKey = true;
    item.localName += KEY_END;
    // assocName ties the key to its picture, so that Refuse can find it. On the way out of the
    // recorder remoteName stays that of the picture, because remotePath checks it against the
    // image.
    if (item.isToRAM()) {
        item.assocName = item.remoteName;
        item.remoteName = (item.remoteName + KEY_END).substr(0, LONGEST_NAME);
    }
    enqueueItem(std::move(item));
}

void CYMRamTransferHandler::StopTransfer()
{
    // The item at the front was counted when it began but won't be finished. Stopped at the third,
    // the count goes back to 2.
    m_currentItem -= !items.empty();
    items.clear();
    CYMCommand(AC_SET_ABSOLUTE, PANEL, CMpControlPanel::FileTransfer).put(u8{ABORT}).Send(TO_SELF);
    show();
}

void CYMRamTransferHandler::removeClient(CYMRamTransferHandlerClient* client)
{
    // The transfers themselves stay in the queue. A refusal then counts as a failure.
    for (CTransferItem& item : items)
        if (item.client == client)
            item.client = nullptr;
}

// After StopTransfer the queue is empty, but the panel may still be giving up its copy.
bool CYMRamTransferHandler::IsBusy() const { return !items.empty() || panelMode() != IDLE; }

CYMRamTransferHandler::Progress CYMRamTransferHandler::GetProgress() const
{
    // ABORT is tested first, since the queue is already empty after StopTransfer.
    const EXferProgState state = panelMode() == ABORT      ? XFER_CANCELLING
                                 : items.empty()           ? XFER_IDLE
                                 : items.front().isToRAM() ? XFER_UPLOADING
                                                           : XFER_DOWNLOADING;
    return {state, m_currentItem, m_failedItems, m_itemCount};
}

// --- a transfer begins -----------------------------------------------------------------------------------------------

// What can't even begin has failed.
void CYMRamTransferHandler::processNextItem()
{
    while (!items.empty()) {
        // Counts what has begun and hasn't failed. If the second of four can't begin, the count
        // goes to 2 and back to 1, and the third makes it 2 again, with one failure.
        ++m_currentItem;
        items.front().since = ticksUp();
        if (operationPhase == OP_NORMAL && Start(items.front()))
            break;
        --m_currentItem;
        ++m_failedItems;
        items.pop_front();
    }
    show();
}

// Whatever has come to a place since then isn't what the operator wants from there.
std::string CYMRamTransferHandler::CTransferItem::remotePath() const
{
    if (!isToRAM() && (!images().has(number) || images().name(number) != remoteName))
        return "";
    // This path is the same for all pictures, so the request that Start sends beforehand has to
    // tell the recorder which one is meant.
    if (isSDMainframe())
        return "/pix/ramrec";
    const std::string name = remoteName + PICTURE_END;
    return io::nameOk(name) ? (images().areStills ? "/stills/" : "/clips/") + name : "";
}

// The recorder answers whether it takes a picture. Clips of the SD mainframe go to the next free place, so that there is
// nothing to ask.
bool CYMRamTransferHandler::Start(CTransferItem& item)
{
    // Checked before the recorder hears of it, so that it isn't asked for a transfer that can't be
    // copied.
    if (item.server.file(item.images(), item.localName).empty() || item.remotePath().empty())
        return false;
    const Stored<s32> isVideo = !item.isKey;
    const bool isHD = isHDMainframe();
    CYMCommand request;
    switch (item.type) {
    case ITEM_CLIP_TO_RAM:
        request = toRecorder(CRamRecCommon::PixTransferWriteClip)
                      .put(nameField(item.remoteName))
                      .put(static_cast<u16>(item.frames));
        if (isHD)
            request.put(item.targetSlot).put(static_cast<u8>(item.forceOverwrite));
        break;
    case ITEM_STILL_TO_RAM:
        request = toRecorder(CRamRecCommon::PixTransferWriteStill).put(nameField(item.remoteName)).put(item.targetSlot);
        if (isHD)
            request.put(static_cast<u8>(item.forceOverwrite));
        break;
    case ITEM_CLIP_TO_USB:
        // The path names the clip here, so there is nothing to request.
        if (isHD)
            return StartCopy(item);
        request = toRecorder(CRamRecCommon::PixTransferReadClip).put(item.targetSlot);
        break;
    case ITEM_STILL_TO_USB:
        request = toRecorder(CRamRecCommon::PixTransferReadStill).put(item.targetSlot).put(isVideo);
        break;
    }
    request.Send(TO_MAINFRAME_AND_MACRO);
    // Where an answer comes, the copy waits for it: receiveAd reports ACCEPTED, and Copy goes on
    // from there. The others are copied at once.
    const bool isAnswered = item.type == ITEM_STILL_TO_RAM || (item.type == ITEM_CLIP_TO_RAM && isHD);
    return isAnswered || StartCopy(item);
}

// The panel copies one file at a time, and may still be giving up another one.
bool CYMRamTransferHandler::StartCopy(CTransferItem& item)
{
    item.state = WAITING;
    // This is no failure. Poll reports PANEL_IDLE later, and Copy tries again.
    if (panelMode() != IDLE)
        return true;
    // Worked out again, because the image may have changed while the item waited.
    const std::string remote = item.remotePath();
    if (remote.empty())
        return false;
    CYMCommand(AC_SET_ABSOLUTE, PANEL, CMpControlPanel::FileTransfer)
        .put(u8{item.isToRAM() ? FTP_PUT : FTP_GET})
        .put(serverAddress())
        .appendString(item.server.file(item.images(), item.localName))
        .appendString(remote)
        .Send(TO_SELF);
    item.state = RUNNING;
    // The panel's mode is read right after the command. If it is still IDLE, the copy hasn't
    // begun, and the item fails.
    return panelMode() != IDLE;
}

// --- and ends --------------------------------------------------------------------------------------------------------

// Whatever isn't here is no news for a transfer in that state.
const CYMRamTransferHandler::Step CYMRamTransferHandler::steps[]{
    {ASKED, ACCEPTED, &CYMRamTransferHandler::Copy},
    {ASKED, OCCUPIED, &CYMRamTransferHandler::Refuse<XFER_SLOT_OCCUPIED>},
    {ASKED, NAME_EXISTS, &CYMRamTransferHandler::Refuse<XFER_NAME_EXISTS>},
    {ASKED, SILENCE, &CYMRamTransferHandler::Fail},
    {WAITING, PANEL_IDLE, &CYMRamTransferHandler::Copy},
    {RUNNING, PANEL_IDLE, &CYMRamTransferHandler::Finish},
    {RUNNING, PANEL_ABORTS, &CYMRamTransferHandler::GiveUp},
    {GIVEN_UP, PANEL_IDLE, &CYMRamTransferHandler::Fail},
};

void CYMRamTransferHandler::Happens(Event event)
{
    if (items.empty())
        return;
    // Poll reports PANEL_IDLE again and again while an item is ASKED, and no step matches it. The
    // action may remove the front item, so nothing may touch it afterwards.
    for (const Step& step : steps)
        if (step.state == items.front().state && step.event == event)
            return (this->*step.act)();
}

void CYMRamTransferHandler::Copy()
{
    if (!StartCopy(items.front()))
        Fail();
}

void CYMRamTransferHandler::Finish()
{
    const CTransferItem& item = items.front();
    // Read before Remove, which may start the next copy. `item` is gone after that call as well.
    const bool isFailed = panelState().now.fileXferError != 0;
    // The key that lies beside a new still is that of the one before. Its own comes next.
    if (!isFailed && item.type == ITEM_STILL_TO_USB && !item.isKey)
        if (const std::string key = item.server.file(stills, item.localName + KEY_END); !key.empty())
            io::unlink(key.c_str());
    Remove(isFailed);
}
void CYMRamTransferHandler::Fail() { Remove(true); }
// The item waits for the panel to become idle and then fails. As RUNNING it would go to Finish,
// which judges by the panel's error alone.
void CYMRamTransferHandler::GiveUp() { items.front().state = GIVEN_UP; }

void CYMRamTransferHandler::Remove(bool isFailed)
{
    m_currentItem -= isFailed;
    m_failedItems += isFailed;
    items.pop_front();
    processNextItem();
}

// The still's key, which waits behind it, goes as well. The client is asked once the next transfer runs; without one
// the refusal is a failure.
template <EXferEvent reason>
void CYMRamTransferHandler::Refuse()
{
    // A copy, because the item is gone from the queue when its client is called.
    const CTransferItem refused = items.front();
    const auto isItsKey = [&](const CTransferItem& item) {
        // The refused item itself must stay at the front, where Fail or pop_front removes it.
        return &item != &items.front() && !item.assocName.empty() && item.assocName == refused.remoteName;
    };
    const auto keys = std::erase_if(items, isItsKey);
    if (!refused.client) {
        // A still with a key makes two failures: one here and one in Fail.
        m_failedItems += static_cast<int>(keys);
        return Fail();
    }
    --m_currentItem;
    m_itemCount -= 1 + static_cast<int>(keys);  // the client queues them again
    items.pop_front();
    processNextItem();
    refused.client->handleXferEvent(reason);
}

void CYMRamTransferHandler::receiveAd(EPublisherType, unsigned)
{
    if (items.empty() || !items.front().isToRAM())
        return;
    // The SD mainframe also answers for clips, which nobody has asked it.
    const u8 asked = items.front().type == ITEM_STILL_TO_RAM ? CRamRecCommon::PixTransferWriteStill
                                                             : CRamRecCommon::PixTransferWriteClip;
    // Other changes arrive here too. What counts is an answer of the recorder to the kind of
    // request that the front item makes.
    const auto [object, kw] = CYMMsgDispatcher::GetInstance()->LastChange();
    const bool isAnswer = object == CRamRecCommon::ADDRESS && kw == asked;
    CRamRecCommon* const recorder = isAnswer ? CDataBase::GetInstance()->GetEntry(object) : nullptr;
    if (!recorder)
        return;
    enum : u16 { NO_NAME = 0xFFFE, NO_SLOT = 0xFFFF };
    const u16 answer = recorder->tables().writeId;
    // The SD mainframe has one way to refuse, so any other id from it means that the name exists.
    // From the HD mainframe an id that is none of these is ignored.
    if (answer == items.front().targetSlot)
        Happens(ACCEPTED);
    else if (isSDMainframe() || answer == NO_NAME)
        Happens(NAME_EXISTS);
    else if (answer == NO_SLOT)
        Happens(OCCUPIED);
}

// The panel's copy is looked at, so that a short one isn't missed. The recorder may take its time to accept a picture,
// and the operator may stop the transfer; but when the question or its answer got lost, the others don't wait for ever.
void CYMRamTransferHandler::Poll()
{
    constexpr int PATIENCE_SECONDS = 60;
    if (panelMode() == IDLE || panelMode() == ABORT)
        Happens(panelMode() == IDLE ? PANEL_IDLE : PANEL_ABORTS);
    // The event above may have emptied the queue. SILENCE matters to an item that is ASKED and to
    // no other, so a copy may run longer than a minute.
    if (!items.empty() && ticksSince(items.front().since) >= PATIENCE_SECONDS * sysClkRateGet())
        Happens(SILENCE);
}

// --- for the shell ---------------------------------------------------------------------------------------------------

void CYMRamTransferHandler::showQueue() const
{
    io::printf("RAM Transfer Queue:\n===================\n\n");
    for (std::size_t i = 0; i < items.size(); ++i) {
        const CTransferItem& item = items[i];
        const auto at = [this](std::size_t index) {
            return index < items.size() ? static_cast<const void*>(&items[index]) : nullptr;
        };
        io::printf("item %d (ptr %p):\n-----------------------------\n", static_cast<int>(i), at(i));
        io::printf("type:           %d\nlocalName:      \"%s\"\nremoteName:     \"%s\"\n", item.type,
                   item.localName.c_str(), item.remoteName.c_str());
        io::printf("targetSlot:     %d\nframes:         %d\nforceOverwrite: %d\n", item.targetSlot, item.frames,
                   item.forceOverwrite);
        // For the first item i - 1 wraps round to the largest index, and `at` makes a null pointer
        // of it.
        io::printf("client:         %p\nstate:          %d\nprevious:       %p\nnext:           %p\n\n",
                   static_cast<const void*>(item.client), item.state, at(i - 1), at(i + 1));
    }
}

void showRXQueue()
{
    // Without the event manager, GetInstance would fail in the constructor.
    if (ZafWindowObject::eventManager)  // the menu runs
        CYMRamTransferHandler::GetInstance()->showQueue();
}
SHELL_COMMAND(showRXQueue);
