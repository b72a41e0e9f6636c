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

/// The panel beside the search results in which players set the filter.
class ModFilterWidget : public QWidget
{
    Q_OBJECT

public:
    using Filter = SearchFilter;
    using CategoryReader = QList<ModPlatform::Category>(const QJsonDocument& answer);

    /// Creates a hidden panel. Its filter fits the instance, which may be null. An `extended` panel has filters that
    /// only Modrinth supports.
    static std::unique_ptr<ModFilterWidget> create(MinecraftInstance* instance, bool extended);
    ~ModFilterWidget() override;

    /// Inserts the panel at the start of the splitter. The button shows and hides the panel, and Tab reaches the panel
    /// after `previousTabStop`.
    void placeIn(QSplitter* splitter, QAbstractButton* button, QWidget* previousTabStop);
    /// Loads the platform's categories. Tries again whenever the panel is shown without them.
    void loadCategories(const Net::JsonRequest::Ptr& request, CategoryReader* reader);

    /// Always returns the same object, which the panel keeps up to date.
    std::shared_ptr<const Filter> getFilter();
    /// Whether the filter has changed since the last `getFilter()`.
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
    void translateLoaders();
    void initializeFilter(MinecraftInstance& instance);
    void setUpMultiVersionBox();
    void setUpSingleVersionBox();
    void fillVersionBox();
    void applySelectedVersion();
    void loadVersions();
    void connectBoxes();
    void updateTabOrder();

    QList<ModPlatform::IndexedVersionType> chosenReleaseTypes() const;
    template <typename T>
    void change(T Filter::* field, const T& value);

    const std::unique_ptr<Ui::ModFilterWidget> m_ui;
    const std::shared_ptr<Filter> m_filter = std::make_shared<Filter>();
    bool m_isChanged = false;
    VersionProxyModel* const m_versions;
    Task::Ptr m_versionsLoad;
    Net::JsonRequest::Ptr m_categories;
    QPointer<QWidget> m_previousTabStop; ///< the widget before the panel in the tab order
};
