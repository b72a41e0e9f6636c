// SPDX-License-Identifier: GPL-3.0-or-later
package org.vidaveridaduze;

import java.io.ByteArrayInputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.net.HttpURLConnection;
import java.net.MalformedURLException;
import java.net.Proxy;
import java.net.URL;
import java.net.URLConnection;
import java.net.URLDecoder;
import java.net.URLStreamHandler;
import java.nio.charset.StandardCharsets;
import java.util.Base64;
import java.util.Scanner;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/**
 * Redirects requests of old games for services that no longer exist to today's services: joining a server, and players'
 * skins. Other requests to the game's own hosts are sent encrypted, as any part of them may contain the session. All
 * remaining requests are passed on unchanged.
 */
final class OnlineServices extends URLStreamHandler
{
    // The addresses of today's services, set by the launcher.
    private static final String GAME_SERVICES = System.getenv("TARNWICK_GAME_SERVICES");
    private static final String SESSION_SERVER = System.getenv("TARNWICK_SESSION_SERVER");

    private static final Pattern OWN_HOST = Pattern.compile("(?:.+\\.)?minecraft\\.net", Pattern.CASE_INSENSITIVE);
    private static final Pattern SKIN = Pattern.compile(
        "http://(?:www\\.minecraft\\.net/skin|(?:skins\\.minecraft\\.net|s3\\.amazonaws\\.com)/MinecraftSkins)"
        + "/(\\w+)\\.png");

    private static final String INVALID_SESSION = "Your session is not valid. Start the game again.";

    /** URLs made relative to this one use Java's own handler. */
    private final URL m_direct = new URL("http://localhost/");

    private OnlineServices() throws MalformedURLException {}

    static void install() throws MalformedURLException
    {
        OnlineServices services = new OnlineServices();
        URL.setURLStreamHandlerFactory(protocol -> protocol.equals("http") ? services : null);
    }

    @Override
    protected URLConnection openConnection(URL url) throws IOException
    {
        return openConnection(url, null);
    }

    @Override
    protected URLConnection openConnection(URL url, Proxy proxy) throws IOException
    {
        boolean isOwn = OWN_HOST.matcher(url.getHost()).matches();
        if (isOwn && url.getPath().equals("/game/joinserver.jsp"))
            return new Answer(url, join(parameter(url, "sessionId"), parameter(url, "serverId")));
        Matcher skin = SKIN.matcher(url.toString());
        URL direct;
        if (skin.matches())
            direct = new URL(m_direct, skinAddress(skin.group(1)));
        else
            direct = isOwn ? new URL("https", url.getHost(), url.getFile()) : new URL(m_direct, url.toString());
        return proxy == null ? direct.openConnection() : direct.openConnection(proxy);
    }

    @Override
    protected int getDefaultPort()
    {
        return 80;
    }

    /** Decodes the parameter like a web server. The oldest games encode nothing, and a server's id can be any text. */
    private static String parameter(URL url, String name) throws IOException
    {
        for (String item : String.valueOf(url.getQuery()).split("&")) {
            if (!item.startsWith(name + '='))
                continue;
            String value = item.substring(name.length() + 1);
            try {
                return URLDecoder.decode(value, "UTF-8");
            } catch (IllegalArgumentException e) {
                return value;
            }
        }
        return "";
    }

    /** Joins a server for the player. The session has the form "token:(access token):(profile)". */
    private static String join(String session, String serverId) throws IOException
    {
        String[] parts = session.split(":");
        if (parts.length != 3)
            return INVALID_SESSION;
        HttpURLConnection request = (HttpURLConnection) request(SESSION_SERVER + "/session/minecraft/join");
        request.setRequestProperty("Content-Type", "application/json");
        request.setDoOutput(true);
        String body = "{\"accessToken\":" + quoted(parts[1]) + ",\"selectedProfile\":" + quoted(parts[2])
            + ",\"serverId\":" + quoted(serverId) + '}';
        try (OutputStream output = request.getOutputStream()) {
            output.write(body.getBytes(StandardCharsets.UTF_8));
        }
        return request.getResponseCode() / 100 == 2 ? "ok" : INVALID_SESSION;
    }

    private static String quoted(String text)
    {
        StringBuilder json = new StringBuilder("\"");
        for (char c : text.toCharArray()) {
            if (c < ' ' || c == '"' || c == '\\')
                json.append(String.format("\\u%04x", (int) c));
            else
                json.append(c);
        }
        return json.append('"').toString();
    }

    private static String skinAddress(String player) throws IOException
    {
        String account = read(GAME_SERVICES + "/minecraft/profile/lookup/name/" + player);
        String profile = read(SESSION_SERVER + "/session/minecraft/profile/" + field(account, "id"));
        String textures = new String(Base64.getDecoder().decode(field(profile, "value")), StandardCharsets.UTF_8);
        int skin = textures.indexOf("\"SKIN\"");
        if (skin < 0)
            throw new IOException("The player has no skin.");
        return field(textures.substring(skin), "url");
    }

    private static String read(String address) throws IOException
    {
        try (Scanner answer = new Scanner(request(address).getInputStream(), "UTF-8").useDelimiter("\\A")) {
            return answer.hasNext() ? answer.next() : "";
        }
    }

    private static URLConnection request(String address) throws IOException
    {
        URLConnection request = new URL(address).openConnection();
        request.setConnectTimeout(15_000);
        request.setReadTimeout(15_000);
        return request;
    }

    /** The first text member of this name in a JSON document. */
    private static String field(String json, String name) throws IOException
    {
        Matcher field = Pattern.compile('"' + name + "\"\\s*:\\s*\"([^\"]+)\"").matcher(json);
        if (!field.find())
            throw new IOException("The answer has no " + name + '.');
        return field.group(1);
    }

    /** Answers a request of the game without a connection. */
    private static final class Answer extends HttpURLConnection
    {
        private final String m_text;

        Answer(URL url, String text)
        {
            super(url);
            m_text = text;
            responseCode = HTTP_OK;
        }

        @Override
        public InputStream getInputStream()
        {
            return new ByteArrayInputStream(m_text.getBytes(StandardCharsets.UTF_8));
        }

        @Override
        public void connect() {}

        @Override
        public void disconnect() {}

        @Override
        public boolean usingProxy()
        {
            return false;
        }
    }
}
