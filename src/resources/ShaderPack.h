// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"

enum class ShaderPackFormat { Valid, Invalid };

/// An archive or a folder with a folder "shaders" in it.
class ShaderPack : public Resource
{
    Q_OBJECT

public:
    explicit ShaderPack(const QFileInfo& file) : Resource(file) {}

    void setPackFormat(ShaderPackFormat format) { m_format = format; }
    /// Copies the details from another object for the same file.
    void takeDetails(ShaderPack& read) { m_format = read.m_format; }

    bool valid() const override { return m_format == ShaderPackFormat::Valid; }

private:
    ShaderPackFormat m_format = ShaderPackFormat::Invalid;
};
