// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/BasePage.h"

#include <QMap>
#include <QTimer>
#include <QWidget>

#include <memory>

class NewInstanceDialog;
class QUrl;

namespace Ui {
class ImportPage;
}

/// The page for importing an archive from the disk or from a link.
class ImportPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit ImportPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);
    ~ImportPage() override;

    QString id() const override { return "import"; }
    QString displayName() const override { return tr("Import"); }
    QIcon icon() const override { return QIcon::fromTheme("viewfolder"); }
    QString helpPage() const override { return "Zip-import"; }
    void openedImpl() override { updateState(); }
    void closedImpl() override { m_pause.stop(); }
    void retranslate() override;

    /// `url` is a path or a link.
    void setUrl(const QString& url);
    /// Passes more data about the pack behind the URL to the import.
    void setExtraInfo(const QMap<QString, QString>& extraInfo);

private:
    void on_modpackBtn_clicked();
    void updateState();
    void suggest(const QUrl& source, const QString& fileName);
    void fetchLinkedPackInfo();

    NewInstanceDialog* m_dialog;
    std::unique_ptr<Ui::ImportPage> m_ui;
    QMap<QString, QString> m_extraInfo;
    QString m_extraInfoUrl; ///< the URL to which `m_extraInfo` belongs

    QTimer m_pause; ///< before a link is looked up on CurseForge
    ModPlatform::IndexedVersion m_flamePack;
    QString m_flameLink; ///< the link to `m_flamePack`
};
