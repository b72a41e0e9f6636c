// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/HttpServer.h"

#include <QElapsedTimer>
#include <QJsonObject>

/// Serves the community's official pack: the archive that is imported first, and the update channel with two versions
/// of the files. The second one has newer mods, such as the optional "lanterns", and no "old-paths" any more.
///
/// The archive contains the installer of tests/sample/packinstaller, which describes how to make it fail.
class OfficialPack
{
public:
    /// `jarFolder` contains both programs of the installer. `address` is the site's address as the launcher knows it,
    /// when that is not the server's own.
    OfficialPack(HttpServer& server, const QString& jarFolder, const QByteArray& address = {});
    Q_DISABLE_COPY_MOVE(OfficialPack)

    /// Fields of `BuildConfig`: the digests that a launcher expects of the installer's programs.
    static QJsonObject digests(const QString& jarFolder);

    /// Publishes the second version. Without this call, that happens a minute after the first version was installed.
    void publishNext() { m_isNextOut = true; }

private:
    /// The manifest, and its permanent path.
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
