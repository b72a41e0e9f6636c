// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogPage.h"
#include "ui_LogPage.h"

#include "launch/LaunchTask.h"
#include "launch/LogModel.h"
#include "ui/common/BasePageContainer.h"
#include "ui/instance/LogDisplay.h"
#include "ui/instance/LogUpload.h"
#include "ui/instance/OtherLogsPage.h"

namespace {

// Keeps a page on the log of its instance's latest launch. The constructor passes on the launch
// that already exists, and a signal brings later ones; both go through
// `setInstanceLaunchTaskChanged`, which shows a log, nothing, or a note that the log was moved to
// a file. The copy, upload and clear buttons work on `m_model`, which is null in the last two
// cases.
QString now()
{
    return QDateTime::currentDateTime().toString(Qt::RFC2822Date);
}

} // namespace

LogPage::LogPage(BaseInstance* instance, QWidget* parent) : QWidget(parent), m_ui(std::make_unique<Ui::LogPage>())
{
    m_ui->setupUi(this);
    // Needs the widgets that `setupUi` has created, and must exist before the first launch is set
    // below. The page owns it as its parent.
    m_display = new LogDisplay(LogDisplay::Widgets::of(*m_ui), this);
    connect(m_ui->btnCopy, &QPushButton::clicked, this, &LogPage::on_btnCopy_clicked);
    connect(m_ui->btnPaste, &QPushButton::clicked, this, &LogPage::on_btnPaste_clicked);
    connect(m_ui->btnClear, &QPushButton::clicked, this, &LogPage::on_btnClear_clicked);
    connect(m_ui->btnOtherLogs, &QPushButton::clicked, this, &LogPage::on_btnOtherLogs_clicked);

    setInstanceLaunchTaskChanged(instance->getLaunchTask(), true);
    connect(instance, &BaseInstance::launchTaskChanged, this, &LogPage::onInstanceLaunchTaskChanged);
}

LogPage::~LogPage() = default;

void LogPage::retranslate()
{
    m_ui->retranslateUi(this);
}

void LogPage::onInstanceLaunchTaskChanged(LaunchTask* task)
{
    setInstanceLaunchTaskChanged(task, false);
}

void LogPage::setInstanceLaunchTaskChanged(LaunchTask* task, bool initial)
{
    // `previous` keeps the old model alive until the function returns, as the display uses it
    // until it is detached below.
    const shared_qobject_ptr<LogModel> previous = std::exchange(m_model, task ? task->getLogModel() : nullptr);
    m_savedFile = m_model ? m_model->savedFile() : QString();
    m_ui->btnOtherLogs->setVisible(!m_savedFile.isEmpty());
    for (QPushButton* button : {m_ui->btnCopy, m_ui->btnPaste, m_ui->btnClear})
        button->setEnabled(m_model && m_savedFile.isEmpty());
    if (!m_savedFile.isEmpty()) {
        // The page shows no lines from this model, so it gives up its reference.
        m_model.reset();
        m_display->showText(tr("To save memory, the launcher has put the log of this game into the file %1.\n"
                               "You can read it under \"Other Logs\".")
                                .arg(m_savedFile));
        return;
    }
    // A new page takes its settings from the model, but a later launch's model takes them from the
    // page, so the player's choices carry over. This comes before `setModel`, so that the view is
    // filled with the right colours at once.
    if (m_model && initial)
        m_display->modelStateToUI(*m_model);
    else if (m_model)
        m_display->UIToModelState(*m_model);
    m_display->setModel(m_model.get());
    // The view follows new lines only from the end, and the player may have scrolled up in the
    // previous log.
    m_ui->text->scrollToBottom();
}

void LogPage::on_btnCopy_clicked()
{
    if (!m_model)
        return;
    m_model->append(MessageLevel::Launcher, tr("Clipboard copy at: %1").arg(now()));
    LogUpload::copy(m_model->toPlainText());
}

void LogPage::on_btnPaste_clicked()
{
    if (!m_model)
        return;
    // Keeps the model alive: another launch may begin, or this page may be deleted, while the player is asked.
    const shared_qobject_ptr<LogModel> model = m_model;
    model->append(MessageLevel::Launcher, tr("Log upload triggered at: %1").arg(now()));
    // After this call, the code uses no member of the page, only `model` and the static `tr`.
    const std::optional<QString> link = LogUpload::run(this, tr("Minecraft Log"), model->toPlainText());
    if (!link)
        model->append(MessageLevel::Error, tr("Log upload canceled"));
    else if (link->isEmpty())
        model->append(MessageLevel::Error, tr("Log upload failed!"));
    else
        model->append(MessageLevel::Launcher, tr("Log uploaded to: %1").arg(*link));
}

void LogPage::on_btnClear_clicked()
{
    if (!m_model)
        return;
    m_model->clear();
    if (parentContainer)
        parentContainer->refreshContainer();
}

void LogPage::on_btnOtherLogs_clicked()
{
    // Copied first, so that a change of the member during the page switch has no effect.
    const QString file = m_savedFile;
    if (!parentContainer || !parentContainer->selectPage("logs"))
        return;
    if (auto* page = dynamic_cast<OtherLogsPage*>(parentContainer->getPage("logs")))
        page->choose(file);
}
