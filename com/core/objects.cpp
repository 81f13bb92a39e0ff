#include "com/core/objects.h"

#include "com/core/class_names.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <cstdarg>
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

void CObject::traceFrom(u32 level, const char* format, ...) const
{
    if (!traces(TRACE_STEPS, level))
        return;
    std::va_list arguments;
    va_start(arguments, format);
    DebugPrintList(format, arguments);
    va_end(arguments);
}

void CObject::traceBytes(u32 level, const char* title, std::span<const u8> bytes, const char* form) const
{
    if (!traces(TRACE_STEPS, level))
        return;
    DebugPrint("%s", title);
    for (const u8 byte : bytes)
        DebugPrint(form, byte);
    DebugPrint("\n");
}

const char* CObject::GetName() const
{
    static char text[32];  // until the next object is asked
    std::snprintf(text, sizeof text, "%p", static_cast<const void*>(this));
    return text;
}

CShellObject::CShellObject(const char* newName, Show newShow, int newNumber) : show(newShow), number(newNumber)
{
    std::snprintf(objectName.data(), objectName.size(), "%s", newName);
}

void refuseConversion(const std::type_info& wanted)
{
    const std::string function = "operator " + nameOf(wanted) + " *";
    asserted(false, "FALSE", function.c_str());
}
