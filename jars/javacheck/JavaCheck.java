// SPDX-License-Identifier: GPL-3.0-or-later

/** Tells the launcher what the Java that runs it is. */
public final class JavaCheck
{
    public static void main(String[] args)
    {
        for (String property : new String[] {"os.arch", "java.version", "java.vendor"})
            System.out.println(property + "=" + System.getProperty(property));
    }
}
