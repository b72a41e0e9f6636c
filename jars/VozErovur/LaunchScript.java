// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

import java.io.BufferedReader;
import java.io.IOException;
import java.io.InputStream;
import java.io.InputStreamReader;
import java.io.Reader;
import java.nio.charset.StandardCharsets;
import java.util.ArrayList;
import java.util.Collections;
import java.util.HashMap;
import java.util.List;
import java.util.Map;

/** The launcher's description of the game to start: lines with a key, a space and a value. */
final class LaunchScript
{
    private final Map<String, List<String>> m_values = new HashMap<>();

    /** Returns null when the launcher aborts the launch, or exits before the final line "launch". */
    static LaunchScript read(InputStream input) throws IOException
    {
        Reader reader = new BufferedReader(new InputStreamReader(input, StandardCharsets.UTF_8));
        LaunchScript script = new LaunchScript();
        StringBuilder text = new StringBuilder();
        // A last line without a line end may be incomplete, so it is ignored.
        for (int c = reader.read(); c >= 0; c = reader.read()) {
            if (c != '\n') {
                text.append((char) c);
                continue;
            }
            String line = text.toString();
            text.setLength(0);
            if (line.equals("launch"))
                return script;
            if (line.equals("abort"))
                return null;
            script.add(line);
        }
        return null;
    }

    private void add(String line)
    {
        int blank = line.indexOf(' ');
        if (blank >= 0)
            m_values.computeIfAbsent(line.substring(0, blank), key -> new ArrayList<>()).add(line.substring(blank + 1));
    }

    private List<String> all(String key)
    {
        return m_values.getOrDefault(key, Collections.emptyList());
    }

    /** The first value of the key, or null. */
    String get(String key)
    {
        List<String> values = all(key);
        return values.isEmpty() ? null : values.get(0);
    }

    boolean isLegacy()
    {
        return "legacy".equals(get("launcher"));
    }

    boolean needsOnlineFixes()
    {
        return "true".equals(get("onlineFixes"));
    }

    /** Width and height, or null for a window as large as the screen. */
    int[] windowSize()
    {
        String size = get("windowParams");
        if (size == null || !size.matches("\\d{1,5}x\\d{1,5}"))
            return null;
        String[] numbers = size.split("x");
        return new int[] {Integer.parseInt(numbers[0]), Integer.parseInt(numbers[1])};
    }

    /** The arguments of the game's main class. */
    List<String> arguments()
    {
        List<String> arguments = new ArrayList<>(all("param"));
        int[] size = windowSize();
        if (size != null && !arguments.contains("--width"))
            Collections.addAll(arguments, "--width", String.valueOf(size[0]), "--height", String.valueOf(size[1]));

        String address = get("serverAddress");
        String port = get("serverPort");
        if (address == null) {
            if (get("worldName") != null && hasTrait("feature:is_quick_play_singleplayer"))
                Collections.addAll(arguments, "--quickPlaySingleplayer", get("worldName"));
        } else if (hasTrait("feature:is_quick_play_multiplayer")) {
            String host = address.contains(":") ? '[' + address + ']' : address; // separates IPv6 from the port
            Collections.addAll(arguments, "--quickPlayMultiplayer", host + ':' + port);
        } else {
            Collections.addAll(arguments, "--server", address, "--port", port);
        }
        return arguments;
    }

    private boolean hasTrait(String trait)
    {
        return all("traits").contains(trait);
    }
}
