# What `cmake --install build --prefix FOLDER` lays down: the product alone. Its programs lie in one folder as they do in
# the build, since they find each other and their files there; a command and a desktop entry lead to it.

set(built ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
set(product lib/OstrelZeruzezera)

# Stripped, they are a third as large and name no folder of the machine that built them. Crash dumps are read with the
# programs of the build.
install(CODE "set(CMAKE_INSTALL_DO_STRIP ON)")
set(product_programs OstrelZeruzezera VcamService VcamFeeder VcamClient InstallVcam regsvr32 crashpad_handler
                     UsbDriverSetup UsbDriverCli)
foreach(program IN LISTS product_programs)
    install(TARGETS ${program} DESTINATION ${product}/$<PATH:RELATIVE_PATH,$<TARGET_FILE_DIR:${program}>,${built}>)
endforeach()
install(DIRECTORY ${built}/Resources ${built}/models ${built}/translations ${built}/license DESTINATION ${product})
install(FILES ${built}/services.ini DESTINATION ${product})
if(NOT ONNXRUNTIME_FOUND)
    install(FILES ${built}/libonnxruntime.so.1 DESTINATION ${product})
endif()

set(made ${CMAKE_BINARY_DIR}/install)
configure_file(assets/OstrelZeruzezera.desktop ${made}/OstrelZeruzezera.desktop @ONLY)
install(FILES ${made}/OstrelZeruzezera.desktop DESTINATION share/applications)
file(CREATE_LINK ../${product}/OstrelZeruzezera ${made}/OstrelZeruzezera SYMBOLIC)
install(FILES ${made}/OstrelZeruzezera DESTINATION bin)
install(FILES ${CMAKE_BINARY_DIR}/assets/image/appIcon DESTINATION share/icons/hicolor/256x256/apps
        RENAME OstrelZeruzezera.png)
# GNOME finds the program for a sign-in address in this index only.
install(CODE "execute_process(COMMAND update-desktop-database \${CMAKE_INSTALL_PREFIX}/share/applications ERROR_QUIET)")
