// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "net/NetJob.h"

/// Runs the requests, and then has the account learn from the services what it wears now.
Task::Ptr makeSkinChange(const NetJob::Ptr& requests, const MinecraftAccount::Ptr& account);
