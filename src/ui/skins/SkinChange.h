// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "net/NetJob.h"

/// Runs the requests, and then refreshes the account to get its new skin and cape.
Task::Ptr makeSkinChange(const NetJob::Ptr& requests, const MinecraftAccount::Ptr& account);
