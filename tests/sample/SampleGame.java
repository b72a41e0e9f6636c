// SPDX-License-Identifier: GPL-3.0-or-later

import java.awt.BorderLayout;
import java.awt.Color;
import java.awt.Font;
import java.awt.Graphics;
import java.awt.GraphicsEnvironment;
import java.awt.image.BufferedImage;
import java.io.ByteArrayOutputStream;
import java.io.File;
import java.io.FileDescriptor;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.PrintStream;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.Paths;
import java.text.SimpleDateFormat;
import java.util.Arrays;
import java.util.Base64;
import java.util.Date;
import java.util.List;
import java.util.concurrent.CountDownLatch;
import javax.imageio.ImageIO;
import javax.swing.JButton;
import javax.swing.JFrame;
import javax.swing.JScrollPane;
import javax.swing.JTextArea;
import javax.swing.SwingUtilities;

/**
 * Plays the game: shows how it was started, in its log and, if Java supports that, in a window. Runs until the player
 * closes the window, or for a minute without one. With "--while" and a file, runs as long as the file exists.
 */
public final class SampleGame
{
    private final PrintStream m_output = new PrintStream(new FileOutputStream(FileDescriptor.out), true, "UTF-8");
    private final PrintStream m_file;
    private final StringBuilder m_log = new StringBuilder();

    private SampleGame() throws IOException
    {
        new File("logs").mkdir();
        m_file = new PrintStream("logs/latest.log", "UTF-8");
    }

    public static void main(String[] args) throws Exception
    {
        SampleGame game = new SampleGame();
        List<String> arguments = Arrays.asList(args);
        game.say("INFO", "Setting user: " + valueOf(arguments, "--username"));
        game.say("INFO", "Folder: " + new File("").getAbsolutePath());
        game.say("INFO", "Java: " + System.getProperty("java.version") + ", " + System.getProperty("java.vm.name"));
        game.say("INFO", "Memory: up to " + (Runtime.getRuntime().maxMemory() >> 20) + " MiB");
        game.say("INFO", "Arguments: " + String.join(" ", arguments));
        game.sayWhatIsJoined(arguments);
        game.say("WARN", "This is no real game. It only shows what the launcher gives to one.");

        String file = valueOf(arguments, "--while");
        if (file != null) {
            while (new File(file).exists())
                Thread.sleep(50);
        } else if (!game.showWindow()) {
            Thread.sleep(60000);
        }
        game.say("INFO", "Stopping!");
    }

    private static String valueOf(List<String> arguments, String option)
    {
        int position = arguments.indexOf(option);
        return position < 0 ? null : arguments.get(position + 1);
    }

    private void sayWhatIsJoined(List<String> arguments) throws IOException
    {
        String world = valueOf(arguments, "--quickPlaySingleplayer");
        String server = valueOf(arguments, "--quickPlayMultiplayer");
        if (server == null && arguments.contains("--server"))
            server = valueOf(arguments, "--server") + ":" + valueOf(arguments, "--port");
        if (world != null) {
            say("INFO", "Told to join the world: " + world);
        } else if (server != null) {
            say("INFO", "Told to join the server: " + server);
            keepPictureOf(server);
        }
    }

    /** Adds the server's picture to the list of servers, as the game does, but only for the first server joined. */
    private static void keepPictureOf(String server) throws IOException
    {
        Path file = Paths.get("servers.dat");
        if (!Files.exists(file))
            return;
        String list = new String(Files.readAllBytes(file), StandardCharsets.ISO_8859_1);
        if (list.contains("icon"))
            return;
        String address = tag("ip", server);
        String icon = tag("icon", Base64.getEncoder().encodeToString(drawPicture()));
        Files.write(file, list.replace(address, address + icon).getBytes(StandardCharsets.ISO_8859_1));
    }

    /** A string tag in the NBT format of the list. */
    private static String tag(String name, String value)
    {
        return "\b\0" + (char) name.length() + name + (char) (value.length() >> 8) + (char) (value.length() & 255) + value;
    }

    /** Draws a lantern at night. */
    private static byte[] drawPicture() throws IOException
    {
        BufferedImage picture = new BufferedImage(64, 64, BufferedImage.TYPE_INT_RGB);
        Graphics painter = picture.getGraphics();
        int[][] boxes = {{0x1d2b4a, 0, 0, 64, 64}, {0x4a3a2a, 20, 12, 24, 40}, {0xf2b632, 24, 20, 16, 24}};
        for (int[] box : boxes) {
            painter.setColor(new Color(box[0]));
            painter.fillRect(box[1], box[2], box[3], box[4]);
        }
        ByteArrayOutputStream file = new ByteArrayOutputStream();
        ImageIO.write(picture, "png", file);
        return file.toByteArray();
    }

    private void say(String level, String text)
    {
        String line = new SimpleDateFormat("[HH:mm:ss]").format(new Date()) + " [main/" + level + "]: " + text;
        m_output.println(line);
        m_file.println(line);
        m_log.append(line).append('\n');
    }

    /** Returns true after the player has closed the window, or false at once when Java cannot show windows. */
    private boolean showWindow() throws Exception
    {
        if (GraphicsEnvironment.isHeadless())
            return false;
        CountDownLatch left = new CountDownLatch(1);
        try {
            SwingUtilities.invokeAndWait(() -> {
                JTextArea text = new JTextArea(m_log.toString(), 12, 90);
                text.setEditable(false);
                text.setFont(new Font(Font.MONOSPACED, Font.PLAIN, 13));
                JButton leave = new JButton("Leave the game");
                JFrame window = new JFrame("Sample game");
                window.add(new JScrollPane(text));
                window.add(leave, BorderLayout.SOUTH);
                leave.addActionListener(event -> window.dispose());
                window.addWindowListener(new java.awt.event.WindowAdapter() {
                    @Override
                    public void windowClosed(java.awt.event.WindowEvent event)
                    {
                        left.countDown();
                    }
                });
                window.setDefaultCloseOperation(JFrame.DISPOSE_ON_CLOSE);
                window.pack();
                window.setVisible(true);
            });
        } catch (java.lang.reflect.InvocationTargetException | Error e) {
            return false; // this Java lacks the libraries for windows
        }
        left.await();
        return true;
    }
}
