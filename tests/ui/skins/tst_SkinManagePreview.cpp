// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/OpenGLDriver.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"
#include "ui/skins/SkinManageDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGuiApplication>
#include <QListView>
#include <QRadioButton>
#include <QSignalSpy>
#include <QTest>

/// Tests the skin manager with OpenGL. Other tests cover it without.
class tst_SkinManagePreview : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { keepOpenGLDriver(); }

    void showsWhatIsChosen()
    {
        // Declared before the dialog, so the folder and the services outlive it.
        const TemporaryData data;
        const TestServices services;
        for (const char* name : {"a", "b"})
            FS::write(QString("skins/%1.png").arg(name), patternPicture(name, {64, 64}));
        const auto account = MinecraftAccount::createBlankMSA();
        // The cape brings its picture along, so the preview can draw it without a download.
        account->accountData()->profile.capes["c"] = {"c", {}, "Cape", patternPicture("c", {64, 32})};

        SkinManageDialog dialog(nullptr, account);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        // The preview is a QWindow and not a widget, so it has to be looked up among the windows
        // of the application.
        SkinOpenGLWindow* preview = nullptr;
        for (QWindow* window : QGuiApplication::allWindows()) {
            if (auto* found = qobject_cast<SkinOpenGLWindow*>(window))
                preview = found;
        }
        QVERIFY(preview);
        QVERIFY(QTest::qWaitForWindowExposed(preview));

        // There must be a first frame before frames can be compared.
        QTRY_VERIFY(!preview->grabFramebuffer().isNull());

        // Keeps the frame from before the action, then waits until a different one is drawn. Gives
        // false if the picture stays the same until the time is up.
        const auto changesWith = [preview](const auto& act) {
            const QImage before = preview->grabFramebuffer();
            act();
            return QTest::qWaitFor([&] { return preview->grabFramebuffer() != before; });
        };
        auto* view = findOne<QListView>(dialog, "listView");
        QVERIFY(changesWith([view] { view->setCurrentIndex(view->model()->index(1, 0)); }));
        QVERIFY(changesWith([&] { findOne<QRadioButton>(dialog, "alexBtn")->click(); }));
        QVERIFY(changesWith([&] { findOne<QComboBox>(dialog, "capeCombo")->setCurrentIndex(1); }));
        // Comes after the choice of a cape, as the wings are drawn from the cape's picture and
        // would not show without one.
        QVERIFY(changesWith([&] { findOne<QCheckBox>(dialog, "elytraCB")->click(); }));

        // Starts listening before the resize, so that the frame it causes is not missed.
        const QSignalSpy frames(preview, &QOpenGLWindow::frameSwapped);
        dialog.resize(dialog.minimumSize());
        QTRY_VERIFY(!frames.isEmpty());
    }
};

QTEST_MAIN(tst_SkinManagePreview)
#include "tst_SkinManagePreview.moc"
