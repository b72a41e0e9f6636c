// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/WorldDataPacksDialog.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "resources/PackFolderModels.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/PageContainer.h"
#include "ui/instance/PackPages.h"
#include "ui/instance/WorldListPage.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// Shows the data packs of one world in a dialog. The constructor makes a model of the world's
// "datapacks" folder, the provider puts a single page on that model, and a PageContainer displays
// it above the buttons. The Close button runs through reject() into done(), where the pages can
// still refuse.
struct DataPackPageProvider : BasePageProvider
{
    DataPackPageProvider(MinecraftInstance* instance, DataPackFolderModel* packs) : m_instance(instance), m_packs(packs)
    {
    }

    QList<BasePage*> getPages() override { return {new DataPackPage(m_instance, m_packs)}; }
    QString dialogTitle() override { return {}; }

    MinecraftInstance* const m_instance;
    DataPackFolderModel* const m_packs;
};

QSize dialogSizeFor(const QWidget& window)
{
    // A 1000 x 800 window gives 500 x 600, while 700 x 500 would give 350 x 375 and is raised to
    // 400 x 400.
    return QSize(window.width() / 2, window.height() * 3 / 4).expandedTo({400, 400});
}

} // namespace

WorldDataPacksDialog::WorldDataPacksDialog(MinecraftInstance* instance, const QString& worldFolder,
                                           const QString& worldName, QWidget* parent)
    : Dialog(parent, "DataPackDownloadGeometry")
    , m_packs(std::make_unique<DataPackFolderModel>(
          QDir(FS::PathCombine(worldFolder, "datapacks")), instance,
          !AppServices::instance()->settings()->get("ModMetadataDisabled").toBool(), true))
{
    setWindowTitle(WorldListPage::tr("Data packs for %1").arg(worldName));
    setWindowModality(Qt::WindowModal);
    // The parent must not be null here, as its window sets the size.
    resize(dialogSizeFor(*parent->window()));

    auto* layout = new QVBoxLayout(this);
    auto* nothing = new QPushButton(this); // the default button, so that Return presses no other
    nothing->setDefault(true);
    nothing->hide();
    layout->addWidget(nothing);

    DataPackPageProvider provider(instance, m_packs.get());
    // The container is also a child of the dialog, but the unique_ptr deletes it first, which
    // removes it from the children before QWidget deletes those.
    m_pages = std::make_unique<PageContainer>(&provider, QString(), this);
    m_pages->hidePageList();
    layout->addWidget(m_pages.get());

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close | QDialogButtonBox::Help, this);
    buttons->button(QDialogButtonBox::Help)->setEnabled(!BuildConfig.helpURL.isEmpty());
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::helpRequested, m_pages.get(), &PageContainer::help);
    layout->addWidget(buttons);
}

// Defined here because the header only declares the types that the unique_ptrs must delete.
WorldDataPacksDialog::~WorldDataPacksDialog() = default;

void WorldDataPacksDialog::done(int result)
{
    if (m_pages->prepareToClose())
        Dialog::done(result);
}
