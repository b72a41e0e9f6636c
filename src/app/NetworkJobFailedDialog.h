// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class NetJob;

namespace Ui {
class NetworkJobFailedDialog;
}

/// Lists the requests of a job that failed, and asks whether to try them again.
class NetworkJobFailedDialog : public Dialog
{
    Q_OBJECT

public:
    NetworkJobFailedDialog(const QString& jobName, int attempts, int requests, int failed, QWidget* parent = nullptr);
    ~NetworkJobFailedDialog() override;

    /// Opens the dialog for this job, which gets the answer later. Set as `NetJob::s_openRetryWindow`.
    static NetworkJobFailedDialog* openFor(NetJob& job);

    void addFailedRequest(const QUrl& url, const QString& error) const;

private:
    void copyUrl() const;

    std::unique_ptr<Ui::NetworkJobFailedDialog> m_ui;
};
