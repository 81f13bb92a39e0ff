#include "com/settings/environment_file.h"

#include "com/core/lines.h"
#include "com/logs/error_log.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <map>
#include <optional>

int profileDebug = 0;
SHELL_VARIABLE(profileDebug);

using Section = std::map<std::string, std::string>;
using Profile = std::map<std::string, Section>;

static constexpr const char* FILES[] = {"/ramdisk/envir_cp.ini", "/flash/envir_cp.ini", "/flash/envir_cp.new",
                                        "/flash/envir_cp.old"};
static std::optional<Profile> profile;

// --- reading -----------------------------------------------------------------------------------------------------

// Sections and keys lie under small letters: who writes in the file by hand takes them or others.
static std::string smallLettersOf(std::string_view name)
{
    std::string small(name);
    std::ranges::transform(small, small.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
    return small;
}

// A value ends at a blank or a comment; in quotation marks only at the closing one.
static std::string_view valueIn(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    const bool isQuoted = text.starts_with('"');
    text.remove_prefix(isQuoted);
    return text.substr(0, text.find_first_of(isQuoted ? "\"" : " \t;"));
}

static void readLine(std::string_view line, Profile& into, Section*& section)
{
    if (line.starts_with('[')) {
        const auto end = line.find(']');
        section = end != line.npos ? &into[smallLettersOf(line.substr(1, end - 1))] : nullptr;
        return;
    }
    const auto equals = line.find('=');
    if (section == nullptr || equals == line.npos || line.find(';') < equals)
        return;
    const auto key = line.substr(0, line.find_last_not_of(" \t", equals - 1) + 1);
    section->emplace(smallLettersOf(key), valueIn(line.substr(equals + 1)));  // of several lines the first counts
}

static bool read(const char* path, Profile& into)
{
    std::string text;
    const int result = io::readWhole(path, text);
    const int size = static_cast<int>(text.size());
    if (profileDebug > 1)
        io::printf("%s opened %s ioctl=%#x, unreadBytes=%d\n", "CacheEnvironmentProfile", path,
                   static_cast<unsigned>(result), size);
    if (profileDebug > 2 && size > 0)
        io::printf("%s read (%u) = %d \n", "CacheTheFile", static_cast<unsigned>(size), size);
    std::ranges::replace(text, '\r', '\n');
    Section* section = nullptr;
    for (std::string_view left = text; !left.empty();)
        readLine(takeLine(left), into, section);
    return !into.empty();
}

static void traceCache(const char* function)
{
    enum Status { NOT_CACHED, NO_CACHE, CACHED };
    const Status status = !profile ? NOT_CACHED : profile->empty() ? NO_CACHE : CACHED;
    if (profileDebug > 0)
        io::printf("%s File Cache = %p, Cache Status = %d\n", function,
                   status == CACHED ? static_cast<const void*>(&*profile) : nullptr, status);
}

void CacheEnvironmentProfile()
{
    if (profile)
        return;
    profile.emplace();
    if (std::string_view(sysModel()) == "RPX TR4471")  // keeps no such files
        return;
    if (std::ranges::none_of(FILES, [](const char* path) { return read(path, *profile); }))
        CErrorBox::GetInstance()->WriteToLogFile("%s: open failed\n", __func__);
    traceCache(__func__);
}

void InvalidateEnvironmentCache()
{
    traceCache(__func__);
    profile.reset();
}

std::string GetEnvironmentProfile(std::string_view section, std::string_view key)
{
    const char* const function = profile ? "GetCachedProfile" : "GetProfile";
    CacheEnvironmentProfile();
    const std::string* value = nullptr;
    if (const auto found = profile->find(smallLettersOf(section)); found != profile->end())
        if (const auto line = found->second.find(smallLettersOf(key)); line != found->second.end())
            value = &line->second;
    const std::string result = value != nullptr ? *value : "";
    const bool isSecret = key.find("Community") != key.npos;
    if (profileDebug >= 4 && !profile->empty())
        io::printf("%s searched [%.*s] %.*s. Found at %p value=%s\n", function, static_cast<int>(section.size()),
                   section.data(), static_cast<int>(key.size()), key.data(), static_cast<const void*>(value),
                   isSecret ? "" : result.c_str());
    return result;
}

// --- into flash --------------------------------------------------------------------------------------------------

int CopyEnvironmentToFlash(const char* source)
{
    if (profileDebug > 0)
        io::printf("CopyEnvironmentToFlash (%s)\n", source);
    constexpr const char *PRESENT = "/flash/envir_cp.ini", *NEWER = "/flash/envir_cp.new",
                         *OLDER = "/flash/envir_cp.old";
    const auto log = [](const char* what, const char* from, const char* to) {
        CErrorBox::GetInstance()->WriteToLogFile("CopyEnvironmentToFlash: %s (%s, %s) failed\n", what, from, to);
        return -1;
    };
    const io::Descriptor from(io::open(source, O_RDONLY));
    if (from < 0) {
        CErrorBox::GetInstance()->WriteToLogFile("CopyEnvironmentToFlash: %s is not readable\n", source);
        return -1;
    }
    // The copy is whole before the present file gives way to it.
    io::Descriptor to(io::creat(NEWER, O_WRONLY));
    if (to < 0 || io::copyStream(from, to) != 0 || to.close() != 0)
        return log("copy", source, PRESENT);
    io::unlink(OLDER);
    if (io::rename(PRESENT, OLDER) != 0)
        log("rename", PRESENT, OLDER);
    if (io::replace(NEWER, PRESENT) != 0)
        return log("copy", source, PRESENT);
    if (profileDebug > 0)
        io::printf("CopyEnvironmentToFlash (%s) DONE.\n", source);
    return 0;
}
