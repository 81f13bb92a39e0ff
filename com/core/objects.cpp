#include "com/core/objects.h"

#include "com/core/error_log.h"
#include "platform/io/io.h"

#include <cstdlib>
#include <cxxabi.h>
#include <memory>
#include <new>

CObject *CObject::s_pcFirstObject = nullptr, *CObject::s_pcLastObject = nullptr;

CObject::CObject() : previousObject(s_pcLastObject)
{
    (previousObject != nullptr ? previousObject->nextObject : s_pcFirstObject) = this;
    s_pcLastObject = this;
}

CObject::~CObject()
{
    (previousObject != nullptr ? previousObject->nextObject : s_pcFirstObject) = nextObject;
    (nextObject != nullptr ? nextObject->previousObject : s_pcLastObject) = previousObject;
}

void* CObject::operator new(std::size_t size) noexcept
{
    void* const memory = ::operator new(size, std::nothrow);
    if (memory == nullptr) {
        io::printf("CObject : new operator failed !\n");
        SYSTEM_ERROR("new operator failed !");
    }
    return memory;
}

const char* CObject::GetName() const
{
    static char text[32];  // until the next object is asked
    std::snprintf(text, sizeof text, "%p", static_cast<const void*>(this));
    return text;
}

void CObject::PrintBuffer(std::span<const u8> bytes, int offset, std::FILE* stream)
{
    for (std::size_t start = 0; start < bytes.size(); start += 16) {
        const auto line = bytes.subspan(start, std::min<std::size_t>(16, bytes.size() - start));
        char text[96];
        int length = std::snprintf(text, sizeof text, "%-4.4x : ", static_cast<unsigned>(start) + offset);
        for (std::size_t i = 0; i < line.size(); ++i)
            length += std::snprintf(text + length, sizeof text - length, "%-2.2x%c", line[i], i == 7 ? '-' : ' ');
        length += std::snprintf(text + length, sizeof text - length, "   ");
        for (const u8 byte : line)
            text[length++] = byte >= 32 && byte < 127 ? static_cast<char>(byte) : '.';
        text[length] = '\0';
        stream != nullptr ? std::fprintf(stream, "%s\n", text) : io::printf("%s\n", text);
    }
}

void refuseConversion(const std::type_info& wanted)
{
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(wanted.name(), nullptr, nullptr, nullptr),
                                                      std::free);
    const std::string function = std::string("operator ") + (name ? name.get() : wanted.name()) + " *";
    asserted(false, "FALSE", function.c_str());
}
