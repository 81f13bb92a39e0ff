/*
 * Builds the texts that tell which software is running, and prints them on the console. The
 * version text joins NUMBER to a tag, which buildTag() takes from the build ID in the notes of the
 * loaded module that holds a given address. shortVersion() keeps the finished text; the other
 * functions copy or print it, two of them with the date of the module's file behind it.
 */
#include "panel/start/version.h"

#include "platform/board/release.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <link.h>
#include <span>
#include <sys/stat.h>

static constexpr char NAME[] = "panelcore", NUMBER[] = "SW4410." PANEL_RELEASE;

// --- what the linker knows of the module -------------------------------------------------------------------------

// It puts a checksum over everything into a note. In digits; empty when it isn't among these.
static std::string checksumIn(std::span<const char> notes)
{
    constexpr auto padded = [](std::size_t size) { return (size + 3) / 4 * 4; };
    // Each round drops one note from the front, until a build ID turns up or no whole header is
    // left. Name and contents are padded to 4 bytes: a name of 4 puts the contents at offset 12 +
    // 4 = 16. The std::min calls are needed because subspan past the end is undefined.
    for (ElfW(Nhdr) header; notes.size() >= sizeof header;) {
        std::memcpy(&header, notes.data(), sizeof header);
        const auto value = notes.subspan(std::min(sizeof header + padded(header.n_namesz), notes.size()));
        const std::size_t length = std::min<std::size_t>(header.n_descsz, value.size());
        if (header.n_type != NT_GNU_BUILD_ID) {
            notes = value.subspan(std::min(padded(length), value.size()));
            continue;
        }
        std::string digits;
        for (const char byte : value.first(length)) {
            char two[3];
            // The mask matters where char is signed: 0x9C would become a negative int, be printed
            // as ffffff9c and be cut to "ff".
            std::snprintf(two, sizeof two, "%02x", byte & 0xFF);
            digits += two;
        }
        return digits;
    }
    return {};
}

// No two builds with a difference have the same.
std::string buildTag(const void* here)
{
    struct Search {
        const void* here;
        std::string tag;
    } search{here, "-unknown"};
    const auto lookInto = [](dl_phdr_info* module, std::size_t, void* argument) {
        constexpr std::size_t DIGITS = 9;
        Search& wanted = *static_cast<Search*>(argument);
        const std::span parts(module->dlpi_phdr, module->dlpi_phnum);
        const auto contents = [&](const ElfW(Phdr) & part) {
            return std::span(reinterpret_cast<const char*>(module->dlpi_addr + part.p_vaddr), part.p_memsz);
        };
        const bool isHere = std::ranges::any_of(parts, [&](const ElfW(Phdr) & part) {
            const auto bytes = contents(part);
            return part.p_type == PT_LOAD && bytes.data() <= wanted.here && wanted.here < bytes.data() + bytes.size();
        });
        // A module may have several note segments; the last one with a build ID decides. When none
        // has one, or no module holds the address, the tag stays "-unknown".
        for (const ElfW(Phdr) & part : parts)
            if (const auto tag = isHere && part.p_type == PT_NOTE ? checksumIn(contents(part)) : ""; !tag.empty())
                wanted.tag = '-' + tag.substr(0, DIGITS);
        // A value other than zero ends dl_iterate_phdr, so the search stops at the module that
        // holds the address.
        return int{isHere};
    };
    dl_iterate_phdr(lookInto, &search);
    return search.tag;
}

static std::string buildDate()
{
    Dl_info module;
    struct stat file {};
    // NUMBER serves as an address in this module. The date is the modification time of the
    // module's file, and is empty when that file can't be found.
    if (dladdr(NUMBER, &module) == 0 || stat(module.dli_fname, &file) != 0)
        return {};
    char text[32];
    std::strftime(text, sizeof text, "%b %d %Y, %H:%M:%S", std::localtime(&file.st_mtime));
    return text;
}

// --- the texts ---------------------------------------------------------------------------------------------------

const std::string& shortVersion()
{
    static const std::string text = NUMBER + buildTag(NUMBER);
    return text;
}

void GetShortSwVersion(char* buffer, unsigned long size)
{
    if (size > 0)
        std::snprintf(buffer, size, "%s", shortVersion().c_str());
}

void GetSwVersionDateTime(char* buffer, unsigned long size)
{
    const std::string whole = shortVersion() + ", " + buildDate();
    // With a version of 20 characters, a comma, a blank and a date of 21, the whole has 43. It
    // needs size 44 because of the closing zero; with 43 the date is left out rather than cut.
    if (size > 0)
        std::snprintf(buffer, size, "%s", whole.size() < size ? whole.c_str() : shortVersion().c_str());
}

void SWVersion()
{
    io::printf("\n%s Application '%s' created %s\n", NAME, shortVersion().c_str(), buildDate().c_str());
}
SHELL_COMMAND(SWVersion);
SHELL_COMMAND_AS("SW4410", &SWVersion);

// clang-format off
static constexpr const char* TITLE[] = {
    "  ]]]       ]]]       ]]]]]]]       ]]]]]]]]]]]]]       ]]]]]]]     ",
    "  ]]]       ]]]     ]]]]]]]]]]]     ]]]]]]]]]]]]]     ]]]]]]]]]]]   ",
    "   ]]]     ]]]     ]]]       ]]]             ]]]     ]]]       ]]]  ",
    "   ]]]     ]]]     ]]]       ]]]            ]]]      ]]]       ]]]  ",
    "    ]]]   ]]]      ]]]       ]]]           ]]]       ]]]       ]]]  ",
    "    ]]]   ]]]      ]]]   ]]  ]]]          ]]]        ]]]       ]]]  ",
    "     ]]] ]]]       ]]]    ]] ]]]         ]]]         ]]]       ]]]  ",
    "      ]]]]]         ]]]]]]]]]]]         ]]]           ]]]]]]]]]]]   ",
    "       ]]]            ]]]]]]] ]]       ]]]              ]]]]]]]     ",
};
// clang-format on

void PrintVQ70Title()
{
    constexpr int WIDTH = 68;
    const auto blankLines = [] { io::printf("%*s\n%*s\n", WIDTH, "", WIDTH, ""); };
    blankLines();
    for (const char* line : TITLE)
        io::printf("%s\n", line);
    blankLines();
}
SHELL_COMMAND(PrintVQ70Title);
