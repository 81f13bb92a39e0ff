#include "platform/kernel/processor.h"
#include "platform/kernel/shell.h"

#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <set>

using kernel::fail;
using kernel::Symbol;

struct KernelSymbolTable {
    const char* name;
};

struct KernelModule {
    std::string file;
    std::string path;
    void* handle = nullptr;
};

namespace {

constexpr KernelSymbolTable functions{"functions and variables"};
constexpr KernelSymbolTable statuses{"error numbers"};

// Ready before any static constructor enters a command.
constinit const Symbol* newestSymbol = nullptr;
constinit int loads = 0;

// Numbered as loaded, from 1; a null stands for one that could not be loaded.
std::vector<std::unique_ptr<KernelModule>>& modules()
{
    static auto* const all = new std::vector<std::unique_ptr<KernelModule>>;
    return *all;
}

struct StatusName {
    int value;
    const char* name;
};
constexpr StatusName kernelStatuses[] = {
    {KERNEL_NO_OBJECT, "KERNEL_NO_OBJECT"}, {KERNEL_UNAVAILABLE, "KERNEL_UNAVAILABLE"},
    {KERNEL_TIMEOUT, "KERNEL_TIMEOUT"},     {KERNEL_DELETED, "KERNEL_DELETED"},
    {KERNEL_NOT_OWNER, "KERNEL_NOT_OWNER"}, {KERNEL_AT_INTERRUPT, "KERNEL_AT_INTERRUPT"},
    {KERNEL_TOO_LONG, "KERNEL_TOO_LONG"},
};

const char* statusName(int value)
{
    for (const StatusName& status : kernelStatuses)
        if (status.value == value)
            return status.name;
    return strerrorname_np(value);
}

void* findPlain(const std::string& name)
{
    for (int module = loads; module >= 0; --module) {
        for (const Symbol* symbol = newestSymbol; symbol; symbol = symbol->older)
            if (symbol->module == module && name == symbol->name)
                return symbol->address;
        const KernelModule* const loaded = module > 0 ? modules()[static_cast<std::size_t>(module) - 1].get() : nullptr;
        if (module > 0 && !loaded)
            continue;
        if (void* const address = dlsym(loaded ? loaded->handle : RTLD_DEFAULT, name.c_str()))
            return address;
    }
    return nullptr;
}

// The host's loader looks at a file as if it were whole, and one that was cut would end the board. The table of
// sections stands at a module's end.
bool isWhole(const std::string& hostPath)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(hostPath.c_str(), "rb"), std::fclose);
    Elf64_Ehdr header;
    if (!file || std::fread(&header, sizeof header, 1, file.get()) != 1 || std::memcmp(header.e_ident, ELFMAG, SELFMAG))
        return true;  // the host's loader tells what is wrong with it
    std::fseek(file.get(), 0, SEEK_END);
    return header.e_shoff + u64(header.e_shnum) * header.e_shentsize <= u64(std::ftell(file.get()));
}

}  // namespace

SYMTAB_ID sysSymTbl = &functions;
SYMTAB_ID statSymTbl = &statuses;

void Symbol::enter()
{
    module = loads;
    older = std::exchange(newestSymbol, this);
}

const Symbol* kernel::findSymbol(std::string_view name)
{
    const Symbol* symbol = newestSymbol;
    while (symbol && name != symbol->name)
        symbol = symbol->older;
    return symbol;
}

std::vector<std::string> shellNames(std::string_view beginning)
{
    std::set<std::string> names;
    for (const Symbol* symbol = newestSymbol; symbol; symbol = symbol->older)
        if (std::string_view(symbol->name).starts_with(beginning))
            names.insert(symbol->name);
    return {names.begin(), names.end()};
}

int symFindByName(SYMTAB_ID table, const char* name, void** value, SYM_TYPE* type)
{
    if (table != sysSymTbl || !name || !value)
        return fail(KERNEL_NO_OBJECT);
    std::string plain = name;
    void* found = findPlain(plain);
    if (constexpr std::string_view ending = "__Fv"; !found && plain.ends_with(ending)) {
        plain.resize(plain.size() - ending.size());
        found = findPlain(plain);
        if (!found)
            found = findPlain("_Z" + std::to_string(plain.size()) + plain + "v");
    }
    if (!found)
        return fail(KERNEL_NO_OBJECT);
    *value = found;
    if (type)
        *type = 0;
    return OK;
}

int symFindByValue(SYMTAB_ID table, int value, char* name, int* found, SYM_TYPE* type)
{
    const char* const text = table == statSymTbl ? statusName(value) : nullptr;
    std::snprintf(name, 32, "%s", text ? text : "");
    if (!text)
        return fail(KERNEL_NO_OBJECT);
    if (found)
        *found = value;
    if (type)
        *type = 0;
    return OK;
}

// --- modules ------------------------------------------------------------------------------------------------------

MODULE_ID ld(int, int, const char* path)
{
    if (!path || !*path) {
        errno = EINVAL;
        return nullptr;
    }
    for (const auto& module : modules())
        if (module && module->path == path)
            return module.get();
    const kernel::Services& services = kernel::processor().services;
    const std::string hostPath = services.hostPath ? services.hostPath(path) : path;
    if (hostPath.empty()) {  // which the host would take for the program itself
        errno = ENOENT;
        return nullptr;
    }
    auto module = std::make_unique<KernelModule>();
    module->path = path;
    module->file = module->path.substr(module->path.rfind('/') + 1);
    const auto place = static_cast<std::size_t>(loads++);
    modules().emplace_back();
    taskLock();
    const bool whole = isWhole(hostPath);
    module->handle = whole ? dlopen(hostPath.c_str(), RTLD_NOW | RTLD_GLOBAL) : nullptr;
    if (module->handle)
        modules()[place] = std::move(module);
    else
        kernel::print(2,
                      "ld: " + (whole ? std::string(dlerror()) : hostPath + ": a part of the file is missing") + "\n");
    const MODULE_ID loaded = modules()[place].get();
    taskUnlock();
    if (!loaded)
        errno = ENOEXEC;
    return loaded;
}

MODULE_ID moduleFindByName(const char* file)
{
    for (auto module = modules().rbegin(); module != modules().rend(); ++module)
        if (file && *module && (*module)->file == file)
            return module->get();
    return nullptr;
}
