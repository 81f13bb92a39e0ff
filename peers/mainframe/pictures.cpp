/*
 * Serves the recorder's pictures as files under three volumes of the io layer. A file opened for
 * reading is a snapshot, taken from a draft of that name or else from readPicture. One opened for
 * writing is a draft in memory, shared by the volume and the open file, and a rename hands it to
 * takePicture. A writer therefore has to open, write and then rename, or the recorder gets
 * nothing.
 */
#include "peers/mainframe/pictures.h"

#include "platform/io/device.h"

#include <cerrno>
#include <map>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace peer {

namespace {

constexpr const char* VOLUMES[] = {"/clips", "/stills", "/pix"};

// What is still being written is a draft, which the recorder gets when it is renamed.
class Pictures final : public io::Volume {
public:
    Pictures(Mainframe& newMainframe, std::string newName) : mainframe(newMainframe), name(std::move(newName)) {}

    std::shared_ptr<io::File> open(const std::string& path, int flags, int) override;
    // Erases a draft; a picture that the recorder holds is not touched and gives ENOENT.
    int unlink(const std::string& path) override { return drafts.erase(path) > 0 ? 0 : refuse(ENOENT); }
    int rmdir(const std::string&) override { return refuse(EACCES); }
    int mkdir(const std::string&) override { return refuse(EACCES); }
    int rename(const std::string& from, const std::string& to) override
    {
        // The draft leaves the map before takePicture decides, so a refused one has to be written
        // again from the start. An unknown name gives an empty handle, and takePicture is not
        // called.
        const auto written = drafts.extract(from);
        return written && takePicture(mainframe, name + "/" + to, *written.mapped()) ? 0 : refuse(EACCES);
    }
    int list(const std::string&, std::vector<std::string>&) override { return 0; }
    int stat(const std::string& path, struct stat& result) override
    {
        // The empty path is the volume's root directory. For the rest the whole text is fetched to
        // learn its size, and an empty one counts as absent, even a draft that has no bytes yet.
        result = {};
        result.st_mode = path.empty() ? S_IFDIR | 0755 : S_IFREG | 0644;
        if (path.empty())
            return 0;
        const std::string file = contents(path);
        result.st_size = static_cast<off_t>(file.size());
        return file.empty() ? refuse(ENOENT) : 0;
    }
    int statfs(struct statfs&) override { return refuse(ENOSYS); }  // its room is counted in frames

private:
    static int refuse(int reason)
    {
        errno = reason;
        return -1;
    }
    std::string contents(const std::string& path) const
    {
        const auto draft = drafts.find(path);
        return draft != drafts.end() ? *draft->second : readPicture(mainframe, name + "/" + path);
    }

    Mainframe& mainframe;
    const std::string name;
    std::map<std::string, std::shared_ptr<std::string>> drafts;
};

class PictureFile final : public io::File {
public:
    explicit PictureFile(std::shared_ptr<std::string> newContents) : contents(std::move(newContents)) {}
    int read(void* to, int count) override
    {
        // The position grows by what was copied, so it can't pass the end, where copy would throw.
        // Of 10 bytes, reads of 8 give 8, then 2, then 0 for the end.
        const auto copied = contents->copy(static_cast<char*>(to), static_cast<std::size_t>(count), position);
        position += copied;
        return static_cast<int>(copied);
    }
    int write(const void* from, int count) override
    {
        contents->append(static_cast<const char*>(from), static_cast<std::size_t>(count));
        return count;
    }
    int ioctl(int, io::Argument) override { return 0; }

private:
    const std::shared_ptr<std::string> contents;
    std::size_t position = 0;
};

std::shared_ptr<io::File> Pictures::open(const std::string& path, int flags, int)
{
    // Opening to write, or to read and write, starts from an empty text and replaces a draft of
    // the same name. A file still open on the older draft keeps that text alive, but a rename no
    // longer finds it.
    if ((flags & O_ACCMODE) != O_RDONLY)
        return std::make_shared<PictureFile>(drafts[path] = std::make_shared<std::string>());
    std::string file = contents(path);
    if (file.empty())
        return errno = ENOENT, nullptr;
    return std::make_shared<PictureFile>(std::make_shared<std::string>(std::move(file)));
}

}  // namespace

PictureFiles::PictureFiles(Mainframe& mainframe)
{
    for (const char* const volume : VOLUMES)
        io::volumeAdd(volume, std::make_shared<Pictures>(mainframe, volume));
}

PictureFiles::~PictureFiles()
{
    for (const char* const volume : VOLUMES)
        io::volumeRemove(volume);
}

}  // namespace peer
