// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/ProxyPage.h"

#include "core/SettingsObject.h"
#include "kit/TestServices.h"

#include <QGroupBox>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>

// Runs a ProxyPage against test settings and checks that its address and login boxes are enabled
// only for proxy types that have a server. The services must exist before the page, which reads
// its settings from them when it is built.
class tst_ProxyPage : public QObject
{
    Q_OBJECT

private slots:
    void asksForAServerOnlyWhereThereIsOne()
    {
        const TestServices services;
        // Stored types are matched by case, so "socks5" selects no type, and applying the page
        // replaces it with "None".
        services.settings()->set("ProxyType", "socks5");
        // 65535 is the highest port number. A spin box with a lower maximum would clamp it, and
        // apply would then save the clamped value.
        services.settings()->set("ProxyPort", 65535);
        ProxyPage page;
        const auto hasServer = [&page] {
            return page.findChild<QGroupBox*>("proxyAddrBox")->isEnabled() &&
                   page.findChild<QGroupBox*>("proxyAuthBox")->isEnabled();
        };
        const auto* port = page.findChild<QSpinBox*>();
        QCOMPARE(port->value(), 65535);
        QVERIFY(!hasServer()); // this type does not exist
        page.apply();
        QCOMPARE(services.settings()->get("ProxyType"), "None");

        // Starting from "None", the expected states alternate, so each click has to change the
        // boxes.
        for (const auto& [name, type, expected] : {std::tuple("proxyHTTPBtn", "HTTP", true),
                                                   {"proxyDefaultBtn", "Default", false},
                                                   {"proxySOCKS5Btn", "SOCKS5", true},
                                                   {"proxyNoneBtn", "None", false}}) {
            page.findChild<QRadioButton*>(name)->click();
            QCOMPARE(hasServer(), expected);
            QVERIFY(page.apply());
            QCOMPARE(services.settings()->get("ProxyType"), type);
            QCOMPARE(services.settings()->get("ProxyPort"), 65535);
        }
    }
};

QTEST_MAIN(tst_ProxyPage)
#include "tst_ProxyPage.moc"
