// SPDX-License-Identifier: GPL-3.0-or-later
// Exists for the precompiled headers that all tests reuse.
int main() {}
