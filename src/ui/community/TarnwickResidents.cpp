// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickResidents.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "ui/common/ElidedLabel.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickFeed.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickWordmark.h"

#include <QHBoxLayout>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QNetworkReply>
#include <QScrollArea>

using namespace std::chrono_literals;

namespace {

// The names with @ are colours that `applyStyleSheet` fills in. The tiles are matched by the
// properties that `addTile` sets. Qt does not restyle a widget when such a property changes, so
// `render` makes new tiles instead of updating old ones.
constexpr const char* residentsStyle = R"(
    #tarnwickResidents {background: @surface;}
    #tarnwickResidents QLabel {color: @muted; font-size: 12px;}
    #tarnwickResidents QLabel#residentPageTitle {color: @text; font-size: 23px; font-weight: 600;}
    #tarnwickResidents QScrollArea {border: none; background: @surface;}
    #tarnwickResidents QScrollArea:focus {border: 1px solid @link;}
    #tarnwickResidents QLabel[residentFace="true"] {
        background: @panel; border: 1px solid @border; border-radius: 4px;
    }
    #tarnwickResidents QLabel[residentFace="true"][online="true"] {
        border-color: @navGreenBorder; background: @greenPanel;
    }
)";

} // namespace

TarnwickResidents::TarnwickResidents(TarnwickSession* session, QNetworkAccessManager* network, QWidget* parent)
    : QWidget(parent)
    , m_session(session)
    , m_network(network)
    , m_title(new ElidedLabel(this))
    , m_summary(new QLabel(this))
{
    setObjectName("tarnwickResidents");
    // Without this, a subclass of QWidget does not paint the background from its style sheet.
    setAttribute(Qt::WA_StyledBackground);
    auto* wordmark = new TarnwickWordmark(this, 200);
    wordmark->setObjectName("workspaceWordmark");
    m_title->setObjectName("residentPageTitle");
    m_title->setTextFormat(Qt::PlainText);
    m_summary->setObjectName("residentSummary");

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(22, 18, 22, 0);
    layout->setSpacing(0);
    layout->addWidget(wordmark, 0, Qt::AlignVCenter);
    layout->addSpacing(16);
    layout->addWidget(m_title, 0, Qt::AlignVCenter);
    layout->addSpacing(12);
    // The stretch gives the row the width that the other parts leave over.
    layout->addWidget(createFaceRow(), 1);
    layout->addSpacing(12);
    layout->addWidget(m_summary, 0, Qt::AlignVCenter);
    new TarnwickAppearance::PaletteWatcher(this, [this] {
        TarnwickAppearance::applyStyleSheet(this, residentsStyle + QString(TarnwickAppearance::slimScrollBars));
    });

    auto* timer = new VisibilityTimer(this, 15s);
    connect(timer, &VisibilityTimer::timeout, this, &TarnwickResidents::reload);
    timer->start();
    if (const AppServices* services = AppServices::instance(); services && services->accounts())
        connect(services->accounts(), &AccountList::listChanged, this, &TarnwickResidents::showOwnAccountFaces);
    connect(session, &TarnwickSession::credentialsChanged, this, &TarnwickResidents::onCredentialsChanged);
    render();
    reload();
}

QWidget* TarnwickResidents::createFaceRow()
{
    auto* scroll = new QScrollArea(this);
    scroll->setWidgetResizable(true);
    scroll->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll->setFixedHeight(43);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setMinimumWidth(34);
    scroll->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // the title has priority
    auto* faces = new QWidget;
    m_row = new QHBoxLayout(faces);
    m_row->setContentsMargins({});
    m_row->setSpacing(5);
    // Keeps the row at least as wide as its tiles, so the scroll area scrolls when there are too
    // many of them.
    m_row->setSizeConstraint(QLayout::SetMinimumSize);
    // Comes before the tiles that `addTile` appends, and so pushes them to the right, next to the
    // summary.
    m_row->addStretch();
    scroll->setWidget(faces);
    // Has to follow `setWidget`, which turns the filling on.
    faces->setAutoFillBackground(false); // otherwise the row has another background colour
    return scroll;
}

void TarnwickResidents::setPageTitle(const QString& title)
{
    m_title->setText(title);
}

void TarnwickResidents::setFrench(bool french)
{
    // The tool tips of the tiles are translated too, so everything is rendered again, but only
    // when the language changes.
    if (std::exchange(m_isFrench, french) != french)
        render();
}

void TarnwickResidents::onCredentialsChanged()
{
    // `abort` emits `finished` at once. That is ignored, as `m_reply` is already null.
    if (QNetworkReply* reply = std::exchange(m_reply, nullptr))
        reply->abort();
    // Residents that were read with the old credentials must not stay visible. `m_faces` is kept,
    // as it depends only on the names.
    m_state = m_session->linked() ? Loading : Unlinked;
    m_residents.clear();
    render();
    reload();
}

// Runs one request at a time: a timer tick during a slow request does nothing.
// `onCredentialsChanged` therefore clears `m_reply` before it calls this.
void TarnwickResidents::reload()
{
    if (m_reply || !m_session->linked())
        return;
    m_reply = m_session->residents();
    if (!m_reply)
        return;
    connect(m_reply, &QNetworkReply::finished, m_reply, &QObject::deleteLater);
    connect(m_reply, &QNetworkReply::finished, this, [this, reply = m_reply.data()] {
        // Ignores a reply that `onCredentialsChanged` has given up. `m_reply` is cleared before
        // the answer is read, so the next `reload` can start. The reply itself lives on until the
        // event loop handles `deleteLater`.
        if (reply == m_reply)
            readAnswer(std::exchange(m_reply, nullptr));
    });
}

// A network error and an invalid answer have the same result: the state becomes `Unavailable` and
// the list is emptied.
void TarnwickResidents::readAnswer(QNetworkReply* reply)
{
    const auto answered = reply->error() == QNetworkReply::NoError ? parse(reply->readAll()) : std::nullopt;
    const State state = answered ? Loaded : Unavailable;
    const Residents residents = answered.value_or(Residents());
    if (state == m_state && residents == m_residents) {
        // The tiles can stay when nothing has changed, but some may still lack a face. This is
        // where a refused face is requested again once its pause is over.
        for (const QString& name : residents.keys())
            requestFace(name);
        return;
    }
    m_state = state;
    m_residents = residents;
    render();
}

// One bad entry rejects the whole answer, so the bar shows no partial list. Names are compared in
// lower case: "Anna" and "anna" in one answer count as a duplicate. Text that is not a JSON object
// has no version and fails as well.
std::optional<TarnwickResidents::Residents> TarnwickResidents::parse(const QByteArray& answer)
{
    const QJsonObject object = QJsonDocument::fromJson(answer).object();
    if (object["version"] != 1 || !object["residents"].isArray())
        return std::nullopt;
    Residents residents;
    for (const QJsonValue& resident : object["residents"].toArray()) {
        const QString name = resident["name"].toString().toLower();
        if (!TarnwickFeed::isPlayerName(name) || !resident["online"].isBool() || residents.contains(name))
            return std::nullopt;
        residents.insert(name, resident["online"].toBool());
    }
    return residents;
}

void TarnwickResidents::render()
{
    // A deleted label leaves `m_row` by itself, while the stretch stays in front. The map is
    // sorted, so the new tiles come in order of name.
    qDeleteAll(std::exchange(m_tiles, {}));
    m_summary->setText(summary());
    for (auto resident = m_residents.cbegin(); resident != m_residents.cend(); ++resident)
        addTile(resident.key(), resident.value());
}

QString TarnwickResidents::summary() const
{
    switch (m_state) {
    case Unlinked:
        return text("Connectez Discord pour voir les habitants.", "Connect Discord to see the residents.");
    case Loading:
        return text("Chargement des habitants…", "Loading residents…");
    case Unavailable:
        return text("Présence des habitants indisponible.", "Resident presence unavailable.");
    case Loaded:
        break;
    }
    // With three residents, two of them online, the text ends in 2/3.
    const auto online = m_residents.values().count(true);
    return text(online == 1 ? "Habitant en ligne · %1/%2" : "Habitants en ligne · %1/%2", "Residents online · %1/%2")
        .arg(online)
        .arg(m_residents.size());
}

void TarnwickResidents::addTile(const QString& name, bool online)
{
    auto* tile = new QLabel(name.left(1).toUpper());
    tile->setAlignment(Qt::AlignCenter);
    tile->setFixedSize(34, 34);
    tile->setProperty("residentFace", true);
    tile->setProperty("online", online);
    const QString description =
        name + (online ? text(" · En ligne", " · Online") : text(" · Déconnecté", " · Offline"));
    tile->setToolTip(description);
    tile->setAccessibleName(description);
    m_row->addWidget(tile);
    // Has to come before `requestFace`, whose callback looks the tile up by name.
    m_tiles.insert(name, tile);
    // Until a face is there, the tile shows the first letter of the name.
    if (const QPixmap face = faceOf(name); !face.isNull())
        displayFace(tile, face, online);
    else
        requestFace(name);
}

// The face of one of the player's own accounts goes before a downloaded one. Returns a null pixmap
// when there is neither.
QPixmap TarnwickResidents::faceOf(const QString& name) const
{
    const QPixmap own = TarnwickFeed::accountFace(name);
    return own.isNull() ? m_faces.value(name) : own;
}

// Changes only the tiles whose name has an account face. The others keep their letter or
// downloaded face.
void TarnwickResidents::showOwnAccountFaces()
{
    for (auto tile = m_tiles.cbegin(); tile != m_tiles.cend(); ++tile) {
        if (const QPixmap face = TarnwickFeed::accountFace(tile.key()); !face.isNull())
            displayFace(*tile, face, m_residents.value(tile.key()));
    }
}

void TarnwickResidents::requestFace(const QString& name)
{
    // Skips a face that is known, already on its way, or refused a short time ago. For a new name,
    // `[]` adds an entry with a default `QDeadlineTimer`, which counts as expired, so the first
    // request goes out at once.
    if (!faceOf(name).isNull() || m_pendingFaces.contains(name) || !m_refusedFaces[name].pause.hasExpired())
        return;
    m_pendingFaces.insert(name);
    TarnwickFeed::fetchPlayerFace(m_network, name, this, [this, name](const QPixmap& face) {
        m_pendingFaces.remove(name);
        if (face.isNull()) {
            Refusals& refusals = m_refusedFaces[name];
            // `count` is read before it grows, so with the default delay the pauses are 1, 2, 4,
            // 8, 16 and 32 minutes, then 64 for each further refusal. The cap also keeps the shift
            // small.
            refusals.pause = QDeadlineTimer(s_faceRetryDelay * (1 << std::min(refusals.count++, 6)));
            return;
        }
        // Drops the pauses of all names, not just this one, so the others can be requested again
        // without waiting.
        m_refusedFaces.clear(); // the service works again
        // The list may have changed during the download. Without a tile, the face is not kept.
        QLabel* tile = m_tiles.value(name);
        if (!tile)
            return;
        m_faces.insert(name, face);
        // Asks `faceOf` again, as an account face may have turned up during the download and goes
        // first.
        displayFace(tile, faceOf(name), m_residents.value(name));
    });
}

void TarnwickResidents::displayFace(QLabel* tile, const QPixmap& face, bool online) const
{
    if (online) {
        tile->setPixmap(face);
        return;
    }
    // In this format each pixel is one `QRgb`, which the cast below relies on, and its colours are
    // not multiplied by the alpha.
    QImage grey = face.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < grey.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(grey.scanLine(y));
        for (int x = 0; x < grey.width(); ++x) {
            // `qGray` weighs red, green and blue by 11, 16 and 5 out of 32. Pure red becomes 255 *
            // 11 / 32 = 87. The alpha is kept, so transparent parts stay transparent.
            const int brightness = qGray(line[x]);
            line[x] = qRgba(brightness, brightness, brightness, qAlpha(line[x]));
        }
    }
    tile->setPixmap(QPixmap::fromImage(grey));
}
