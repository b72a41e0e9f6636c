// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDate>
#include <QFileInfo>
#include <QList>
#include <QStringList>

/// A choice for the background picture, "the cat". The picture may depend on the date.
class CatPack
{
public:
    virtual ~CatPack() = default;

    virtual QString id() const = 0;
    virtual QString name() const = 0;
    /// The path of today's picture.
    virtual QString path() const = 0;
};

/// A built-in picture, with variants for Christmas, Halloween and the launcher's birthday.
class BasicCatPack : public CatPack
{
public:
    explicit BasicCatPack(const QString& id) : BasicCatPack(id, id) {}
    BasicCatPack(const QString& id, const QString& name) : m_id(id), m_name(name) {}

    QString id() const override { return m_id; }
    QString name() const override { return m_name; }
    QString path() const final;
    virtual QString path(const QDate& date) const;

protected:
    QString m_id;
    QString m_name;
};

/// A single picture file.
class FileCatPack : public BasicCatPack
{
public:
    FileCatPack(const QString& name, const QFileInfo& file) : BasicCatPack(name), m_path(file.absoluteFilePath()) {}

    using BasicCatPack::path;
    QString path(const QDate&) const override { return m_path; }

private:
    QString m_path;
};

/// A day of any year.
struct PartialDate
{
    int month;
    int day;
};

/// A folder with a manifest, "catpack.json". The manifest names a picture, or a folder with a picture for each day (a
/// random one if the folder is called "random"), and pictures for parts of the year.
class JsonCatPack : public BasicCatPack
{
public:
    /// Throws when the manifest is invalid or contains a path outside of its folder.
    explicit JsonCatPack(const QFileInfo& manifest);

    using BasicCatPack::path;
    QString path(const QDate& date) const override;

private:
    struct Variant
    {
        QString path;
        PartialDate startTime;
        PartialDate endTime;
    };

    QString m_defaultPath;
    QList<Variant> m_variants;
};

/// Name filters for all image formats that Qt can read.
QStringList pictureNameFilters();
