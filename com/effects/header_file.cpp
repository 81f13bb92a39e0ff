// What is in the registers of an M/E's effects, as a file: "/tl_eff0" is that of the first M/E. The panel fetches it when
// it attaches to a mainframe.

#include "com/core/database.h"
#include "com/effects/master.h"
#include "com/files/object_file.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <algorithm>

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
        if (master != nullptr && mode == O_RDONLY)
            headers.assign(master->headers().begin(), master->headers().end());
        return OK;
    }
    int Read(char* block, int room) override
    {
        const auto count = std::min(headers.size() - position, static_cast<std::size_t>(std::max(room, 0)));
        std::copy_n(headers.begin() + static_cast<std::ptrdiff_t>(position), count, block);
        position += count;
        return static_cast<int>(count);
    }
    int Write(const char* block, int length) override
    {
        if (headers.size() + static_cast<std::size_t>(length) > CTEMaster::EFFECTS * sizeof(CTEMasterRegHdr)) {
            SYSTEM_ERROR("CTLEffHdrFileDriver::Write transfer size is bigger than buffer");
            return ERROR;
        }
        headers.insert(headers.end(), block, block + length);
        return length;
    }
    int Take(int) override
    {
        if (master != nullptr)
            master->takeHeaders(headers);
        return master != nullptr ? OK : ERROR;
    }

private:
    CTEMaster* master = nullptr;
    std::vector<u8> headers;
    std::size_t position = 0;
};

const ObjectFileType served("tl_eff", serveWith<CTLEffHdrFileDriver>, ObjectFileType::ANY_NAME);

}  // namespace
