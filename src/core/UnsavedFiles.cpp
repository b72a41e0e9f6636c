// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/UnsavedFiles.h"

#include "core/AppServices.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

// Keeps failed saves in a queue and runs them again on one single-shot timer. `report` queues a
// save and arms the timer for a second later. When it fires, `retry` runs the whole queue, and a
// save that fails again has to come back through `report`. What is then left in the queue decides
// both the next delay and whether `warnOnce` emits `keepFailing`.
UnsavedFiles::UnsavedFiles()
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &UnsavedFiles::retry);
}

void UnsavedFiles::report(QObject* owner, const QString& path, std::function<void()> save)
{
    const AppServices* const app = AppServices::instance();
    if (!app)
        return;
    UnsavedFiles& all = *app->unsavedFiles();
    const bool isKnown = std::any_of(all.m_files.begin(), all.m_files.end(),
                                     [&](const File& file) { return file.owner == owner && file.path == path; });
    if (!isKnown)
        all.m_files.push_back({owner, path, std::move(save)});
    if (!all.m_timer.isActive())
        all.m_timer.start(1s);
}

void UnsavedFiles::retry()
{
    // The list is emptied before the saves run, as a save may call `report`, which appends to
    // `m_files` and could invalidate this loop.
    for (const File& file : std::exchange(m_files, {})) {
        if (file.owner)
            file.save();
    }
    // A `report` during the loop may have started the timer with one second, so it is stopped or
    // set to the longer delay here.
    if (m_files.empty())
        m_timer.stop();
    else
        m_timer.start(10s);
    warnOnce(m_hasWarnedOfFiles, false);
    warnOnce(m_hasWarnedOfKeyStore, true);
}

void UnsavedFiles::warnOnce(bool& hasWarned, bool isKeyStore)
{
    const auto file = std::find_if(m_files.begin(), m_files.end(),
                                   [isKeyStore](const File& file) { return file.path.isEmpty() == isKeyStore; });
    const bool isFailing = file != m_files.end();
    const bool hadWarned = std::exchange(hasWarned, isFailing);
    if (isFailing && !hadWarned)
        emit keepFailing(QString(file->path)); // copied, as a slot may call `retry`
}

void UnsavedFiles::resetKeyStoreWarning()
{
    if (const AppServices* const app = AppServices::instance())
        app->unsavedFiles()->m_hasWarnedOfKeyStore = false;
}

void UnsavedFiles::resetFileWarning()
{
    m_hasWarnedOfFiles = false;
    if (!m_files.empty())
        m_timer.start(1s);
}
