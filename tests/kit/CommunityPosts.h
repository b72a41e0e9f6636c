// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/CommunityPictures.h"

#include <QList>
#include <QString>

/// Somebody who lives in the community's world.
struct Resident
{
    QString name;
    bool isOnline;
    FaceColors colors;
};

struct CommunityPost
{
    struct Words
    {
        QString title;
        QString body;
    };

    QString kind;
    QString author;
    Words french;
    Words english;
    bool hasPhoto = false;
};

const QList<Resident>& residents();
/// The newest first.
const QList<CommunityPost>& communityPosts();
