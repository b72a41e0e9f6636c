// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstallLoaderDialog.h"

#include "game/PackProfile.h"
#include "ui/common/PageContainer.h"
#include "ui/instance/ComponentVersion.h"
#include "ui/instance/InstallLoaderPage.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

InstallLoaderDialog::InstallLoaderDialog(PackProfile* profile, const QString& uid, QWidget* parent)
    : Dialog(parent), m_profile(profile)
{
    createWidgets(uid);
    setWindowTitle(dialogTitle());
    setWindowModality(Qt::WindowModal);
    resize(520, 347);

    for (BasePage* page : m_container->getPages()) {
        auto* versions = static_cast<InstallLoaderPage*>(page);
        connect(versions, &VersionSelectWidget::selectedVersionChanged, this, [this] { validate(selectedPage()); });
        connect(versions->view(), &QAbstractItemView::doubleClicked, this, &QDialog::accept);
    }
    connect(m_container, &PageContainer::selectedPageChanged, this,
            [this](BasePage*, BasePage* selected) { validate(selected); });
    selectedPage()->selectSearch();
    validate(selectedPage());
}

void InstallLoaderDialog::createWidgets(const QString& uid)
{
    m_container = new PageContainer(this, uid, this);
    m_container->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);

    auto* refresh = new QPushButton(tr("&Refresh"), this);
    refresh->setAutoDefault(false); // Enter in a search field shall install
    connect(refresh, &QPushButton::clicked, this, [this] { selectedPage()->loadList(true); });

    m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_buttons->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_buttons->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* row = new QHBoxLayout;
    row->setContentsMargins(0, 0, 6, 0); // ends where the lists do
    row->addWidget(refresh);
    row->addWidget(m_buttons);
    m_container->addButtons(row);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_container);
}

QList<BasePage*> InstallLoaderDialog::getPages()
{
    const QString firstGameOfFabric = "1.14";
    QList<BasePage*> pages;
    for (const InstallLoaderPage::Loader& loader :
         {InstallLoaderPage::Loader{"net.neoforged", "neoforged", tr("NeoForge")},
          {"net.minecraftforge", "forge", tr("Forge")},
          {"net.fabricmc.fabric-loader", "fabricmc", tr("Fabric"), firstGameOfFabric},
          {"org.quiltmc.quilt-loader", "quiltmc", tr("Quilt"), firstGameOfFabric},
          {"com.mumfrey.liteloader", "liteloader", tr("LiteLoader")}})
        pages.append(new InstallLoaderPage(loader, *m_profile));
    return pages;
}

QString InstallLoaderDialog::dialogTitle()
{
    return tr("Install Loader");
}

InstallLoaderPage* InstallLoaderDialog::selectedPage() const
{
    return static_cast<InstallLoaderPage*>(m_container->selectedPage());
}

void InstallLoaderDialog::validate(BasePage* page)
{
    const auto* versions = static_cast<InstallLoaderPage*>(page);
    m_buttons->button(QDialogButtonBox::Ok)->setEnabled(versions && versions->selectedVersion());
}

void InstallLoaderDialog::done(int result)
{
    const BaseVersion::Ptr version = result == Accepted ? selectedPage()->selectedVersion() : nullptr;
    if (version && m_profile) {
        const QString uid = selectedPage()->id();
        const QPointer<InstallLoaderDialog> alive(this);
        if (!changeComponentVersion(this, m_profile, uid, version->descriptor()) || !alive)
            return;
        if (const ComponentPtr loader = m_profile->getComponent(uid))
            loader->setEnabled(true);
    }
    Dialog::done(result);
}
