# The toolkit and the font libraries serve this floor alone: no other target sees their headers.
find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets PrintSupport)
pkg_check_modules(FONTCONFIG REQUIRED IMPORTED_TARGET fontconfig)
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
target_link_libraries(${floor} PRIVATE
    Qt6::Widgets Qt6::PrintSupport PkgConfig::FONTCONFIG PkgConfig::HARFBUZZ)
target_compile_definitions(${floor} PRIVATE QT_NO_KEYWORDS QT_NO_CAST_FROM_ASCII)
