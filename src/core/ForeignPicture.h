// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>

#include <memory>

class QMovie;

/// Reads untrusted pictures, such as downloads or parts of packs and archives. They cannot include other files of this
/// machine, nor fill its memory.
///
/// Large pictures may take long. All functions may be called on any thread.
namespace ForeignPicture {

enum class Formats {
    Pixels,  ///< PNG, JPEG, WebP and all other raster formats
    Png,     ///< only PNG, whatever the extension of the file
    WithSvg, ///< raster formats and SVG, also gzipped
};

/// Returns null for other formats, and for pictures that would take too much memory. Larger pictures are scaled down to
/// fit `bounds`; SVGs always fill them.
QImage read(const QByteArray& data, Formats formats = Formats::Pixels, const QSize& bounds = {});
QImage readFile(const QString& path, Formats formats = Formats::Pixels, const QSize& bounds = {});

/// The original size, mostly without decoding the pixels. Empty where `read` would return null.
QSize sizeOf(const QByteArray& data, Formats formats = Formats::Pixels);
QSize sizeOfFile(const QString& path, Formats formats = Formats::Pixels);

/// Returns null when the picture has no animation.
std::unique_ptr<QMovie> movieOfFile(const QString& path);

} // namespace ForeignPicture
