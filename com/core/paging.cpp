#include "com/core/paging.h"

#include "platform/io/io.h"

int PressQEnterToQuit()
{
    std::FILE* const input = io::standard(0);
    io::printf("\nPress <Enter> to Continue, q<Enter> to Quit:");
    const int first = std::fgetc(input);
    for (int next = first; next != '\n' && next != EOF;)
        next = std::fgetc(input);
    return first == 'q';
}
