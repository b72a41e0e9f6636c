// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ExportToModListDialog.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/Widgets.h"
#include "resources/Mod.h"

#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QFileDialog>
#include <QPlainTextEdit>
#include <QTest>
#include <QTextBrowser>

// Checks the dialog that exports a list of mods as text, from the choice of format to the saved
// file. A new dialog with one mod is shown for each test, and the helpers find its widgets by
// object name and read or change them. A change of format, check box or template shows up at once
// in the final text, which is also what gets copied or saved.
class tst_ExportToModListDialog : public QObject
{
    Q_OBJECT

    const TemporaryData m_data;
    // The dialog gets a pointer to this mod, so the mod is declared first and destroyed last.
    Mod m_mod{QFileInfo("axe.jar")};
    std::unique_ptr<ExportToModListDialog> m_dialog;

    // The name and the type must both fit a widget of the dialog, as the result is dereferenced at
    // once.
    template <typename Widget>
    Widget& find(const char* name) const
    {
        return *m_dialog->findChild<Widget*>(name);
    }
    QString text() const { return find<QPlainTextEdit>("finalText").toPlainText(); }
    QString lineTemplate() const { return find<QTextEdit>("templateText").toPlainText(); }
    QString format() const { return find<QComboBox>("formatComboBox").currentText(); }
    void choose(const QString& format) { find<QComboBox>("formatComboBox").setCurrentText(format); }

private slots:
    void init()
    {
        // No authors are given, which is why the CSV line below ends in empty quotes.
        m_mod.setDetails({.name = "Axe", .version = "1.2", .homepage = "https://axe.example"});
        m_dialog = std::make_unique<ExportToModListDialog>("A/B", QList<Mod*>{&m_mod});
        m_dialog->show();
    }
    void cleanup() { m_dialog.reset(); }

    void showsTheFormats()
    {
        QCOMPARE(text(), "<html><body><ul>\n\t<li>Axe</li>\n</ul></body></html>");
        QCOMPARE(lineTemplate(), "<li><a href=\"{url}\">{name}</a> [{version}] by {authors}</li>");
        const auto& preview = find<QTextBrowser>("resultText");
        QCOMPARE(preview.toPlainText(), "Axe");
        find<QCheckBox>("versionCheckBox").click();
        choose("Markdown");
        // The check box keeps its state when the format changes. Markdown needs the dot escaped,
        // and the preview shows it without the backslash again.
        QCOMPARE(text(), "- Axe [1\\.2]");
        QCOMPARE(preview.toPlainText().trimmed(), "Axe [1.2]");
        choose("JSON");
        QVERIFY(!preview.isVisible() && text().contains("\"version\": \"1.2\""));
        QVERIFY(lineTemplate().startsWith("{\"name\":\"{name}\","));
        QCOMPARE(format(), "JSON");
    }

    void takesATemplate()
    {
        choose("CSV");
        // The cursor is at the start, so the mark lands before the template. Typing there switches
        // the format to Custom.
        QTest::keyClicks(&find<QTextEdit>("templateText"), "!");
        QCOMPARE(format(), "Custom");
        QCOMPARE(text(), "!Axe,https://axe.example,1.2,\"\"");
        // A custom template decides itself which fields appear, so buttons that insert
        // placeholders replace the check boxes.
        QVERIFY(!find<QCheckBox>("urlCheckBox").isVisible());
        findButton(*m_dialog, "Copy")->click();
        QCOMPARE(QGuiApplication::clipboard()->text(), text());
        find<QAbstractButton>("urlButton").click();
        // The button inserts at the cursor, which is right after the "!", so the address comes
        // between the mark and the name.
        QVERIFY(text().startsWith("!https://axe.exampleAxe,"));

        // An edited template is no longer replaced by the examples.
        const QString own = lineTemplate();
        choose("HTML");
        QCOMPARE(lineTemplate(), own);
        QCOMPARE(text(), "<html><body><ul>\n\t<li>Axe</li>\n</ul></body></html>");
        QVERIFY(find<QCheckBox>("urlCheckBox").isVisible() && !find<QAbstractButton>("urlButton").isVisible());
    }

    void saves()
    {
        choose("Markdown");
        QStringList suggested;
        const auto answer = [&suggested](const QString& file) {
            return [&suggested, file](QDialog& dialog) {
                suggested += dynamic_cast<QFileDialog&>(dialog).selectedFiles();
                if (file.isEmpty())
                    return dialog.reject();
                dynamic_cast<QFileDialog&>(dialog).selectFile(file);
                dialog.accept();
            };
        };
        MessageBoxAnswerer player;
        player.expectDialog("Export A/B", answer({}));
        findButton(*m_dialog, "Save")->click();
        QVERIFY(m_dialog->isVisible());
        // The slash in the instance name cannot be part of a file name and becomes a dash; the
        // ending follows the format.
        QCOMPARE(suggested, QStringList(QDir::home().filePath("A-B.md")));

        player.expectDialog("Export A/B", answer(m_data.path("list.md")));
        findButton(*m_dialog, "Save")->click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QCOMPARE(contentOf("list.md"), "- Axe");

        player.expect("Error", QMessageBox::Ok);
        m_dialog->show();
        player.expectDialog("Export A/B", answer(m_data.path("other.md")));
        {
            // Writing fails only while this object lives, so the click has to happen inside the
            // block.
            const FullDisk disk;
            findButton(*m_dialog, "Save")->click();
        }
        // The dialog closes even though saving failed, and the error may appear a little later.
        QVERIFY(!m_dialog->isVisible());
        QTRY_COMPARE(player.texts().size(), 1);
    }
};

QTEST_MAIN(tst_ExportToModListDialog)
#include "tst_ExportToModListDialog.moc"
