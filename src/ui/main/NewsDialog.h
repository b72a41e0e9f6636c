// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/main/NewsChecker.h"

#include <QDialog>
#include <QHash>

namespace Ui {
class NewsDialog;
}

/// The news to read: a list of articles, and the selected one.
class NewsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit NewsDialog(const QList<std::shared_ptr<NewsEntry>>& entries, QWidget* parent = nullptr);
    ~NewsDialog() override;

public slots:
    void toggleArticleList();
    void selectedArticleChanged(const QString& title);

private:
    std::unique_ptr<Ui::NewsDialog> m_ui;
    QHash<QString, std::shared_ptr<NewsEntry>> m_entries; ///< by their titles
};
