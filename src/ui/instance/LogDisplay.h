// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class LogFormatProxyModel;
class LogModel;
class LogView;
class QCheckBox;
class QLineEdit;
class QPushButton;

/// The common parts of pages with a log: the console font, the search, and check boxes whose state the model keeps.
class LogDisplay : public QObject
{
    Q_OBJECT

public:
    struct Widgets
    {
        /// The forms of all pages use the same names for these widgets.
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

    /// `model` may be null. The previous model must still exist.
    void setModel(LogModel* model);
    /// Shows a text instead of a log.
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
