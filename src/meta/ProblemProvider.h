// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

#include <algorithm>

enum class ProblemSeverity { None, Warning, Error };

struct ProblemEntry
{
    ProblemSeverity severity;
    QString description; ///< for the player
};

/// An object that can be used despite its problems, and describes them to the player.
class ProblemProvider
{
public:
    virtual ~ProblemProvider() = default;
    virtual QList<ProblemEntry> getProblems() const = 0;
    /// The highest severity of all problems.
    virtual ProblemSeverity getProblemSeverity() const = 0;
};

class ProblemContainer : public ProblemProvider
{
public:
    QList<ProblemEntry> getProblems() const override { return m_problems; }
    ProblemSeverity getProblemSeverity() const override { return m_severity; }

    virtual void addProblem(ProblemSeverity severity, const QString& description)
    {
        m_severity = std::max(m_severity, severity);
        m_problems.append({severity, description});
    }

private:
    QList<ProblemEntry> m_problems;
    ProblemSeverity m_severity = ProblemSeverity::None;
};
