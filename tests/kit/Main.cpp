// SPDX-License-Identifier: GPL-3.0-or-later
// Carries the precompiled headers that all tests use again.
int main() {}
