// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QTimer>
#include <QUrl>

class InstanceBrowser;

/// Opens the files and links that the player opened with the launcher, dropped on the instances or named at the start.
/// Each waits until the one before it is done, and until no instance is being made.
class ImportQueue : public QObject
{
    Q_OBJECT

public:
    /// The browser owns the queue and makes the instances. Its window is the parent of all dialogs.
    explicit ImportQueue(InstanceBrowser* browser);
    ~ImportQueue() override;

    void processURLs(const QList<QUrl>& urls);

private:
    void processWaitingURLs();
    void announceWaitingURLs() const;

    InstanceBrowser* const m_browser;
    QList<QUrl> m_urls; ///< that wait to be opened
    bool m_isOpeningURL = false;
    QTimer m_nextURL; ///< runs out after the event loop has deleted the last installation, which locks its instance
};
