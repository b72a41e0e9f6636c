// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ProjectRole.h"
#include "ui/download/RequestThrottle.h"
#include "ui/download/VersionBox.h"
#include "ui/newinstance/ModpackProviderBasePage.h"

#include <QPointer>
#include <QWidget>

#include <memory>
#include <optional>

class InstanceTask;
class NewInstanceDialog;
class PackFilterModel;
class PackListModel;
class QAbstractItemModel;
class QMessageBox;
class QModelIndex;
namespace Ui {
class PackPage;
}

/// A page that offers modpacks. Suggests the selected version to the dialog. Suggests nothing while the versions of the
/// chosen pack are loading, and after a new search.
///
/// A derived class creates its models as children of the page, and shows them with `setFilter` or `setList`. Widgets
/// that only some pages need are hidden until those pages show them.
class PackPage : public QWidget, public ModpackProviderBasePage
{
    Q_OBJECT

public:
    ~PackPage() override;

    void openedImpl() override;
    void retranslate() override;
    void setSearchTerm(const QString& term) override;
    QString getSerachTerm() const override;

protected:
    using Version = VersionBox::Version; ///< `id` can be any valid variant, and is passed to `suggest`

    struct Suggestion
    {
        QString version; ///< for the name of the instance; may be empty
        std::unique_ptr<InstanceTask> task;
    };

    PackPage(NewInstanceDialog* dialog, QWidget* parent);

    /// For a list that is loaded as a whole. The filter searches and sorts it.
    void setFilter(PackFilterModel* filter);
    /// Sets the list to show. With a filter, the list becomes its source model.
    void setList(PackListModel* list);

    /// Searches for the typed text. Also called when the sort order or the filter panel changes.
    void startSearch();
    /// Called when the page is opened, for Return, and when the player pauses after typing. The same text as before
    /// should only retry what has failed. Pages with a filter need not override this.
    virtual void search(const QString& text);
    /// Calls `setDescription` and `setVersions` for the chosen pack, at once or when answers arrive.
    virtual void showPack(const QModelIndex& row) = 0;
    void setDescription(const QString& html);
    void setVersions(const QList<Version>& versions, int chosen = 0);
    virtual Suggestion suggest(const QVariant& versionId) = 0;
    /// Returns the name for the icon that is made from the chosen pack's logo.
    virtual QString iconName(const QModelIndex& row) const = 0;
    /// Returns a text for the top of the page.
    virtual QString note() const { return {}; }

    /// Wraps a handler of answers about the chosen pack. Ignores answers once another pack is chosen or the page is
    /// deleted.
    template <typename Handler>
    auto ifStillChosen(Handler handler)
    {
        return [page = QPointer(this), choice = m_choiceCount, handler = std::move(handler)](auto&&... answer) {
            if (page && page->m_choiceCount == choice)
                handler(std::forward<decltype(answer)>(answer)...);
        };
    }

    /// Sends the requests of `showPack`. Waits while the player moves quickly through the list (see `RequestThrottle`).
    template <typename Request>
    void scheduleRequest(Request request)
    {
        m_requestThrottle.schedule(ifStillChosen(std::move(request)));
    }

    /// Shows an error about the chosen pack, once for each choice. A click on the pack tries again, and so does
    /// anything that reloads the list.
    void reportFailure(const QString& reason);
    /// Shows an error, unless another one is still shown.
    void showError(const QString& text);

    /// Leaves no pack chosen until the player chooses again.
    void clearChoice();
    QModelIndex chosenPack() const;
    /// Returns the pack of a row.
    template <typename Pack>
    static Pack packOf(const QModelIndex& row)
    {
        return row.data(PackRole).value<Pack>();
    }
    QString translated(const char* text) const;

    NewInstanceDialog* const m_dialog;
    const std::unique_ptr<Ui::PackPage> m_ui;

private:
    void setModel(QAbstractItemModel* model);
    void loadMissingAndSearch();
    void choose(const QModelIndex& row);
    void retryFailedPack();
    void suggestCurrent();
    void suggestIcon();
    void updateProgressBar();
    void explainEmptyList();

    QPointer<PackFilterModel> m_filter;
    QPointer<PackListModel> m_list;
    QPointer<QMessageBox> m_error;
    std::optional<QString> m_searched;
    RequestThrottle m_requestThrottle;
    int m_choiceCount = 0;
    bool m_hasPackFailed = false;
    bool m_lacksIcon = false;
    bool m_isIconPicked = false; ///< by the player, since the pack was chosen
};
