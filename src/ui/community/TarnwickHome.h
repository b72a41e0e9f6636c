// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/community/Bilingual.h"
#include "ui/community/HomeState.h"

#include <QHash>
#include <QPointer>
#include <QWidget>

class HomeView;
class QPushButton;
class QTimer;
class TarnwickSession;

/// The community's home. Guides a player through the steps until they can join the community's server, and then shows
/// news. `CommunityHost` passes all data to the home, and handles its signals.
class TarnwickHome : public QWidget, public BasePage, public Bilingual
{
    Q_OBJECT

public:
    using View = HomeState::View;
    using MicrosoftSignIn = HomeState::MicrosoftSignIn;
    using enum HomeState::View;
    using enum HomeState::MicrosoftSignIn;

    explicit TarnwickHome(QWidget* parent = nullptr, View view = Standalone);

    QString id() const override { return m_state.view == Setup ? "setup" : "home"; }
    QString displayName() const override
    {
        return m_state.view == Setup ? text("Bien démarrer", "Getting started") : text("Jouer", "Play");
    }
    QIcon icon() const override { return QIcon(":/tarnwick/icon.png"); }
    void openedImpl() override;

    // `CommunityHost` calls these when something has changed.
    void setPackState(bool ready, bool busy, const QString& version, const QString& status, int progress,
                      const QString& updateVersion);
    /// Makes the home follow the session. Not called in the demo.
    void setDiscordSession(TarnwickSession* session);
    void setDiscordState(bool linked, bool busy, const QJsonObject& profile, const QString& status,
                         const QUrl& confirmationPage = {});
    void setMicrosoftSignInState(MicrosoftSignIn mode, bool signedIn, const QString& profileName,
                                 const QString& message);
    void setState(bool instanceExists, bool microsoftAvailable, bool french);
    void setGameBusy(bool busy);
    void setJoinOnPlay(bool join);
    /// Switches the demo, which shows all steps without any service. `state` is the last value of `localStateChanged`.
    void setLocalMode(bool on, const QJsonObject& state);

    /// Hides the home's own header.
    void setEmbedded(bool embedded);
    /// Hides the title, which the host shows.
    void useWorkspaceTitle();
    void showFeedback(const QString& text);
    /// Creates a button that starts the player's next step. The caller owns the button.
    QPushButton* createConnectionButton();

    bool isSetupComplete() const { return m_isSetupComplete; }
    int activeStep() const { return state().activeStep(); }
    bool communityUnlocked() const { return state().communityUnlocked(); }
    bool canPlayMinecraft() const { return state().canPlayMinecraft(); }
    /// Whether the player can join the community's server.
    bool canLaunchGame() const { return state().canLaunchGame(); }

signals:
    void installRequested();
    void playRequested(bool join);
    void playModeChanged(bool join);
    void accountsRequested();
    void settingsRequested();
    void advancedRequested();
    void instanceToolRequested(const QString& id);
    void linkRequested(const QUrl& url);
    void localStateChanged(const QJsonObject& state);
    void localPlayRequested();
    void discordRequested();
    void discordDisconnectRequested();
    void discordRefreshRequested();
    void microsoftSignInRequested();
    void setupCompletionChanged(bool isComplete);

protected:
    bool eventFilter(QObject* button, QEvent* event) override;

private:
    void buildUi();
    void applyAppearance();
    void connectButtons();
    void connectSessionBar();
    void connectSteps();
    template <class Action>
    void connectClick(const char* button, Action action);

    HomeState state() const;
    /// Updates all widgets that have changed.
    void refresh();
    void refreshClock();
    void updateFeeds();
    void addAccountMenu(QPushButton* button);
    void refreshConnectionButton(const HomeView& view);

    void signInToMicrosoft();
    void openApplicationForm();
    void install();
    void play();
    void choosePlayMode(bool join);

    // the demo
    QJsonObject localState() const;
    template <class Value>
    void changeDemo(Value HomeState::Demo::* member, Value value);
    void commitLocalChange();
    void setLocalScenario(const QString& name);
    void startFakeInstallation();
    void advanceFakeInstallation();
    void toggleCode();

    HomeState m_state;                         ///< as set by the host; `state` adds the rest
    bool m_isSetupComplete = false;            ///< the value that was last emitted
    bool m_isUnlocked = false;                 ///< the value that was last shown
    QHash<QString, QPointer<QObject>> m_items; ///< the widgets and actions that `HomeView` describes, by name
    QTimer* const m_installTimer;              ///< runs while the demo pretends to install the pack
    QPointer<QPushButton> m_connectionButton;
    QString m_connectionTarget;
};
