// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QElapsedTimer>
#include <QImage>
#include <QModelIndex>
#include <QNetworkAccessManager>
#include <QObject>
#include <QTimer>
#include <QWidget>

#include <functional>

class QAbstractButton;
class QAbstractItemView;

/// Plays the player: a plugin in the launcher's process, which looks at the windows and presses their buttons. Runs the
/// steps of one story, prints each, and ends the launcher when a step takes too long.
///
/// Presses buttons through the event loop, as a button may open a dialog and return only after that has closed.
class Player : public QObject
{
    Q_OBJECT

public:
    struct Step
    {
        const char* what;
        std::function<bool()> isDone; ///< called repeatedly until it returns true
    };

    explicit Player(QList<Step> story);

    static QList<Step> answerQuestions();
    static QList<Step> closeQuestions();
    /// Closes a launcher that had no questions.
    static QList<Step> leave();
    /// `runningGame` is a file that the game watches: the game ends when the file is deleted. METADATA_SERVER is an
    /// address that the launcher was not built with.
    static QList<Step> firstGame(const QString& runningGame);
    /// Imports the archive with which the launcher was started.
    static QList<Step> import();
    /// Imports one modpack each from CurseForge, Modrinth and Technic. "fetched.jar" in the data folder is the file
    /// that a browser would download from CurseForge's site.
    static QList<Step> importPacks();
    /// Installs modpacks from the pages of their services.
    static QList<Step> browsePacks();
    /// Updates an instance whose window is open to the latest version.
    static QList<Step> updateModpack();
    /// Signs in when a game needs an account, and there is none.
    static QList<Step> signIn();
    /// Changes the instance that "firstGame" has left, in its open window. Needs "lantern.jar" in the data folder.
    static QList<Step> changeInstance();
    /// Plays from the first start to the community's server.
    static QList<Step> joinCommunity();
    /// Continues "joinCommunity" after the pack's second version was published.
    static QList<Step> updatePack();
    /// Uses the whole launcher: first start, modpack, worlds, server, new skin. RUNNING_GAME is the file of
    /// "firstGame", GAME_SERVER the address of a server.
    static QList<Step> evening();
    /// Checks that everything is as "evening" left it.
    static QList<Step> nextEvening();

public slots:
    /// Called in place of a browser. Relevant pages redirect to a link of the launcher.
    void browse(const QUrl& page);

private:
    struct Entry
    {
        QAbstractItemView* view = nullptr;
        QModelIndex index;
    };

    void advance();
    /// Finds a window by its class or title, or a part of a window, such as a page.
    static QWidget* window(const char* className);
    static bool trigger(const char* action, const char* windowClass = "MainWindow");
    static Entry find(const char* windowClass, const QString& text);
    /// Selects an entry of a list.
    static bool choose(const char* windowClass, const QString& text);
    static bool isChosen(const char* windowClass, const QString& text);
    /// The picture of an entry in a list. Null if it is one of the launcher's own icons.
    static QImage pictureOf(const char* windowClass, const QString& text);
    /// Selects an entry of a combo box.
    static bool pick(const char* windowClass, const QString& text);
    /// Null while there is no such button, or none that is enabled.
    static QAbstractButton* button(const char* windowClass, const QString& text);
    static bool press(const char* windowClass, const QString& text);
    /// Leaves a page of the first questions.
    static bool goOnFrom(const char* pageClass) { return window(pageClass) && press("SetupWizard", "Next >"); }
    static bool type(const char* windowClass, const char* field, const QString& text);
    static bool typeAtCursor(const char* windowClass, const QString& text);
    static bool reads(const char* windowClass, const QString& text);
    static bool close(const char* windowClass);
    /// Copies mods from the launcher's data folder, which is the working directory.
    static bool putMods(const QStringList& names);

    // Parts of stories.
    /// Signs in to both accounts in the community's half of the main window.
    static QList<Step> connectAccounts();
    static QList<Step> leaveWithoutKeyStore();
    /// Installs a pack into a group with the name of its service.
    static QList<Step> installPack(const char* service, const QString& pack, const QList<Step>& answers = {});
    /// Copies a world in the instance's window, and joins the copy.
    static QList<Step> copyWorld(const QString& world, const QString& copy);

    // In PlayerEvening.cpp.
    static QImage cornerOfTile(const QString& text);
    static QImage face();
    static QImage faceAtHome();
    static QList<Step> playPack(const QString& runningGame);
    static QList<Step> changeMods();
    static QList<Step> joinServer(const QString& address);
    static QList<Step> changeSkin();

    QNetworkAccessManager m_browser;
    QList<Step> m_steps;
    QTimer m_timer;
    QElapsedTimer m_timeSinceProgress;
};
