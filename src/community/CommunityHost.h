// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

#include <functional>

class BaseInstance;
class BasePage;

/// The community's half of the main window: session, official pack, residents, home and workspaces.
class CommunityHost : public QWidget
{
    Q_OBJECT

public:
    /// The pages of an instance come from above.
    using PageMaker = std::function<QList<BasePage*>(BaseInstance*)>;
    explicit CommunityHost(PageMaker makeInstancePages, QWidget* parent = nullptr);

    void showTarnwickHome();
    void showTarnwickSettings(const QString& page);
    bool showTarnwickInstance(BaseInstance* instance, const QString& page);
    /// Cancels a running pack operation, else saves all pages. Whether the window may close.
    bool prepareToClose();

signals:
    void broughtForward();
};
