// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/FileListing.h"
#include "kit/Settle.h"
#include "resources/ParseTask.h"

/// Blocks work on the thread pool while a test holds the mutex.
struct Gate
{
    QMutex mutex;
    std::atomic_int waiting = 0;

    void pass()
    {
        ++waiting;
        const QMutexLocker lock(&mutex);
        --waiting;
    }
};

/// A file whose text becomes its details. An empty file is invalid.
class Note : public Resource
{
public:
    using Resource::Resource;

    static std::unique_ptr<Resource> make(const QFileInfo& file)
    {
        auto note = makeResource<Note>(file);
        s_listing.pass(); // called once the file has been found
        return note;
    }

    QString m_text;
    static inline Gate s_listing;
};

class NoteParseTask : public ParseTask
{
public:
    explicit NoteParseTask(const Resource& note)
        : ParseTask([path = note.fileInfo().filePath()]() -> std::shared_ptr<Resource> {
            s_reading.pass();
            auto note = std::make_shared<Note>(QFileInfo(path));
            note->m_text = contentOf(path);
            return note->m_text.isEmpty() ? nullptr : note;
        })
    {
    }

    void applyTo(Resource& shown) override { static_cast<Note&>(shown).m_text = static_cast<Note&>(*result()).m_text; }

    static inline Gate s_reading;
};

class NoteList : public ResourceFolderModel
{
public:
    explicit NoteList(const QString& folder, BaseInstance* instance = nullptr, bool isIndexed = false)
        : ResourceFolderModel(
              {"notes", commonColumns, &Note::make, [](const Resource& note) { return new NoteParseTask(note); }},
              QDir(folder), instance, isIndexed, true)
    {
    }

    void settle() { ::settle(*this); }

    /// Each file with its details.
    QStringList notes() const
    {
        QStringList lines;
        for (const Resource* resource : allResources())
            lines += resource->internalId() + ": " + static_cast<const Note*>(resource)->m_text;
        lines.sort();
        return lines;
    }

    using ResourceFolderModel::indexOf;
};
