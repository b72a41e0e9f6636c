// SPDX-License-Identifier: GPL-3.0-or-later

import java.applet.Applet;
import java.awt.Frame;
import java.awt.event.WindowEvent;

/** Plays a game that is an applet, and a player who closes its window at once. */
public final class StubApplet extends Applet
{
    private static final long serialVersionUID = 1;

    @Override
    public void init()
    {
        for (String name : new String[] {"username", "sessionid", "server", "port"})
            StubGame.s_output.println(name + '=' + getParameter(name));
        StubGame.s_output.println("size=" + getWidth() + 'x' + getHeight());
        StubGame.s_output.println("title=" + ((Frame) getParent()).getTitle());
        StubGame.tell();
    }

    @Override
    public void start()
    {
        getParent().dispatchEvent(new WindowEvent((Frame) getParent(), WindowEvent.WINDOW_CLOSING));
    }

    @Override
    public void destroy()
    {
        StubGame.s_output.println("destroyed");
    }
}
