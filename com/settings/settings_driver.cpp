#include "com/settings/settings_driver.h"

#include "com/core/class_names.h"
#include "com/core/database.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "platform/board/sys.h"

#include <cstdarg>
#include <fcntl.h>

void traceFile(int fromDebugLevel, const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    if (sysDebugLevel >= fromDebugLevel)
        DebugPrintList(format, values);
    va_end(values);
}

static void traceOpen(int mode, unsigned application)
{
    traceFile(3,
              "CAppSettingsDriver :: Open is called\n   fromLoader = %i\n   mode       = %i\n"
              "   FileFormate= %s\n   appNr      = %i\n\n",
              0, mode, "ASCII", static_cast<int>(application));
}

static void traceClose() { traceFile(1, "\nCAppSettingsDriver :: Close\n   fileOk = %i\n   objNr  = %i\n\n", 1, 0); }

static constexpr u32 TRACED_FROM = 3;

static void traceLines(const CVideoObject& object, std::string_view section)
{
    if (!object.traces(CObject::TRACE_STEPS, TRACED_FROM))
        return;
    const std::string type = nameOf(typeid(object));
    for (int line = 0; !section.empty(); ++line) {
        const auto end = section.find("\r\n");
        DebugPrint("%s :: GenerateLine (currentLine = %i)\n   buf = >>%.*s<<\n", type.c_str(), line,
                   static_cast<int>(end), section.data());
        section.remove_prefix(end + 2);
    }
}

std::string CAppSettingsDriver::text() const
{
    std::string text;
    for (const CDataBase::SDataBaseEntry& entry : CDataBase::GetInstance()->GetEntries()) {
        const auto* const object = dynamic_cast<const CVideoObject*>(entry.entry.operator->());
        if (object == nullptr || !entry.isOf(application))
            continue;
        const auto lines = object->applicationLines(file);
        if (lines.empty())
            continue;
        traceOpen(O_RDONLY, application);
        traceFile(1, "CAppSettingsDriver :: Read\n");
        const std::string section =
            std::string("[") + object->GetName() + "]\r\n" + textOf(lines, object->record(State::application));
        traceLines(*object, section);
        text += section + "\r\n";
        traceClose();
    }
    return text;
}

TextSection CAppSettingsDriver::section(std::string_view objectName)
{
    for (const CDataBase::SDataBaseEntry& entry : CDataBase::GetInstance()->GetEntries()) {
        auto* const object = dynamic_cast<CVideoObject*>(entry.entry.operator->());
        if (object == nullptr || object->GetName() != objectName)
            continue;
        const auto lines = object->applicationLines(file);
        if (lines.empty())
            return {};
        traceOpen(O_WRONLY, application);
        loaded.push_back({object, std::vector<u8>(object->record(State::application).size())});
        object->prepareSettings(loaded.back().settings);
        return {lines, loaded.back().settings};
    }
    return {};
}

// An object of another application keeps what it has.
void CAppSettingsDriver::drive()
{
    for (std::size_t closed = 0; closed < loaded.size(); ++closed)
        traceClose();
    for (const Loaded& one : loaded) {
        traceFile(1, "CAppSettingsDriver :: Drive()\n   callNr = %i\n", 1);
        const unsigned now = CDataBase::GetInstance()->GetApplication(one.object->GetCmdDestObj());
        one.object->traceFrom(TRACED_FROM, "%s: DriveMySettings: appNr: %d, currAppNr: %d\n", one.object->GetName(),
                              static_cast<int>(application), static_cast<int>(now));
        if (now == application)
            one.object->takeSettings(one.settings);
    }
}
