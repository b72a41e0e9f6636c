// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ProjectRole.h"
#include "ui/download/RowPause.h"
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

/// A page that offers packs. What its version box shows is what the dialog creates: nothing is suggested before the
/// chosen pack's versions are there, nor after another search.
///
/// A derived class makes its models as children of the page, and shows them with `setFilter` or `setList`. Widgets of
/// the form that only some pages need are hidden until they show them.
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
    using Version = VersionBox::Version; ///< with any valid `id`, which comes back in `suggest`

    struct Suggestion
    {
        QString version; ///< for the name of the instance; may be empty
        std::unique_ptr<InstanceTask> task;
    };

    PackPage(NewInstanceDialog* dialog, QWidget* parent);

    /// For a list that is loaded as a whole. Its search and its orders are those of the filter.
    void setFilter(PackFilterModel* filter);
    /// The list that is shown now: below the filter, if there is one.
    void setList(PackListModel* list);

    /// Searches for what the player has typed, also after any other change of what is searched for.
    void startSearch();
    /// Called when the page is opened, for Return, and for another text once the player pauses. The text may be the
    /// same as before: then only what has failed is asked for again. With a filter there is nothing to override.
    virtual void search(const QString& text);
    /// Calls the next two functions, at once or when answers come.
    virtual void showPack(const QModelIndex& row) = 0;
    void setDescription(const QString& html);
    void setVersions(const QList<Version>& versions, int chosen = 0);
    virtual Suggestion suggest(const QVariant& versionId) = 0;
    /// Under which name the chosen pack's logo becomes an icon.
    virtual QString iconName(const QModelIndex& row) const = 0;
    /// A text above everything else on the page.
    virtual QString note() const { return {}; }

    /// For every answer about the chosen pack. What it returns does nothing when another one is chosen by then, or when
    /// the page is gone.
    template <typename Handler>
    auto ifStillChosen(Handler handler)
    {
        return [page = QPointer(this), choice = m_choice, handler = std::move(handler)](auto&&... answer) {
            if (page && page->m_choice == choice)
                handler(std::forward<decltype(answer)>(answer)...);
        };
    }

    /// For what `showPack` asks a service: it may have to wait until the player stops at a pack.
    template <typename Question>
    void askAboutPack(Question question)
    {
        m_pause.ask(ifStillChosen(std::move(question)));
    }

    /// Tells why the chosen pack cannot be shown, once for each choice. A click on it tries again, and so does what
    /// makes a list try again.
    void reportFailure(const QString& reason);
    /// Shows nothing while there is still another error.
    void showError(const QString& text);

    /// No pack is chosen then, until the player chooses again.
    void clearChoice();
    QModelIndex chosenPack() const;
    /// The record behind a row.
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
    void loadAgain();
    void choose(const QModelIndex& row);
    void chooseAgainIfFailed();
    void suggestCurrent();
    void suggestIcon();
    void showProgress();
    void explainEmptyList();

    QPointer<PackFilterModel> m_filter;
    QPointer<PackListModel> m_list;
    QPointer<QMessageBox> m_error;
    std::optional<QString> m_searched;
    RowPause m_pause;
    int m_choice = 0; ///< counts the choices
    bool m_hasPackFailed = false;
    bool m_lacksIcon = false;
    bool m_isIconPicked = false; ///< since the pack was chosen
};
