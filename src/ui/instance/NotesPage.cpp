// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/NotesPage.h"

#include "ui/common/TextBrowser.h"

#include <QVBoxLayout>

NotesPage::NotesPage(BaseInstance* instance, QWidget* parent)
    : QWidget(parent), m_instance(instance), m_editor(new TextEditor)
{
    m_editor->setObjectName("noteEditor");
    m_editor->setTabChangesFocus(true);
    m_editor->setTextInteractionFlags(Qt::TextEditorInteraction | Qt::LinksAccessibleByMouse |
                                      Qt::LinksAccessibleByKeyboard);
    m_editor->setText(instance->notes());
    m_editor->document()->setModified(false);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, layout->contentsMargins().right(), 0);
    layout->addWidget(m_editor);
}

QIcon NotesPage::icon() const
{
    const QIcon icon = QIcon::fromTheme("notes");
    return icon.isNull() ? QIcon::fromTheme("news") : icon;
}

bool NotesPage::apply()
{
    // Notes that look like HTML are shown as such, and would lose their markup if they were written back unchanged.
    if (m_instance && m_editor->document()->isModified())
        m_instance->setNotes(m_editor->toPlainText());
    return true;
}
