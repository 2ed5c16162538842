# One test program for one boot, so CTest runs it whole.
add_executable(test_guest support/guest.cpp guest/real_drivers_test.cpp)
target_include_directories(test_guest PRIVATE ${CMAKE_SOURCE_DIR}/libs ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(test_guest PRIVATE test_support vcam)
target_precompile_headers(test_guest REUSE_FROM test_support)
set_source_files_properties(support/guest.cpp PROPERTIES COMPILE_DEFINITIONS GUEST_SCRIPTS="${CMAKE_CURRENT_LIST_DIR}")
add_dependencies(test_guest camsim camctl vcamctl InstallVcam)
add_test(NAME guest.RealDrivers COMMAND test_guest)
set_tests_properties(guest.RealDrivers PROPERTIES TIMEOUT 3600 PROCESSORS 4 COST 1000 LABELS guest)
