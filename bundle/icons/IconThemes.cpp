// SPDX-License-Identifier: GPL-3.0-or-later

// Generates the icon themes during the build, from one drawing per icon.
//
// A drawing in themed/ is an SVG of 24 × 24 units. The class of an element gives its kind, which each theme paints in
// its own style:
//
//   shape    a closed form that stands by itself
//   inlay    a closed form on top of a shape
//   line     a stroke beside the shapes
//   detail   a stroke on top of a shape
//   dot      a small filled form on top of a shape
//
// A color from the table below can follow, and "colored" or "plain" for an element that only those themes have. In
// colored themes, forms cover one another. In plain themes, they do not. The class of the root element is the icon's
// leading color. Attributes that an element already has are kept.
//
// Files in fixed/ look the same in all themes. A PNG there is pixel art, and is enlarged without smoothing.

#include "../MadeFiles.h"

#include <QBuffer>
#include <QColor>
#include <QHashSeed>
#include <QImage>
#include <QMap>

#include <cstdio>

namespace {

enum class Style { Outline, Solid, Colored, Glossy };

struct Theme
{
    QString id;
    QString name;
    Style style;
    double stroke;
    QString color;     // empty: the leading color of the drawing
    double tint = 0;   // how much color fills an outlined shape
    QString tile = {}; // color of a plate behind the icon, or "leading"

    bool isColored() const { return style == Style::Colored || style == Style::Glossy; }
};

const QString baseTheme = "bellweir";

const QList<Theme> themes = {
    {"pe_colored", "Simple (Colored)", Style::Colored, 1.5, "#2d333b"},
    {"pe_light", "Simple (Light)", Style::Outline, 2, "#888f98", 0.18},
    {"pe_dark", "Simple (Dark)", Style::Outline, 2, "#1f2328", 0.12},
    {"pe_blue", "Simple (Blue)", Style::Outline, 2, "#0969da", 0.14},
    {"breeze_light", "Breeze Light", Style::Outline, 1.4, "#232629"},
    {"breeze_dark", "Breeze Dark", Style::Outline, 2, "#ffffff", 0, "#4d4d4d"},
    {"OSX", "OSX", Style::Solid, 1.5, "#4d4d4d"},
    {"iOS", "iOS", Style::Outline, 1.5, "#007aff"},
    {"flat", "Flat", Style::Solid, 1.5, ""},
    {"flat_white", "Flat (White)", Style::Solid, 1.5, "#ffffff", 0, "leading"},
    {baseTheme, "Legacy", Style::Glossy, 1.2, ""},
};

struct Hue
{
    QString full;
    QString flat; // legible on white and on dark backgrounds
};

const QMap<QString, Hue> hues = {
    {"red", {"#e8594f", "#cf222e"}},    {"orange", {"#f28c3f", "#bc4c00"}}, {"amber", {"#f7c647", "#b07800"}},
    {"green", {"#5cbd5f", "#1a7f37"}},  {"teal", {"#42bab5", "#12808a"}},   {"blue", {"#4f9fea", "#0969da"}},
    {"purple", {"#a981e3", "#8250df"}}, {"pink", {"#f08cba", "#bf3989"}},   {"brown", {"#ad7a50", "#8f5a33"}},
    {"grey", {"#b4bdc8", "#6e7781"}},   {"slate", {"#5a6675", "#57606a"}},  {"paper", {"#f8f9fb", ""}},
};

using Attributes = QList<std::pair<QString, QString>>;

Attributes filled(const QString& color)
{
    return {{"fill", color}};
}

Attributes stroked(const QString& color, double width)
{
    return {{"fill", "none"}, {"stroke", color}, {"stroke-width", QString::number(width)}};
}

/// Paints a drawing in the style of a theme.
class Painter
{
public:
    Painter(const Theme& theme, const QString& leading) : m_theme(theme), m_leading(leading) {}

    void paintAll(QDomElement parent) const
    {
        for (QDomElement each = parent.firstChildElement(), next; !each.isNull(); each = next) {
            next = each.nextSiblingElement();
            QStringList words = each.attribute("class").split(' ', Qt::SkipEmptyParts);
            each.removeAttribute("class");
            if (words.removeAll(m_theme.isColored() ? "plain" : "colored") > 0) {
                parent.removeChild(each);
                continue;
            }
            words.removeAll(m_theme.isColored() ? "colored" : "plain");
            if (words.isEmpty())
                paintAll(each);
            else
                paint(each, words[0], words.value(1));
        }
    }

    QString tileColor() const { return m_theme.tile == "leading" ? hue(m_leading).flat : m_theme.tile; }

private:
    static Hue hue(const QString& name)
    {
        const auto found = hues.find(name);
        if (found == hues.end())
            throw Error{"unknown color \"" + name + '"'};
        return *found;
    }

    void paint(QDomElement element, const QString& kind, const QString& color) const
    {
        // A colored line gets an edge: a wider line below it.
        if (m_theme.isColored() && kind == "line" && !color.isEmpty()) {
            QDomElement below = element.cloneNode().toElement();
            element.parentNode().insertBefore(below, element);
            apply(below, stroked(edge(color), 2.2 + 2 * m_theme.stroke));
            apply(element, stroked(fill(color), 2.2));
            return;
        }
        apply(element, m_theme.style == Style::Outline ? outlined(kind)
                       : m_theme.style == Style::Solid ? solid(kind, color)
                                                       : colored(kind, color));
    }

    Attributes outlined(const QString& kind) const
    {
        if (kind == "dot")
            return filled(m_theme.color);
        Attributes result = stroked(m_theme.color, m_theme.stroke);
        if (m_theme.tint > 0 && (kind == "shape" || kind == "inlay"))
            result += {{"fill", m_theme.color}, {"fill-opacity", QString::number(m_theme.tint)}};
        return result;
    }

    Attributes solid(const QString& kind, const QString& color) const
    {
        const QString own = color.isEmpty() || color == "paper" ? m_leading : color;
        const QString main = m_theme.color.isEmpty() ? hue(own).flat : m_theme.color;
        const QString gap = m_theme.tile.isEmpty() ? "#ffffff" : tileColor();
        if (kind == "shape")
            return stroked(main, m_theme.stroke) + filled(main);
        if (kind == "line")
            return stroked(main, 2.6);
        return kind == "detail" ? stroked(gap, 1.8) : filled(gap);
    }

    Attributes colored(const QString& kind, const QString& color) const
    {
        if (kind == "shape" || kind == "inlay")
            return stroked(edge(color), m_theme.stroke) + filled(fill(color));
        const QString main = color.isEmpty() ? edge(m_leading) : hue(color).full;
        return kind == "dot" ? filled(main) : stroked(main, kind == "line" ? 2.2 : 1.8);
    }

    QString fill(const QString& color) const
    {
        return m_theme.style == Style::Glossy ? "url(#" + color + ')' : hue(color).full;
    }

    QString edge(const QString& color) const
    {
        if (m_theme.style != Style::Glossy)
            return m_theme.color;
        return color == "paper" ? "#6b7685" : QColor(hue(color).full).darker(190).name();
    }

    static void apply(QDomElement element, const Attributes& attributes)
    {
        const QDomElement original = element.cloneNode().toElement();
        for (const auto& [name, value] : attributes)
            if (!original.hasAttribute(name))
                element.setAttribute(name, value);
    }

    const Theme& m_theme;
    QString m_leading;
};

QDomElement append(QDomElement parent, const QString& name, const Attributes& attributes)
{
    QDomElement result = parent.ownerDocument().createElement(name);
    for (const auto& [key, value] : attributes)
        result.setAttribute(key, value);
    parent.appendChild(result);
    return result;
}

void addGradients(QDomElement root)
{
    const QString drawing = root.ownerDocument().toString();
    QDomElement all = append(root, "defs", {});
    for (auto hue = hues.begin(); hue != hues.end(); ++hue) {
        if (!drawing.contains("url(#" + hue.key() + ')'))
            continue;
        const QDomElement gradient = append(all, "linearGradient",
                                            {{"id", hue.key()},
                                             {"gradientUnits", "userSpaceOnUse"},
                                             {"x1", "0"},
                                             {"y1", "2"},
                                             {"x2", "0"},
                                             {"y2", "22"}});
        const QColor color(hue->full);
        append(gradient, "stop", {{"offset", "0"}, {"stop-color", color.lighter(122).name()}});
        append(gradient, "stop", {{"offset", "1"}, {"stop-color", color.darker(112).name()}});
    }
}

QByteArray draw(const QString& path, const Theme& theme)
{
    QDomDocument document = readSvg(path);
    QDomElement root = document.documentElement();
    const Painter painter(theme, root.attribute("class"));
    painter.paintAll(root);
    root.removeAttribute("class");
    // The largest size at which the icon is shown when it is opened by its path.
    root.setAttribute("width", 48);
    root.setAttribute("height", 48);

    QDomElement all = document.createElement("g");
    all.setAttribute("stroke-linecap", "round");
    all.setAttribute("stroke-linejoin", "round");
    while (!root.firstChild().isNull())
        all.appendChild(root.firstChild());
    if (!theme.tile.isEmpty()) {
        append(root, "rect", {{"width", "24"}, {"height", "24"}, {"rx", "5"}, {"fill", painter.tileColor()}});
        all.setAttribute("transform", "translate(1.2 1.2) scale(.9)");
    }
    root.appendChild(all);
    if (theme.style == Style::Glossy)
        addGradients(root);
    return document.toByteArray(-1);
}

const QList<int> fixedSizes = {8, 16, 22, 24, 32, 48, 64, 256};

QByteArray description(const Theme& theme)
{
    const QByteArray scalable = "[scalable]\nSize=48\nType=Scalable\nMinSize=16\nMaxSize=256\n";
    const QByteArray head = "[Icon Theme]\nName=" + theme.name.toUtf8() + "\n";
    if (theme.id != baseTheme)
        return head + "Inherits=" + baseTheme.toUtf8() + "\nDirectories=scalable\n\n" + scalable;

    QByteArray result = head + "Directories=8x8,16x16,22x22,24x24,32x32,32x32/instances,48x48,50x50/instances,64x64,"
                               "128x128/instances,256x256,scalable,scalable/instances\n\n";
    for (const int size : fixedSizes)
        result += QString("[%1x%1]\nSize=%1\nType=Fixed\n\n").arg(size).toUtf8();
    return result +
           "[32x32/instances]\nSize=32\nType=Scalable\nMinSize=1\nMaxSize=32\n\n"
           "[50x50/instances]\nSize=50\n\n"
           "[128x128/instances]\nSize=128\nType=Scalable\nMinSize=33\nMaxSize=128\n\n" +
           scalable + "\n[scalable/instances]\nSize=128\nMinSize=16\nMaxSize=256\n";
}

/// Scales pixel art to the sizes of small icons, as Qt does not enlarge icons.
void addPixels(MadeFiles& output, const QFileInfo& file)
{
    const QImage picture(file.filePath());
    for (const int size : fixedSizes) {
        if (size > 48)
            break;
        QBuffer buffer;
        picture.scaled(size, size).save(&buffer, "PNG");
        output.add(QString("%1x%1/%2").arg(size).arg(file.fileName()), buffer.data());
    }
}

void makeTheme(const Theme& theme, const QString& source, const QString& target)
{
    MadeFiles output(target, theme.id, "/icons/" + theme.id);
    output.add("index.theme", description(theme));
    for (const QFileInfo& file : QDir(source + "/themed").entryInfoList(QDir::Files))
        output.add("scalable/" + file.fileName(), draw(file.filePath(), theme));
    if (theme.id == baseTheme) {
        for (const QFileInfo& file : QDir(source + "/fixed").entryInfoList(QDir::Files)) {
            if (file.suffix() == "png")
                addPixels(output, file);
            else
                output.add("scalable/" + file.fileName(), readFile(file.filePath()));
        }
        output.add("scalable/launcher.svg", readFile(source + "/../tarnwick_launcher/icon.svg"));
    }
    output.finish();
}

} // namespace

/// Usage: icon-themes <this folder> <folder for the themes>
int main(int, char** argv)
{
    QHashSeed::setDeterministicGlobalSeed(); // keeps the order of attributes the same in each build
    try {
        for (const Theme& theme : themes)
            makeTheme(theme, argv[1], argv[2]);
    } catch (const Error& error) {
        std::fprintf(stderr, "%s\n", qPrintable(error.text));
        return 1;
    }
}
