# Makes the desktop know the program: an entry among the applications, the types of its files, and how a document that
# is opened in the file manager reaches the program that runs.
#   cmake -DPROGRAM=… -DSHARE=… -P DesktopEntry.cmake     writes below SHARE, which is PREFIX/share when it is installed
cmake_minimum_required(VERSION 3.21)
if(NOT PROGRAM)
    set(PROGRAM "${CMAKE_INSTALL_PREFIX}/bin/quorvelline")
    set(SHARE "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share")
endif()

# As a quoted word, in a text where a backslash begins a sign. In entries of applications a percent sign is one, too.
set(quoted "${PROGRAM}")
foreach(sign "\\" "\"" "`" "$")
    string(REPLACE "${sign}" "\\${sign}" quoted "${quoted}")
endforeach()
string(REPLACE "\\" "\\\\" quoted "\"${quoted}\"")
string(REPLACE "%" "%%" quoted_for_entry "${quoted}")

set(name org.quorvelline.FrontEnd)
foreach(place applications/${name}.desktop dbus-1/services/${name}.service mime/packages/quorvelline.xml
              icons/hicolor/scalable/apps/${name}.svg)
    get_filename_component(file ${place} NAME)
    file(READ "${CMAKE_CURRENT_LIST_DIR}/../resources/Desktop/${file}" text)
    if(file MATCHES "desktop$")
        string(REPLACE "@PROGRAM@" "${quoted_for_entry}" text "${text}")
    else()
        string(REPLACE "@PROGRAM@" "${quoted}" text "${text}")
    endif()
    file(WRITE "${SHARE}/${place}" "${text}")
endforeach()

# What is packed for other machines is made known there.
if("$ENV{DESTDIR}" STREQUAL "")
    foreach(updated mime=shared-mime-info applications=desktop-file-utils)
        string(REGEX MATCH "(.*)=(.*)" updated ${updated})
        string(REPLACE applications desktop tool update-${CMAKE_MATCH_1}-database)
        execute_process(COMMAND ${tool} "${SHARE}/${CMAKE_MATCH_1}" RESULT_VARIABLE result)
        if(NOT result EQUAL 0)
            message("${tool} is missing: without the package ${CMAKE_MATCH_2} many desktops don't find the program.")
        endif()
    endforeach()
endif()
