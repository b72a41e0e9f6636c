// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QTimer>
#include <QUrl>

class InstanceBrowser;

/// Imports the files and links that the player opens with the launcher, drops on the instances or names on the command
/// line. Imports one after the other, and none while an instance is being created or a message box is open.
class ImportQueue : public QObject
{
    Q_OBJECT

public:
    /// The browser owns the queue and creates the instances. Its window is the parent of all dialogs.
    explicit ImportQueue(InstanceBrowser* browser);
    ~ImportQueue() override;

    void processURLs(const QList<QUrl>& urls);

private:
    void processNextURL();
    void showQueuedNames() const;

    InstanceBrowser* const m_browser;
    QList<QUrl> m_urls; ///< the waiting ones
    bool m_isOpeningURL = false;
    QTimer m_nextURLTimer; ///< fires after the event loop has deleted the last installation, which locks its instance
};
