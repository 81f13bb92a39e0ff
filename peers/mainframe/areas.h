// What the recorder's channels record and play of the picture.

#pragma once

namespace peer {

class Mainframe;

void showWholePictures(Mainframe& mainframe);  // as after each change of the video standard

}  // namespace peer
