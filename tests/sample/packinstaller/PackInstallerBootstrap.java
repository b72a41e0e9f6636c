// SPDX-License-Identifier: GPL-3.0-or-later

import java.io.File;
import java.net.URL;
import java.net.URLClassLoader;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/** Starts the installer in the given jar, and passes the other arguments to it. */
public final class PackInstallerBootstrap
{
    private PackInstallerBootstrap() {}

    public static void main(String[] args) throws Exception
    {
        List<String> arguments = new ArrayList<>(Arrays.asList(args));
        if (!arguments.remove("--bootstrap-no-update"))
            throw new IllegalArgumentException("There is nothing to update it from.");
        int option = arguments.indexOf("--bootstrap-main-jar");
        File jar = new File(arguments.get(option + 1));
        arguments.subList(option, option + 2).clear();
        try (URLClassLoader loader = new URLClassLoader(new URL[] {jar.toURI().toURL()})) {
            loader.loadClass("PackInstaller")
                .getMethod("main", String[].class)
                .invoke(null, (Object) arguments.toArray(new String[0]));
        }
    }
}
