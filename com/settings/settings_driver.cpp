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

static void traceClose(bool isTaken)
{
    traceFile(1, "\nCAppSettingsDriver :: Close\n   fileOk = %i\n   objNr  = %i\n\n", isTaken ? 1 : 0, 0);
}

static constexpr u32 TRACED_FROM = 3;

static void traceLines(const CVideoObject& object, std::string_view section)
{
    const std::string type = nameOf(typeid(object));
    const bool isOfPanel = type == "CMpCpApplication";
    if (!object.traces(CObject::TRACE_STEPS, isOfPanel || type == "CAuxCp" ? 1 : TRACED_FROM))
        return;
    for (int line = 0; !section.empty(); ++line) {
        const std::string text(section.substr(0, section.find('\n') + 1));
        section.remove_prefix(text.size());
        DebugPrint("%s%sGenerateLine (currentLine = %i)\n", type.c_str(), isOfPanel ? "::" : " :: ", line);
        if (const auto quote = text.find('"'); type == "CExtAuxBusName" && quote != text.npos)
            DebugPrint("m_tAppExtAuxBus (iterator = %i) %s\n", line - 1,
                       text.substr(quote + 1, text.rfind('"') - quote - 1).c_str());
        DebugPrint("   buf = >>%s<<\n", text.c_str());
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
        traceClose(false);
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
        traceClose(true);
    for (const Loaded& one : loaded) {
        traceFile(1, "CAppSettingsDriver :: Drive()\n   callNr = %i\n", 1);
        const unsigned now = CDataBase::GetInstance()->GetApplication(one.object->GetCmdDestObj());
        one.object->traceFrom(TRACED_FROM, "%s: DriveMySettings: appNr: %d, currAppNr: %d\n", one.object->GetName(),
                              static_cast<int>(application), static_cast<int>(now));
        if (now == application)
            one.object->takeSettings(one.settings);
    }
}
