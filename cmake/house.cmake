# How the house is built: a module takes all source files of its folders, a test program all of its folder. So a new
# file needs no line here.

enable_testing()
include(GoogleTest)

add_compile_options(-Wall -Wextra -Wpedantic -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual -Werror
                    -fno-strict-aliasing)
include_directories(${CMAKE_SOURCE_DIR})

# Modules bind to their own variables first. A program must use those, and not get copies of its own as it would with
# -fPIE.
set(CMAKE_CXX_COMPILE_OPTIONS_PIE -fPIC)

set(TEST_SECONDS 300)  # ten times what the longest one takes
if(SANITIZE)
    set(TEST_SECONDS 900)  # the sanitizers take their time
    add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${SANITIZE})
endif()
if(DEFINED ENV{MINUTES} OR DEFINED ENV{SEEDS} OR DEFINED ENV{TOUCHES} OR DEFINED ENV{LIVES} OR DEFINED ENV{ROUNDS})
    set(TEST_SECONDS 86400)  # who asks for a long test waits for it
endif()
if(FUZZ)
    add_compile_options(-fsanitize=fuzzer-no-link -Wno-error)  # another compiler's opinion
endif()

find_program(MOLD mold)
if(MOLD AND CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_link_options(-fuse-ld=mold)
endif()

# The compiler cache serves all work trees of the project: it looks at file contents, not at places.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

# The include rules are checked before anything is compiled.
find_package(Python3 REQUIRED COMPONENTS Interpreter)
add_custom_target(check_includes ALL
                  COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tools/check_includes.py ${CMAKE_SOURCE_DIR}
                  COMMENT "Checking who includes whom")

# And whether the formatter leaves the source files as they are.
add_custom_target(check_format ALL
                  COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tools/check_format.py ${CMAKE_BINARY_DIR}/formatted
                  COMMENT "Checking how the code is laid out")

# What the panel runs on, without tests.
add_custom_target(product)

set(STANDARD_HEADERS <algorithm> <array> <cstdint> <cstring> <functional> <map> <memory> <span> <string>
                     <string_view> <vector>)

function(house_sources result)
    set(found)
    foreach(folder ${ARGN})
        file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
        list(APPEND found ${sources})
    endforeach()
    set(${result} ${found} PARENT_SCOPE)
endfunction()

# A module binds to its own names first, then to those of the modules it is linked with.
function(house_module name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "FOLDERS;LINKS")
    house_sources(sources ${arg_FOLDERS})
    add_library(${name} SHARED ${sources})
    target_precompile_headers(${name} PRIVATE ${STANDARD_HEADERS})
    target_link_options(${name} PRIVATE -Wl,-Bsymbolic)
    add_dependencies(${name} check_includes)
    add_dependencies(product ${name})
    target_link_libraries(${name} PUBLIC ${arg_LINKS})
endfunction()

# A protocol module of the remote services, as the file that the board has among its own.
function(house_protocol name file)
    house_module(${name} FOLDERS ${ARGN})
    get_filename_component(folder ${file} DIRECTORY)
    get_filename_component(base ${file} NAME)
    set_target_properties(${name} PROPERTIES PREFIX "" OUTPUT_NAME ${base} SUFFIX ""
                          LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/protocols/${folder})
endfunction()

function(house_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "FOLDERS;LINKS")
    house_sources(sources ${arg_FOLDERS})
    add_executable(${name} ${sources})
    add_dependencies(${name} check_includes)
    add_dependencies(product ${name})
    target_link_libraries(${name} PUBLIC ${arg_LINKS})
endfunction()

# The source file puts these fonts into its module.
function(house_fonts source)
    set(folder /usr/share/fonts/truetype/liberation)
    foreach(font SANS=Sans-Regular SANS_BOLD=Sans-Bold MONO=Mono-Regular MONO_BOLD=Mono-Bold)
        string(REPLACE "=" ";" font ${font})
        list(GET font 0 name)
        list(GET font 1 file)
        set(path ${folder}/Liberation${file}.ttf)
        if(NOT EXISTS ${path})
            message(FATAL_ERROR "${path} is missing: apt-get install fonts-liberation")
        endif()
        set_property(SOURCE ${source} APPEND PROPERTY COMPILE_DEFINITIONS FONT_${name}="${path}")
        set_property(SOURCE ${source} APPEND PROPERTY OBJECT_DEPENDS ${path})
    endforeach()
endfunction()

# Each test is a test of CTest of its own, and so a process of its own. Suites whose name begins with MachineLan use the
# machine's own network, where they would hear each other's broadcasts: they run one at a time.
function(house_tests folder)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINKS;EXTRA")
    house_sources(sources ${folder})
    string(REGEX REPLACE "^tests/" "" name ${folder})
    string(REPLACE "/" "_" name test_${name})
    add_executable(${name} ${sources} ${arg_EXTRA} tests/first_tick.cpp tests/leaks.cpp tests/places.cpp)
    add_dependencies(${name} check_includes)
    target_precompile_headers(${name} PRIVATE ${STANDARD_HEADERS} <gtest/gtest.h>)
    target_link_libraries(${name} PUBLIC ${arg_LINKS} GTest::gtest_main)
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST TEST_FILTER -MachineLan* PROPERTIES TIMEOUT ${TEST_SECONDS})
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST TEST_FILTER MachineLan*
                         PROPERTIES TIMEOUT ${TEST_SECONDS} RESOURCE_LOCK machine_lan)
endfunction()

function(house_benchmarks folder)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINKS")
    house_sources(sources ${folder})
    string(REPLACE "/" "_" name ${folder})
    add_executable(${name} ${sources})
    add_dependencies(${name} check_includes)
    target_link_libraries(${name} PUBLIC ${arg_LINKS} benchmark::benchmark_main)
endfunction()

# Each file of fuzz/ is a program of its own, whose main function is in fuzz/board.h.
function(house_fuzzers)
    cmake_parse_arguments(PARSE_ARGV 0 arg "" "" "LINKS")
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libclang_rt.fuzzer_no_main-x86_64.a
                    OUTPUT_VARIABLE driver OUTPUT_STRIP_TRAILING_WHITESPACE)
    house_sources(sources fuzz)
    foreach(source ${sources})
        get_filename_component(name ${source} NAME_WE)
        add_executable(fuzz_${name} ${source})
        target_link_libraries(fuzz_${name} PUBLIC ${arg_LINKS} ${driver})
    endforeach()
endfunction()
