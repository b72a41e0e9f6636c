# Called with SOURCE, the folder src/.

cmake_minimum_required(VERSION 3.25)

# Classes of Qt, each with the only file that may create it, derive from it or call its functions. Others use that file.
set(classes
    "QDesktopServices|core/DesktopServices"
    "QDialog|ui/common/Dialog"
    "QFileDialog|ui/common/FileDialogs"
    "QInputDialog|ui/common/InputDialogs"
    "QMessageBox|ui/common/CustomMessageBox"
    "QNetworkAccessManager|net/NetworkManager"
    "QSettings|core/INIFile"
    "QTextBrowser|ui/common/TextBrowser"
    "QTextEdit|ui/common/TextBrowser"
)
set(static_functions "about|critical|get|information|openUrl|question|save|warning")
set(external_links "setOpenExternalLinks.true|name=.openExternalLinks")

# From a path, Qt also reads SVG drawings, which can show other files. This is only allowed for compiled-in pictures.
set(path "[^;(&: ]*([Pp]ath|[Ff]ile)")
set(picture_from_path "Q(Icon|Image|Movie|Pixmap)( [A-Za-z_]+)?\\(${path}|QImageReader( [A-Za-z_]+)?\\([^&]|\\.load\\(${path}")

set(faults "")
file(GLOB_RECURSE sources RELATIVE ${SOURCE} ${SOURCE}/*.h ${SOURCE}/*.cpp ${SOURCE}/*.ui)
foreach(source IN LISTS sources)
    string(REGEX REPLACE "\\.[a-z]+$" "" own "${source}")
    file(READ ${SOURCE}/${source} text)
    if(text MATCHES "${external_links}")
        string(APPEND faults "${source} opens links of every kind, use enableLinks() of ui/common/LabelLinks.h\n")
    endif()
    if(text MATCHES "${picture_from_path}" AND NOT own STREQUAL "core/ForeignPicture")
        string(APPEND faults "${source} reads a picture with '${CMAKE_MATCH_0}', use core/ForeignPicture.h\n")
    endif()
    foreach(entry IN LISTS classes)
        string(REGEX MATCH "^[^|]+" class "${entry}")
        string(REGEX MATCH "[^|]+$" owner "${entry}")
        if(text MATCHES "${class}" AND NOT own STREQUAL owner AND (
            text MATCHES "(new|public) +${class}[^A-Za-z]"
            OR text MATCHES "make_(unique|shared)<${class}>"
            OR text MATCHES "[^A-Za-z]${class} +[A-Za-z0-9_]+[({;]"
            OR text MATCHES "${class}::(${static_functions})[A-Za-z]*\\("
            OR (class STREQUAL QTextBrowser AND text MATCHES "<widget class=.QTextBrowser")))
            string(APPEND faults "${source} uses ${class}, which only ${owner} may\n")
        endif()
    endforeach()
endforeach()

if(faults)
    message(FATAL_ERROR "${faults}")
endif()
