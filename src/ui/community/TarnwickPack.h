// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ProcessGroup.h"
#include "tasks/WorkerTask.h"
#include "ui/community/DisabledMods.h"

#include <QPointer>
#include <QTimer>

#include <optional>

class BaseInstance;
class QNetworkReply;

/// Keeps the community's official modpack on this machine: installs it from the site, brings it up to date with the
/// pack's own installer, and proves afterwards that its files are the published ones.
class TarnwickPack : public QObject
{
    Q_OBJECT

public:
    /// Questions and progress stand over `window`, which owns this.
    explicit TarnwickPack(QWidget* window);
    ~TarnwickPack() override;

    /// Null while the pack is not installed.
    BaseInstance* instance() const;
    /// Something is being installed or updated.
    bool isBusy() const { return m_isBusy; }
    /// The files are those of the last update, as far as is known. `verify` makes sure before each game.
    bool isVerified() const { return m_isVerified; }
    const QString& version() const { return m_version; }
    /// One line for the player.
    QString status() const;
    /// In percent; -1 when it is not known.
    int progress() const { return m_progress; }
    /// What the site offers, empty while that is what is installed.
    const QString& availableVersion() const { return m_availableVersion; }

    void installOrUpdate();
    void cancel();
    void checkForUpdate();
    /// Takes what is wrong with the files, or nothing.
    using FaultHandler = std::function<void(const QString& fault)>;
    /// Reads all files of the pack on the thread pool.
    void verify(const QObject* context, FaultHandler done);

    static bool parseManifest(const QByteArray& manifest, const QUrl& address, QString* version, QString* error);
    /// Nothing when the manifest is not valid, and an empty version when it is the expected one.
    static std::optional<QString> availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                  const QByteArray& expectedHash);

    // These only read files, so any thread may call them. The answer of an aborted one means nothing.
    static bool verifyTools(const QString& gameRoot, bool french, QString* error);
    static bool verifyManagedFiles(
        const QString& gameRoot, const QByteArray& manifestHash, bool french, QString* error,
        const IsAborted& isAborted = [] { return false; });

signals:
    /// One of the answers above has changed.
    void changed();
    /// The instance is there, or its files are new.
    void instanceReady();

private:
    /// In the language of this moment.
    static QString text(const char* french, const char* english);
    static QString downloadingText();
    static QString unavailableText();
    static QUrl manifestAddress(const QNetworkReply& reply);

    /// Lets `check` look at files on the thread pool. `done` gets what it finds wrong.
    void checkFiles(std::function<QString(const IsAborted&)> check, const QObject* context, FaultHandler done);
    /// A fault ends the operation, else `next` is called; neither when the operation has ended by then.
    FaultHandler goOnWith(std::function<void()> next);
    void followInstance();
    void meetInstance();
    void verifyFirst();
    void setInstance(const BaseInstance& instance) const;
    QNetworkReply* requestManifest();
    void compareManifest(QNetworkReply* reply);

    // An operation goes from one of these to the next, and ends in `fail` or `succeed`.
    void adoptInstance();
    void askAboutCandidate(std::function<void()> next);
    void adoptCandidate();
    void importInstance();
    void importSucceeded();
    void synchronize();
    void fetchManifest();
    void readManifest(QNetworkReply* reply);
    void runInstaller(const QByteArray& manifest, const QUrl& address);
    void startInstaller(const QString& java, const QUrl& manifest);
    void installerFailed(QProcess::ProcessError error);
    void showInstallerOutput();
    void installerFinished(int exitCode, QProcess::ExitStatus status);
    void succeed();
    void fail(const QString& reason);

    /// The instance that is being brought up to date.
    BaseInstance* target() const;
    void reserve(BaseInstance* instance);
    void showStatus(const QString& status);
    void showProgress(qint64 current, qint64 total);

    QWidget* const m_window;
    bool m_isBusy = false;
    bool m_isVerified = false;
    bool m_isImporting = false;
    bool m_isCancelled = false;
    int m_progress = -1;
    int m_operation = 0; ///< grows whenever one begins or ends
    QString m_version;
    QString m_status;
    QString m_availableVersion;
    QByteArray m_manifestHash;
    QString m_committedId;          ///< of the instance that has come into the list last
    QPointer<BaseInstance> m_known; ///< whose files the status is about
    QPointer<BaseInstance> m_reserved;
    /// An instance that may become the pack. It does when the installer has run, unless the player declines.
    QPointer<BaseInstance> m_candidate;
    QStringList m_accepted; ///< what the player has agreed to of what it has beside the pack
    QStringList m_declined; ///< the other candidates, by their uuids
    DisabledMods m_disabledMods;
    QPointer<Task> m_import;
    QPointer<QNetworkReply> m_manifestReply;
    QPointer<QNetworkReply> m_checkReply;
    ProcessGroup m_installer{this};
    QTimer m_killTimer{this};
};
