// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/FirstQuestions.h"

#include "core/FileSystem.h"
#include "core/SettingsObject.h"

namespace {

// Works out from the stored settings which questions are still open at the start. A new host name
// is stored as soon as it is seen, so it raises the Java question only once. After that, the
// question returns only if the Java path leads to no executable.
bool shouldAskForJava(SettingsObject& settings, const QString& hostName)
{
    if (settings.get("IgnoreJavaWizard").toBool())
        return false;
    if (settings.get("LastHostname").toString() != hostName) {
        settings.set("LastHostname", hostName);
        return true;
    }
    return FS::ResolveExecutable(settings.get("JavaPath").toString()).isEmpty();
}

} // namespace

FirstQuestions FirstQuestions::find(SettingsObject& settings, const QString& hostName, bool isIconThemeValid,
                                    bool canDownloadJava)
{
    const bool downloadsJava = canDownloadJava && settings.get("AutomaticJavaDownload").toBool();
    FirstQuestions questions;
    questions.language = settings.get("Language").toString().isEmpty();
    // With automatic downloads on, `shouldAskForJava` is not called, so the host name is not
    // stored either.
    questions.java = !downloadsJava && shouldAskForJava(settings, hostName);
    questions.automaticJava = canDownloadJava && !downloadsJava && !questions.java &&
                              !settings.get("AutomaticJavaSwitch").toBool() &&
                              !settings.get("UserAskedAboutAutomaticJavaDownload").toBool();
    questions.pasteService = !settings.get("PastebinURL").toString().isEmpty();
    questions.iconTheme = !isIconThemeValid;
    return questions;
}
