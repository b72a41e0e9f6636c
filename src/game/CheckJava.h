// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"
#include "java/JavaChecker.h"

/// Checks that the instance's Java exists, and determines its version. Running Java takes about a second, so the result
/// is stored in the instance's settings until the program changes.
class CheckJava : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

    /// Whether the instance's Java is still the program that was checked last.
    static bool isJavaUnchanged(MinecraftInstance& instance);

protected:
    void executeTask() override;

private slots:
    void checkJavaFinished(const JavaChecker::Result& result);

private:
    void reportMissingJava(const QString& path);
    bool reuseStoredFacts();
    void printJavaInfo(const QString& version, const QString& architecture, const QString& realArchitecture,
                       const QString& vendor);
    void succeed();

    shared_qobject_ptr<JavaChecker> m_javaChecker;
};
