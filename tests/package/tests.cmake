# The library as a user gets it: installed, found, and with headers that tell the truth.
foreach(check headers_match_exports installed_library_links examples_run current_directory_is_not_searched)
    add_test(NAME package.${check}
        COMMAND ${CMAKE_CURRENT_LIST_DIR}/${check}.sh ${PROJECT_SOURCE_DIR} ${PROJECT_BINARY_DIR})
endforeach()
