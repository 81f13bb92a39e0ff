// A board for a test: volumes in a temporary folder of their own, and tasks in simulated time.
#pragma once

#include "platform/io/device.h"
#include "platform/kernel/host.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

class Board : public testing::Test {
protected:
    Board()
    {
        std::string name = (std::filesystem::temp_directory_path() / "board.XXXXXX").string();
        folder = mkdtemp(name.data());
        volume("/flash");
        volume("/flash1");
    }

    ~Board() override
    {
        for (const std::string& name : volumes)
            io::volumeRemove(name.c_str());
        std::filesystem::remove_all(folder);
    }

    void volume(const std::string& name, io::VolumeTraits traits = {})
    {
        traits.folder = folder + name;
        ASSERT_EQ(io::volumeAdd(name.c_str(), traits), 0);
        volumes.push_back(name);
    }

    // Runs the story as the shell's task.
    static void run(const std::function<void()>& story)
    {
        const int result = kernel::run({.simulated = true}, [&] { return story(), 0; });
        ASSERT_EQ(result, 0);
    }

    static void write(const char* path, std::string_view text)
    {
        const io::Descriptor file(io::open(path, O_WRONLY | O_CREAT | O_TRUNC));
        ASSERT_NE(file, -1) << path;
        ASSERT_EQ(io::write(file, text.data(), int(text.size())), int(text.size())) << path;
    }

    // "-" for a file that can't be opened.
    static std::string read(const char* path)
    {
        const io::Descriptor file(io::open(path, O_RDONLY));
        if (file == -1)
            return "-";
        std::string text;
        char piece[100];
        for (int count; (count = io::read(file, piece, sizeof piece)) > 0;)
            text.append(piece, std::size_t(count));
        return text;
    }

    std::string folder;
    std::vector<std::string> volumes;
};
