// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/HttpServer.h"

#include <QElapsedTimer>
#include <QJsonObject>

/// The community's official pack, as its site offers it: the archive with which it begins, and the channel with two
/// versions of its files. The second one has a newer "lanterns", which is optional, and no "old-paths" any more.
///
/// The installer in the archive is a small program of ours. See there how it can be made to fail.
class OfficialPack
{
public:
    /// `jarFolder` has the two programs of the installer. `address` is how the launcher knows the site, when that is
    /// not the server's own address.
    OfficialPack(HttpServer& server, const QString& jarFolder, const QByteArray& address = {});
    Q_DISABLE_COPY_MOVE(OfficialPack)

    /// Fields of `BuildConfig`: what a launcher expects these programs to be.
    static QJsonObject digests(const QString& jarFolder);

    /// The channel offers the second version from now on. It begins with that by itself, a minute after the first one
    /// was installed.
    void publishNext() { m_isNextOut = true; }

private:
    /// The text of the manifest, and its lasting address.
    struct Version
    {
        QByteArray manifest;
        QByteArray path;
    };

    Version offer(int version);
    Answer stableManifest();

    HttpServer& m_server;
    const QByteArray m_address;
    const Version m_first = offer(1);
    const Version m_next = offer(2);
    bool m_isNextOut = false;
    QElapsedTimer m_sinceInstalled;
};
