// The table of descriptors, and how a task waits for what stands behind them.
//
// A waiting task hangs a semaphore of its own on every file it waits for. Whatever changes a file gives the semaphores
// that hang there, and their tasks look again. So one mechanism serves blocking calls, time-outs and select, for files
// that are fed by tasks and by interrupts alike.
#include "platform/io/space.h"

#include "platform/kernel/kernel.h"

#include <algorithm>
#include <climits>

namespace io {

struct Waiter {
    explicit Waiter(std::vector<File*> of) : files(std::move(of))
    {
        for (File* file : files)
            file->waiters.push_back(this);
    }
    Waiter(const Waiter&) = delete;
    ~Waiter()
    {
        for (File* file : files)
            std::erase(file->waiters, this);
        semDelete(semaphore);
    }

    // Runs `ready` until it answers true. False when the time is up.
    template <class Ready>
    bool wait(int ticks, Ready ready)
    {
        const s64 begin = ticksUp();
        while (!ready()) {
            const int left = ticks < 0 ? ticks : std::max(0, ticks - int(ticksSince(begin)));
            if (left == 0 || semTake(semaphore, left) != OK)
                return ready();
        }
        return true;
    }

    static bool closed(const File& file) { return file.closed; }
    static void close(File& file)
    {
        file.closed = true;
        file.changed();
    }

    const SEM_ID semaphore = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    const std::vector<File*> files;
};

namespace {

std::vector<std::shared_ptr<File>>& table()
{
    static auto* files = new std::vector<std::shared_ptr<File>>(FD_SETSIZE);
    return *files;
}

bool waitFor(File& file, int ticks, bool (File::*ready)() const)
{
    const int before = errno;
    pointOfChange(ticks);
    if ((file.*ready)())
        return true;
    const auto look = [&] { return Waiter::closed(file) || (file.*ready)(); };
    const bool done = ticks != 0 && Waiter({&file}).wait(ticks, look);
    errno = !done ? EWOULDBLOCK : Waiter::closed(file) ? EBADF : before;
    return done && !Waiter::closed(file);
}

}  // namespace

void pointOfChange(int ticks)
{
    const int before = errno;
    semTake(nullptr, ticks);
    errno = before;
}

File::~File() = default;
int File::read(void*, int) { return fail(EBADF); }
int File::write(const void*, int) { return fail(EBADF); }
long File::seek(long, int) { return fail(ESPIPE); }
int File::ioctl(int, Argument) { return fail(ENOTTY); }
bool File::waitReadable(int ticks) { return waitFor(*this, ticks, &File::readable); }
bool File::waitWritable(int ticks) { return waitFor(*this, ticks, &File::writable); }

void File::changed()
{
    // A better task runs inside a give and may take its semaphore off this file, or the file away.
    std::vector<SEM_ID> semaphores;
    for (const Waiter* waiter : waiters)
        semaphores.push_back(waiter->semaphore);
    for (SEM_ID semaphore : semaphores)
        semGive(semaphore);
}

int descriptorAdd(std::shared_ptr<File> file)
{
    auto& files = table();
    const auto place = std::find(files.begin() + 3, files.end(), nullptr);
    if (place == files.end())
        return fail(EMFILE);
    *place = std::move(file);
    return int(place - files.begin());
}

std::shared_ptr<File> descriptorFile(int fd)
{
    if (fd >= 0 && fd < 3)
        fd = standardOf(fd);
    if (fd >= 0 && fd < 3)
        return consoleFile(fd);
    if (fd >= 0 && fd < FD_SETSIZE && table()[fd])
        return table()[fd];
    errno = EBADF;
    return nullptr;
}

int read(int fd, void* to, int count)
{
    const Outcome outcome;
    const auto file = descriptorFile(fd);
    if (!file)
        return -1;
    if (file->returned.empty())
        return outcome(file->read(to, count));
    const std::size_t again = file->returned.copy(static_cast<char*>(to), std::size_t(std::max(count, 0)));
    file->returned.erase(0, again);
    return outcome(int(again));
}

int write(int fd, const void* from, int count)
{
    const Outcome outcome;
    const auto file = descriptorFile(fd);
    if (!file)
        return -1;
    const int written = file->write(from, count);
    return written < count ? written : outcome(written);
}

long lseek(int fd, long offset, int whence)
{
    const Outcome outcome;
    const auto file = descriptorFile(fd);
    return file ? outcome(file->seek(offset, whence)) : -1;
}

int ioctl(int fd, int request, Argument argument)
{
    const Outcome outcome;
    const auto file = descriptorFile(fd);
    return file ? outcome(file->ioctl(request, argument)) : -1;
}

int close(int fd)
{
    if (fd >= 0 && fd < 3)
        return 0;
    const Outcome outcome;
    const auto file = descriptorFile(fd);
    if (!file)
        return -1;
    table()[fd] = nullptr;
    standardForget(fd);
    Waiter::close(*file);
    return outcome(file->close());
}

int select(int highestPlusOne, fd_set* readable, fd_set* writable, fd_set* exceptional, int ticks)
{
    struct Wanted {
        int fd;
        fd_set* set;
        bool (File::*ready)() const;
        std::shared_ptr<File> file;
    };
    const Outcome outcome;
    pointOfChange(ticks);
    std::vector<Wanted> wanted;
    std::vector<File*> files;
    for (int fd = 0; fd < std::min(highestPlusOne, FD_SETSIZE); ++fd) {
        for (auto [set, ready] : {std::pair{readable, &File::readable}, std::pair{writable, &File::writable}}) {
            if (!set || !FD_ISSET(fd, set))
                continue;
            auto file = descriptorFile(fd);
            if (!file)
                return -1;
            files.push_back(file.get());
            wanted.push_back({fd, set, ready, std::move(file)});
        }
    }
    const auto isClosed = [](const Wanted& one) { return Waiter::closed(*one.file); };
    const auto isReady = [](const Wanted& one) { return ((*one.file).*one.ready)(); };
    const auto anyNews = [&] {
        return std::any_of(wanted.begin(), wanted.end(),
                           [&](const Wanted& one) { return isClosed(one) || isReady(one); });
    };
    if (!anyNews() && ticks != 0)
        Waiter(files).wait(ticks, anyNews);
    if (std::any_of(wanted.begin(), wanted.end(), isClosed))
        return fail(EBADF);
    for (fd_set* set : {readable, writable, exceptional}) {
        if (set)
            FD_ZERO(set);
    }
    int count = 0;
    for (const Wanted& one : wanted) {
        if (!isReady(one))
            continue;
        FD_SET(one.fd, one.set);
        ++count;
    }
    return outcome(count);
}

}  // namespace io
