#include "com/core/paging.h"

#include "platform/io/io.h"

int PressQEnterToQuit()
{
    char line[9] = "";
    io::printf("\nPress <Enter> to Continue, q<Enter> to Quit:");
    return std::fgets(line, sizeof line, io::standard(0)) != nullptr && line[0] == 'q';
}
