# libqxhttpget64.so, which fetches from web addresses. It lies beside libvexa.so and is loaded only when a host
# asks for it, so that the library itself does not link libcurl.
pkg_check_modules(CURL REQUIRED IMPORTED_TARGET libcurl>=7.85)
add_library(qxhttpget64 MODULE ${PROJECT_SOURCE_DIR}/src/platform/http/module/curl_module.cpp)
target_include_directories(qxhttpget64 PRIVATE ${PROJECT_SOURCE_DIR}/src)
target_link_libraries(qxhttpget64 PRIVATE PkgConfig::CURL)
add_dependencies(programs qxhttpget64)
