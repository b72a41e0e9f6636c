// SPDX-License-Identifier: GPL-3.0-or-later

// Generates the launcher's pictures from their drawings during the build.
//
// A drawing can be combined with a frame: each <g class="..."> in the frame is filled with the drawing's group of that
// class, or with the whole drawing if it has no groups. So one face makes a block, and the cat gets a hat.

#include "../MadeFiles.h"

#include <QBuffer>
#include <QHash>
#include <QHashSeed>
#include <QImage>
#include <QImageReader>
#include <QPainter>
#include <QSvgRenderer>

#include <algorithm>
#include <cstdio>

namespace {

QList<QDomElement> parts(const QDomDocument& drawing)
{
    QList<QDomElement> result;
    const QDomNodeList groups = drawing.elementsByTagName("g");
    for (int i = 0; i < groups.size(); ++i)
        if (groups.at(i).toElement().hasAttribute("class"))
            result.append(groups.at(i).toElement());
    return result;
}

QDomDocument framed(const QDomDocument& drawing, const QString& frame)
{
    QDomDocument result = readSvg(frame);
    const QList<QDomElement> given = parts(drawing);
    for (QDomElement& place : parts(result)) {
        const QString name = place.attribute("class");
        const auto part = std::ranges::find(given, name, [](const auto& each) { return each.attribute("class"); });
        if (part == given.end() && !given.isEmpty())
            continue;
        const QDomElement source = part == given.end() ? drawing.documentElement() : *part;
        for (QDomNode node = source.firstChild(); !node.isNull(); node = node.nextSibling())
            place.appendChild(result.importNode(node, true));
    }
    return result;
}

QImage paint(const QDomDocument& drawing, QSize size)
{
    QSvgRenderer renderer(drawing.toByteArray(-1));
    QImage result(size, QImage::Format_ARGB32);
    result.fill(Qt::transparent);
    QPainter painter(&result);
    renderer.render(&painter);
    return result;
}

/// The older icons are pixel art: each large pixel gets the color that covers most of its area.
QImage pixelArt(const QDomDocument& drawing, int size)
{
    const int fine = 8;
    const QImage large = paint(drawing, {size * fine, size * fine});
    QImage result(size, size, QImage::Format_ARGB32);
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            QHash<QRgb, int> votes;
            for (int i = 0; i < fine * fine; ++i) {
                const QRgb color = large.pixel(x * fine + i % fine, y * fine + i / fine);
                ++votes[qAlpha(color) < 128 ? 0 : (color | 0xff000000) & 0xfff8f8f8];
            }
            const auto most = std::max_element(votes.begin(), votes.end());
            result.setPixel(x, y, most.key());
        }
    }
    return result;
}

QByteArray png(const QImage& picture)
{
    QBuffer buffer;
    picture.save(&buffer, "PNG", 0); // 0: strongest compression
    return buffer.data();
}

/// Instance icons that also exist as an older drawing, with the sizes of those.
const std::pair<QStringList, QList<int>> olderInstanceIcons[] = {
    {{"chicken", "creeper", "enderpearl", "ftb_logo", "gear", "herobrine", "magitech", "meat", "netherstar", "skeleton",
      "squarecreeper", "steve"},
     {32, 128}},
    {{"brick", "diamond", "dirt", "gold", "grass", "iron", "planks", "stone", "tnt"}, {32}},
    {{"enderman"}, {50}},
    {{"flame"}, {128}},
};

/// Instance icons that the launcher contains only as PNG, with their sizes.
const QHash<QString, QList<int>> paintedInstanceIcons = {
    {"forge", {128}}, {"ftb_glow", {32, 128}}, {"liteloader", {128}}};

QString instanceIcon(const QString& folder, const QString& file)
{
    return "icons/bellweir/" + folder + "/instances/" + file;
}

QString fixedFolder(int size)
{
    return QString("%1x%1").arg(size);
}

void addInstanceIcon(const QString& name, QDomDocument drawing, MadeFiles& output)
{
    const QList<int> sizes = paintedInstanceIcons.value(name);
    for (const int size : sizes)
        output.add(instanceIcon(fixedFolder(size), name + ".png"), png(paint(drawing, {size, size})));
    if (sizes.isEmpty()) {
        // The largest size at which the icon is shown when it is opened by its path.
        drawing.documentElement().setAttribute("width", 128);
        drawing.documentElement().setAttribute("height", 128);
        output.add(instanceIcon("scalable", name + ".svg"), drawing.toByteArray(-1));
    }

    for (const auto& [names, olderSizes] : olderInstanceIcons) {
        if (!names.contains(name))
            continue;
        for (const int size : olderSizes) {
            const QImage pixels = pixelArt(drawing, size == 50 ? 25 : 32);
            output.add(instanceIcon(fixedFolder(size), name + "_legacy.png"), png(pixels.scaled(size, size)));
        }
    }
}

void makeInstanceIcons(const QString& source, MadeFiles& output)
{
    for (const QFileInfo& file : QDir(source).entryInfoList({"*.svg"}, QDir::Files)) {
        const QDomDocument drawing = readSvg(file.filePath());
        const QString frame = drawing.documentElement().attribute("class");
        addInstanceIcon(file.baseName(),
                        frame.isEmpty() ? drawing : framed(drawing, source + "/frames/" + frame + ".svg"), output);
    }
}

/// Removes the outline of filled forms, and gives gradients a single color.
void flatten(QDomElement element, QString fill = {})
{
    fill = element.attribute("fill", fill);
    if (element.tagName() == "linearGradient") {
        const QString color = element.firstChildElement("stop").attribute("stop-color");
        for (QDomElement stop = element.firstChildElement(); !stop.isNull(); stop = stop.nextSiblingElement())
            stop.setAttribute("stop-color", color);
    } else if (element.firstChildElement().isNull()) {
        if (fill != "none")
            element.setAttribute("stroke", "none");
    } else {
        for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
            flatten(child, fill);
    }
}

/// Draws each figure as it is, and dressed for each season.
void makeBackgrounds(const QString& source, MadeFiles& output)
{
    const auto add = [&](const QString& figure, const QString& season, const QDomDocument& drawing) {
        const QSize size(480, 640);
        output.add("backgrounds/" + figure + season, png(paint(drawing, size)));
        if (figure == "nimsel") { // only this figure also comes in flat colors
            flatten(drawing.documentElement());
            output.add("backgrounds/" + figure + "-flat" + season, png(paint(drawing, size)));
        }
    };
    for (const QFileInfo& figure : QDir(source).entryInfoList({"*.svg"}, QDir::Files)) {
        add(figure.baseName(), {}, readSvg(figure.filePath()));
        for (const QFileInfo& season : QDir(source + "/seasons").entryInfoList({"*.svg"}, QDir::Files))
            add(figure.baseName(), '-' + season.baseName(), framed(readSvg(season.filePath()), figure.filePath()));
    }
}

/// Writes the emblem in all sizes, in the folders where desktops look for application icons below share/icons/.
void makeDesktopIcons(const QString& emblem, const QString& target, const QString& name)
{
    for (const int size : {16, 32, 48, 64, 128, 256})
        writeFile(target + '/' + fixedFolder(size) + "/apps/" + name + ".png",
                  png(paint(readSvg(emblem), {size, size})));
    writeFile(target + "/scalable/apps/" + name + ".svg", readFile(emblem));
}

} // namespace

/// Usage: draw-pictures <the folder bundle/> <folder for the results> <name of the application's icon>
int main(int, char** argv)
{
    QHashSeed::setDeterministicGlobalSeed(); // keeps the order of attributes the same in each build
    const QString source = argv[1];
    const QString emblem = source + "/tarnwick_launcher/icon.svg";
    try {
        if (!QImageReader::supportedImageFormats().contains("svg"))
            throw Error{"Qt cannot read SVG pictures, so the launcher would have no icons. Install Qt's plugins for "
                        "SVG (since Debian 13: qt6-svg-plugins)."};
        MadeFiles output(argv[2], "pictures", "/");
        output.add("tarnwick/icon.png", png(paint(readSvg(emblem), {128, 128})));
        output.add("tarnwick/wordmark.png", png(paint(readSvg(source + "/pictures/wordmark.svg"), {800, 160})));
        addInstanceIcon("korvellauncher", readSvg(emblem), output);
        makeInstanceIcons(source + "/instances", output);
        makeBackgrounds(source + "/backgrounds", output);
        output.finish();
        makeDesktopIcons(emblem, QString(argv[2]) + "/hicolor", argv[3]);
    } catch (const Error& error) {
        std::fprintf(stderr, "%s\n", qPrintable(error.text));
        return 1;
    }
}
