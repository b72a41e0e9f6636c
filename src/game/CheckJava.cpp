// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/CheckJava.h"

#include "core/SettingsObject.h"
#include "java/JavaUtils.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>

namespace {

/// A hash over a Java program and the stored facts about it. Includes the target of a link, as a system update may
/// change that of "/usr/bin/java", and the facts, as instances may share them in the global settings.
QString signatureOf(const QString& program, SettingsObject& settings)
{
    const QFileInfo file(program);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    // The time is that of a link's target, so replacing the target changes the hash even when its
    // path stays the same.
    hash.addData(QByteArray::number(file.lastModified().toMSecsSinceEpoch()));
    hash.addData(program.toUtf8());
    hash.addData(file.canonicalFilePath().toUtf8());
    // The line break ends each fact, so that moving characters from one fact to the next changes
    // the hash: "1" and "7" must not count as "17" and nothing.
    for (const char* fact : {"JavaVersion", "JavaArchitecture", "JavaRealArchitecture", "JavaVendor"})
        hash.addData(settings.get(fact).toString().toUtf8() + '\n');
    return hash.result().toHex();
}

} // namespace

void CheckJava::executeTask()
{
    // An empty result means that the program cannot be found, so the message shows the path from
    // the settings instead.
    const QString path = m_instance->getJavaProgram();
    if (path.isEmpty()) {
        reportMissingJava(m_instance->settings()->get("JavaPath").toString());
        return;
    }
    emit logLine("Java path is:\n  " + path, MessageLevel::Launcher);

    if (JavaUtils::getJavaCheckPath().isEmpty()) {
        const QString reason = tr("Java checker library could not be found. Please check your installation.");
        emit logLine(reason, MessageLevel::Fatal);
        emitFailed(reason);
        return;
    }

    // When this returns true, it has already ended the step, so nothing more may be done here.
    if (reuseStoredFacts())
        return;
    // The member keeps the checker alive after this method returns. The step then ends in
    // checkJavaFinished.
    m_javaChecker = makeShared<JavaChecker>(path, QString(), 0, 0, 0, 0);
    emit logLine("Checking Java version...", MessageLevel::Launcher);
    connect(m_javaChecker.get(), &JavaChecker::checkFinished, this, &CheckJava::checkJavaFinished);
    m_javaChecker->start();
}

void CheckJava::reportMissingJava(const QString& path)
{
    const bool isOverridden = m_instance->settings()->get("OverrideJavaLocation").toBool();
    const QString advice = isOverridden ? "Please fix the Java path override in the instance's settings or disable it."
                                        : "Please set up Java in the settings.";
    emit logLine(QString("The Java binary \"%1\" couldn't be found. %2").arg(path, advice), MessageLevel::Warning);
    emitFailed("Java path is not valid.");
}

bool CheckJava::isJavaUnchanged(MinecraftInstance& instance)
{
    // Computes the signature anew from the current program and the stored facts. An empty stored
    // signature never matches, as a SHA-1 digest has 40 hexadecimal digits. AutoInstallJava also
    // relies on this before it believes the stored version.
    SettingsObject& settings = *instance.settings();
    return settings.get("JavaSignature").toString() == signatureOf(instance.getJavaProgram(), settings);
}

bool CheckJava::reuseStoredFacts()
{
    SettingsObject& settings = *m_instance->settings();
    if (!isJavaUnchanged(*m_instance))
        return false;
    printJavaInfo(settings.get("JavaVersion").toString(), settings.get("JavaArchitecture").toString(),
                  settings.get("JavaRealArchitecture").toString(), settings.get("JavaVendor").toString());
    succeed();
    return true;
}

void CheckJava::checkJavaFinished(const JavaChecker::Result& result)
{
    switch (result.outcome) {
    case JavaChecker::Result::Valid: {
        const QString version = result.runtimeVersion.toString();
        printJavaInfo(version, result.bitness, result.osArch, result.runtimeVendor);
        SettingsObject* const settings = m_instance->settings();
        settings->set("JavaVersion", version);
        settings->set("JavaArchitecture", result.bitness);
        settings->set("JavaRealArchitecture", result.osArch);
        settings->set("JavaVendor", result.runtimeVendor);
        // Must come after the four facts, as signatureOf reads them back from the settings.
        // Computed earlier, it would cover the old values, and if these differ, the next launch
        // would find no match and run the checker again.
        settings->set("JavaSignature", signatureOf(result.path, *settings));
        succeed();
        return;
    }
    case JavaChecker::Result::InvalidOutput:
        // The launch goes on, but no facts are stored. The settings keep those of the last valid
        // check, and the signature still does not match, so the next launch runs the checker
        // again.
        emit logLine("Java checker returned some invalid data we don't understand:", MessageLevel::Error);
        emit logLines(result.outputText.split('\n'), MessageLevel::Warning);
        emit logLine("\nMinecraft might not start properly.", MessageLevel::Launcher);
        succeed();
        return;
    case JavaChecker::Result::Errored:
        emit logLine("Could not start java:", MessageLevel::Error);
        emit logLines(result.errorText.split('\n'), MessageLevel::Error);
        emit logLine("\nCheck your Java settings.", MessageLevel::Launcher);
        emitFailed("Could not start java!");
        return;
    }
}

void CheckJava::printJavaInfo(const QString& version, const QString& architecture, const QString& realArchitecture,
                              const QString& vendor)
{
    // A single call of arg with all four values fills the placeholders in one pass, so a percent
    // sign within a value, such as the vendor, is left alone.
    emit logLine(QString("Java is version %1, using %2 (%3) architecture, from %4")
                     .arg(version, architecture, realArchitecture, vendor),
                 MessageLevel::Launcher);
}

/// Updates the runtime context, as the game's libraries and arguments depend on the Java version.
void CheckJava::succeed()
{
    // Must come before the success signal, as the steps that follow it may already use the
    // context.
    m_instance->updateRuntimeContext();
    emitSucceeded();
}
