// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"
#include "ui/community/HomeState.h"

#include <QVariantMap>

#include <map>

/// Determines what the widgets of the home show for a `HomeState`. The `fill` functions run in a fixed order, and
/// later ones overwrite items of earlier ones.
class HomeView : public Bilingual
{
public:
    /// The properties of a widget, or of an action in a menu.
    struct Item
    {
        QString text = {};
        QString toolTip = {};
        QString accessibleName = {};
        bool isVisible = true;
        bool isEnabled = true;
        bool isChecked = false;
        QVariantMap style = {}; ///< properties that the style sheet uses as selectors
    };

    HomeView(const HomeState& state, bool french);

    std::map<QString, Item> items; ///< by object name
    QString body;                  ///< name of the page that is shown
    QStringList scenarios;
    int progress = -1; ///< in percent; -1 when unknown
    QString progressFormat;
    QString connectionTarget; ///< name of the button that the connection button clicks; if empty, it opens its menu

    /// The names of the buttons, in the order of the steps.
    static constexpr const char* stepButtons[] = {"discord", "microsoft", "access", "codeToggle", "install"};
    static constexpr Wording connectDiscord{"Connecter Discord", "Connect Discord"};
    static constexpr Wording connectMicrosoft{"Connecter Microsoft", "Connect Microsoft"};
    static constexpr Wording installTarnwick{"Installer Tarnwick", "Install Tarnwick"};
    static constexpr Wording signInHint{"Utilisez le compte Microsoft avec lequel vous jouez à Minecraft.",
                                        "Use the Microsoft account that you play Minecraft with."};

private:
    static const Wording stepTitles[];
    static constexpr Wording refreshAccess{"Actualiser mon accès", "Refresh my access"};
    static constexpr Wording disconnectDiscord{"Déconnecter Discord", "Disconnect Discord"};
    static constexpr Wording openProfile{"Ouvrir mon dossier", "Open my profile"};

    void fillSessionBar();
    Item codePageLink() const;
    void fillHeading();

    void fillSteps();
    void showStepButton(int step, const QString& text, bool isPrimary);
    void fillDiscordStep();
    void fillMicrosoftStep();
    void fillAccessStep();
    void fillCharacterCodeStep();
    void fillPackStep();

    void fillProgress();
    void fillBody();
    void fillCharacterCodeRow();
    void fillPlayButtons();
    void fillPlayHelp();
    void fillFooter();

    void fillConnectionButton();
    void fillAccountMenu();
    void offerUpdate();
    void offerNextStep();
    void offerAccess();
    void offer(const QString& target, const QString& text, const QString& toolTip);

    HomeState m_state;
};
