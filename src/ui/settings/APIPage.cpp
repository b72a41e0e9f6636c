// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/APIPage.h"
#include "ui_APIPage.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "net/PasteUpload.h"
#include "ui/common/BasePageContainer.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/LabelLinks.h"

#include <QRegularExpressionValidator>

namespace {

// Compares the whole host name, so a name that merely starts with "localhost" does not match. QUrl
// gives an IPv6 host without its brackets, hence "::1".
bool isLocalhost(const QUrl& url)
{
    return QStringList{"localhost", "127.0.0.1", "::1"}.contains(url.host());
}

/// Adds the scheme, which players often leave out.
QString withScheme(const QString& typed)
{
    const QString text = typed.trimmed();
    if (text.isEmpty() || text.contains("://"))
        return text;
    return (isLocalhost(QUrl("//" + text)) ? "http://" : "https://") + text;
}

/// Accepts an empty text, which stands for the built-in address.
bool isServerOrEmpty(const QString& typed)
{
    const QUrl url(withScheme(typed), QUrl::TolerantMode);
    return typed.trimmed().isEmpty() ||
           (url.isValid() && !url.host().isEmpty() && (url.scheme() == "http" || url.scheme() == "https"));
}

/// Adds a final slash, as paths are appended to the address. Replaces "http" by "https", to protect the answers.
QString normalizedServer(const QString& text)
{
    QUrl url(withScheme(text), QUrl::TolerantMode);
    if (url.isEmpty())
        return {};
    // Changes only the path, so a query stays behind it: "/api?x=1" becomes "/api/?x=1". The
    // encoded path and the tolerant mode belong together, as the default mode would turn "%20"
    // into "%2520".
    if (const QString path = url.path(QUrl::FullyEncoded); !path.endsWith('/'))
        url.setPath(path + '/', QUrl::TolerantMode);
    if (url.scheme() == "http" && !isLocalhost(url))
        url.setScheme("https");
    return url.toString();
}

} // namespace

// The order matters: the paste services must be in their box before the settings are loaded, as
// showPasteType() looks them up there. The note is connected after loading, so that only later
// changes of the service can show it. It listens to textEdited, which setText() does not emit.
APIPage::APIPage(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::APIPage>()), m_form(AppServices::instance()->settings())
{
    m_ui->setupUi(this);
    setUpFields();
    bindSettings();
    loadSettings();
    connect(m_ui->pasteTypeComboBox, &QComboBox::currentIndexChanged, this, &APIPage::updateBaseURLNote);
    connect(m_ui->baseURLEntry, &QLineEdit::textEdited, this, &APIPage::resetBaseURLNote);
}

APIPage::~APIPage() = default;

void APIPage::setUpFields()
{
    using enum PasteUpload::PasteType;
    for (const int type : {LogShare, FileUpload, PasteApi, DocumentStore})
        m_ui->pasteTypeComboBox->addItem(PasteUpload::PasteTypes[type].name, type);
    // Connected after the box is filled. showDefaults() sets the first placeholder below.
    connect(m_ui->pasteTypeComboBox, &QComboBox::currentIndexChanged, this, &APIPage::updateBaseURLPlaceholder);

    // The form of a random (version 4) UUID in lower case: the third group starts with 4, the
    // fourth with 8, 9, a or b.
    static const QRegularExpression clientID("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}");
    m_ui->msaClientID->setValidator(new QRegularExpressionValidator(clientID, m_ui->msaClientID));

    showDefaults();
    enableLinks(m_ui->label_8);
    showTokenHelp();
}

/// Shows the default values as placeholders.
void APIPage::showDefaults()
{
    const QString metadata = BuildConfig.metaURL;
    m_ui->metaURL->setPlaceholderText(metadata.isEmpty() ? tr("Address of a server that has the versions of the game")
                                                         : metadata);
    m_ui->resourceURL->setPlaceholderText(BuildConfig.resourceBaseURL);
    m_ui->legacyFMLLibsURL->setPlaceholderText(BuildConfig.legacyFMLLibsURL);
    m_ui->userAgentLineEdit->setPlaceholderText(BuildConfig.userAgent);
    updateBaseURLPlaceholder(m_ui->pasteTypeComboBox->currentIndex());
}

/// Inserts the address of the help page into the form's text.
void APIPage::showTokenHelp()
{
    const QString address = BuildConfig.modrinthTokenHelpPageURL;
    // Works once for each fresh text of label_8, as arg() uses up the place marker. setupUi() and
    // retranslateUi() bring it back, so call this after one of them.
    m_ui->label_8->setText(address.isEmpty() ? m_ui->label_11->text() : m_ui->label_8->text().arg(address));
}

void APIPage::bindSettings()
{
    // Bound before the type, as showPasteType() may clear the address and must find it already
    // shown. This address only gets a scheme, without the other changes of normalizedServer().
    // Text that is no server gives an invalid QVariant instead of a value.
    m_form.bind(
        "PastebinCustomAPIBase", [this](const QVariant& value) { m_ui->baseURLEntry->setText(value.toString()); },
        [this] {
            const QString typed = m_ui->baseURLEntry->text();
            return isServerOrEmpty(typed) ? withScheme(typed) : QVariant();
        });
    m_form.bind(
        "PastebinType", [this](const QVariant& value) { showPasteType(value.toInt()); },
        [this] { return m_ui->pasteTypeComboBox->currentData(); });
    bindServer(m_ui->metaURL, "MetaURLOverride");
    bindServer(m_ui->resourceURL, "ResourceURLOverride");
    bindServer(m_ui->legacyFMLLibsURL, "LegacyFMLLibsURLOverride");
    m_form.bind(m_ui->userAgentLineEdit, "UserAgentOverride");
    m_form.bind(m_ui->msaClientID, "MSAClientIDOverride");
    m_form.bind(m_ui->modrinthToken, "ModrinthToken");
    m_form.bind(m_ui->flameKey, "FlameKeyOverride");
    // Stores Qt's check state, which is 2 for a checked box and 0 for an unchecked one. Loading
    // reads it as a bool, so any number but 0 checks the box.
    m_form.bind(
        "FallbackMRBlockedMods",
        [this](const QVariant& value) { m_ui->FallbackMRBlockedMods->setChecked(value.toBool()); },
        [this] { return int(m_ui->FallbackMRBlockedMods->checkState()); });
    m_form.bind(m_ui->technicClientID, "TechnicClientID");
}

void APIPage::bindServer(QLineEdit* field, const QString& id)
{
    m_form.bind(
        id, [field](const QVariant& value) { field->setText(value.toString()); },
        [field] { return isServerOrEmpty(field->text()) ? normalizedServer(field->text()) : QVariant(); });
}

/// Call this after showing the address: for an unknown service, the address is cleared.
void APIPage::showPasteType(int type)
{
    int index = m_ui->pasteTypeComboBox->findData(type);
    if (index < 0) {
        index = m_ui->pasteTypeComboBox->findData(PasteUpload::LogShare);
        m_ui->baseURLEntry->clear();
    }
    m_ui->pasteTypeComboBox->setCurrentIndex(index);
    // Changing the index above may have shown the note. This hides it again and ties the address
    // to the service now selected.
    resetBaseURLNote();
}

void APIPage::updateBaseURLPlaceholder(int index)
{
    const int type = m_ui->pasteTypeComboBox->itemData(index).toInt();
    m_ui->baseURLEntry->setPlaceholderText(PasteUpload::PasteTypes[type].defaultBase);
}

/// Shows a note when the address was entered for another service.
void APIPage::updateBaseURLNote(int index)
{
    if (index == m_baseURLIndex)
        m_ui->baseURLNote->hide();
    else if (!m_ui->baseURLEntry->text().isEmpty())
        m_ui->baseURLNote->show();
}

void APIPage::resetBaseURLNote()
{
    m_ui->baseURLNote->hide();
    m_baseURLIndex = m_ui->pasteTypeComboBox->currentIndex();
}

void APIPage::loadSettings()
{
    m_form.load();
}

void APIPage::applySettings()
{
    m_form.apply();
}

bool APIPage::apply()
{
    for (QLineEdit* field : {m_ui->baseURLEntry, m_ui->metaURL, m_ui->resourceURL, m_ui->legacyFMLLibsURL}) {
        // While the application is ending, bad addresses do not hold it up with a message. The
        // bindings then return an invalid QVariant for them.
        if (isServerOrEmpty(field->text()) || AppServices::instance()->isEnding())
            continue;
        if (parentContainer)
            parentContainer->selectPage(id());
        field->setFocus();
        CustomMessageBox::showError(
            this, tr("Error"),
            tr("\"%1\" is not the address of a server. Enter one like https://example.org, or leave the field empty.")
                .arg(field->text()));
        return false;
    }
    // Reached only when no field was refused, so a bad address keeps all settings of the page from
    // being applied.
    applySettings();
    return true;
}

void APIPage::retranslate()
{
    // Must come first, as it resets the texts that the next two calls fill in.
    m_ui->retranslateUi(this);
    showDefaults();
    showTokenHelp();
}
