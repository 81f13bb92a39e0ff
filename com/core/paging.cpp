#include "com/core/paging.h"

#include "platform/io/io.h"

int PressQEnterToQuit()
{
    char first = 0, next = 0;
    io::printf("\nPress <Enter> to Continue, q<Enter> to Quit:");
    for (bool isFirst = true; next != '\n' && std::fread(&next, 1, 1, io::standard(0)) == 1; isFirst = false)
        first = isFirst ? next : first;
    return first == 'q';
}
