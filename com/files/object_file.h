// Files that are objects of the panel. What is read is made when somebody opens the file; what is written is taken in
// when he closes it, and only if it came whole. Most travel with a header that says what they are.
//
//     CObjectFile file({"/envir_mf.bin", "ENVIR_MF_BIN", "BIN_OBJECT"});     there as long as the object lives
//
// The type tells who makes and takes the contents. He says so beside his driver:
//
//     static const ObjectFileType served("ENVIR_MF_BIN", serveWith<CStateFile>);
//
// A file of a type that nobody serves is a piece of memory, or can't be opened.

#pragma once

#include "com/core/file_driver.h"
#include "com/core/objects.h"
#include "platform/kernel/kernel.h"

#include <memory>
#include <string>

struct ObjectFile {
    std::string path;  // what follows it in a name that is opened goes to the driver
    std::string type;
    std::string format = "ASCII";           // any other format is binary and counts its objects in the header
    std::string hwVersion = "DEVICE:VQ70";  // the first line of the header, in front of type and format
    std::string version = "VERSION: 1.0";   // the last one
    bool hasHeader = true;
    int application = 0;
    int objects = 0;
    std::span<u8> memory = {};  // copied when the file is opened, and written when one that came whole is closed,
    SEM_ID guard = nullptr;     // under this mutex
    bool isForAll = false;      // any device may write it, not only the panel and its mainframe
};

class CObjectFile {
public:
    explicit CObjectFile(ObjectFile file);
    ~CObjectFile();  // who has the file open may go on
    CObjectFile(const CObjectFile&) = delete;
    CObjectFile& operator=(const CObjectFile&) = delete;

    bool IsThere() const { return isThere; }  // false: the path is taken

    struct Device;

private:
    std::shared_ptr<Device> device;
    bool isThere = false;
};

const CObject& objectFiles();  // "OBJFILE" for the shell, which has the ways of all these files traced

struct ObjectFileType {
    using Serve = std::unique_ptr<CFileDriver> (*)(const ObjectFile& file);  // may answer none
    enum Names : bool { UNIT_NAMES, ANY_NAME };                              // ".mf1" or ".cp1", or anything

    ObjectFileType(const char* newType, Serve newServe, Names newNames = UNIT_NAMES);

    const char* type;
    Serve serve;
    Names names;
    const ObjectFileType* next;
};

template <class Driver>
std::unique_ptr<CFileDriver> serveWith(const ObjectFile& file)
{
    return std::make_unique<Driver>(file);
}
