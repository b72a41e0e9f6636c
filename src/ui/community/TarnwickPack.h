// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QPointer>

#include <optional>

class BaseInstance;
class QNetworkReply;

/// Keeps the community's official modpack on this machine: installs it from the site, brings it up to date with the
/// pack's own installer, and proves afterwards that its files are the published ones.
class TarnwickPack : public QObject
{
    Q_OBJECT

public:
    /// `window` owns this, and is the parent of its dialogs.
    explicit TarnwickPack(QWidget* window);

    /// Null while the pack is not installed.
    BaseInstance* instance() const;
    /// Something is being installed or updated.
    bool isBusy() const { return m_update && m_update->isRunning(); }
    /// The files are those of the last update, as far as is known. `verify` makes sure before each game.
    bool isVerified() const { return m_isVerified; }
    const QString& version() const { return m_version; }
    /// One line for the player.
    QString status() const;
    /// In percent; -1 when it is not known.
    int progress() const { return m_progress; }
    /// The newer version on the site. Empty while there is none.
    const QString& availableVersion() const { return m_availableVersion; }

    void installOrUpdate();
    void cancel();
    void checkForUpdate();
    /// Takes what is wrong with the files, or nothing.
    using FaultHandler = std::function<void(const QString& fault)>;
    /// Reads all files of the pack on the thread pool.
    void verify(const QObject* context, FaultHandler done);

    /// The version that a manifest announces. Empty when the manifest is not valid.
    static QString parseManifest(const QByteArray& manifest, const QUrl& address);
    /// Nothing when the manifest is not valid, and an empty version when it is the expected one.
    static std::optional<QString> availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                  const QByteArray& expectedHash);

    // These return what is wrong with the files, or nothing. Any thread may call them. The answer of an aborted one
    // means nothing.
    static QString verifyTools(const QString& gameRoot, bool french);
    static QString verifyManagedFiles(
        const QString& gameRoot, const QByteArray& manifestHash, bool french,
        const IsAborted& isAborted = [] { return false; });

signals:
    /// Emitted when one of the getters above returns something else.
    void changed();

private:
    class Update;

    /// In the language that is chosen now.
    static QString text(const char* french, const char* english);
    static QUrl manifestAddress(const QNetworkReply& reply);
    static QNetworkReply* requestManifest(QObject* parent);

    void followInstance();
    void meetInstance();
    void verifyFirst();
    void setInstance(const BaseInstance& instance) const;
    void compareManifest();
    void finishUpdate();
    void showStatus(const QString& status);
    void showProgress(qint64 current, qint64 total);

    QWidget* const m_window;
    bool m_isVerified = false;
    int m_progress = -1;
    QString m_version;
    QString m_status;
    QString m_availableVersion;
    QByteArray m_manifestHash;
    QPointer<BaseInstance> m_known; ///< whose files the status is about
    QPointer<Task> m_update;
    std::unique_ptr<QObject> m_firstCheck; ///< context of the check after the start: deleting it drops the result
    QPointer<QNetworkReply> m_checkReply;
};
