// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"

#include <QDir>
#include <QObject>

/// Operations on whole trees, file by file, so that each file can be left out, counted and reported.
///
/// Folders appear only as parents of files. Links to folders are neither entered nor taken along.
/// A filter sees paths relative to the source, and the empty text when the source is a single file.
/// `offset` narrows a run to that part of the tree, which comes to the same place under the destination.
namespace FS {

/// A file that fails does not stop the run; it makes the result false.
class copy : public QObject
{
    Q_OBJECT

public:
    copy(const QString& source, const QString& destination, QObject* parent = nullptr);

    /// Off: links to files are copied as links.
    copy& setFollowSymlinks(bool follow);
    copy& setFilter(Filter filter);

    /// On: only what the filter matches is copied. Off: all but that.
    copy& setWhitelistMode(bool whitelist);
    copy& setOverwrite(bool overwrite);

    bool operator()(const QString& offset, bool dryRun = false);
    bool operator()(bool dryRun = false) { return operator()(QString(), dryRun); }

    /// Files copied by the last run, or that a dry run would have copied.
    qint64 copiedCount() const { return m_copied; }

signals:
    void fileCopied(const QString& relativePath);
    void copyFailed(const QString& relativePath);

private:
    bool m_followSymlinks = true;
    Filter m_filter;
    bool m_whitelist = false;
    bool m_overwrite = false;
    QDir m_source;
    QDir m_destination;
    qint64 m_copied = 0;
};

/// Lays the content of `overrides` over `target`. Unlike `copy` this takes empty folders and the content of
/// linked folders along.
bool overrideFolder(const QString& target, const QString& overrides);

} // namespace FS
