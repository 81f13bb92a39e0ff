#include "com/state/state_area.h"

#include "com/logs/error_log.h"
#include "com/messages/messages.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <numeric>

// --- the areas ---------------------------------------------------------------------------------------------------

CStateArea& stateArea(Area which)
{
    using A = CStateArea;
    static A areas[] = {
        {"VIDSTATE", 0x14000, A::ordinary}, {"VIDCPSTATE", 0x4000, A::kept}, {"exvstate", 1000, A::kept},
        {"APPSTATE", 70000, A::kept},       {"ENVSTATE", 18432, A::kept},    {"CPAPPSTATE", 12000, A::kept},
        {"CPENVSTATE", 5000, A::kept},
    };
    return areas[static_cast<int>(which)];
}

CStateArea::CStateArea(const char* newName, int size, Memory kind) : name(newName)
{
    if (kind == ordinary)
        memory.resize(size);
    u8* const begin = kind == ordinary ? memory.data() : static_cast<u8*>(memPartAlloc(sysNVMemPartID(), size));
    if (begin == nullptr) {
        SYSTEM_ERROR("StateArea allocation failed!");
        return;
    }
    area = {begin, static_cast<std::size_t>(size)};
    if (sysDebugLevel > 1) {
        DebugPrint("StateArea allocated: pos=%p size =0x%x!\n", static_cast<void*>(begin), size);
        taskDelay(30);
    }
}

// --- records -----------------------------------------------------------------------------------------------------

std::span<u8> CStateArea::Allocate(TCmdDestObj address, int size)
{
    const TStateRecordHeader header{address, static_cast<u32>(size)};
    const auto room = area.subspan(used);
    if (size < 0 || room.size() < sizeof header + size) {
        SYSTEM_ERROR("StateArea too small!");
        return {};
    }
    std::memcpy(room.data(), &header, sizeof header);
    const auto data = room.subspan(sizeof header, size);
    used += sizeof header + size;
    ++objectCount;

    auto& row = table[address.cd];
    row.resize(std::max<std::size_t>(row.size(), address.co + 1u));
    row[address.co] = data;
    if (sysDebugLevel > 1) {
        DebugPrint("Range alloc! no=%x, idx=%u, Size=%u, CD=0x%x CO=0x%x rest=0x%x\n\r", objectCount,
                   static_cast<unsigned>(used), size, address.cd, address.co, GetFreeBytes());
        taskDelay(30);
    }
    return data;
}

std::span<u8> CStateArea::GetData(TCmdDestObj address)
{
    const auto& row = table[address.cd];
    if (address.co < row.size())
        return row[address.co];
    if (sysDebugLevel > 1) {
        DebugPrint("CStateArea::GetDataPointer failed : cd=0x%-2.2x co=0x%-2.2x\n", address.cd, address.co);
        taskDelay(30);
    }
    return {};
}

bool takeRecord(std::span<u8>& left, StateRecord& record)
{
    Reader reader(left);
    TStateRecordHeader header;
    if (!reader.take(header) || header.size > reader.rest().size())
        return false;
    record = {header.address, left.subspan(sizeof header, header.size)};
    left = left.subspan(sizeof header + header.size);
    return true;
}

int CStateArea::CheckStateFrame() const
{
    auto left = GetUsed();
    StateRecord record;
    int count = 0;
    while (takeRecord(left, record))
        ++count;
    if (left.empty())
        return count;
    SYSTEM_ERROR("CStateArea::CheckStateFrame failure!");
    return -1;
}

int CStateArea::Checksum() const
{
    const auto bytes = GetUsed();
    return static_cast<int>(std::accumulate(bytes.begin(), bytes.end(), 0u));
}

// --- the version of the software that last ran ---------------------------------------------------------------------

int CStateArea::CheckAndUpdateSwVersion(TCmdDestObj address, const char* current)
{
    const auto record = GetData(address);
    const std::string_view running = current;
    io::printf("\ncurrent  SwVersion = %s", current);
    int result = 0;
    if (!record.empty()) {
        const auto end =
            std::ranges::find_if(record, [](u8 character) { return character < 0x20 || character > 0x7E; });
        const std::string_view stored(reinterpret_cast<const char*>(record.data()), end - record.begin());
        const bool isText = !stored.empty() && end != record.end() && *end == 0;
        io::printf("\nprevious SwVersion = %.*s", isText ? static_cast<int>(stored.size()) : 14,
                   isText ? stored.data() : "INVALID STRING");
        result = isText && stored == running;
        if (result == 0 && running.size() + 1 > record.size())
            result = -1;
        else if (result == 0)
            std::memcpy(record.data(), current, running.size() + 1);
    }
    io::printf("\n");
    return result;
}

// --- as text -----------------------------------------------------------------------------------------------------

// What is printed or read: whole words.
std::span<u8> CStateArea::printedPart(TCmdDestObj address)
{
    if (address == TCmdDestObj{}) {
        if (used >= area.size())
            io::printf("!state area corrupted.\n");
        return area.first(std::min((used + 1) & ~std::size_t{1}, area.size() & ~std::size_t{1}));
    }
    const auto data = GetData(address);
    if (data.size() < 2)
        io::printf("!No data available for CD=%x CO=%x \n", address.cd, address.co);
    else if (data.size() % 2 != 0)
        io::printf("!no even number of bytes in Cd=%x Co=%x\n", address.cd, address.co);
    return data.first(data.size() & ~std::size_t{1});
}

int CStateArea::PrintContents(TCmdDestObj address)
{
    const auto data = printedPart(address);
    if (data.empty())
        return 0;
    const int words = static_cast<int>(data.size() / 2);
    io::printf("%x", words);
    for (int i = 0; i < words; ++i)
        io::printf("%s%x ", i % 16 == 0 ? "\n" : "", data[2 * i] | data[2 * i + 1] << 8);
    io::printf(".\n");
    return words;
}

int CStateArea::ScanContents(TCmdDestObj address)
{
    const auto data = printedPart(address);
    if (data.empty())
        return 0;
    const unsigned words = static_cast<unsigned>(data.size() / 2);
    std::FILE* const input = io::standard(0);
    bool isGood = true;
    unsigned number = 0, read = 0;

    io::printf("=");
    for (bool isFirst = true; isFirst || read < words;) {
        if (const int found = std::fscanf(input, "%x", &number); found != 1) {
            const int character = found == EOF ? EOF : std::fgetc(input);
            if (character != '.' && character != EOF)
                continue;
            io::printf("!'.' received before data complete!\n");
            return 0;
        }
        if (isFirst && number != words) {
            io::printf("!received LENGTH (%x) does not match with actual (%x)!\n", number, words);
            isGood = false;
            break;
        }
        if (!isFirst) {
            data[2 * read] = static_cast<u8>(number);
            data[2 * read++ + 1] = static_cast<u8>(number >> 8);
        }
        isFirst = false;
    }
    for (int character = std::fgetc(input); character != '.' && character != EOF; character = std::fgetc(input))
        if (character == ' ') {
            character = std::fgetc(input);  // a blank covers what follows it
            if (character == '.')
                break;
        } else {
            io::printf("!sorry, waiting for a dot. (received=%i,sign = '%c'\n", static_cast<int>(read), character);
            isGood = false;
        }
    return isGood;
}

bool CStateArea::OnShowState()
{
    io::printf("\n-------------------------------------------------------------------\n\nMODULE: STATEAREA\n"
               "\n\t Location : %p\n\t MaxSize  : 0x%06x\n\t Occupied : 0x%06x\n\t Free     : 0x%06x"
               "\n\t Objects  : 0x%06x\n",
               static_cast<void*>(area.data()), static_cast<unsigned>(area.size()), static_cast<unsigned>(used),
               static_cast<unsigned>(GetFreeBytes()), objectCount);
    io::printf("No. CD CO SIZE  m   No. CD CO SIZE  m   No. CD CO SIZE  m   No. CD CO SIZE  m");

    auto left = GetUsed();
    StateRecord record;
    bool isTableGood = true;
    for (int number = 0; takeRecord(left, record); ++number) {
        const auto size = static_cast<unsigned>(record.data.size());
        io::printf("%s%03i %02x %02x %05u %u   ", number % 4 == 0 ? "\n" : "", number, record.address.cd,
                   record.address.co, size, size % 4);
        const auto known = GetData(record.address);
        if (known.size() == size && known.data() == record.data.data())
            continue;
        isTableGood = false;
        known.size() != size ? io::printf("sizeErr(lkup=%d) ", static_cast<int>(known.size()))
                             : io::printf("stateErr(lkup=%p) ", static_cast<void*>(known.data()));
    }
    io::printf("\nSTATE %s\nLookupTable : %s\n", left.empty() ? "OK" : "ERROR", isTableGood ? "OK" : "ERROR");
    return true;
}

// --- shell -------------------------------------------------------------------------------------------------------

template <Area area>
static int print(u8 cd, u8 co)
{
    return stateArea(area).PrintContents({cd, co});
}
template <Area area>
static int scan(u8 cd, u8 co)
{
    return stateArea(area).ScanContents({cd, co});
}
template <Area area>
static int checksum()
{
    return stateArea(area).Checksum();
}
static int CheckState() { return stateArea(Area::video).CheckStateFrame(); }

SHELL_COMMAND(CheckState);
SHELL_COMMAND_AS("PrintVidState", &print<Area::video>);
SHELL_COMMAND_AS("ScanVidState", &scan<Area::video>);
SHELL_COMMAND_AS("ChecksumVidState", &checksum<Area::video>);
SHELL_COMMAND_AS("PrintExtVidState", &print<Area::extendedVideo>);
SHELL_COMMAND_AS("ScanExtVidState", &scan<Area::extendedVideo>);
SHELL_COMMAND_AS("PrintAppState", &print<Area::application>);
SHELL_COMMAND_AS("ScanAppState", &scan<Area::application>);
SHELL_COMMAND_AS("ChecksumAppState", &checksum<Area::application>);
SHELL_COMMAND_AS("PrintAppCpState", &print<Area::panelApplication>);
SHELL_COMMAND_AS("ScanAppCpState", &scan<Area::panelApplication>);
SHELL_COMMAND_AS("ChecksumAppCpState", &checksum<Area::panelApplication>);
SHELL_COMMAND_AS("PrintEnvState", &print<Area::environment>);
SHELL_COMMAND_AS("ScanEnvState", &scan<Area::environment>);
SHELL_COMMAND_AS("ChecksumEnvState", &checksum<Area::environment>);
SHELL_COMMAND_AS("PrintEnvStateCp", &print<Area::panelEnvironment>);
SHELL_COMMAND_AS("ScanEnvStateCp", &scan<Area::panelEnvironment>);
SHELL_COMMAND_AS("ChecksumEnvStateCp", &checksum<Area::panelEnvironment>);
