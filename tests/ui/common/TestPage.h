// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QWidget>

/// A page that records its events in a list that all pages share.
class TestPage : public QWidget, public BasePage
{
public:
    // The title is built from the parameter because m_title is initialized before m_id. The list
    // is held by reference and has to outlive the page.
    TestPage(const QString& id, QStringList& events) : m_title("Page " + id), m_id(id), m_events(events) {}

    QString id() const override { return m_id; }
    QString displayName() const override { return m_title; }
    QIcon icon() const override { return {}; }
    bool shouldDisplay() const override { return m_listed; }
    QString helpPage() const override { return m_helpPage; }

    bool apply() override
    {
        // Recorded before the answer is given, so a refused apply() shows up in the list as well.
        m_events.append("apply " + m_id);
        return m_agrees;
    }
    void openedImpl() override { m_events.append("open " + m_id); }
    void closedImpl() override { m_events.append("close " + m_id); }
    void retranslate() override { m_events.append("retranslate " + m_id); }

    // Public, so that a test can change the page's answers after making it.
    QString m_title;
    QString m_helpPage;
    bool m_listed = true;
    bool m_agrees = true;

private:
    QString m_id;
    QStringList& m_events;
};
