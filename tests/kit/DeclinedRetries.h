// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

/// While this object exists, the question whether to retry failed requests is counted, and answered with "no".
class DeclinedRetries
{
public:
    DeclinedRetries()
    {
        NetJob::s_openRetryWindow = [this](NetJob& job) {
            ++m_count;
            QMetaObject::invokeMethod(&job, [&job] { job.answerRetry(false); }, Qt::QueuedConnection);
            return new QObject;
        };
    }
    ~DeclinedRetries() { NetJob::s_openRetryWindow = {}; }
    DeclinedRetries(const DeclinedRetries&) = delete;

    int count() const { return m_count; }

private:
    int m_count = 0;
};
