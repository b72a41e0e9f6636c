// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

import java.applet.Applet;
import java.applet.AppletContext;
import java.applet.AppletStub;
import java.awt.Dimension;
import java.awt.Frame;
import java.awt.event.WindowAdapter;
import java.awt.event.WindowEvent;
import java.net.MalformedURLException;
import java.net.URL;
import java.util.HashMap;
import java.util.Map;

/** The window of an old game that was an applet. It stands in for the web page around the applet. */
final class AppletWindow implements AppletStub
{
    private final Map<String, String> m_parameters = new HashMap<>();
    private final Frame m_frame;
    private final int[] m_size;

    AppletWindow(LaunchScript script)
    {
        m_parameters.put("username", script.get("userName"));
        m_parameters.put("sessionid", script.get("sessionId"));
        m_parameters.put("server", script.get("serverAddress"));
        m_parameters.put("port", script.get("serverPort"));
        m_parameters.put("stand-alone", "true"); // gives the game a button to quit, which ends this process

        m_frame = new Frame(script.get("windowTitle"));
        m_frame.setIconImage(m_frame.getToolkit().getImage(script.get("instanceIconPath")));
        m_size = script.windowSize();
    }

    /** Opens the window, and returns once the game runs. */
    void open(Class<?> appletClass) throws ReflectiveOperationException
    {
        Applet applet = (Applet) appletClass.getDeclaredConstructor().newInstance();
        applet.setStub(this);
        applet.setPreferredSize(m_size == null ? new Dimension(854, 480) : new Dimension(m_size[0], m_size[1]));
        m_frame.add(applet);
        m_frame.pack();
        m_frame.setLocationRelativeTo(null);
        if (m_size == null)
            m_frame.setExtendedState(Frame.MAXIMIZED_BOTH);
        m_frame.addWindowListener(new WindowAdapter() {
            @Override
            public void windowClosing(WindowEvent event)
            {
                // The game may need the window's thread to shut down.
                new Thread(() -> close(applet)).start();
            }
        });
        m_frame.setVisible(true);

        applet.init();
        applet.start();
        m_frame.validate();
    }

    private static void close(Applet applet)
    {
        try {
            applet.stop();
            applet.destroy();
        } finally {
            System.exit(0);
        }
    }

    @Override
    public String getParameter(String name)
    {
        return m_parameters.get(name);
    }

    /** The web page on which these games ran. They contact their services on its host. */
    @Override
    public URL getDocumentBase()
    {
        try {
            return new URL("http://www.minecraft.net/game/");
        } catch (MalformedURLException e) {
            throw new IllegalStateException(e);
        }
    }

    @Override
    public URL getCodeBase()
    {
        return getDocumentBase();
    }

    @Override
    public AppletContext getAppletContext()
    {
        return null;
    }

    @Override
    public boolean isActive()
    {
        return true;
    }

    /** Ignored, as the player sizes the window. */
    @Override
    public void appletResize(int width, int height) {}
}
