# Questions are answered by clicks on their buttons.
find_package(Qt6 6.4 REQUIRED COMPONENTS Test Widgets)
target_link_libraries(${folder}-tests PRIVATE Qt6::Test Qt6::Widgets)
