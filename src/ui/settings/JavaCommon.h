// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaChecker.h"

#include <QObject>

class QWidget;

/// What players are told about the Java that they set up.
namespace JavaCommon {

/// Whether the extra arguments may be used. Tells the player why not.
bool checkJVMArgs(const QString& args, QWidget* parent);

// The outcomes of a test. None waits for the player.
void javaWasOk(QWidget* parent, const JavaChecker::Result& result);
void javaArgsWereBad(QWidget* parent, const JavaChecker::Result& result);
void javaBinaryWasBad(QWidget* parent, const JavaChecker::Result& result);
void javaCheckNotFound(QWidget* parent);

} // namespace JavaCommon
