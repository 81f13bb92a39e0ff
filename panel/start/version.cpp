#include "panel/start/version.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <link.h>
#include <sys/stat.h>

static constexpr char NAME[] = "panelcore", NUMBER[] = "SW4410.693";

// --- what the linker knows of the module -------------------------------------------------------------------------

// It puts a checksum over everything into a note: no two builds with a difference have the same.
std::string buildTag(const void* here)
{
    struct Search {
        const void* here;
        std::string tag;
    } search{here, "-unknown"};
    dl_iterate_phdr(
        [](dl_phdr_info* module, std::size_t, void* argument) {
            constexpr std::size_t DIGITS = 9;
            Search& wanted = *static_cast<Search*>(argument);
            const auto at = [&](std::uintptr_t address) {
                return reinterpret_cast<const char*>(module->dlpi_addr + address);
            };
            bool isHere = false;
            for (const auto& part : std::span(module->dlpi_phdr, module->dlpi_phnum))
                isHere |= part.p_type == PT_LOAD && at(part.p_vaddr) <= wanted.here &&
                          wanted.here < at(part.p_vaddr + part.p_memsz);
            if (!isHere)
                return 0;
            for (const auto& part : std::span(module->dlpi_phdr, module->dlpi_phnum)) {
                const char* note = at(part.p_vaddr);
                const char* const end = note + part.p_memsz;
                while (part.p_type == PT_NOTE && note + sizeof(ElfW(Nhdr)) <= end) {
                    ElfW(Nhdr) header;
                    std::memcpy(&header, note, sizeof header);
                    const char* const value = note + sizeof header + (header.n_namesz + 3) / 4 * 4;
                    if (header.n_type == NT_GNU_BUILD_ID) {
                        wanted.tag = "-";
                        for (const char byte : std::span(value, header.n_descsz)) {
                            char digits[3];
                            std::snprintf(digits, sizeof digits, "%02x", byte & 0xFF);
                            wanted.tag += digits;
                        }
                        wanted.tag.resize(1 + DIGITS);
                        return 1;
                    }
                    note = value + (header.n_descsz + 3) / 4 * 4;
                }
            }
            return 1;
        },
        &search);
    return search.tag;
}

static std::string buildDate()
{
    Dl_info module;
    struct stat file {};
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
