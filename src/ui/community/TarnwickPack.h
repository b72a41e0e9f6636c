// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QPointer>

#include <optional>

class BaseInstance;
class QNetworkReply;

/// Installs the community's official modpack from the site, updates it with the pack's own installer, and then checks
/// that its files are the published ones.
class TarnwickPack : public QObject
{
    Q_OBJECT

public:
    /// `window` owns this, and is the parent of its dialogs.
    explicit TarnwickPack(QWidget* window);

    /// Null while the pack is not installed.
    BaseInstance* instance() const;
    /// Whether the pack is being installed or updated.
    bool isBusy() const { return m_update && m_update->isRunning(); }
    /// Whether the files are those of the last update, as far as is known. `verify` checks them before each game.
    bool isVerified() const { return m_isVerified; }
    const QString& version() const { return m_version; }
    /// Returns one line for the player.
    QString status() const;
    /// In percent; -1 when unknown.
    int progress() const { return m_progress; }
    /// The newer version on the site. Empty while there is none.
    const QString& availableVersion() const { return m_availableVersion; }

    void installOrUpdate();
    void cancel();
    void checkForUpdate();
    /// Gets an error message, or an empty text when the files are correct.
    using FaultHandler = std::function<void(const QString& fault)>;
    /// Checks all files of the pack on the thread pool, and calls `done` with the result unless `context` was deleted.
    void verify(const QObject* context, FaultHandler done);

    /// Returns the version in a manifest. Empty when the manifest is invalid.
    static QString parseManifest(const QByteArray& manifest, const QUrl& address);
    /// Returns nothing when the manifest is invalid, and an empty version when it has the expected hash.
    static std::optional<QString> availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                  const QByteArray& expectedHash);

    // These return an error message, or an empty text when the files are correct. Thread-safe. After an abort, the
    // result has no meaning.
    static QString verifyTools(const QString& gameRoot, bool french);
    static QString verifyManagedFiles(
        const QString& gameRoot, const QByteArray& manifestHash, bool french,
        const IsAborted& isAborted = [] { return false; });

signals:
    /// Emitted when one of the getters above returns something else.
    void changed();

private:
    class Update;

    /// Returns the text in the current language.
    static QString text(const char* french, const char* english);
    static QUrl manifestAddress(const QNetworkReply& reply);
    static QNetworkReply* requestManifest(QObject* parent);

    void onInstancesChanged();
    void loadStateAndVerify();
    void runInitialVerification();
    void saveInstanceId(const BaseInstance& instance) const;
    void onManifestReceived();
    void onUpdateFinished();
    void setStatus(const QString& status);
    void setProgress(qint64 current, qint64 total);

    QWidget* const m_window;
    bool m_isVerified = false;
    int m_progress = -1;
    QString m_version;
    QString m_status;
    QString m_availableVersion;
    QByteArray m_manifestHash;
    QPointer<BaseInstance> m_knownInstance; ///< the instance that the status is about
    QPointer<Task> m_update;
    std::unique_ptr<QObject> m_initialCheck; ///< context of the check after the start: deleting it drops the result
    QPointer<QNetworkReply> m_checkReply;
};
