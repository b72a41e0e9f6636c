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

# Sets `out` to the target and all that it links, directly or indirectly.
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

# Classes of Qt, each with the only file that may create it, derive from it or call its functions. Others use that file.
set(pieces
    "QDesktopServices|core/DesktopServices"
    "QDialog|ui/common/Dialog"
    "QFileDialog|ui/common/FileDialogs"
    "QInputDialog|ui/common/InputDialogs"
    "QMessageBox|ui/common/CustomMessageBox"
    "QSettings|core/INIFile"
    "QTextBrowser|ui/common/TextBrowser"
    "QTextEdit|ui/common/TextBrowser"
)
set(questions "about|critical|get|information|openUrl|question|save|warning")
set(links "setOpenExternalLinks.true|name=.openExternalLinks")

# From a path, Qt also reads SVG drawings, which can show other files. This is only allowed for compiled-in pictures.
set(path "[^;(&: ]*([Pp]ath|[Ff]ile)")
set(pictures "Q(Icon|Image|Movie|Pixmap)( [A-Za-z_]+)?\\(${path}|QImageReader( [A-Za-z_]+)?\\([^&]|\\.load\\(${path}")

set(faults "")
file(GLOB_RECURSE sources RELATIVE ${SOURCE} ${SOURCE}/*.h ${SOURCE}/*.cpp ${SOURCE}/*.ui)
foreach(source IN LISTS sources)
    string(REGEX REPLACE "\\.[a-z]+$" "" own "${source}")
    file(READ ${SOURCE}/${source} text)
    if(text MATCHES "${links}")
        string(APPEND faults "${source} opens links of every kind, use openLinksOf() of ui/common/LabelLinks.h\n")
    endif()
    if(text MATCHES "${pictures}" AND NOT own STREQUAL "core/ForeignPicture")
        string(APPEND faults "${source} reads a picture with '${CMAKE_MATCH_0}', use core/ForeignPicture.h\n")
    endif()
    foreach(piece IN LISTS pieces)
        string(REGEX MATCH "^[^|]+" class "${piece}")
        string(REGEX MATCH "[^|]+$" owner "${piece}")
        if(text MATCHES "${class}" AND NOT own STREQUAL owner AND (
            text MATCHES "(new|public) +${class}[^A-Za-z]"
            OR text MATCHES "make_(unique|shared)<${class}>"
            OR text MATCHES "[^A-Za-z]${class} +[A-Za-z0-9_]+[({;]"
            OR text MATCHES "${class}::(${questions})[A-Za-z]*\\("
            OR (class STREQUAL QTextBrowser AND text MATCHES "<widget class=.QTextBrowser")))
            string(APPEND faults "${source} uses ${class}, which only ${owner} may\n")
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
