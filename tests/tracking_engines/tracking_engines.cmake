set(folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/test_tracking_engines_files)
add_custom_command(
    OUTPUT ${folder}/reid.onnx
    COMMAND /usr/bin/python3 -B ${CMAKE_CURRENT_LIST_DIR}/tiny_engines.py ${folder}
    DEPENDS ${CMAKE_CURRENT_LIST_DIR}/tiny_engines.py COMMENT "Writing the networks for faces and poses" VERBATIM)
add_custom_target(tiny_engines DEPENDS ${folder}/reid.onnx)

house_test(tracking_engines USES tracking opencv_imgcodecs opencv_imgproc NEEDS tiny_engines)
