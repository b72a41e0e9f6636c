// SPDX-License-Identifier: GPL-3.0-or-later

import java.io.IOException;
import java.io.InputStream;
import java.net.URI;
import java.net.URLConnection;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.Paths;
import java.nio.file.StandardCopyOption;
import java.security.GeneralSecurityException;
import java.security.MessageDigest;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.HashMap;
import java.util.List;
import java.util.Map;
import java.util.TreeMap;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/**
 * Plays the installer of the official pack: updates a game folder to the pack at an address, and records the installed
 * files in "packwiz.json".
 *
 * A file "installer.txt" in the folder simulates faults after all downloads, before anything is recorded: "fail" makes
 * the installer fail, any other text is printed before the installer hangs. After "deaf", signals don't end it.
 */
public final class PackInstaller
{
    /** The record of one file of the pack. */
    private static final class Note
    {
        String location = "";
        boolean isOptional;
        boolean isChosen = true;
        String fileHash;
        String linkedHash;

        @Override
        public String toString()
        {
            return "{\"cachedLocation\": \"" + location + "\", \"isOptional\": " + isOptional + ", \"optionValue\": " +
                isChosen + (linkedHash == null ? "" : ", \"linkedFileHash\": " + linkedHash) + ", \"hash\": " + fileHash + "}";
        }
    }

    private static final String notesName = "packwiz.json";

    private final Path m_folder;
    private final String m_side;
    private final Map<String, Note> m_old;
    private final Map<String, Note> m_new = new TreeMap<>();

    private PackInstaller(Path folder, String side) throws IOException
    {
        m_folder = folder;
        m_side = side;
        m_old = readNotes(folder.resolve(notesName));
    }

    public static void main(String[] args) throws Exception
    {
        List<String> arguments = Arrays.asList(args);
        if (!arguments.contains("-g") || !Files.isDirectory(Paths.get(valueOf(arguments, "--bellweir-folder"))))
            throw new IllegalArgumentException("Called in another way than expected: " + arguments);
        Path folder = Paths.get(valueOf(arguments, "--pack-folder"));
        URI manifest = new URI(arguments.get(arguments.size() - 1));
        new PackInstaller(folder, valueOf(arguments, "-s")).install(manifest);
        System.out.println("Finished successfully!");
    }

    private static String valueOf(List<String> arguments, String option)
    {
        return arguments.get(arguments.indexOf(option) + 1);
    }

    private void install(URI address) throws Exception
    {
        System.out.println("Loading manifest file...");
        byte[] manifest = fetch(address, null);
        Map<String, String> index = null;
        for (Map<String, String> table : readTables(manifest)) {
            if (table.get("").equals("index"))
                index = table;
        }

        URI indexAddress = address.resolve(index.get("file"));
        List<Map<String, String>> files = readTables(fetch(indexAddress, hashOf(index)));
        String format = files.get(0).get("hash-format");
        for (Map<String, String> file : files.subList(1, files.size())) {
            file.putIfAbsent("hash-format", format);
            System.out.println("(" + (m_new.size() + 1) + "/" + (files.size() - 1) + ") " + file.get("file"));
            m_new.put(file.get("file"), installFile(indexAddress.resolve(file.get("file")), file));
        }
        misbehave();
        removeWhatIsGone();
        writeNotes("{\"type\": \"sha256\", \"value\": \"" + digest("sha256", manifest) + "\"}");
    }

    private Note installFile(URI address, Map<String, String> file) throws Exception
    {
        Note note = new Note();
        note.fileHash = hashOf(file);
        if (!"true".equals(file.get("metafile"))) {
            note.location = file.get("file");
            bring(address, note.location, note.fileHash);
            return note;
        }

        List<Map<String, String>> tables = readTables(fetch(address, note.fileHash));
        Map<String, String> download = new HashMap<>();
        for (Map<String, String> table : tables) {
            if (table.get("").equals("download"))
                download = table;
            if (table.get("").equals("option")) {
                Note old = m_old.get(file.get("file"));
                note.isOptional = "true".equals(table.get("optional"));
                note.isChosen = old != null ? old.isChosen : "true".equals(table.get("default"));
            }
        }
        note.linkedHash = hashOf(download);
        String side = tables.get(0).getOrDefault("side", "both");
        if (note.isChosen && (side.equals("both") || side.equals(m_side))) {
            Path folder = Paths.get(file.get("file")).getParent();
            note.location = folder + "/" + tables.get(0).get("filename");
            bring(address.resolve(download.get("url")), note.location, note.linkedHash);
        }
        return note;
    }

    /** Downloads a file, unless the folder already has it. */
    private void bring(URI address, String location, String hash) throws Exception
    {
        Path path = m_folder.resolve(location);
        if (Files.isRegularFile(path) && isHash(hash, Files.readAllBytes(path)))
            return;
        Files.createDirectories(path.getParent());
        Files.write(path, fetch(address, hash));
    }

    private void misbehave() throws Exception
    {
        Path file = m_folder.resolve("installer.txt");
        String wish = Files.exists(file) ? new String(Files.readAllBytes(file), StandardCharsets.UTF_8).trim() : "";
        if (wish.isEmpty())
            return;
        if (wish.equals("fail"))
            throw new IOException("Told to fail");
        if (wish.equals("deaf"))
            Runtime.getRuntime().addShutdownHook(new Thread(PackInstaller::hang));
        System.out.println("Told to " + wish);
        hang();
    }

    private static void hang()
    {
        try {
            Thread.sleep(600000);
        } catch (InterruptedException e) {
            Thread.currentThread().interrupt();
        }
    }

    private void removeWhatIsGone() throws IOException
    {
        for (Note old : m_old.values()) {
            if (!old.location.isEmpty() && m_new.values().stream().noneMatch(note -> note.location.equals(old.location)))
                Files.deleteIfExists(m_folder.resolve(old.location));
        }
    }

    private void writeNotes(String manifestHash) throws IOException
    {
        List<String> lines = new ArrayList<>();
        m_new.forEach((key, note) -> lines.add("    \"" + key + "\": " + note));
        String notes = "{\n  \"packFileHash\": " + manifestHash + ",\n  \"cachedSide\": \"" + m_side +
            "\",\n  \"cachedFiles\": {\n" + String.join(",\n", lines) + "\n  }\n}\n";
        Path part = m_folder.resolve(notesName + ".part");
        Files.write(part, notes.getBytes(StandardCharsets.UTF_8));
        Files.move(part, m_folder.resolve(notesName), StandardCopyOption.REPLACE_EXISTING);
    }

    /** Reads the records as `writeNotes` writes them, one per line. */
    private static Map<String, Note> readNotes(Path path) throws IOException
    {
        Map<String, Note> notes = new HashMap<>();
        if (!Files.exists(path))
            return notes;
        Pattern line = Pattern.compile("\"(.+)\": \\{\"cachedLocation\": \"(.*?)\".* \"optionValue\": (true|false).*");
        for (String text : Files.readAllLines(path)) {
            Matcher found = line.matcher(text.trim());
            if (found.matches()) {
                Note note = new Note();
                note.location = found.group(2);
                note.isChosen = found.group(3).equals("true");
                notes.put(found.group(1), note);
            }
        }
        return notes;
    }

    private static byte[] fetch(URI address, String hash) throws Exception
    {
        URLConnection connection = address.toURL().openConnection();
        connection.setConnectTimeout(10000);
        connection.setReadTimeout(10000);
        Path file = Files.createTempFile("pack", null);
        try (InputStream stream = connection.getInputStream()) {
            Files.copy(stream, file, StandardCopyOption.REPLACE_EXISTING);
            byte[] content = Files.readAllBytes(file);
            if (hash != null && !isHash(hash, content))
                throw new IOException("Not as published: " + address);
            return content;
        } finally {
            Files.delete(file);
        }
    }

    /** The tables of a TOML file, each with its name under "". Reads only the syntax that packs use. */
    private static List<Map<String, String>> readTables(byte[] toml)
    {
        List<Map<String, String>> tables = new ArrayList<>();
        tables.add(new HashMap<>());
        tables.get(0).put("", "");
        for (String line : new String(toml, StandardCharsets.UTF_8).split("\n")) {
            int equals = line.indexOf('=');
            if (line.startsWith("[")) {
                tables.add(new HashMap<>());
                tables.get(tables.size() - 1).put("", line.replaceAll("[\\[\\]]", ""));
            } else if (equals > 0) {
                String value = line.substring(equals + 1).trim().replace("\"", "");
                tables.get(tables.size() - 1).put(line.substring(0, equals).trim(), value);
            }
        }
        return tables;
    }

    private static String hashOf(Map<String, String> table)
    {
        return "{\"type\": \"" + table.get("hash-format") + "\", \"value\": \"" + table.get("hash") + "\"}";
    }

    private static boolean isHash(String hash, byte[] content) throws GeneralSecurityException
    {
        String type = hash.contains("\"sha512\"") ? "sha512" : "sha256";
        return hash.contains('"' + digest(type, content) + '"');
    }

    private static String digest(String type, byte[] content) throws GeneralSecurityException
    {
        StringBuilder text = new StringBuilder();
        for (byte part : MessageDigest.getInstance(type.replace("sha", "SHA-")).digest(content))
            text.append(String.format("%02x", part));
        return text.toString();
    }
}
