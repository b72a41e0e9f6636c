# Called with SOURCE, the folder src/, and LAYERS, a file with a line "target|folder|links" for each folder.

cmake_minimum_required(VERSION 3.25)

file(STRINGS ${LAYERS} lines)
set(targets "")
foreach(line IN LISTS lines)
    string(REPLACE "|" ";" fields "${line}")
    list(GET fields 0 target)
    list(GET fields 1 folder_${target})
    list(GET fields 2 links)
    string(REPLACE " " ";" links_${target} "${links}")
    list(APPEND targets ${target})
endforeach()

# What a folder links brings along what that one links in turn.
function(reachable target out)
    set(open ${target})
    set(seen "")
    while(open)
        list(POP_FRONT open next)
        if(next IN_LIST targets AND NOT next IN_LIST seen)
            list(APPEND seen ${next})
            list(APPEND open ${links_${next}})
        endif()
    endwhile()
    set(${out} ${seen} PARENT_SCOPE)
endfunction()

# What only one file may use, as all others go through it.
set(pieces
    "#include <QDesktopServices>|core/DesktopServices.cpp"
    "#include <QDialog>|ui/common/Dialog.h"
    "#include <QFileDialog>|ui/common/FileDialogs.cpp"
    "#include <QMessageBox>|ui/common/CustomMessageBox.h"
    "#include <QTextBrowser>|ui/common/TextBrowser.h"
    "<property name=.openExternalLinks.>|ui/common/LabelLinks.cpp"
)

set(faults "")
file(GLOB_RECURSE sources RELATIVE ${SOURCE} ${SOURCE}/*.h ${SOURCE}/*.cpp ${SOURCE}/*.ui)
foreach(piece IN LISTS pieces)
    string(REPLACE "|" ";" piece "${piece}")
    list(GET piece 0 pattern)
    list(GET piece 1 owner)
    foreach(source IN LISTS sources)
        file(STRINGS ${SOURCE}/${source} uses REGEX "^ *${pattern}")
        if(uses AND NOT source STREQUAL owner)
            string(APPEND faults "${source} has ${uses}, which only ${owner} may have\n")
        endif()
    endforeach()
endforeach()

foreach(target IN LISTS targets)
    reachable(${target} allowed)
    set(folders "")
    foreach(other IN LISTS allowed)
        list(APPEND folders ${folder_${other}})
    endforeach()
    file(GLOB sources ${SOURCE}/${folder_${target}}/*.h ${SOURCE}/${folder_${target}}/*.cpp)
    foreach(source IN LISTS sources)
        file(STRINGS ${source} includes REGEX "^#include \"[^\"]*/[^\"]*\"")
        foreach(include IN LISTS includes)
            string(REGEX REPLACE "^#include \"([^\"]*)/[^/\"]*\".*" "\\1" used "${include}")
            if(NOT used IN_LIST folders)
                file(RELATIVE_PATH name ${SOURCE} ${source})
                string(APPEND faults "${name} uses ${used}/, which ${folder_${target}}/ does not link\n")
            endif()
        endforeach()
    endforeach()
endforeach()

if(faults)
    message(FATAL_ERROR "${faults}")
endif()
