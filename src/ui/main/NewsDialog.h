// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"
#include "ui/main/NewsChecker.h"

namespace Ui {
class NewsDialog;
}

/// Shows a list of news articles, and the selected one.
class NewsDialog : public Dialog
{
    Q_OBJECT

public:
    explicit NewsDialog(const QList<std::shared_ptr<NewsEntry>>& entries, QWidget* parent = nullptr);
    ~NewsDialog() override;

public slots:
    void toggleArticleList();
    void selectedArticleChanged(int row);

private:
    std::unique_ptr<Ui::NewsDialog> m_ui;
    const QList<std::shared_ptr<NewsEntry>> m_entries; ///< the rows of the list
};
