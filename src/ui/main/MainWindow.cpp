// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"

#include <QCloseEvent>
#include <QDebug>
#include <QIcon>
#include <QLabel>
#include <QVBoxLayout>

MainWindow::MainWindow() : m_version(new QLabel(this))
{
    setAttribute(Qt::WA_DeleteOnClose);

    auto* logo = new QLabel;
    logo->setPixmap(AppServices::instance()->logo().pixmap(QSize(160, 160), devicePixelRatioF()));
    auto* name = new QLabel(BuildConfig.displayName);
    QFont large = name->font();
    large.setPointSizeF(large.pointSizeF() * 2.2);
    large.setBold(true);
    name->setFont(large);
    m_version->setTextInteractionFlags(Qt::TextSelectableByMouse);

    setCentralWidget(new QWidget);
    auto* layout = new QVBoxLayout(centralWidget());
    layout->setSpacing(12);
    layout->addStretch();
    for (QLabel* label : {logo, name, m_version})
        layout->addWidget(label, 0, Qt::AlignHCenter);
    layout->addStretch();
    resize(800, 600);
    retranslateUi();
}

void MainWindow::retranslateUi()
{
    m_version->setText(tr("Version %1").arg(BuildConfig.printableVersionString()));
}

void MainWindow::processURLs(const QList<QUrl>& urls)
{
    for (const QUrl& url : urls)
        qWarning() << "This version cannot import yet:" << StringUtils::withoutSecrets(url).toString();
}

void MainWindow::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        retranslateUi();
    QMainWindow::changeEvent(event);
}

void MainWindow::closeEvent(QCloseEvent* event)
{
    SettingsObject* settings = AppServices::instance()->settings();
    settings->set("MainWindowState", QString::fromUtf8(saveState().toBase64()));
    settings->set("MainWindowGeometry", QString::fromUtf8(saveGeometry().toBase64()));
    event->accept();
    emit isClosing();
}
