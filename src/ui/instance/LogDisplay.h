// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class LogFormatProxyModel;
class LogModel;
class LogView;
class QCheckBox;
class QLineEdit;
class QPushButton;

/// What all pages with a log have around it: the console font, the switches, which stay with the log model, and the
/// search with its keys.
class LogDisplay : public QObject
{
    Q_OBJECT

public:
    struct Widgets
    {
        /// The forms of all pages name them alike.
        template <typename Form>
        static Widgets of(const Form& form)
        {
            return {form.text,      form.trackLogCheckbox, form.wrapCheckbox, form.colorCheckbox,
                    form.searchBar, form.findButton,       form.btnBottom};
        }

        LogView* view;
        QCheckBox* track;
        QCheckBox* wrap;
        QCheckBox* color;
        QLineEdit* searchField;
        QPushButton* findButton;
        QPushButton* bottomButton;
    };

    LogDisplay(const Widgets& widgets, QWidget* page);

    /// Null for none. The model before must still be there.
    void setModel(LogModel* model);
    /// Instead of a log.
    void showText(const QString& text);

    void modelStateToUI(const LogModel& model);
    void UIToModelState(LogModel& model) const;

private slots:
    void findActivated();
    void findNextActivated();
    void findPreviousActivated();
    void on_findButton_clicked();

private:
    void connectSwitches();
    void connectSearch(QWidget* page);

    const Widgets m_widgets;
    LogFormatProxyModel* const m_proxy;
    LogModel* m_model = nullptr;
};
