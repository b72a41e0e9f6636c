// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>

#include <memory>

class QMovie;

/// Pictures that others made: downloaded, or part of a pack, an archive or a theme. They never show other files of
/// this machine, nor fill its memory.
///
/// A function here may take long for a large picture. All of them may be called on any thread.
namespace ForeignPicture {

enum class Formats {
    Pixels,       ///< PNG, JPEG, WebP and all others that hold nothing but pixels
    Png,          ///< nothing else, whatever the name of the file says
    AlsoDrawings, ///< SVG as well, also zipped
};

/// Null when this is no such picture, or one that would take too much memory. One that is larger than `bounds` comes
/// scaled down to fit, a drawing always as large as fits.
QImage read(const QByteArray& data, Formats formats = Formats::Pixels, const QSize& bounds = {});
QImage readFile(const QString& path, Formats formats = Formats::Pixels, const QSize& bounds = {});

/// As it stands in the file, whose pixels are not read. Empty where reading would give nothing.
QSize sizeOf(const QByteArray& data, Formats formats = Formats::Pixels);
QSize sizeOfFile(const QString& path, Formats formats = Formats::Pixels);

/// Null when the picture stands still.
std::unique_ptr<QMovie> movieOfFile(const QString& path);

/// Whether Qt itself may read the file, as it does for icon themes. Also true where it would find no picture.
bool isHarmless(const QString& path);

} // namespace ForeignPicture
