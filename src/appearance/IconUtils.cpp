// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconUtils.h"

#include "core/GZip.h"

#include <QDirIterator>
#include <QImageReader>
#include <QXmlStreamReader>

namespace {
const QStringList iconSuffixes = {"svg", "png", "ico", "gif", "jpg", "jpeg", "webp"};
}

namespace IconUtils {

QString findBestIconIn(const QString& folder, const QString& name)
{
    for (QDirIterator files(folder, QDir::Files); files.hasNext();) {
        const QFileInfo file = files.nextFileInfo();
        if ((file.completeBaseName() == name || file.fileName() == name) && isIconSuffix(file.suffix()))
            return file.absoluteFilePath();
    }
    return {};
}

bool isIconSuffix(const QString& suffix)
{
    return iconSuffixes.contains(suffix);
}

QString getIconFilter()
{
    return "(*." + iconSuffixes.join(" *.") + ')';
}

bool showsOtherFiles(const QString& picture)
{
    const bool isDrawing = QImageReader::imageFormat(picture).startsWith("svg") ||
                           QFileInfo(picture).suffix().startsWith("svg", Qt::CaseInsensitive); // Qt goes by either
    if (!isDrawing)
        return false;

    QFile file(picture);
    if (!file.open(QIODevice::ReadOnly))
        return true;
    const QByteArray content = file.readAll();
    QByteArray unzipped;
    QXmlStreamReader reader(GZip::unzip(content, unzipped) ? unzipped : content);
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement || reader.name() != u"image")
            continue;
        for (const QXmlStreamAttribute& attribute : reader.attributes()) {
            if (attribute.name() == u"href" && !attribute.value().trimmed().startsWith(u"data"))
                return true;
        }
    }
    return false;
}

} // namespace IconUtils
