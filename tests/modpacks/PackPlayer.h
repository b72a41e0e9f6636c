// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceQuestions.h"
#include "modpacks/PackQuestions.h"

#include <QFile>

/// Answers the questions of installers in place of the player, with "yes" unless a test says otherwise.
struct PackPlayer
{
    // An empty list is an answer that enables no file, whereas std::nullopt means that no list was
    // given.
    std::optional<QStringList> optionalFiles = QStringList(); ///< the files to enable
    bool trusts = true;
    bool suppliesFiles = true; ///< from the folder "downloads"
    bool updatesWithoutIndex = true;
    UpdateAnswer update = UpdateAnswer::UpdateExisting;
    bool updatesWhileRunning = true;
    NameAnswer name = NameAnswer::ChangeName;
    SavesAnswer saves = SavesAnswer::KeepSaves;

    // The recorded questions in the order they came. The two questions about a missing index and a
    // running instance leave no trace here.
    QStringList asked = {};
    // Does nothing by default, since calling an empty std::function would throw. It runs before
    // "update" is read, so it can still change that answer.
    std::function<void()> whileAsked = [] {}; ///< called when an update is offered
};

// Holds a reference, so a test can change the answers between two questions. The player must
// outlive this object.
class AnswersAboutPacks : public PackQuestions
{
public:
    explicit AnswersAboutPacks(PackPlayer& player) : m_player(player) {}

    std::optional<QStringList> chooseOptionalFiles(QWidget*, const QStringList& files) override
    {
        m_player.asked += "optional: " + files.join(' ');
        return m_player.optionalFiles;
    }
    bool askIfShouldTrustFiles(QWidget*, const QStringList& files) override
    {
        m_player.asked += "untrusted: " + files.join(' ');
        return m_player.trusts;
    }
    std::optional<QList<BlockedMod>> askForBlockedMods(QWidget*, const QString& title, const QList<BlockedMod>& mods,
                                                       const QString& hashType) override
    {
        m_player.asked += title;
        // The given list is constant, so the paths and marks go into a copy that is returned.
        QList<BlockedMod> found = mods;
        for (BlockedMod& mod : found) {
            m_player.asked += QStringList{mod.name, mod.websiteUrl, hashType, mod.hash}.join(' ');
            mod.localPath = "downloads/" + mod.name;
            // Existence of the file decides. The hash is recorded but not compared with the
            // content.
            mod.matched = mod.moveFromDownloads = QFile::exists(mod.localPath);
        }
        // Comes after the loop so that a refusal, too, leaves the full list of questions in
        // "asked".
        return m_player.suppliesFiles ? std::optional(found) : std::nullopt;
    }
    bool askIfShouldUpdateWithoutIndex(QWidget*) override { return m_player.updatesWithoutIndex; }

private:
    PackPlayer& m_player;
};

class AnswersAboutInstances : public InstanceQuestions
{
public:
    explicit AnswersAboutInstances(PackPlayer& player) : m_player(player) {}

    NameAnswer askForChangingInstanceName(QWidget*, const QString& oldName, const QString& newName) override
    {
        m_player.asked += "name: " + oldName + " > " + newName;
        return m_player.name;
    }
    UpdateAnswer askIfShouldUpdate(QWidget*, const QString& versionText) override
    {
        // No space is added, so the record shows the caller's text exactly as it follows the word.
        m_player.asked += "update" + versionText;
        m_player.whileAsked();
        return m_player.update;
    }
    bool askIfShouldUpdateWhileRunning(QWidget*) override { return m_player.updatesWhileRunning; }
    SavesAnswer askIfShouldDeleteSaves(QWidget*) override
    {
        m_player.asked += "saves";
        return m_player.saves;
    }

private:
    PackPlayer& m_player;
};
