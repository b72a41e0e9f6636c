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

/// Plays the player: looks at the windows of the launcher that loaded it and presses what is on them. It goes through
/// one story, tells of each step, and ends the launcher when one takes too long.
///
/// It presses nothing directly, because that may open a dialog and come back only when that is closed.
class Player : public QObject
{
    Q_OBJECT

public:
    struct Step
    {
        const char* what;
        std::function<bool()> isDone; ///< asked again until it answers true
    };

    explicit Player(QList<Step> story);

    static QList<Step> answerQuestions();
    static QList<Step> closeQuestions();
    /// Ends a launcher that had nothing to ask.
    static QList<Step> leave();
    /// `runningGame` is a file that the game watches: it ends when the file is gone. METADATA_SERVER is an address that
    /// this launcher was not built with.
    static QList<Step> firstGame(const QString& runningGame);
    /// Imports the archive with which the launcher was started.
    static QList<Step> import();
    /// The same with one modpack of each kind: from CurseForge, Modrinth and Technic. "fetched.jar" in the data folder
    /// is what a browser gets from the site of CurseForge.
    static QList<Step> importPacks();
    /// Modpacks on the pages of their services.
    static QList<Step> browsePacks();
    /// Updates an instance whose window is open to the latest version.
    static QList<Step> updateModpack();
    /// When a game wants an account, and there is none.
    static QList<Step> signIn();
    /// In the instance that "firstGame" has left, whose window is open. "lantern.jar" lies in the data folder.
    static QList<Step> changeInstance();
    /// From the first start to the community's server.
    static QList<Step> joinCommunity();
    /// After "joinCommunity", when the pack has a second version.
    static QList<Step> updatePack();
    /// With the whole launcher: from the first start over a modpack, worlds and a server to a new skin. RUNNING_GAME is
    /// as in "firstGame", GAME_SERVER the address of a server.
    static QList<Step> evening();
    /// Finds everything as "evening" left it.
    static QList<Step> nextEvening();

public slots:
    /// Instead of a browser. The pages that matter lead on to a link of the launcher.
    void browse(const QUrl& page);

private:
    struct Entry
    {
        QAbstractItemView* view = nullptr;
        QModelIndex index;
    };

    void goOn();
    /// Also by its title. Or a part of a window, such as a page.
    static QWidget* window(const char* className);
    static bool trigger(const char* action, const char* windowClass = "MainWindow");
    static Entry find(const char* windowClass, const QString& text);
    /// The entry of a list.
    static bool choose(const char* windowClass, const QString& text);
    static bool isChosen(const char* windowClass, const QString& text);
    /// The picture beside the entry of a list. Null where it is one of the launcher's own icons.
    static QImage pictureOf(const char* windowClass, const QString& text);
    /// The entry of a combo box.
    static bool pick(const char* windowClass, const QString& text);
    /// Null while there is none that can be pressed.
    static QAbstractButton* button(const char* windowClass, const QString& text);
    static bool press(const char* windowClass, const QString& text);
    /// The page of the first questions.
    static bool goOnFrom(const char* pageClass) { return window(pageClass) && press("SetupWizard", "Next >"); }
    static bool type(const char* windowClass, const char* field, const QString& text);
    static bool typeAtCursor(const char* windowClass, const QString& text);
    static bool reads(const char* windowClass, const QString& text);
    static bool close(const char* windowClass);
    /// The launcher runs in its data folder.
    static bool putMods(const QStringList& names);

    // Parts of stories.
    /// In the community's half of the main window, with its two sign-ins.
    static QList<Step> connectAccounts();
    static QList<Step> leaveWithoutKeyStore();
    /// Into a group that is called like the service.
    static QList<Step> installPack(const char* service, const QString& pack, const QList<Step>& answers = {});
    /// In the window of the instance. The copy is joined.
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
    QElapsedTimer m_patience;
};
