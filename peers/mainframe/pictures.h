// The recorder's clips and stills as files. Panels copy them by FTP: on an HD mainframe each has a name of its own, on
// an SD one all pass through the same file, and a command says before which one is meant.

#pragma once

#include <string>

namespace peer {

class Mainframe;

class PictureFiles {
public:
    explicit PictureFiles(Mainframe& mainframe);  // on the caller's host of the LAN, as long as it lives
    ~PictureFiles();
    PictureFiles(const PictureFiles&) = delete;
    PictureFiles& operator=(const PictureFiles&) = delete;
};

// The recorder's part. An empty text: there is no such picture. False: nobody has announced this one.
std::string readPicture(Mainframe& mainframe, const std::string& path);
bool takePicture(Mainframe& mainframe, const std::string& path, const std::string& file);

}  // namespace peer
