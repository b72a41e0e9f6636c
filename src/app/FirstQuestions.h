// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QString;
class SettingsObject;

/// The settings for which the launcher has to ask the player before the main window opens.
struct FirstQuestions
{
    /// Asks for Java again on a machine with another name, and stores that name.
    static FirstQuestions find(SettingsObject& settings, const QString& hostName, bool isIconThemeValid,
                               bool canDownloadJava);

    bool any() const { return language || java || automaticJava || pasteService || iconTheme; }

    bool language = false;
    bool java = false;
    bool automaticJava = false; ///< whether the launcher may choose and download Java; never together with `java`
    bool pasteService = false;
    bool iconTheme = false;
};
