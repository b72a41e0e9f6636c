// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/BasePageContainer.h"

#include <QMainWindow>
#include <QPointer>

class PageContainer;
class QPushButton;
class QToolButton;

/// The window for editing an instance and reading its log. Opens itself, and is deleted when it is closed. When the
/// instance is deleted, the pages are deleted at once, and the window closes without a question.
class InstanceWindow : public QMainWindow, public BasePageContainer
{
    Q_OBJECT

public:
    explicit InstanceWindow(BaseInstance* instance, QWidget* parent = nullptr);
    ~InstanceWindow() override;

    /// Returns null when the instance has no open window.
    static InstanceWindow* find(const QString& instanceId);

    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override;
    BasePage* getPage(const QString&) override { return nullptr; } // the pages ask their own container
    void refreshContainer() override;
    bool requestClose() override;

    /// Applies all pages, but stops and returns false when one refuses.
    bool saveAll();
    QString instanceId() const { return m_instanceId; }

signals:
    void isClosing();

protected:
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private slots:
    void runningStateChanged(bool isRunning);
    void on_instanceStatusChanged(BaseInstance::Status before, BaseInstance::Status now);

private:
    void createButtons();
    void retranslate();
    void updateTitle();
    void updateButtons();
    /// Disables the pages that could change the instance during an update.
    void lockPagesDuringUpdate();

    const QPointer<BaseInstance> m_instance;
    const QString m_instanceId; ///< still valid when the instance was deleted
    bool m_isRunning;
    PageContainer* m_container; ///< null after the instance was deleted; owns the buttons
    QPushButton* m_helpButton = nullptr;
    QToolButton* m_launchButton = nullptr;
    QPushButton* m_killButton = nullptr;
    QPushButton* m_closeButton = nullptr;
};
