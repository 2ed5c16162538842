# What test_vision loads: small networks, and two libraries in the place of TensorRT's. Those only lead back into the
# test program, where the stand-in is.
test_networks(vision tiny_models)

set(stand_ins tensorrt_rtx_1_1 tensorrt_onnxparser_rtx_1_1)
foreach(library IN LISTS stand_ins)
    add_library(${library} MODULE support/tensorrt/entry_points.cpp)
    target_include_directories(${library} PRIVATE ${CMAKE_SOURCE_DIR}/libs ${CMAKE_SOURCE_DIR}/tests)
    set_target_properties(${library} PROPERTIES LIBRARY_OUTPUT_DIRECTORY
                                                ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/test_vision_files)
endforeach()

house_test(vision USES vision opencv_imgcodecs opencv_imgproc OpenSSL::Crypto onnxruntime_headers
           NEEDS tiny_models ${stand_ins})
set_target_properties(test_vision PROPERTIES ENABLE_EXPORTS ON)
