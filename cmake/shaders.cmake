find_program(GLSLC glslc REQUIRED)

# house_shaders(TARGET [HEADER name] NAMESPACE namespace SHADERS name "file [-DMACRO...]" ...)
#
# Compiles GLSL compute shaders to SPIR-V at build time. The target's sources include "TARGET_shaders.h", which holds
# each shader as `inline constexpr std::uint32_t name[]` in the namespace. One file may give several shaders, with other
# macros for each, and may #include files beside it. Files are found from the folder of the list that calls this.
# A second set of shaders in one target needs a HEADER of its own.
function(house_shaders target)
    cmake_parse_arguments(ARG "" "HEADER;NAMESPACE" "SHADERS" ${ARGN})
    if(NOT ARG_HEADER)
        set(ARG_HEADER ${target}_shaders.h)
    endif()
    set(folder ${CMAKE_CURRENT_BINARY_DIR}/${target}_shaders)
    set(arrays "")
    while(ARG_SHADERS)
        list(POP_FRONT ARG_SHADERS name macros)
        separate_arguments(macros)
        list(POP_FRONT macros file)
        set(words ${folder}/${name}.inc)
        add_custom_command(OUTPUT ${words}
            COMMAND ${GLSLC} -O -Werror --target-env=vulkan1.0 -mfmt=num ${macros} -MD -MF ${words}.d -o ${words}
                    ${CMAKE_CURRENT_LIST_DIR}/${file}
            DEPENDS ${CMAKE_CURRENT_LIST_DIR}/${file} DEPFILE ${words}.d COMMENT "Compiling shader ${name}" VERBATIM)
        target_sources(${target} PRIVATE ${words})
        string(APPEND arrays "inline constexpr std::uint32_t ${name}[] = {\n#include \"${name}.inc\"\n};\n")
    endwhile()
    file(CONFIGURE OUTPUT ${folder}/${ARG_HEADER} @ONLY CONTENT
         "#pragma once\n\n#include <cstdint>\n\nnamespace @ARG_NAMESPACE@ {\n@arrays@}\n")
    target_include_directories(${target} PUBLIC ${folder})
endfunction()
