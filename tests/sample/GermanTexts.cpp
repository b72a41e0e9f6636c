// SPDX-License-Identifier: GPL-3.0-or-later
#include "sample/GermanTexts.h"

// Maps English texts of the settings window to German ones, in a table that is built anew for each
// call. A key has to equal the English text exactly, with its colon and its "&", or the lookup
// finds nothing. The "&" marks the letter for the keyboard, and the translation puts it before a
// letter of its own: "&Cancel" has C, "&Abbrechen" has A.
QMap<QByteArray, QString> germanTexts()
{
    // Each English text can have one translation, wherever it is shown, as the map holds one value
    // for each key. The groups below are just for the reader, since QMap sorts by key.
    return {
        // The window
        {"Settings", "Einstellungen"},
        {"General", "Allgemein"},
        {"Language", "Sprache"},
        {"Appearance", "Aussehen"},
        {"Accounts", "Konten"},
        {"Services", "Dienste"},
        {"Tools", "Werkzeuge"},
        {"&OK", "&OK"},
        {"&Cancel", "&Abbrechen"},
        {"Help", "Hilfe"},

        // Language
        {"Completeness", "Vollständigkeit"},
        {"The native language name.", "Wie die Sprache sich selbst nennt."},
        {"Use system regional standards", "Zahlen und Zeiten wie im übrigen System schreiben"},

        // General
        {"User Interface", "Bedienung"},
        {"Instance Sorting", "Reihenfolge der Instanzen"},
        {"By &name", "Nach &Namen"},
        {"&By last launched", "Nach dem letzten &Start"},
        {"Instance Renaming", "Umbenennen von Instanzen"},
        {"Ask what to do", "Jedes Mal fragen"},
        {"Always rename the folder", "Ordner immer umbenennen"},
        {"Never rename the folder", "Ordner nie umbenennen"},
        {"&Replace toolbar with menubar", "&Menüleiste statt Werkzeugleiste"},
        {"Folders", "Ordner"},
        {"I&nstances:", "I&nstanzen:"},
        {"Browse", "Durchsuchen"},
        {"Console", "Konsole"},

        // Appearance
        {"&Icons:", "&Symbole:"},
        {"View icon themes folder.", "Zeigt den Ordner mit Symbolen."},
        {"&Cat Pack:", "&Katze:"},
        {"View cat packs folder.", "Zeigt den Ordner mit Katzen."},
        {"Open Folder", "Ordner öffnen"},
        {"Reload All", "Alle neu laden"},
        {"Console Font:", "Schrift der Konsole:"},
        {"Cat Opacity", "Deckkraft der Katze"},
        {"Transparent", "Durchsichtig"},
        {"Opaque", "Deckend"},
        {"Cat Scaling", "Größe der Katze"},
        {"Fit", "Einpassen"},
        {"Fill", "Ausfüllen"},
        {"Stretch", "Strecken"},
        {"Preview", "Vorschau"},
    };
}
