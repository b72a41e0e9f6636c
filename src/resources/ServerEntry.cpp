// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ServerEntry.h"

#include "core/ForeignPicture.h"
#include "formats/NbtIo.h"
#include "formats/NbtText.h"

#include <QDebug>

#include <limits>
#include <sstream>

namespace {

// Converts a list of servers from and to big-endian NBT, and decodes their icons on demand. A
// server that cannot be read is dropped, and `isWhole` becomes false so that the caller can tell
// that the list is incomplete. Writing shortens long texts and leaves out icons above this limit.
constexpr qsizetype maxStringBytes = std::numeric_limits<quint16>::max(); // a limit of the file format

/// Truncates a text that is too long for the file, as saving the list would fail.
std::string encodeTruncated(const QString& text)
{
    // A UTF-16 unit needs at most three bytes, so 65535 / 3 = 21845 units always fit.
    return nbt::encodeText(text.trimmed().left(maxStringBytes / 3));
}

ServerEntry serverFromTag(const nbt::value& tag)
{
    ServerEntry server;
    // A missing name or address throws, and `fromNbt` then drops this server. The members below
    // are optional and ignored if they have another type.
    server.name = nbt::decodeText(tag.at("name"));
    server.address = nbt::decodeText(tag.at("ip"));
    const auto& members = dynamic_cast<const nbt::tag_compound&>(*tag.get_tag());
    if (members.has_key("icon", nbt::tag_type::String))
        server.icon = QByteArray::fromBase64(QByteArray::fromStdString(members["icon"]));
    if (members.has_key("acceptTextures", nbt::tag_type::Byte)) {
        const auto& accepts = static_cast<const nbt::tag_byte&>(*members["acceptTextures"].get_tag());
        server.resourcePolicy = accepts.get() ? ResourcePolicy::Always : ResourcePolicy::Never;
    }
    return server;
}

nbt::tag_compound serverToTag(const ServerEntry& server)
{
    nbt::tag_compound tag;
    tag.put("name", encodeTruncated(server.name));
    tag.put("ip", encodeTruncated(server.address));
    if (const QByteArray icon = server.icon.toBase64(); !icon.isEmpty() && icon.size() <= maxStringBytes)
        tag.put("icon", icon.toStdString());
    // `Ask` is stored by leaving the tag out. Otherwise 1 means `Always` and 0 means `Never`.
    if (server.resourcePolicy != ResourcePolicy::Ask)
        tag.put("acceptTextures", std::int8_t(server.resourcePolicy == ResourcePolicy::Always));
    return tag;
}

} // namespace

const QPixmap& ServerEntry::picture() const
{
    // An empty picture is kept as well, so an unreadable icon is not decoded on each call.
    if (!m_picture) {
        const QSize size = ForeignPicture::sizeOf(icon);
        // Checks the dimensions before decoding. An icon of 2000 x 500 is bounded to 1024 x 500,
        // which differs, so it is not read.
        const bool isSmall = size == size.boundedTo({1024, 1024});
        const QImage image = isSmall ? ForeignPicture::read(icon) : QImage();
        m_picture = QPixmap::fromImage(
            image.isNull() ? image : image.scaled(64, 64, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    return *m_picture;
}

ServerList ServerList::fromNbt(const QByteArray& file)
{
    if (file.isEmpty())
        return {{}, false};
    ServerList list;
    try {
        std::istringstream stream(file.toStdString());
        const auto [name, root] = nbt::io::read_compound(stream, endian::big);
        if (!name.empty())
            throw nbt::io::input_error("The root has a name");
        // A missing or mistyped list throws to the outer handler, which returns an empty list that
        // is not whole.
        for (const nbt::value& tag : dynamic_cast<const nbt::tag_list&>(*root->at("servers").get_tag())) {
            try {
                list.servers.push_back(serverFromTag(tag));
            } catch (const std::exception&) { // keep the other servers
                list.isWhole = false;
            }
        }
    } catch (const std::exception& error) {
        qWarning() << "Unable to read the server list:" << error.what();
        list.isWhole = false;
    }
    return list;
}

QByteArray ServerList::toNbt(const std::vector<ServerEntry>& servers)
{
    nbt::tag_list list;
    for (const ServerEntry& server : servers)
        list.push_back(serverToTag(server));
    nbt::tag_compound root;
    root.put("servers", std::move(list));
    std::ostringstream stream;
    nbt::io::write_tag("", root, stream, endian::big);
    return QByteArray::fromStdString(stream.str());
}
