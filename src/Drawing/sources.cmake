# The tessellator for polygons whose corners have colours of their own.
pkg_check_modules(GLU REQUIRED IMPORTED_TARGET glu)
target_link_libraries(${floor} PRIVATE PkgConfig::GLU)
# Reads PDF documents.
find_package(Qt6 6.4 REQUIRED COMPONENTS Pdf)
target_link_libraries(${floor} PRIVATE Qt6::Pdf)
# Drivers for graphics in space, without a window.
pkg_check_modules(GL REQUIRED IMPORTED_TARGET egl opengl)
target_link_libraries(${floor} PRIVATE PkgConfig::GL)
