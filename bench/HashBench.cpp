// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "formats/MurmurHash2.h"

#include <QFile>
#include <QRandomGenerator>

namespace {

class FileReader : public Murmur2::Reader
{
public:
    explicit FileReader(const QString& path) : m_file(path) { require(m_file.open(QFile::ReadOnly), "opening"); }

    int read(char* buffer, int maxCount) override { return int(m_file.read(buffer, maxCount)); }
    bool atEnd() override { return m_file.atEnd() || m_file.error() != QFile::NoError; }
    void rewind() override { m_file.seek(0); }
    void close() override { m_file.close(); }

private:
    QFile m_file;
};

bool isWhitespace(quint8 byte)
{
    return byte == '\t' || byte == '\n' || byte == '\r' || byte == ' ';
}

} // namespace

/// Noise, because mods are zipped. The launcher has to read the file twice.
Comparison fingerprint(const QDir& input)
{
    constexpr int blockSize = 4 * 1024 * 1024;
    QList<quint32> noise(blockSize / 4);
    QRandomGenerator(1).fillRange(noise.data(), noise.size());
    const QString path = input.filePath("mod.jar");
    writeFile(path, QByteArray(reinterpret_cast<const char*>(noise.data()), blockSize).repeated(256));

    return {
        .tool = "cat",
        .byLauncher =
            [path](const QDir&) {
                FileReader reader(path);
                require(Murmur2::hash(reader, blockSize, isWhitespace) != 0, "hashing");
            },
        .byTool = [path](const QDir& folder) { runTool("cat", {path}, folder); },
    };
}
