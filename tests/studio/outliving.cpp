#include "tests/studio/outliving.h"

#include "peers/mainframe/memories.h"

#include <fstream>

namespace {

constexpr State STATES[] = {State::operational, State::application, State::environment, State::own};

// One function for each type writes it or reads it back.
class Archive {
public:
    Archive(const std::string& name, std::ios::openmode mode) : file(name, mode | std::ios::binary), writes(mode == std::ios::out) {}

    template <class T>
        requires std::is_trivially_copyable_v<T>
    void pass(T& value)
    {
        auto* const bytes = reinterpret_cast<char*>(&value);
        writes ? void(file.write(bytes, sizeof value)) : void(file.read(bytes, sizeof value));
    }
    void pass(peer::Bytes& bytes)
    {
        passSize(bytes);
        for (u8& byte : bytes)
            pass(byte);
    }
    void pass(peer::Contents& contents)
    {
        std::vector<std::pair<unsigned, peer::Bytes>> all(contents.begin(), contents.end());
        passSize(all);
        for (auto& [object, bytes] : all) {
            pass(object);
            pass(bytes);
        }
        contents = {all.begin(), all.end()};
    }
    void pass(peer::Register& one)
    {
        pass(one.entry);
        pass(one.contents);
        passSize(one.sequence);
        for (auto& [step, contents, command] : one.sequence) {
            pass(step);
            pass(contents);
            pass(command);
        }
    }
    bool hasMore() { return file.peek() != std::ifstream::traits_type::eof(); }

private:
    template <class List>
    void passSize(List& list)
    {
        u32 size = static_cast<u32>(list.size());
        pass(size);
        list.resize(size);
    }

    std::fstream file;
    const bool writes;
};

void passMemories(peer::Mainframe& mainframe, Archive& archive)
{
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        for (std::size_t number = 0; number < REGISTERS; ++number)
            archive.pass(*peer::Memory(mainframe, {me, CMemo::INSTANCE}).at(number));
}

}  // namespace

void keep(peer::Mainframe& mainframe, const std::string& name)
{
    Archive archive(name, std::ios::out);
    passMemories(mainframe, archive);
    for (const TCmdDestObj object : mainframe.objects()) {
        TCmdDestObj address = object;
        archive.pass(address);
        for (const State state : STATES) {
            const auto record = mainframe.unit(object).record(state);
            peer::Bytes bytes(record.begin(), record.end());
            archive.pass(bytes);
        }
    }
}

void goOn(peer::Mainframe& mainframe, const std::string& name)
{
    Archive archive(name, std::ios::in);
    passMemories(mainframe, archive);
    while (archive.hasMore()) {
        TCmdDestObj object;
        archive.pass(object);
        for (const State state : STATES) {
            peer::Bytes bytes;
            archive.pass(bytes);
            std::ranges::copy(bytes, mainframe.unit(object).record(state).begin());
        }
    }
}
