#include "board/options.h"

#include <charconv>
#include <stdexcept>
#include <string_view>

namespace board {

const char* const usage = R"(The processor board of a video switcher's control panel.

  --folder DIR            the board's folder, made when it is missing (board-folder)
  --address 127.0.1.3     the board's network address, kept in its folder (127.0.0.2)
  --mainframe ADDRESS     the panel's mainframe, kept in its folder (127.0.0.100, the stand-in)
  --no-peer               start no stand-in for the mainframe
  --set KEY=VALUE         a line of the folder's board.ini; may be repeated
  --headless              without windows for touch screen and keys
  --modules NAME,...      load only these of the panel's modules, or "none"
  --service NAME=PORT     move a service (tftpd, ftpd, tftp, ...) to another port; may be repeated
  --help                  this text

Then type commands, or send them through a pipe; "help" names them all. Through a pipe, the standard
output holds their answers alone. The board runs until "exit", the end of the commands, Ctrl-C or SIGTERM. Started
without any input, it runs until it is ended.
)";

namespace {

std::vector<std::string> split(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    while (true) {
        const auto end = text.find(separator);
        if (end != 0 && !text.empty())
            parts.emplace_back(text.substr(0, end));
        if (end == text.npos)
            return parts;
        text.remove_prefix(end + 1);
    }
}

std::pair<std::string, int> service(const std::string& text)
{
    const auto equals = text.find('=');
    int port = 0;
    const char* const end = text.data() + text.size();
    if (equals == text.npos || std::from_chars(text.data() + equals + 1, end, port).ptr != end || port < 1 ||
        port > 65535)
        throw std::runtime_error("--service " + text + ": write it as NAME=PORT");
    return {text.substr(0, equals), port};
}

struct Option {
    const char* name;
    bool hasValue;
    void (*take)(Options& options, const std::string& value);
};

// clang-format off
constexpr Option TABLE[] = {
    {"--folder",    true,  [](Options& options, const std::string& value) { options.folder = value; }},
    {"--address",   true,  [](Options& options, const std::string& value) { options.settings.push_back("address=" + value); }},
    {"--mainframe", true,  [](Options& options, const std::string& value) { options.mainframe = value; }},
    {"--set",       true,  [](Options& options, const std::string& value) { options.settings.push_back(value); }},
    {"--modules",   true,  [](Options& options, const std::string& value) { options.modules = split(value, ','); }},
    {"--service",   true,  [](Options& options, const std::string& value) { options.services.push_back(service(value)); }},
    {"--no-peer",   false, [](Options& options, const std::string&) { options.hasPeer = false; }},
    {"--headless",  false, [](Options& options, const std::string&) { options.hasScreen = false; }},
    {"--help",      false, [](Options& options, const std::string&) { options.folder.clear(); }},
    // Given by the program to itself.
    {"--restart",     false, [](Options& options, const std::string&) { options.isRestart = true; }},
    {"--had-input",   false, [](Options& options, const std::string&) { options.hadInput = true; }},
    {"--had-failure", false, [](Options& options, const std::string&) { options.hadFailure = true; }},
};
// clang-format on

}  // namespace

Options readOptions(const std::vector<std::string>& arguments)
{
    Options options;
    for (std::size_t at = 0; at < arguments.size(); at++) {
        const auto equals = arguments[at].find('=');
        const std::string name = arguments[at].substr(0, equals);
        const Option* known = nullptr;
        for (const Option& option : TABLE)
            if (name == option.name)
                known = &option;
        if (!known || (!known->hasValue && equals != name.npos))
            throw std::runtime_error("unknown option " + arguments[at] + "; --help names them all");
        std::string value;
        if (known->hasValue) {
            if (equals == name.npos && at + 1 == arguments.size())
                throw std::runtime_error(name + " needs a value");
            value = equals == name.npos ? arguments[++at] : arguments[at].substr(equals + 1);
            if (value.empty())
                throw std::runtime_error(name + " needs a value");
        }
        known->take(options, value);
        if (options.folder.empty())
            return options;
    }
    return options;
}

std::vector<std::string> Options::forRestart() const
{
    std::vector<std::string> arguments{"--folder", folder, "--restart"};
    const auto add = [&](bool isSet, const char* option) {
        if (isSet)
            arguments.push_back(option);
    };
    add(!hasPeer, "--no-peer");
    add(!hasScreen, "--headless");
    add(hadInput, "--had-input");
    add(hadFailure, "--had-failure");
    std::string names;
    for (const std::string& module : modules)
        names += (names.empty() ? "" : ",") + module;
    if (!names.empty())
        arguments.insert(arguments.end(), {"--modules", names});
    for (const auto& [name, port] : services)
        arguments.insert(arguments.end(), {"--service", name + '=' + std::to_string(port)});
    return arguments;
}

}  // namespace board
