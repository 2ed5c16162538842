# What Debian doesn't have, and ./setup fetches with tools/fetch.

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/fetch)

function(fetched_folder name result)
    execute_process(COMMAND ${CMAKE_SOURCE_DIR}/tools/fetch --folder ${name} OUTPUT_VARIABLE folder
                    OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    if(NOT IS_DIRECTORY ${folder})
        message(FATAL_ERROR "${folder} is missing; run ./setup")
    endif()
    set(${result} ${folder} PARENT_SCOPE)
endfunction()

# Headers only: a program loads ONNX Runtime when it makes its first network, so that no other pays for it.
# ONNX_RUNTIME_LIBRARY is its path, absolute or from the program's folder.
add_library(onnxruntime_headers INTERFACE IMPORTED)
pkg_check_modules(ONNXRUNTIME QUIET libonnxruntime)
if(ONNXRUNTIME_FOUND)
    set(headers ${ONNXRUNTIME_INCLUDE_DIRS})
    set(library ${ONNXRUNTIME_LIBDIR}/libonnxruntime.so)
else()
    fetched_folder(onnxruntime package)
    set(headers ${package}/include)
    set(library libonnxruntime.so.1)
    set(programs ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
    configure_file(${package}/lib/libonnxruntime.so ${programs}/${library} COPYONLY)
    configure_file(${package}/LICENSE ${programs}/license/onnxruntime_license.txt COPYONLY)
    configure_file(${package}/ThirdPartyNotices.txt ${programs}/license/onnxruntime_third_parties.txt COPYONLY)
endif()
target_include_directories(onnxruntime_headers INTERFACE ${headers})
target_compile_definitions(onnxruntime_headers INTERFACE ORT_API_MANUAL_INIT ONNX_RUNTIME_LIBRARY="${library}")
