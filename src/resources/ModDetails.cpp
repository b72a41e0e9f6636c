// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModDetails.h"

#include <QUrl>

// Splits a licence text at spaces and moves a word that is a full web address, also one in
// brackets, to `url`. "MIT" becomes both name and id, but "Apache License 2.0" has three words and
// gets no id.
LicenseEntry::LicenseEntry(const QString& text)
{
    QStringList words;
    for (const QString& word : text.split(' ')) {
        const bool isInBrackets = word.startsWith('(') && word.endsWith(')');
        const QUrl address(isInBrackets ? word.sliced(1).chopped(1) : word);
        if (address.isValid() && !address.scheme().isEmpty() && !address.host().isEmpty())
            url = address.toString();
        else
            words << word;
    }
    name = words.join(' ');
    description = name;
    if (words.size() == 1)
        id = name;
}
