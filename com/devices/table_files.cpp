// What recorder and stores hold comes as files, which the panel fetches when it attaches: tables one after the other,
// each after its length in bytes. They replace the old ones only when all of them have come.

#include "com/core/database.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/video_store.h"
#include "com/files/object_file.h"
#include "platform/io/io.h"

#include <algorithm>

namespace {

using Tables = std::vector<std::span<u8>>;

template <class Table>
std::span<u8> bytesOf(Table& table)
{
    // Covers the whole object with its padding, so a table goes into the file just as it lies in
    // memory. The view owns nothing and ends with the object.
    return {reinterpret_cast<u8*>(&table), sizeof table};
}

class TableFile : public CFileDriver {
public:
    int Open(int mode, const char* name) override
    {
        tables = find(name);
        // Tables of 8 and 12 bytes add 4 + 8 + 4 + 12 = 28 bytes.
        for (const auto table : tables) {
            Stored<u32> size = static_cast<u32>(table.size());
            add(bytesOf(size));
            add(table);
        }
        // Must be read before a write-only open empties the contents, or it would be 0.
        most = contents.size();
        if (mode == O_WRONLY)
            contents.clear();
        return tables.empty() ? ERROR : OK;
    }

    int Take(int) override
    {
        std::vector<std::span<const u8>> sent;
        Reader data(bytes());
        // This pass only checks and notes where each part lies.
        for (const auto table : tables) {
            Stored<u32> size;
            // For a table of 16 bytes a size of 20 is an error, while one of 10 replaces the first
            // 10 bytes and leaves the other 6 as they were.
            if (!data.take(size) || size > table.size() || size > data.rest().size())
                return ERROR;
            sent.push_back(data.takeBytes(size));
        }
        for (std::size_t i = 0; i < sent.size(); ++i)
            std::ranges::copy(sent[i], tables[i].begin());
        return OK;
    }

protected:
    virtual Tables find(std::string_view name) const = 0;  // none: there is no such object

private:
    // Views into the object's own memory, set by Open and written through by Take: the object must
    // outlive their use.
    Tables tables;
};

struct CRamRecFileDriver : TableFile {
    explicit CRamRecFileDriver(const ObjectFile&)
    {
        tooLong = "CRamRecFileDriver::Write transfer size is bigger than buffer";
    }
    Tables find(std::string_view) const override
    {
        CRamRecCommon* const recorder = CDataBase::GetInstance()->GetEntry(CRamRecCommon::ADDRESS);
        if (recorder == nullptr)
            return {};
        TRamRecTables& all = recorder->tables();
        // This order is the file format. Take matches parts to tables by position alone, so a
        // change here would put one table's bytes into another.
        return {bytesOf(all.virtualStills), bytesOf(all.clips), bytesOf(all.clipLengths), bytesOf(all.stills)};
    }
};

// "/fr_meta1.bin" is that of the first store.
struct CVideoStoreFileDriver : TableFile {
    explicit CVideoStoreFileDriver(const ObjectFile&)
    {
        tooLong = "CVideoStoreFileDriver::Write transfer size is bigger than buffer";
    }
    Tables find(std::string_view name) const override
    {
        // "1.bin" adds 0, any other name adds 1.
        const u8 instance = CVideoStoreCommon::FIRST_INSTANCE + (name != "1.bin");
        CVideoStoreCommon* const store = CDataBase::GetInstance()->GetEntry({CD_VIDEO_STORE, instance});
        return store != nullptr ? Tables{{reinterpret_cast<u8*>(store->stills().data()), store->stills().size_bytes()}}
                                : Tables{};
    }
};

const ObjectFileType ofRecorder("RAM_REC_BIN", serveWith<CRamRecFileDriver>, ObjectFileType::ANY_NAME),
    ofStores("VIDEO_STORE1_BIN", serveWith<CVideoStoreFileDriver>, ObjectFileType::ANY_NAME);

}  // namespace
