// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/LogColors.h"

#include <QPalette>
#include <QProxyStyle>
#include <QStringList>

/// The appearance of the whole application.
class ITheme
{
public:
    virtual ~ITheme() = default;

    virtual void apply(bool initial);

    virtual QString id() const = 0;
    virtual QString name() const = 0;
    virtual QString tooltip() const = 0;
    virtual bool hasStyleSheet() const = 0;
    virtual QString appStyleSheet() const = 0;
    /// The name of the Qt style that draws the widgets.
    virtual QString qtTheme() const = 0;
    virtual QPalette colorScheme() const = 0;
    /// The colour that is mixed into the colours of disabled widgets, and its share, from 0 to 1.
    virtual QColor fadeColor() const = 0;
    virtual double fadeAmount() const = 0;
    virtual LogColors logColors() const { return defaultLogColors(colorScheme()); }
    /// Where paths that begin with "theme:" are looked up.
    virtual QStringList resourceSearchPaths() const { return {}; }

    /// Returns the palette with colours for disabled widgets, mixed from those of active ones.
    static QPalette fadeInactive(QPalette palette, double amount, const QColor& color);
    static LogColors defaultLogColors(const QPalette& palette);
};

class FusionTheme : public ITheme
{
public:
    QString qtTheme() const override { return QStringLiteral("Fusion"); }
};

class BrightTheme : public FusionTheme
{
public:
    QString id() const override { return QStringLiteral("bright"); }
    QString name() const override;
    QString tooltip() const override { return {}; }
    bool hasStyleSheet() const override { return false; }
    QString appStyleSheet() const override { return {}; }
    QPalette colorScheme() const override;
    QColor fadeColor() const override { return Qt::white; }
    double fadeAmount() const override { return 0.5; }
};

/// Makes lists and sliders behave alike on every desktop.
class HintOverrideProxyStyle : public QProxyStyle
{
public:
    /// Owns `base`. With null, uses the desktop's own style.
    explicit HintOverrideProxyStyle(QStyle* base);

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returnData) const override;
    /// Keeps the colours of selected pictures, so that players recognise them.
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& picture, const QStyleOption* option) const override;
};
