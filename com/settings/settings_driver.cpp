#include "com/settings/settings_driver.h"

#include "com/core/database.h"
#include "com/messages/video_object.h"

std::string CAppSettingsDriver::text() const
{
    std::string text;
    for (const CDataBase::SDataBaseEntry& entry : CDataBase::GetInstance()->GetEntries()) {
        const auto* const object = dynamic_cast<const CVideoObject*>(entry.entry.operator->());
        if (object == nullptr || !entry.isOf(application))
            continue;
        const auto lines = object->applicationLines(file);
        if (!lines.empty())
            text += std::string("[") + object->GetName() + "]\r\n" + textOf(lines, object->record(State::application)) +
                    "\r\n";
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
        loaded.push_back({object, std::vector<u8>(object->record(State::application).size())});
        object->prepareSettings(loaded.back().settings);
        return {lines, loaded.back().settings};
    }
    return {};
}

// An object of another application keeps what it has.
void CAppSettingsDriver::drive()
{
    for (const Loaded& one : loaded)
        if (CDataBase::GetInstance()->GetApplication(one.object->GetCmdDestObj()) == application)
            one.object->takeSettings(one.settings);
}
