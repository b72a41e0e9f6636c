// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"
#include "ui/download/SearchFilter.h"

#include <QPointer>
#include <QWidget>

class MinecraftInstance;
class QAbstractButton;
class QSplitter;
class VersionProxyModel;
namespace Ui {
class ModFilterWidget;
}

/// The panel beside a search in which players set its filter.
class ModFilterWidget : public QWidget
{
    Q_OBJECT

public:
    using Filter = SearchFilter;
    using CategoryReader = QList<ModPlatform::Category>(const QJsonDocument& answer);

    /// Hidden at first. An instance sets what fits it, and may be null. Only Modrinth can filter by all that an
    /// `extended` one offers.
    static std::unique_ptr<ModFilterWidget> create(MinecraftInstance* instance, bool extended);
    ~ModFilterWidget() override;

    /// In the first place there, where it stays. The button shows and hides it, and Tab reaches it after `previous`.
    void placeIn(QSplitter* splitter, QAbstractButton* button, QWidget* previous);
    /// Asks what the platform sorts its projects into, again each time that the panel is shown without. It does, too.
    void loadCategories(const Net::JsonRequest::Ptr& request, CategoryReader* reader);

    /// The same one each time, which changes with the panel.
    std::shared_ptr<const Filter> getFilter();
    /// Whether it has changed since the last `getFilter()`.
    bool changeMark() const { return m_isChanged; }

public slots:
    void setCategories(const QList<ModPlatform::Category>& categories);

signals:
    void filterChanged();

protected:
    void changeEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    ModFilterWidget(MinecraftInstance* instance, bool isExtended);
    void takeOver(MinecraftInstance& instance);
    void offerManyVersions();
    void offerOneVersion();
    void fillVersionBox();
    void takeVersion();
    void loadVersions();
    void connectBoxes();
    void orderTabs();

    QList<ModPlatform::IndexedVersionType> chosenReleaseTypes() const;
    template <typename T>
    void change(T Filter::*field, const T& value);

    const std::unique_ptr<Ui::ModFilterWidget> m_ui;
    const std::shared_ptr<Filter> m_filter = std::make_shared<Filter>();
    bool m_isChanged = false;
    VersionProxyModel* const m_versions;
    Task::Ptr m_versionsLoad;
    Net::JsonRequest::Ptr m_categories;
    QPointer<QWidget> m_previous; ///< for the Tab key
};
