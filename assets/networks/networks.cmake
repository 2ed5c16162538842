# The folder models/ beside the programs: the key table, and the networks enciphered with it.

set(MODEL_KEYS "" CACHE FILEPATH "The key table of the models; without one the build draws new keys")

set(scripts ${CMAKE_CURRENT_LIST_DIR})
set(folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/models)
set(keys ${folder}/keys.json)
file(MAKE_DIRECTORY ${folder})

if(MODEL_KEYS)
    configure_file(${MODEL_KEYS} ${keys} COPYONLY)
else()
    add_custom_command(OUTPUT ${keys} COMMAND /usr/bin/python3 -B ${scripts}/cipher.py ${keys}
                       COMMENT "Drawing the keys of the models" VERBATIM)
endif()

fetched_folder(selfie_segmentation people)
fetched_folder(hands hands)
file(GLOB converter CONFIGURE_DEPENDS ${scripts}/*.py)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${scripts}/models.py)
execute_process(COMMAND /usr/bin/python3 -B ${scripts}/models.py --list OUTPUT_VARIABLE files
                COMMAND_ERROR_IS_FATAL ANY)
list(TRANSFORM files PREPEND ${folder}/)
add_custom_command(
    OUTPUT ${files}
    COMMAND /usr/bin/python3 -B ${scripts}/models.py ${people} ${hands} ${keys} ${folder}
    DEPENDS ${converter} ${scripts}/whiteboard/whiteboard.onnx ${keys}
    COMMENT "Converting and enciphering the networks" VERBATIM)
add_custom_target(models DEPENDS ${files})

foreach(name person hand)
    configure_file(/usr/share/common-licenses/Apache-2.0
                   ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/license/${name}_networks_license.txt COPYONLY)
endforeach()

# The photograph on which the setup program measures the blur.
configure_file(${scripts}/portrait.jpg ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Resources/test/bokeh_test.jpg COPYONLY)
