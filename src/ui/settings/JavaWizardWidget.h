// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaChecker.h"
#include "meta/BaseVersion.h"

#include <QTimer>
#include <QWidget>

#include <memory>

namespace Ui {
class JavaWizardWidget;
}

/// Asks for memory and Java at a first start: the launcher manages Java, or the player chooses one, which is tested at
/// once. The page that shows this widget stores the answers.
class JavaWizardWidget : public QWidget
{
    Q_OBJECT

public:
    enum JavaStatus { Unchecked, Checking, Working, Missing, StartFailed, BadOutput };
    enum ValidationStatus {
        Blocked,     ///< the player has to wait, or wants to change something
        JavaSkipped, ///< continue without the Java that is shown
        AllValid
    };

    explicit JavaWizardWidget(QWidget* parent = nullptr);
    ~JavaWizardWidget() override;

    /// Shows the stored settings, and searches for installed Java runtimes.
    void initialize();
    /// Searches for Java runtimes again.
    void refresh();
    /// Returns whether to continue. Asks the player if no working Java is selected.
    ValidationStatus validate();
    void retranslate();

    QString javaPath() const;
    int minHeapSize() const;
    int maxHeapSize() const;
    /// Whether the chosen Java is so old that it needs a PermGen limit.
    bool permGenEnabled() const;
    int permGenSize() const;
    bool autoDetectJava() const;
    bool autoDownloadJava() const;

private:
    /// In MiB.
    struct Memory
    {
        int min = 0;
        int max = 0;
        int permGen = 0;

        bool operator==(const Memory&) const = default;
    };

    void connectControls();
    void memoryValueChanged();
    void javaVersionSelected(const BaseVersion::Ptr& version);
    void on_javaBrowseBtn_clicked();
    void on_javaStatusBtn_clicked();
    void showOwnJava(bool isShown);
    void updatePermGen();
    /// Only tests what looks like a path of Java, as the player may still be typing.
    void checkJavaPathOnEdit(const QString& path);
    void checkJavaPath(const QString& path);
    void checkFinished(const JavaChecker::Result& result);
    void setJavaStatus(JavaStatus status);
    void updateThresholds();

    const std::unique_ptr<Ui::JavaWizardWidget> m_ui;
    const quint64 m_installedMemory;
    QTimer m_memoryTimer; ///< runs while the player may still be changing limits
    Memory m_memory;      ///< the limits when the timer last ran out

    bool m_needsPermGen = false; ///< of the Java last chosen from the list
    JavaStatus m_status = Unchecked;
    JavaChecker::Result m_result; ///< of the last check
    shared_qobject_ptr<JavaChecker> m_checker;
    QString m_queuedPath; ///< to check next
};
