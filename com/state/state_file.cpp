// State files: a state area as it is. To read one is a picture of the area at that moment. When a whole one was
// written, each record goes to its object, and then each of these objects shows its new state.
//
// The files of areas that no object has to take over are pieces of memory and need no driver.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/files/object_file.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "com/state/state_area.h"
#include "platform/io/io.h"

namespace {

// What a check of stored records finds.
enum Found : unsigned { NOT_OK = 1, SIZE_CHANGED = 4, OBJECT_MISSING = 8, REPAIRED = 0x10, FATAL = 0x80 };

void printSummary(unsigned found)
{
    const bool isFatal = (found & (FATAL | NOT_OK)) == (FATAL | NOT_OK), isRepaired = (found & REPAIRED) != 0;
    std::string text = " Load application: state is";
    text += isFatal ? " fatally" : isRepaired ? " changed" : "";
    text += isRepaired ? "" : (found & NOT_OK) != 0 ? " not ok" : " ok";
    if ((found & (SIZE_CHANGED | OBJECT_MISSING)) != 0)
        text += (found & (NOT_OK | FATAL)) == 0 || isRepaired ? " but" : " and";
    if ((found & SIZE_CHANGED) != 0)
        text += " some objects state size changed";
    if ((found & (SIZE_CHANGED | OBJECT_MISSING)) == (SIZE_CHANGED | OBJECT_MISSING))
        text += " and";
    if ((found & OBJECT_MISSING) != 0)
        text += " some object was not found";
    io::printf("%s.\n", text.c_str());
}

void reportWrong(const char* object)
{
    if (global_LogDetailedCheckResults == 1)
        io::printf("\nCheckVidState not OK for Object: %s", object);
    if (global_LogDetailedCheckResults == 2) {
        SYSTEM_ERROR("%s", "");
        CErrorBox::GetInstance()->WriteToLogFile("\nCheckVidState not OK for Object: %s", object);
    }
}

class CStateFile : public CFileDriver {
public:
    explicit CStateFile(const ObjectFile& file)
        : isEnvironment(file.type == "ENVIR_MF_BIN"),
          isOfPanel(file.type == "STATE_CP"),
          area(stateArea(isEnvironment ? Area::environment
                         : isOfPanel   ? Area::panelVideo
                                       : Area::video)),
          application(static_cast<unsigned>(file.application))
    {
    }

    int Open(int mode, const char*) override
    {
        const ModelLock model;
        if (mode == O_RDONLY)
            add(area.GetUsed());
        most = area.GetCapacity();
        return OK;
    }
    int Take(int objects) override
    {
        objectCount = objects;
        if (isOfPanel)
            check();
        forEach([&](CVideoObject& object, std::span<u8> data) {
            isEnvironment ? object.RecallEnvironment(data, 0) : object.RecallExtra(data, CVideoObject::FROM_FILE);
        });
        if (!isEnvironment)
            forEach([](CVideoObject& object, std::span<u8>) {
                object.DriveState();
                object.feedbackBits.Set(0);  // the devices on serial ports that follow the object hear of it
            });
        return OK;
    }

private:
    void check()
    {
        unsigned found = 0;
        forEach([&](CVideoObject& object, std::span<u8> data) {
            const unsigned one = object.CheckExtra(data, false);
            if (one != 0)
                reportWrong(object.GetName());
            found |= one;
        });
        printSummary(found);
    }

    // Nobody sees the model between two records. One without its object, or of another application's, is passed over.
    template <class Function>
    void forEach(Function function)
    {
        const ModelLock model;
        const CDataBase& database = *CDataBase::GetInstance();
        std::span<u8> left = bytes();
        StateRecord record;
        for (int i = 0; i < objectCount && takeRecord(left, record); ++i) {
            const auto entry = isEnvironment ? database.GetEntry(record.address)
                                             : database.GetEntryWithApplicationMask(record.address, application);
            if (auto* const object = dynamic_cast<CVideoObject*>(entry.operator->()))
                function(*object, record.data);
        }
    }

    const bool isEnvironment, isOfPanel;
    CStateArea& area;
    const unsigned application;
    int objectCount = 0;  // that the header announced
};

const ObjectFileType mainframeState("STATE_MF", serveWith<CStateFile>);
const ObjectFileType panelState("STATE_CP", serveWith<CStateFile>);
const ObjectFileType mainframeEnvironment("ENVIR_MF_BIN", serveWith<CStateFile>);

}  // namespace
