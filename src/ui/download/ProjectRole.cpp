// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectRole.h"

#include <algorithm>

// Cuts texts of over 100 characters to at most 97 plus dots, before the last `<br>` or the last
// space, whichever comes first.
QString shortDescription(const QString& description)
{
    if (description.size() <= 100)
        return description;
    const QString beginning = description.left(97);
    qsizetype end = beginning.size();
    for (const char* gap : {"<br>", " "}) {
        if (const qsizetype last = beginning.lastIndexOf(gap); last >= 0)
            end = std::min(end, last);
    }
    return beginning.left(end) + "...";
}
