// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INIFile.h"
#include "core/SettingsObject.h"

/// Settings in an INI file, which is rewritten on each change unless saving is suspended. Changes that are still
/// unsaved are lost with this object; until they are saved, `reload` does not read the file.
class INISettingsObject : public SettingsObject
{
    Q_OBJECT

public:
    /// The first path is the file to use. When it is missing, the first of the others that exists is copied to it.
    explicit INISettingsObject(const QStringList& paths, QObject* parent = nullptr);
    explicit INISettingsObject(const QString& path, QObject* parent = nullptr);

    virtual QString filePath() const { return m_filePath; }
    /// Neither reads nor writes the file.
    virtual void setFilePath(const QString& path) { m_filePath = path; }

    bool reload() override;
    void suspendSave() override;
    void resumeSave() override;

protected slots:
    void changeSetting(const Setting& setting, QVariant value) override;
    void resetSetting(const Setting& setting) override;

protected:
    QVariant retrieveValue(const Setting& setting) override;

private:
    bool load();
    void doSave();

    INIFile m_ini;
    QString m_filePath;
    bool m_damaged = false; ///< the file exists, but could not be read
};
