// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/PlayerCommand.h"

#include "launch/LaunchTask.h"

#include <QRegularExpression>

namespace {

constexpr const char* variablesOfInstance[] = {"INST_NAME",   "INST_ID",   "INST_DIR",
                                               "INST_MC_DIR", "INST_JAVA", "INST_JAVA_ARGS"};

bool matches(const QString& word, const char* pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(word).hasMatch();
}

/// Returns the index of the shell that executes this word, as in "sudo bash -o pipefail -lc word", or -1.
qsizetype findExecutingShell(const QStringList& words, qsizetype index)
{
    bool readsCommands = false;
    for (qsizetype i = index - 1; i >= 0; --i) {
        const bool isValue = i > 0 && matches(words[i - 1], "[-+][a-zA-Z]*[oO]|--rcfile|--init-file");
        if (matches(words[i], "[-+].*"))
            readsCommands |= matches(words[i], "-[a-zA-Z]*c[a-zA-Z]*|--command");
        else if (!isValue)
            return readsCommands && matches(words[i], "(.*/)?(|a|ba|c|da|fi|k|mk|tc|ya|z)sh") ? i : -1;
    }
    return -1;
}

/// Returns an "env" command for the shell's variables, as programs such as "sudo" reset the environment.
QStringList envCommandFor(const QString& shellText, const QProcessEnvironment& env)
{
    QStringList words;
    for (const char* name : variablesOfInstance) {
        if (shellText.contains(name))
            words += QString(name) + '=' + env.value(name);
    }
    return words.isEmpty() ? words : QStringList("env") + words;
}

} // namespace

QStringList wordsOfCommand(const QString& command, const QProcessEnvironment& env,
                           const std::function<QStringList(const QString&)>& split)
{
    QProcessEnvironment ofPlayer = env;
    QProcessEnvironment ofInstance;
    for (const char* name : variablesOfInstance) {
        ofPlayer.remove(name);
        ofInstance.insert(name, env.value(name));
    }
    const bool isQuoted = matches(command, R"(.*["']\$(INST_JAVA_ARGS|\{INST_JAVA_ARGS\})["'].*)"); // one argument
    // The braces keep the name apart from the value that replaces the next variable, as in "$INST_ID$MINE".
    static const QRegularExpression nameBeforeVariable(R"(\$(INST_\w+)(?=\$))");
    const QString separated = QString(command).replace(nameBeforeVariable, R"(${\1})");
    const QStringList words = split(expandVariables(separated, ofPlayer));
    QStringList filled;
    for (qsizetype i = 0; i < words.size(); ++i) {
        if (const qsizetype shell = findExecutingShell(words, i); shell >= 0) {
            const qsizetype place = filled.size() - (i - shell);
            const QStringList passed = shell > 0 ? envCommandFor(words[i], env) : QStringList();
            filled = filled.first(place) + passed + filled.sliced(place) + QStringList(words[i]);
        } else if (!isQuoted && matches(words[i], R"(\$(INST_JAVA_ARGS|\{INST_JAVA_ARGS\}))")) {
            filled += split(expandVariables(words[i], ofInstance));
        } else {
            filled += expandVariables(words[i], ofInstance);
        }
    }
    return filled;
}
