// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"

#include <QMap>
#include <QPointer>
#include <QUrl>
#include <QWidget>

#include <memory>
#include <optional>

class InstanceProxyModel;
class InstanceView;

/// Shows the player's instances as tiles, and has all actions for them, which windows add to their menus and tool bars.
class InstanceBrowser : public QWidget
{
    Q_OBJECT

public:
    enum Action {
        Add,
        Launch,
        Kill,
        Rename,
        ChangeIcon, ///< shows the icon of the selected instance
        ChangeGroup,
        Edit,
        OpenFolder,
        Export,
        ExportZip,
        ExportMrPack,
        ExportFlamePack,
        Copy,
        Delete,
        CreateShortcut,
        UndoDelete
    };

    explicit InstanceBrowser(QWidget* parent = nullptr);

    /// The instance that the actions apply to. Null when there is none, which can change during every dialog.
    BaseInstance* selectedInstance() const { return m_instanceOverride ? *m_instanceOverride : m_selected; }
    /// Sets the instance, or null, that the actions apply to while the community covers the instances. Without a value,
    /// they apply to the selected instance again.
    void setInstanceOverride(const std::optional<QPointer<BaseInstance>>& instance);
    /// Selects the instance, expands its group and scrolls to it. Does nothing when there is no such instance.
    void selectInstance(const QString& id);
    /// Opens the dialog for a new instance. `source` is a file to import. Without a `group`, the last one is
    /// preselected. `extraInfo` is for `InstanceImportTask`.
    void addInstance(const QString& source = {}, const QString& group = {},
                     const QMap<QString, QString>& extraInfo = {});

    QAction* action(Action id) const { return m_actions.value(id); }
    /// The actions for the selected instance that menus and tool bars show, with separators.
    const QList<QAction*>& instanceActions() const { return m_instanceActions; }

signals:
    /// Emitted when another instance is selected, or none, and when the selected one has changed.
    void selectionChanged();
    /// Emitted when the player has created, imported, copied or restored an instance.
    void instanceCreated();
    void editRequested(BaseInstance* instance);
    void urlsDropped(const QList<QUrl>& urls);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    // InstanceBrowser.cpp: the setup, and the selection
    void setUpView();
    void connectServices();
    void refresh();
    void onCurrentInstanceChanged(BaseInstance* instance);
    bool makeCurrent(const QString& id);
    void restoreSelection();
    void saveSelectionToSettings();

    // InstanceBrowserActions.cpp: the actions. Most of them are functions that only use the public interface.
    struct ActionInfo;
    static QList<ActionInfo> actionInfos();
    void setUpActions();
    void retranslateActions();
    void updateActions();
    bool finishNameEditing();
    void triggerLaunchShortcut(const QKeySequence& key);
    void rename();
    void offerFolderRename(const QPointer<BaseInstance>& instance, const QString& oldName, const QString& newName);
    void copySelected();
    void deleteSelected();

    // InstanceBrowserCreate.cpp: creating instances, and the context menu of tiles and groups
    void showContextMenu(const QPoint& position);

    InstanceView* m_view = nullptr;
    InstanceProxyModel* m_sortProxy = nullptr;
    QPointer<BaseInstance> m_selected;
    std::optional<QPointer<BaseInstance>> m_instanceOverride;
    QMap<Action, QAction*> m_actions;
    QList<QAction*> m_instanceActions;
};
