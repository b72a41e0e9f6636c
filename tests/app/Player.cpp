// SPDX-License-Identifier: GPL-3.0-or-later
#include "Player.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QDesktopServices>
#include <QDir>
#include <QGenericPlugin>
#include <QLabel>
#include <QLineEdit>
#include <QNetworkReply>
#include <QPlainTextEdit>
#include <QProcess>

namespace {

/// The visible widgets in `where`, a window, a part of one, or null. Other windows, such as dialogs, are left out.
template <typename T>
QList<T*> seenIn(const QWidget* where)
{
    // `where` may be null, and then the list is empty. The filter below calls `where->window()`
    // only for widgets it got, so it needs no check of its own.
    QList<T*> widgets = where ? where->findChildren<T*>() : QList<T*>();
    // A dialog whose parent is this window is among its children too, but is a window of its own,
    // so `window()` tells the two apart.
    widgets.removeIf([where](const T* widget) { return !widget->isVisible() || widget->window() != where->window(); });
    return widgets;
}

} // namespace

// The story runs from the event loop: every 50 ms the timer lets `advance()` try the first step
// that is left, and between two tries the launcher does its own work.
Player::Player(QList<Step> story) : m_steps(std::move(story))
{
    connect(&m_timer, &QTimer::timeout, this, &Player::advance);
    m_timer.start(50);
    // Runs from here, so the first step's 30 seconds include what is left of the launcher's start.
    m_timeSinceProgress.start();
    // Qt calls the handler by its name, so `browse` has to remain a slot. Only "http" addresses
    // come here, not "https".
    QDesktopServices::setUrlHandler("http", this, "browse");
}

void Player::browse(const QUrl& page)
{
    QNetworkRequest request(page);
    // The redirect leads to a link for the launcher, not to another web page. So it must not be
    // followed, but read from the answer's header.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    QNetworkReply* const answer = m_browser.get(request);
    connect(answer, &QNetworkReply::finished, this, [answer] {
        answer->deleteLater();
        // A page that does not redirect has nothing for the launcher, and is done with.
        if (!answer->hasRawHeader("Location"))
            return;
        // Opens the link like the desktop.
        QProcess launcher;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        // Otherwise the second process would load this plugin as well, and start the same story
        // from its first step.
        environment.remove("QT_QPA_GENERIC_PLUGINS");
        launcher.setProcessEnvironment(environment);
        launcher.setProgram(QCoreApplication::applicationFilePath());
        // The working directory is the data folder, so the new process gets the same "--dir" as
        // this one.
        launcher.setArguments({"--dir", QDir::currentPath(), answer->rawHeader("Location")});
        // Detached, as `launcher` is destroyed at the end of this function and would take a
        // process it had started with it.
        launcher.startDetached();
    });
}

// Tries one step per call, so two steps are at least one round of the event loop apart. A step
// that returns false is tried again 50 ms later, so its function must bear being called many
// times.
void Player::advance()
{
    if (m_steps.isEmpty())
        return;
    const Step step = m_steps.first();
    if (step.isDone()) {
        qInfo("The player %s.", step.what);
        m_steps.removeFirst();
        // Each step gets 30 seconds of its own, however long the story is.
        m_timeSinceProgress.start();
    } else if (m_timeSinceProgress.hasExpired(30000)) {
        // Shows in the log what stood in the way, such as an unexpected question. Message boxes
        // have their message in the property "text".
        for (const QWidget* widget : QApplication::topLevelWidgets()) {
            if (widget->isVisible())
                qInfo() << "Open:" << widget << widget->windowTitle() << widget->property("text").toString();
        }
        // Aborts the process, so `BuiltLauncher::run()` returns -1 and prints the log.
        qFatal("The player never %s.", step.what);
    }
}

QWidget* Player::window(const char* className)
{
    // Goes through all widgets, not only windows, so that the class of a page works as well.
    // `inherits()` accepts derived classes, while a title has to be equal.
    for (QWidget* widget : QApplication::allWidgets()) {
        if (widget->isVisible() && (widget->inherits(className) || widget->windowTitle() == className))
            return widget;
    }
    return nullptr;
}

bool Player::trigger(const char* action, const char* windowClass)
{
    const QWidget* const where = window(windowClass);
    auto* const found = where ? where->findChild<QAction*>(action) : nullptr;
    // Queued, so that this step has ended before the action opens a dialog, whose buttons are for
    // the next steps. True means that the action will be triggered, not that it has had its
    // effect.
    return found && found->isEnabled() && found->isVisible() &&
           QMetaObject::invokeMethod(found, &QAction::trigger, Qt::QueuedConnection);
}

Player::Entry Player::find(const char* windowClass, const QString& text)
{
    for (auto* view : seenIn<QAbstractItemView>(window(windowClass))) {
        for (int column = 0; column < view->model()->columnCount(); ++column) {
            // Searches one column from its first row for a cell with exactly this text, and stops
            // at the first. In an empty model the start index is invalid, and nothing matches.
            const QModelIndexList found =
                view->model()->match(view->model()->index(0, column), Qt::DisplayRole, text, 1, Qt::MatchExactly);
            if (!found.isEmpty())
                return {view, found.first()};
        }
    }
    return {};
}

bool Player::choose(const char* windowClass, const QString& text)
{
    const Entry entry = find(windowClass, text);
    if (entry.view)
        entry.view->setCurrentIndex(entry.index);
    // True as soon as the entry exists, so a step with this waits for lists that are still
    // loading.
    return entry.view;
}

bool Player::isChosen(const char* windowClass, const QString& text)
{
    const Entry entry = find(windowClass, text);
    return entry.view && entry.view->selectionModel()->isSelected(entry.index);
}

QImage Player::pictureOf(const char* windowClass, const QString& text)
{
    const QVariant decoration = find(windowClass, text).index.data(Qt::DecorationRole);
    // Models give either a pixmap or an icon. Without an entry the index is invalid, both are
    // null, and so is the image.
    const QPixmap picture = decoration.value<QPixmap>();
    const QIcon icon = picture.isNull() ? decoration.value<QIcon>() : QIcon(picture);
    // Icons from a theme have a name, those made from a picture have none.
    return icon.name().isEmpty() ? icon.pixmap(48).toImage() : QImage();
}

bool Player::pick(const char* windowClass, const QString& text)
{
    for (auto* box : seenIn<QComboBox>(window(windowClass))) {
        // A part of the entry is enough: "2.0.0+fabric" also finds an entry with more words around
        // it.
        if (const int entry = box->findText(text, Qt::MatchContains); entry >= 0) {
            box->setCurrentIndex(entry);
            return true;
        }
    }
    return false;
}

QAbstractButton* Player::button(const char* windowClass, const QString& text)
{
    for (auto* one : seenIn<QAbstractButton>(window(windowClass))) {
        // The text may mark a shortcut: "&OK" is found as "OK".
        if (one->isEnabled() && QString(one->text()).remove('&') == text)
            return one;
    }
    return nullptr;
}

bool Player::press(const char* windowClass, const QString& text)
{
    QAbstractButton* const found = button(windowClass, text);
    return found && QMetaObject::invokeMethod(found, &QAbstractButton::click, Qt::QueuedConnection);
}

bool Player::type(const char* windowClass, const char* field, const QString& text)
{
    const QWidget* const where = window(windowClass);
    if (!where)
        return false;
    const auto* const box = where->findChild<QComboBox*>(field);
    // `lineEdit()` is null for a combo box that cannot be edited, which counts as no field.
    auto* const edit = box ? box->lineEdit() : where->findChild<QLineEdit*>(field);
    if (!edit)
        return false;
    // The insertion replaces the selection, so the old text goes, and a repeated call does not add
    // the text twice.
    edit->selectAll();
    edit->insert(text); // emits textEdited(), unlike setText()
    return true;
}

bool Player::typeAtCursor(const char* windowClass, const QString& text)
{
    const QWidget* const where = window(windowClass);
    auto* const edit = where ? qobject_cast<QLineEdit*>(where->focusWidget()) : nullptr;
    if (edit)
        edit->insert(text);
    return edit;
}

bool Player::reads(const char* windowClass, const QString& text)
{
    const QWidget* const where = window(windowClass);
    QStringList texts;
    for (const auto* label : seenIn<QLabel>(where))
        texts.append(label->text());
    for (const auto* page : seenIn<QPlainTextEdit>(where))
        texts.append(page->toPlainText());
    // Looks for `text` as a part of one label or one page, with the same case. Words that are
    // spread over two labels are not found.
    return !texts.filter(text).isEmpty();
}

bool Player::close(const char* windowClass)
{
    QWidget* const found = window(windowClass);
    return found && QMetaObject::invokeMethod(found, &QWidget::close, Qt::QueuedConnection);
}

class PlayerPlugin : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "player.json")

public:
    QObject* create(const QString& key, const QString& specification) override
    {
        if (key != "player")
            return nullptr;
        // Builds every story on each call, also those that are not played. So the functions may
        // only describe steps, and must leave all effects to the functions inside.
        const QHash<QString, QList<Player::Step>> stories{
            {"answer", Player::answerQuestions()},
            {"close", Player::closeQuestions()},
            {"leave", Player::leave()},
            {"import", Player::import()},
            {"packs", Player::importPacks()},
            {"browse", Player::browsePacks()},
            {"updateModpack", Player::updateModpack()},
            {"signIn", Player::signIn()},
            {"change", Player::changeInstance()},
            {"join", Player::joinCommunity()},
            {"update", Player::updatePack()},
            {"evening", Player::evening()},
            {"nextEvening", Player::nextEvening()},
        };
        // Any other specification is the path of the file for "firstGame".
        return new Player(stories.value(specification, Player::firstGame(specification)));
    }
};

#include "Player.moc"
