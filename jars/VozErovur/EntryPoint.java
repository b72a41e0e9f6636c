// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

/**
 * Starts the game in this process. The launcher writes the launch script to the standard input. The script contains the
 * secrets of the player's session, so no part of it may be printed.
 */
public final class EntryPoint
{
    public static void main(String[] args)
    {
        try {
            LaunchScript script = LaunchScript.read(System.in);
            if (script == null) {
                System.err.println("The launcher has given up this launch.");
                System.exit(1);
            }
            starter(script).start(script);
        } catch (Throwable e) {
            e.printStackTrace();
            System.exit(1); // the game may have left threads behind
        }
    }

    private static GameStarter starter(LaunchScript script) throws ReflectiveOperationException
    {
        if (!script.isLegacy() && !script.needsOnlineFixes())
            return new GameStarter();
        // VozErovurLegacy.jar is on the class path for these games only.
        return (GameStarter) Class.forName("org.vidaveridaduze.LegacyStarter").getDeclaredConstructor().newInstance();
    }
}
