// Files without a place on a disk: a driver makes the content when somebody reads one and takes it apart when somebody
// writes one. It lives as long as the file is open.

#pragma once

#include <cstring>
#include <string>
#include <string_view>

class CFileDriver {
public:
    virtual ~CFileDriver() = default;

    // For reading (O_RDONLY) or writing (O_WRONLY). The name is what follows the path of the file. 0 or -1.
    virtual int Open(int mode, const char* name) = 0;
    virtual bool OpenFailedIsOk() { return false; }

    virtual int Read(char* block, int room) = 0;           // the bytes placed there, 0 at the end, -1 on an error
    virtual int Write(const char* block, int length) = 0;  // -1 on an error

    // A whole file was written, and its contents hold from now on. 0 or -1.
    virtual int Take(int /*objects that the header announced*/) { return 0; }
};

// Lines of a text file across the borders of its blocks, in both directions.
class CLineInterface {
public:
    // Fills a block. `next` appends the next line to a text, and answers false when there is none left.
    template <class Next>
    int Read(char* block, int room, Next&& next)
    {
        while (waiting.size() < static_cast<std::size_t>(room) && next(waiting)) {
        }
        const std::size_t taken = waiting.copy(block, static_cast<std::size_t>(room));
        waiting.erase(0, taken);
        return static_cast<int>(taken);
    }

    // Hands on each line that is now whole, with the line feed or zero that ends it.
    template <class Take>
    void Write(std::string_view block, Take&& take)
    {
        constexpr std::string_view LINE_ENDS("\n\0", 2);
        for (auto end = block.find_first_of(LINE_ENDS); end != block.npos; end = block.find_first_of(LINE_ENDS)) {
            waiting += block.substr(0, end + 1);
            block.remove_prefix(end + 1);
            take(std::string_view(waiting));
            waiting.clear();
        }
        waiting += block;
    }

    const std::string& GetLastLine() const { return waiting; }  // written without an end so far; may be empty

private:
    std::string waiting;
};
