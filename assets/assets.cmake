# What the user interface needs and a script can make: drawn or cut out at build time, under the resource paths by which
# it is loaded.

set(assets ${CMAKE_SOURCE_DIR}/assets)
set(made ${CMAKE_BINARY_DIR}/assets)

add_custom_command(
    OUTPUT ${made}/qml/qml/custom/iconfont.ttf
    COMMAND ${CMAKE_COMMAND} -E make_directory ${made}/qml/qml/custom
    COMMAND /usr/bin/python3 ${assets}/icon_font.py ${assets}/icons.txt
            ${CMAKE_SOURCE_DIR}/programs/desktop/qml/singletons/KorIcon.qml ${made}/qml/qml/custom/iconfont.ttf
    DEPENDS ${assets}/icon_font.py ${assets}/icons.txt ${CMAKE_SOURCE_DIR}/programs/desktop/qml/singletons/KorIcon.qml
    COMMENT "Drawing the icon font" VERBATIM)

# One script a subject, each with the names of its pictures.
set(drawing ${assets}/pictures/drawing.py)
file(GLOB painters CONFIGURE_DEPENDS ${assets}/pictures/*.py)
set(resource_painter ${assets}/pictures/resources.py)
file(GLOB scenes CONFIGURE_DEPENDS ${assets}/pictures/scenes/*.py)
list(REMOVE_ITEM painters ${drawing} ${resource_painter})
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${painters})
foreach(painter IN LISTS painters)
    execute_process(COMMAND /usr/bin/python3 -B ${painter} --list OUTPUT_VARIABLE files COMMAND_ERROR_IS_FATAL ANY)
    list(TRANSFORM files PREPEND ${made}/image/)
    list(APPEND pictures ${files})
    get_filename_component(subject ${painter} NAME_WE)
    add_custom_command(
        OUTPUT ${files}
        COMMAND /usr/bin/python3 -B ${painter} ${made}/image
        DEPENDS ${painter} ${drawing} ${scenes} COMMENT "Drawing the pictures: ${subject}" VERBATIM)
endforeach()

# The virtual camera's backgrounds are files beside the program, because the service reads them too.
set(resources_folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Resources)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${resource_painter})
execute_process(COMMAND /usr/bin/python3 -B ${resource_painter} --list OUTPUT_VARIABLE files COMMAND_ERROR_IS_FATAL ANY)
list(TRANSFORM files PREPEND ${resources_folder}/)
add_custom_command(
    OUTPUT ${files}
    COMMAND /usr/bin/python3 -B ${resource_painter} ${resources_folder}
    DEPENDS ${resource_painter} ${drawing} ${scenes} COMMENT "Painting the virtual backgrounds" VERBATIM)
add_custom_target(backgrounds DEPENDS ${files})
add_dependencies(desktop backgrounds)

# The letters of every language that the program speaks, so that it needs no font of the PC's.
function(cut_font target source family scripts)
    set(font ${made}/font/${target})
    set(source /usr/share/fonts/${source})
    add_custom_command(
        OUTPUT ${font}
        COMMAND ${CMAKE_COMMAND} -E make_directory ${made}/font
        COMMAND /usr/bin/python3 ${assets}/cut_font.py ${source} ${family} ${scripts} ${font}
        DEPENDS ${assets}/cut_font.py ${source} COMMENT "Cutting out ${target}" VERBATIM)
    set(fonts ${fonts} ${font} PARENT_SCOPE)
endfunction()
foreach(weight Regular Bold)
    set(collection opentype/noto/NotoSansCJK-${weight}.ttc)
    cut_font(NotoSansCJKsc-${weight}.otf ${collection} "Noto Sans CJK SC" chinese+korean)
    cut_font(NotoSansCJKtc-${weight}.otf ${collection} "Noto Sans CJK TC" traditional-chinese)
    cut_font(NotoSansCJKjp-${weight}.otf ${collection} "Noto Sans CJK JP" japanese)
    cut_font(NotoSans-${weight}.ttf truetype/noto/NotoSans-${weight}.ttf "Noto Sans" latin)
    foreach(script Arabic Devanagari Thai)
        string(TOLOWER ${script} letters)
        cut_font(NotoSans${script}-${weight}.ttf truetype/noto/NotoSans${script}-${weight}.ttf
                 "Noto Sans ${script}" ${letters})
    endforeach()
endforeach()
foreach(font NotoSansCJKsc-Regular.otf NotoSans-Regular.ttf NotoSansArabic-Regular.ttf NotoSansDevanagari-Regular.ttf
             NotoSansThai-Regular.ttf)
    set(regular ${made}/font/${font})
    string(REPLACE Regular Medium medium ${regular})
    list(APPEND fonts ${medium})
    add_custom_command(
        OUTPUT ${medium}
        COMMAND /usr/bin/python3 ${assets}/medium_font.py ${regular} ${medium}
        DEPENDS ${assets}/medium_font.py ${regular} COMMENT "Making the medium weight" VERBATIM)
endforeach()

# As a binary object this comes in within seconds; as C++ text it would take a minute.
foreach(file qml/qml/custom/iconfont.ttf ${pictures} ${fonts})
    string(REPLACE "${made}/" "" file ${file})
    string(APPEND drawn "<file>${file}</file>\n")
endforeach()
file(CONFIGURE OUTPUT ${made}/drawn.qrc CONTENT "<RCC><qresource prefix=\"/\">\n${drawn}</qresource></RCC>\n" @ONLY)
# Uncompressed, so that the fonts are used where they lie.
qt_add_big_resources(drawn_object ${made}/drawn.qrc OPTIONS --no-compress)
add_custom_target(drawn DEPENDS ${drawn_object})
add_dependencies(desktop drawn)
target_link_libraries(desktop INTERFACE ${drawn_object})

# The fonts for texts over the picture lie beside the program too: the editor measures with them, the service draws.
# Some of their names can't be an output, so a stamp stands for them all.
add_custom_command(
    OUTPUT ${made}/overlay_fonts.stamp
    COMMAND /usr/bin/python3 -B ${assets}/overlay_fonts.py ${assets}/overlay_fonts.txt ${resources_folder}/font
            ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/license/fonts
    COMMAND ${CMAKE_COMMAND} -E touch ${made}/overlay_fonts.stamp
    DEPENDS ${assets}/overlay_fonts.py ${assets}/cut_font.py ${assets}/overlay_fonts.txt ${assets}/font_packages.txt
    COMMENT "Making the overlay fonts" VERBATIM)
add_custom_target(overlay_fonts DEPENDS ${made}/overlay_fonts.stamp)

# The thumbnails of the camera's colour filters lie beside the program.
set(paint_filters ${CMAKE_COMMAND} -E env PYTHONPATH=${assets}/pictures /usr/bin/python3 -B ${assets}/filter_thumbnails.py)
set(filter_folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Resources/filter)
execute_process(COMMAND ${paint_filters} --list OUTPUT_VARIABLE files COMMAND_ERROR_IS_FATAL ANY)
list(TRANSFORM files PREPEND ${filter_folder}/)
add_custom_command(
    OUTPUT ${files}
    COMMAND ${paint_filters} ${filter_folder}
    DEPENDS ${assets}/filter_thumbnails.py ${drawing} COMMENT "Drawing the filters' thumbnails" VERBATIM)
add_custom_target(filter_thumbnails DEPENDS ${files})
add_dependencies(desktop filter_thumbnails)

# What lies beside the program, as in the installed product.
foreach(folder translations license)
    file(GLOB files CONFIGURE_DEPENDS ${assets}/${folder}/*)
    foreach(file IN LISTS files)
        get_filename_component(name ${file} NAME)
        configure_file(${file} ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${folder}/${name} COPYONLY)
    endforeach()
endforeach()
configure_file(${assets}/services.ini ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/services.ini COPYONLY)
