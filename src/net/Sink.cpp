// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Sink.h"

namespace Net {

bool Sink::initAllValidators(QNetworkRequest& request)
{
    // Stops at the first validator that fails, so later ones are not called. Without validators,
    // the result is true.
    return std::all_of(m_validators.begin(), m_validators.end(), [&](auto& v) { return v->init(request); });
}

bool Sink::writeAllValidators(QByteArray& data)
{
    return std::all_of(m_validators.begin(), m_validators.end(), [&](auto& v) { return v->write(data); });
}

bool Sink::finalizeAllValidators(QNetworkReply& reply)
{
    return std::all_of(m_validators.begin(), m_validators.end(), [&](auto& v) { return v->validate(reply); });
}

void Sink::abortAllValidators()
{
    // Reaches also the validators whose `init` or `write` was skipped, and ignores their results.
    for (const auto& validator : m_validators)
        validator->abort();
}

} // namespace Net
