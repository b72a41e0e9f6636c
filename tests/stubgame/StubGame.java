// SPDX-License-Identifier: GPL-3.0-or-later

import java.io.BufferedReader;
import java.io.File;
import java.io.FileDescriptor;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStreamReader;
import java.io.PrintStream;
import java.io.UnsupportedEncodingException;
import java.net.HttpURLConnection;
import java.net.URL;
import java.util.Arrays;
import java.util.List;

/**
 * Plays the game: prints how it was started, in UTF-8 lines "argument=..." and "name=...", and exits. With "--fail" it
 * throws an exception, with "--stay" it runs until it is killed, and with "--get" it prints the answers of the
 * addresses that follow. The class is not public, as Java does not require that of a main class.
 */
final class StubGame
{
    static final PrintStream s_output = output();

    /** The oldest games keep their folder in such a field. */
    private static File s_folder;

    public static void main(String[] args) throws Exception
    {
        List<String> arguments = Arrays.asList(args);
        for (String argument : arguments)
            s_output.println("argument=" + argument);
        tell();
        if (arguments.contains("--fail"))
            throw new IllegalStateException("The stub game fails.");
        if (arguments.contains("--stay"))
            Thread.sleep(Long.MAX_VALUE);
        if (arguments.contains("--get")) {
            for (String address : arguments.subList(arguments.indexOf("--get") + 1, arguments.size()))
                s_output.println("answer=" + get(address));
        }
    }

    private static String get(String address) throws IOException
    {
        HttpURLConnection connection = (HttpURLConnection) new URL(address).openConnection();
        try (BufferedReader answer = new BufferedReader(new InputStreamReader(connection.getInputStream(), "UTF-8"))) {
            return connection.getResponseCode() + " " + answer.readLine();
        }
    }

    static void tell()
    {
        s_output.println("folder=" + s_folder);
        for (String name : new String[] {"user.dir", "java.library.path", "minecraft.launcher.brand",
                                         "minecraft.launcher.version"})
            s_output.println(name + '=' + System.getProperty(name));
    }

    private static PrintStream output()
    {
        try {
            return new PrintStream(new FileOutputStream(FileDescriptor.out), true, "UTF-8");
        } catch (UnsupportedEncodingException e) {
            throw new IllegalStateException(e);
        }
    }
}
