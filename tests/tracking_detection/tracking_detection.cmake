set(folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/test_tracking_detection_files)
add_custom_command(
    OUTPUT ${folder}/pets.onnx
    COMMAND ${CMAKE_COMMAND} -E env PYTHONPATH=${CMAKE_SOURCE_DIR}/assets/networks
            /usr/bin/python3 -B ${CMAKE_CURRENT_LIST_DIR}/planted_models.py ${folder}
    DEPENDS ${CMAKE_CURRENT_LIST_DIR}/planted_models.py COMMENT "Writing the tests' detectors" VERBATIM)
add_custom_target(planted_models DEPENDS ${folder}/pets.onnx)

house_test(tracking_detection USES tracking opencv_imgcodecs opencv_imgproc NEEDS planted_models tracklab)
