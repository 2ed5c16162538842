# What ./package packs: the product alone. Its programs lie in one folder as they do in the build, since they find each
# other and their files there; a command and a desktop entry lead to it.

set(built ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
# For libraries right in lib/NAME, CPack would add a script that outlasts the package's removal.
set(product lib/Korvel/OstrelZeruzezera)
set(package_name ostrelzeruzezera)

# Stripped, they are a third as large and name no folder of the machine that built them. Crash dumps are read with the
# programs of the build.
install(CODE "set(CMAKE_INSTALL_DO_STRIP ON)")
set(product_programs OstrelZeruzezera VcamService VcamFeeder VcamClient InstallVcam regsvr32 crashpad_handler
                     UsbDriverSetup UsbDriverCli)
add_custom_target(product DEPENDS ${product_programs})
foreach(program IN LISTS product_programs)
    install(TARGETS ${program} DESTINATION ${product}/$<PATH:RELATIVE_PATH,$<TARGET_FILE_DIR:${program}>,${built}>)
endforeach()
install(DIRECTORY ${built}/Resources ${built}/models ${built}/translations ${built}/license DESTINATION ${product})
install(FILES ${built}/services.ini DESTINATION ${product})
if(NOT ONNXRUNTIME_FOUND)
    install(FILES ${built}/libonnxruntime.so.1 DESTINATION ${product})
endif()

# What the system looks for, where Debian 12 has it: some of it not below /usr.
set(files ${CMAKE_SOURCE_DIR}/assets/package)
set(made ${CMAKE_BINARY_DIR}/install)
file(REMOVE_RECURSE ${made})  # It may hold files whose sources are gone.
file(GLOB_RECURSE names CONFIGURE_DEPENDS RELATIVE ${files} ${files}/usr/* ${files}/lib/*)
foreach(name IN LISTS names)
    configure_file(${files}/${name} ${made}/${name} @ONLY)
endforeach()
file(MAKE_DIRECTORY ${made}/usr/bin)
file(CREATE_LINK ../${product}/OstrelZeruzezera ${made}/usr/bin/OstrelZeruzezera SYMBOLIC)
# Loads the virtual camera's driver at each start. In modules-load.d, one that Secure Boot refuses would fail each time.
set(units ${made}/lib/systemd/system)
file(MAKE_DIRECTORY ${units}/sysinit.target.wants)
file(CREATE_LINK ../modprobe@.service ${units}/sysinit.target.wants/modprobe@v4l2loopback.service SYMBOLIC)
install(DIRECTORY ${made}/usr ${made}/lib DESTINATION ..)
install(FILES ${CMAKE_BINARY_DIR}/assets/image/appIcon DESTINATION share/icons/hicolor/256x256/apps
        RENAME OstrelZeruzezera.png)

# What Debian asks of a package
set(documents share/doc/${package_name})
set(licenses ${CMAKE_SOURCE_DIR}/assets/license)
file(READ ${licenses}/LegalNotice.txt notice)
file(READ ${licenses}/open_source_notice.txt others)
file(CONFIGURE OUTPUT ${made}/copyright @ONLY CONTENT
     "${notice}\n${others}\nThose of GNU also lie in /usr/share/common-licenses: GPL-2, GPL-3, LGPL-2.1 and LGPL-3.\n")
execute_process(COMMAND gzip -9nc ${files}/changelog OUTPUT_FILE ${made}/changelog.gz COMMAND_ERROR_IS_FATAL ANY)
install(FILES ${made}/copyright ${made}/changelog.gz DESTINATION ${documents})

# What ./setup installs also says whose licences the package needs, since it has their fonts and headers in it.
file(READ ${CMAKE_SOURCE_DIR}/packages.txt packages)
string(REGEX MATCHALL "fonts-[a-z0-9-]+" fonts "${packages}")
foreach(name IN LISTS fonts ITEMS nlohmann-json3-dev)
    configure_file(/usr/share/doc/${name}/copyright ${built}/license/packages/${name}.txt COPYONLY)
endforeach()

# The libraries that the programs are linked with are found by themselves. What they load by name is a paragraph of that
# list.
string(REGEX MATCH "# Loaded by name[^\n]*\n(([^\n]+\n)+)" paragraph "${packages}")
string(STRIP "${CMAKE_MATCH_1}" loaded)
string(REGEX REPLACE "[ \n]+" ", " loaded "${loaded}")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/packages.txt ${files}/changelog)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME ${package_name})
set(CPACK_PROJECT_CONFIG_FILE ${CMAKE_SOURCE_DIR}/cmake/package_version.cmake)
set(CPACK_PACKAGE_CONTACT "Korvel <support@korvel.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "companion of a family of AI webcams")
set(CPACK_PACKAGE_DESCRIPTION "It turns and zooms the cameras, lets them follow people, and
shows and records their picture. As a virtual camera it puts the picture into
video calls, with blur, backgrounds, beauty and overlays.")
set(CPACK_DEBIAN_FILE_NAME ${package_name}.deb)
set(CPACK_DEBIAN_PACKAGE_SECTION video)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${built})
set(CPACK_DEBIAN_PACKAGE_DEPENDS ${loaded})
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "v4l2loopback-dkms, linux-headers-amd64")  # The virtual camera's driver
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA ${files}/control/postinst ${files}/control/triggers)
set(CPACK_DEBIAN_PACKAGE_CONTROL_STRICT_PERMISSION ON)
set(CPACK_INSTALL_DEFAULT_DIRECTORY_PERMISSIONS
    OWNER_READ OWNER_WRITE OWNER_EXECUTE GROUP_READ GROUP_EXECUTE WORLD_READ WORLD_EXECUTE)
set(CPACK_VERBATIM_VARIABLES ON)
include(CPack)
