// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/BasePage.h"

#include <QPointer>
#include <QWidget>

// Declares a page that shows an instance's notes in a text editor and writes them back through
// `apply`. The instance is held by a `QPointer`, as it may be deleted before the page.
class TextEditor;

/// The player's notes about an instance.
class NotesPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit NotesPage(BaseInstance* instance, QWidget* parent = nullptr);

    QString id() const override { return "notes"; }
    QString displayName() const override { return tr("Notes"); }
    QIcon icon() const override;
    QString helpPage() const override { return "Notes"; }
    bool apply() override;

private:
    const QPointer<BaseInstance> m_instance;
    TextEditor* m_editor;
};
