// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "app/PageDialog.h"
#include "appearance/TranslationsModel.h"
#include "game/MCEditTool.h"
#include "game/Profilers.h"
#include "java/JavaInstallList.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/main/MainWindowServices.h"
#include "ui/settings/SettingsPages.h"

#include <QCheckBox>
#include <QFontComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTabWidget>
#include <QTextEdit>
#include <QToolButton>
#include <QTreeView>
#include <QVBoxLayout>

namespace {

/// The services that the pages use.
class SettingsServices : public MainWindowServices
{
public:
    SettingsServices()
    {
        // The base class holds pointers, and the objects behind them are members of this class,
        // which are complete before this body runs.
        m_translations = &m_languages;
        m_javalist = &m_javas;
        m_mcedit = &m_worldEditor;
        m_profilers = {{"jprofiler", std::make_shared<JProfilerFactory>()},
                       {"jvisualvm", std::make_shared<JVisualVMFactory>()}};
        // The loop runs over the values of a Qt map, and as_const keeps it from detaching the map.
        for (const auto& profiler : std::as_const(m_profilers))
            profiler->registerSettings(settings());
    }

private:
    TranslationsModel m_languages{path("translations")};
    JavaInstallList m_javas;
    MCEditTool m_worldEditor{settings()};
};

// The order of the members matters: the dialog keeps the address of the pages, so it is built
// after them and destroyed before them.
struct ShownSettings
{
    SettingsServices services;
    SettingsPages pages;
    PageDialog dialog{&pages, {}};
};

/// Adds a new control of the first of these classes that `control` belongs to.
template <typename... Kinds>
void addOneLike(const QWidget& control, QLayout& rows)
{
    // The fold stops at the first cast that succeeds, and the "true" is there because addWidget()
    // returns nothing. A derived class must therefore be listed before its base: with QComboBox
    // ahead of QFontComboBox, a font box would be copied as a plain one. A control of no listed
    // class adds nothing.
    static_cast<void>((... || (qobject_cast<const Kinds*>(&control) && (rows.addWidget(new Kinds), true))));
}

void open(QDialog& dialog)
{
    dialog.show();
    // Handles the events that show() has posted, so that the work of appearing falls within the
    // call.
    QCoreApplication::processEvents();
}

/// Opens a dialog with the same number of pages, and of controls of each kind, but without any function.
void openBareDialog(const PageDialog& like)
{
    QDialog dialog;
    // Without a parent at first. The layout at the end hands it to the dialog, which deletes it
    // together with the tabs.
    auto* pages = new QTabWidget;
    for (BasePage* page : like.findChild<PageContainer*>()->getPages()) {
        auto* tab = new QWidget;
        auto* rows = new QVBoxLayout(tab);
        // A page is a BasePage and a widget by separate bases, hence the cast across. The search
        // goes through all levels, so nested controls end up in one column.
        for (const QWidget* control : dynamic_cast<QWidget*>(page)->findChildren<QWidget*>()) {
            // A spin box, for example, holds a line edit named "qt_spinbox_lineedit", which the
            // new spin box brings along by itself.
            if (!control->objectName().startsWith("qt_")) // others are parts of a control
                addOneLike<QCheckBox, QRadioButton, QToolButton, QPushButton, QFontComboBox, QComboBox, QSpinBox,
                           QSlider, QLineEdit, QPlainTextEdit, QTextEdit, QTreeView, QLabel>(*control, *rows);
        }
        pages->addTab(tab, page->displayName());
    }
    (new QVBoxLayout(&dialog))->addWidget(pages);
    open(dialog);
}

} // namespace

Comparison openSettings(const QDir&)
{
    // Services and pages are made once and kept. A run of the launcher's side builds, shows and
    // destroys only the dialog, while the dialog in here serves as the pattern for the bare one.
    const auto shown = std::make_shared<ShownSettings>();
    return {
        .tool = "bare dialog",
        .byLauncher =
            [shown](const QDir&) {
                PageDialog dialog(&shown->pages, {});
                open(dialog);
            },
        .byTool = [shown](const QDir&) { openBareDialog(shown->dialog); },
    };
}
