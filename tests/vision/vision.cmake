# What test_vision loads: small networks, and two libraries in the place of TensorRT's. Those only lead back into the
# test program, where the stand-in is.
set(folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/test_vision_files)
add_custom_command(
    OUTPUT ${folder}/sum.onnx
    COMMAND /usr/bin/python3 -B ${CMAKE_CURRENT_LIST_DIR}/tiny_models.py ${folder}
    DEPENDS ${CMAKE_CURRENT_LIST_DIR}/tiny_models.py COMMENT "Writing the tests' networks" VERBATIM)
add_custom_target(tiny_models DEPENDS ${folder}/sum.onnx)

set(stand_ins tensorrt_rtx_1_1 tensorrt_onnxparser_rtx_1_1)
foreach(library IN LISTS stand_ins)
    add_library(${library} MODULE support/tensorrt/entry_points.cpp)
    target_include_directories(${library} PRIVATE ${CMAKE_SOURCE_DIR}/libs ${CMAKE_SOURCE_DIR}/tests)
    set_target_properties(${library} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${folder})
endforeach()

house_test(vision USES vision opencv_imgcodecs opencv_imgproc OpenSSL::Crypto onnxruntime_headers
           NEEDS tiny_models ${stand_ins})
set_target_properties(test_vision PROPERTIES ENABLE_EXPORTS ON)
