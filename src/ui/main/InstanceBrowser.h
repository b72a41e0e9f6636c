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

/// The player's instances as tiles, and all that can be done with them. Whatever stands around it takes its actions
/// into menus and tool bars. Each of its faces has a source file of its own.
class InstanceBrowser : public QWidget
{
    Q_OBJECT

public:
    enum Action {
        Add,
        Launch,
        Kill,
        Rename,
        ChangeIcon, ///< has the icon of the selected instance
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

    /// The instance that the actions are for. Null when there is none, which can be so after every dialog.
    BaseInstance* selectedInstance() const { return m_standIn ? *m_standIn : m_selected; }
    /// While the community covers the instances, the actions are for the instance that is shown there, if any.
    void setStandIn(const std::optional<QPointer<BaseInstance>>& instance);
    /// Also opens its group, and scrolls there. Nothing changes when there is no such instance.
    void selectInstance(const QString& id);
    /// From a file to import, or from what the player chooses. Without a group, the one of the last time is offered.
    /// `extraInfo` is for `InstanceImportTask`.
    void addInstance(const QString& source = {}, const QString& group = {},
                     const QMap<QString, QString>& extraInfo = {});

    QAction* action(Action id) const { return m_actions.value(id); }
    /// Most of those for the selected instance, with separators, as menus and tool bars show them.
    const QList<QAction*>& instanceActions() const { return m_instanceActions; }

signals:
    /// Another instance is selected, or none, or something about the selected one has changed.
    void selectionChanged();
    /// By the player, out of nothing, a file, another instance or the trash.
    void instanceMade();
    void editRequested(BaseInstance* instance);
    void urlsDropped(const QList<QUrl>& urls);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    // InstanceBrowser.cpp: how it is built, and which instance is selected
    void setUpView();
    void connectServices();
    void refresh();
    void setSelected(BaseInstance* instance);
    bool makeCurrent(const QString& id);
    void restoreSelection();
    void storeSelection();

    // InstanceBrowserActions.cpp: what can be done. Most actions need no more than what is public here.
    struct ActionInfo;
    static QList<ActionInfo> actionInfos();
    void setUpActions();
    void nameActions();
    void updateActions();
    bool finishRename();
    void launchByKey(const QKeySequence& key);
    void rename();
    void renameFolderToo(const QPointer<BaseInstance>& instance, const QString& oldName, const QString& newName);
    void copySelected();
    void deleteSelected();

    // InstanceBrowserCreate.cpp: new instances, and the menu of tiles and groups
    void showContextMenu(const QPoint& position);

    InstanceView* m_view = nullptr;
    InstanceProxyModel* m_sortProxy = nullptr;
    QPointer<BaseInstance> m_selected;
    std::optional<QPointer<BaseInstance>> m_standIn;
    QMap<Action, QAction*> m_actions;
    QList<QAction*> m_instanceActions;
};
