// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QAccessibleInterface;
class QObject;
class QString;

/// For `QAccessible::installFactory`: shows the instance view to assistive technology as a list.
QAccessibleInterface* groupViewAccessibleFactory(const QString& className, QObject* object);
