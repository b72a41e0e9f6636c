// SPDX-License-Identifier: GPL-3.0-or-later

/** Prints the properties of the Java that runs this program, for the launcher. */
public final class JavaCheck
{
    public static void main(String[] args)
    {
        for (String property : new String[] {"os.arch", "java.version", "java.vendor"})
            System.out.println(property + "=" + System.getProperty(property));
    }
}
