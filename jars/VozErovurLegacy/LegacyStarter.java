// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

import java.io.File;
import java.lang.reflect.Field;
import java.lang.reflect.Modifier;

/**
 * Starts games that once were applets on a web page, and lets old games reach today's services. Where Java no longer
 * has applets, starts the game's main class, which opens a window of its own.
 */
final class LegacyStarter extends GameStarter
{
    @Override
    void start(LaunchScript script) throws Throwable
    {
        if (script.needsOnlineFixes())
            OnlineServices.install();
        if (script.isLegacy() && script.get("mainClass") != null)
            setGameFolder(gameClass(script, "mainClass"));

        if (script.isLegacy() && script.get("appletClass") != null && hasApplets())
            new AppletWindow(script).open(gameClass(script, "appletClass"));
        else
            super.start(script);
    }

    /** Sets the game's folder. These games take no argument for it, but keep it in their only static `File`. */
    private static void setGameFolder(Class<?> mainClass) throws IllegalAccessException
    {
        for (Field field : mainClass.getDeclaredFields()) {
            int modifiers = field.getModifiers();
            if (field.getType() == File.class && Modifier.isStatic(modifiers) && !Modifier.isFinal(modifiers)) {
                field.setAccessible(true);
                field.set(null, new File("").getAbsoluteFile());
            }
        }
    }

    private static boolean hasApplets()
    {
        try {
            Class.forName("java.applet.Applet");
            return true;
        } catch (ClassNotFoundException e) {
            return false;
        }
    }
}
