# What the user interface needs and a script can make: drawn or cut out at build time, under the resource paths by which
# it is loaded.

set(assets ${CMAKE_SOURCE_DIR}/assets)
set(made ${CMAKE_BINARY_DIR}/assets)

add_custom_command(
    OUTPUT ${made}/qml/qml/custom/iconfont.ttf
    COMMAND ${CMAKE_COMMAND} -E make_directory ${made}/qml/qml/custom
    COMMAND /usr/bin/python3 ${assets}/icon_font.py ${assets}/icons.txt
            ${CMAKE_SOURCE_DIR}/programs/desktop/qml/qml/custom/KorIcon.qml ${made}/qml/qml/custom/iconfont.ttf
    DEPENDS ${assets}/icon_font.py ${assets}/icons.txt ${CMAKE_SOURCE_DIR}/programs/desktop/qml/qml/custom/KorIcon.qml
    COMMENT "Drawing the icon font" VERBATIM)

qt_add_resources(desktop drawn PREFIX "/" BASE ${made} FILES ${made}/qml/qml/custom/iconfont.ttf)
