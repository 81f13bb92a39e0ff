// Ports: bytes that come from outside the tasks, as from a pointer or a keyboard.
#include "platform/io/space.h"

#include "platform/kernel/host.h"
#include "platform/kernel/kernel.h"

namespace io {
namespace {

class PortFile;

struct Port {
    // What nobody reads is not kept for ever. A feed is taken whole or not at all, so that packets stay in step.
    static constexpr std::size_t ROOM = 4096;

    std::string waiting;
    std::function<void(std::string_view)> output;
    std::vector<PortFile*> files;

    void feed(std::string_view bytes);
};

class PortFile final : public File {
public:
    explicit PortFile(std::shared_ptr<Port> of) : port(std::move(of)) { port->files.push_back(this); }
    ~PortFile() override { std::erase(port->files, this); }

    bool readable() const override { return !port->waiting.empty(); }
    void news() { changed(); }

    int read(void* to, int count) override
    {
        if (!waitReadable(WAIT_FOREVER))
            return -1;
        const std::size_t taken = port->waiting.copy(static_cast<char*>(to), count);
        port->waiting.erase(0, taken);
        return int(taken);
    }

    int write(const void* from, int count) override
    {
        if (port->output)
            port->output({static_cast<const char*>(from), std::size_t(count)});
        return count;
    }

    int ioctl(int request, Argument argument) override
    {
        pointOfChange(NO_WAIT);
        switch (request) {
        case FIONREAD:
            *argument.to<int>() = int(port->waiting.size());
            return 0;
        case FIOFLUSH:
            port->waiting.clear();
            return 0;
        case FIOSETOPTIONS:
            return 0;
        default:
            return fail(ENOTTY);
        }
    }

private:
    const std::shared_ptr<Port> port;
};

void Port::feed(std::string_view bytes)
{
    if (waiting.size() + bytes.size() > ROOM)
        return;
    waiting += bytes;
    for (PortFile* file : files)
        file->news();
}

std::map<std::pair<int, std::string>, std::shared_ptr<Port>>& ports()
{
    static auto* all = new std::map<std::pair<int, std::string>, std::shared_ptr<Port>>;
    return *all;
}

}  // namespace

int portAdd(const char* name, std::function<void(std::string_view)> output)
{
    auto port = std::make_shared<Port>();
    port->output = std::move(output);
    Entry entry{.name = name};
    entry.open = [port](const char* rest, int, int, bool) -> std::shared_ptr<File> {
        if (*rest)
            return fail(ENOENT), nullptr;
        return std::make_shared<PortFile>(port);
    };
    if (board().add(std::move(entry)) != 0)
        return -1;
    ports()[{taskHostGet(), name}] = port;
    return 0;
}

int portFeed(const char* name, const void* bytes, int count)
{
    // The caller may be a thread of the host, so the port is looked for when the news is let in.
    kernel::interrupt([name = std::string(name), text = std::string(static_cast<const char*>(bytes), count)] {
        const auto port = ports().find({taskHostGet(), name});
        if (port != ports().end())
            port->second->feed(text);
    });
    return 0;
}

}  // namespace io
