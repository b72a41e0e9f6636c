// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

#include <functional>
#include <optional>

class BaseInstance;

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
    /// The files are those of the last update.
    bool isVerified() const { return m_isVerified; }
    const QString& version() const { return m_version; }
    /// One line for the player.
    const QString& status() const { return m_status; }
    /// In percent; -1 when it is not known.
    int progress() const { return m_progress; }
    /// What the site offers, empty while that is what is installed.
    const QString& availableVersion() const { return m_availableVersion; }

    void installOrUpdate();
    void cancel();
    void checkForUpdate();
    /// Reads all files of the pack on the thread pool. `done` gets what is wrong with them, or nothing.
    void verify(const QObject* context, std::function<void(const QString& fault)> done) const;

    static bool parseManifest(const QByteArray& manifest, const QUrl& address, QString* version, QString* error);
    /// Nothing when the manifest does not count, and an empty version when it is the expected one.
    static std::optional<QString> availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                  const QByteArray& expectedHash);

    // They read files only, so any thread may call them.
    static bool verifyTools(const QString& gameRoot, bool french, QString* error);
    static bool verifyManagedFiles(const QString& gameRoot, const QByteArray& manifestHash, bool french,
                                   QString* error);

signals:
    /// Something of what can be asked above.
    void changed();
    /// The instance is there, or its files are new.
    void instanceReady();

private:
    bool m_isBusy = false;
    bool m_isVerified = false;
    int m_progress = -1;
    QString m_version;
    QString m_status;
    QString m_availableVersion;
};
