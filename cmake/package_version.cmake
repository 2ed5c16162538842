# Read by CPack when it packs: with the commit's date in its version, apt puts a later package in the place of an earlier.
execute_process(COMMAND ${CMAKE_COMMAND} -E env TZ=UTC git log -1 --format=%cd --date=format-local:%Y%m%d%H%M%S
                WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR} OUTPUT_VARIABLE date OUTPUT_STRIP_TRAILING_WHITESPACE
                ERROR_QUIET)
if(date)
    string(APPEND CPACK_PACKAGE_VERSION "+${date}")
endif()
