// What is in the registers of an M/E's effects, as a file: "/tl_eff0" is that of the first M/E. The panel fetches it when
// it attaches to a mainframe.

#include "com/core/database.h"
#include "com/effects/master.h"
#include "com/files/object_file.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"

namespace {

class CTLEffHdrFileDriver : public CFileDriver {
public:
    explicit CTLEffHdrFileDriver(const ObjectFile&) {}

    int Open(int mode, const char* name) override
    {
        if (name[0] < '0' || name[0] > '3') {
            SYSTEM_ERROR("illegal object file name!");
            return ERROR;
        }
        master = CDataBase::GetInstance()->GetEntry({static_cast<u8>(name[0] - '0'), CTEMaster::INSTANCE});
        if (master == nullptr)
            io::printf("\nERROR CTLEffHdrFileDriver get pTEMaster returned null ");
        if (master != nullptr && mode == O_RDONLY)
            add(master->headers());
        most = CTEMaster::EFFECTS * sizeof(CTEMasterRegHdr);
        tooLong = "CTLEffHdrFileDriver::Write transfer size is bigger than buffer";
        return OK;
    }
    int Take(int) override
    {
        if (master == nullptr)
            return ERROR;
        master->takeHeaders(bytes());
        return OK;
    }

private:
    CTEMaster* master = nullptr;
};

const ObjectFileType served("tl_eff", serveWith<CTLEffHdrFileDriver>, ObjectFileType::ANY_NAME);

}  // namespace
