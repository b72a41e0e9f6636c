// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QString;
class SettingsObject;

/// What the launcher cannot choose alone, and asks the player at a start before its main window opens.
struct FirstQuestions
{
    /// Java is asked about again on a machine with another name, which is stored.
    static FirstQuestions find(SettingsObject& settings, const QString& hostName, bool isIconThemeValid,
                               bool canDownloadJava);

    bool any() const { return language || java || automaticJava || pasteService || iconTheme; }

    bool language = false;
    bool java = false;
    bool automaticJava = false; ///< whether the launcher may choose and download Java; never together with `java`
    bool pasteService = false;
    bool iconTheme = false;
};
