# An area is a folder of sources and the library made of them. Include paths start at src.
#
#     add_area(nav FOLDER engine/nav LINKS core Recast Detour)
#
# WITHOUT leaves out files whose path fits the expression. New files are found by themselves.
function(add_area name)
    cmake_parse_arguments(area "" "FOLDER;WITHOUT;ONLY" "LINKS;PRIVATE" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${area_FOLDER}/*.cpp)
    if(area_WITHOUT)
        list(FILTER sources EXCLUDE REGEX ${area_WITHOUT})
    endif()
    if(area_ONLY)
        list(FILTER sources INCLUDE REGEX ${area_ONLY})
    endif()
    if(NOT sources)
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${area_LINKS})
        return()
    endif()
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${area_LINKS} PRIVATE ${area_PRIVATE})
    share_headers(${name})
endfunction()

# The common standard headers are read once for all.
function(share_headers name)
    if(name STREQUAL core)
        target_precompile_headers(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/Common.h)
    else()
        target_precompile_headers(${name} REUSE_FROM core)
    endif()
endfunction()

# The tests of an area: one program of all files in tests/FOLDER, run by ctest.
#
#     add_area_tests(nav LINKS nav)
function(add_area_tests folder)
    cmake_parse_arguments(tests "" "" "LINKS;ARGUMENTS" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
    string(REPLACE "/" "-" name ${folder})
    add_executable(${name}-tests ${sources} ${CMAKE_SOURCE_DIR}/tests/Main.cpp)
    target_include_directories(${name}-tests PRIVATE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name}-tests PRIVATE ${tests_LINKS})
    target_compile_definitions(${name}-tests PRIVATE SHARE="${share}" SOURCES="${CMAKE_SOURCE_DIR}")
    add_test(NAME ${name} COMMAND ${name}-tests)
endfunction()
