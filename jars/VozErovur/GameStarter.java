// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

import java.lang.reflect.InvocationTargetException;
import java.lang.reflect.Method;

/** Starts the main class of a game that opens its window itself. */
class GameStarter
{
    /** Returns when the main class does; the game may go on in its own threads. */
    void start(LaunchScript script) throws Throwable
    {
        // The game prints these in its crash reports.
        setProperty("minecraft.launcher.brand", script.get("launcherBrand"));
        setProperty("minecraft.launcher.version", script.get("launcherVersion"));

        String[] arguments = script.arguments().toArray(new String[0]);
        try {
            Method main = gameClass(script, "mainClass").getMethod("main", String[].class);
            main.setAccessible(true); // the class need not be public, just as for the `java` command
            main.invoke(null, (Object) arguments);
        } catch (NoSuchMethodException e) {
            throw new IllegalStateException("The game's mainClass has no main method.");
        } catch (InvocationTargetException e) {
            throw e.getCause();
        }
    }

    /** The class that the script names in the line `key`. */
    static Class<?> gameClass(LaunchScript script, String key)
    {
        String name = script.get(key);
        try {
            if (name != null)
                return Class.forName(name);
        } catch (ClassNotFoundException e) {
            // The exception is dropped, as its message quotes the script.
        }
        throw new IllegalStateException("The game has no " + key + '.');
    }

    private static void setProperty(String name, String value)
    {
        if (value != null)
            System.setProperty(name, value);
    }
}
