// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/BasePageContainer.h"

#include <QMainWindow>
#include <QPointer>

class PageContainer;
class QPushButton;
class QToolButton;

/// Where an instance is edited and its game is watched. Shows itself, and deletes itself when it is closed. It closes
/// without a question when its instance vanishes; its pages, which use the instance, go at once then.
class InstanceWindow : public QMainWindow, public BasePageContainer
{
    Q_OBJECT

public:
    explicit InstanceWindow(BaseInstance* instance, QWidget* parent = nullptr);
    ~InstanceWindow() override;

    /// Null when the instance has none.
    static InstanceWindow* find(const QString& instanceId);

    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override;
    BasePage* getPage(const QString&) override { return nullptr; } // the pages ask their own container
    void refreshContainer() override;
    bool requestClose() override;

    /// Applies every page, until one refuses.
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
    /// Nobody edits what an update replaces.
    void updatePages();

    const QPointer<BaseInstance> m_instance;
    const QString m_instanceId; ///< still known when the instance is gone
    bool m_isRunning;
    PageContainer* m_container; ///< null once the instance is gone, and so are the buttons
    QPushButton* m_helpButton = nullptr;
    QToolButton* m_launchButton = nullptr;
    QPushButton* m_killButton = nullptr;
    QPushButton* m_closeButton = nullptr;
};
