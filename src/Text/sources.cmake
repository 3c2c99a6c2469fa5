# Spelling and hyphenation.
pkg_check_modules(HUNSPELL REQUIRED IMPORTED_TARGET hunspell)
find_library(HYPHEN hyphen REQUIRED)
target_link_libraries(${floor} PRIVATE PkgConfig::HUNSPELL ${HYPHEN})
