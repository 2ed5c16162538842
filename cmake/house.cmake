# How every target of the house is built. A folder holds one target; its sources are all files in it, so a new
# file needs no change here.

set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "" FORCE)
endif()
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")

find_program(CCACHE ccache)
if(CCACHE)
    # Precompiled headers and a clone in another folder find their results only with these settings.
    set(launcher ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros
                 CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
    set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

# The source filter is a shared library and Qt asks for it; the same flag everywhere lets tests share their headers.
add_compile_options(-fPIC)
# An index out of range ends the program at once, also outside the tests. Loops over pixels use pointers.
add_compile_definitions(_GLIBCXX_ASSERTIONS QT_FORCE_ASSERTS)
add_compile_options(-Wall -Wextra -Wpedantic -Wno-missing-field-initializers)
if(WARNINGS_AS_ERRORS)
    add_compile_options(-Werror)
endif()
if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=all
                        -Wno-maybe-uninitialized)  # With sanitizers it warns of the standard library.
    add_link_options(-fsanitize=${SANITIZE})
else()
    # Who writes past the end of a buffer ends the program, and finds no table of functions that can be rewritten. The
    # sanitizers see to the same themselves.
    add_compile_definitions(_FORTIFY_SOURCE=2)
    add_compile_options(-fstack-protector-strong)
    add_link_options(-Wl,-z,relro,-z,now)
endif()
add_link_options(-fuse-ld=lld -Wl,--as-needed)  # Each library that isn't loaded makes the start faster.

# Sources of the current folder and those below it, but for folders that hold a target of their own.
function(house_sources result)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.h)
    file(GLOB_RECURSE inner RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
    foreach(list_file IN LISTS inner)
        get_filename_component(folder ${list_file} DIRECTORY)
        if(folder)
            list(FILTER files EXCLUDE REGEX "^${folder}/")
        endif()
    endforeach()
    set(${result} ${files} PARENT_SCOPE)
endfunction()

# house_library(NAME [USES libraries that its headers show] [PRIVATE libraries that only its sources need])
function(house_library name)
    cmake_parse_arguments(ARG "" "" "USES;PRIVATE" ${ARGN})
    house_sources(sources)
    if(sources MATCHES "\\.cpp")
        add_library(${name} STATIC ${sources})
        target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/libs)
        target_link_libraries(${name} PUBLIC ${ARG_USES} PRIVATE ${ARG_PRIVATE})
    else()
        add_library(${name} INTERFACE ${sources})
        target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/libs)
        target_link_libraries(${name} INTERFACE ${ARG_USES} ${ARG_PRIVATE})
    endif()
endfunction()

# house_program(NAME USES libraries)
function(house_program name)
    cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
    house_sources(sources)
    add_executable(${name} ${sources})
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/libs ${CMAKE_SOURCE_DIR}/programs
                                               ${CMAKE_SOURCE_DIR}/tools)
    target_link_libraries(${name} PRIVATE ${ARG_USES})
endfunction()

# Lets moc read the target's sources. It doesn't notice a new file by itself.
function(house_moc target sources)
    set_target_properties(${target} PROPERTIES AUTOMOC ON)
    if(NOT "${sources}" STREQUAL "${${target}_moc_sources}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
        set(${target}_moc_sources "${sources}" CACHE INTERNAL "")
    endif()
endfunction()

# house_test(NAME [QT] USES libraries [NEEDS programs that it starts]): the test program of tests/NAME.
# With QT its tests run with an application object.
function(house_test name)
    cmake_parse_arguments(ARG "QT" "" "USES;NEEDS" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${name}/*.cpp)
    add_executable(test_${name} ${sources})
    target_include_directories(test_${name} PRIVATE ${CMAKE_SOURCE_DIR}/libs ${CMAKE_SOURCE_DIR}/programs
                                                    ${CMAKE_SOURCE_DIR}/tools ${CMAKE_SOURCE_DIR}/tests)
    if(ARG_QT)
        house_moc(test_${name} "${sources}")
        target_link_libraries(test_${name} PRIVATE test_support_qt ${ARG_USES})
        target_precompile_headers(test_${name} REUSE_FROM test_support_qt)
    else()
        target_link_libraries(test_${name} PRIVATE test_support ${ARG_USES})
        target_precompile_headers(test_${name} REUSE_FROM test_support)
    endif()
    if(ARG_NEEDS)
        add_dependencies(test_${name} ${ARG_NEEDS})
    endif()
    # Only what hangs may reach these limits, however slow and busy the machine is.
    gtest_discover_tests(test_${name} TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 600
                         PROPERTIES TIMEOUT 1200 LABELS ${name})
endfunction()
