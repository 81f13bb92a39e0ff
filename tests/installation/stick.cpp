/*
 * Builds software packages in the folder layout of a stick and turns files and folder trees into
 * text that tests can compare. packageWrite fills a package folder through fileWrite and ends with
 * packageList, which records what lies there at that moment. A caller that changes the folder
 * afterwards has to call packageList again if the list is to match. Paths go through a std::set
 * before use, because directory iteration has no fixed order.
 */
#include "tests/installation/stick.h"

#include <cstdio>
#include <fstream>
#include <set>
#include <sstream>

namespace fs = std::filesystem;

void fileWrite(const fs::path& file, const std::string& text)
{
    // An ofstream makes no folders, so the parents must exist before it opens the file.
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

std::string fileRead(const fs::path& file)
{
    std::ostringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

std::string treeRead(const fs::path& folder)
{
    std::set<fs::path> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file())
            files.insert(entry.path());
    std::string text;
    // Relative paths let two trees in different places give the same text.
    for (const fs::path& file : files)
        text += fs::relative(file, folder).string() + '\n' + fileRead(file) + '\n';
    return text;
}

static void list(const fs::path& folder, std::ostream& to)
{
    to << "D " << folder.string() << '\n';
    std::set<fs::path> folders, files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder))
        (entry.is_directory() ? folders : files).insert(entry.path());
    for (const fs::path& file : files)
        to << "F " << fs::file_size(file) << ' ' << file.filename().string() << '\n';
    for (const fs::path& each : folders)
        list(each, to);
}

void packageList(const fs::path& package)
{
    // The text is complete before filelist.dat is written, so a first list does not contain
    // itself; a second one names the earlier list with its size.
    std::ostringstream text;
    list(package, text);
    fileWrite(package / "filelist.dat", text.str());
}

fs::path packageWrite(const fs::path& stick, const Package& package)
{
    char name[40];
    // The defaults give sw4420.012/sw4410.003.
    std::snprintf(name, sizeof name, "sw4420.%03d/sw%04d.%03d", package.release, package.application, package.version);
    const fs::path folder = stick / name;
    std::string program(300000, 0);
    // Releases 12 and 13 differ in every byte, by one. The term at / 251 keeps the pattern from
    // repeating after 256 bytes.
    for (std::size_t at = 0; at < program.size(); ++at)
        program[at] = static_cast<char>(at * 31 + at / 251 + static_cast<std::size_t>(package.release));
    std::ostringstream version;
    version << package.application << ' ' << package.version << " 1 " << package.patch << '\n';
    fileWrite(folder / "patch.ver", version.str());
    fileWrite(folder / "panel.out", program);
    fileWrite(folder / "empty.txt", "");
    fileWrite(folder / "boot" / "bootline.dat", "flash");
    fileWrite(folder / "boot" / "script", "ld");
    fileWrite(folder / "boot" / "kernel.bin", "kernel " + version.str());
    fileWrite(folder / "boot" / "kernel.ver", "17 " + std::to_string(package.release) + " 0 2\n");
    fileWrite(folder / "boot" / "modules" / "sw4401.001", "module " + version.str());
    fileWrite(folder / "boot" / "modules" / "modules.ver", "18 " + std::to_string(package.release) + " 0 3\n");
    fileWrite(folder / "firmware" / "logic" / "sw0820.002", "logic");
    packageList(folder);
    return folder;
}
