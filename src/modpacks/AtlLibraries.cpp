// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlLibraries.h"

#include <QHash>

namespace ATLauncher {

// Works out what a pack's library is from the little that its service tells: the path on the
// server, the file name and the MD5 digest. `detectLibrary` tries these from the most to the least
// telling and builds a Maven coordinate from the first that fits. `liteLoaderVersion` looks at the
// digest alone, so its answer does not depend on how the file is named. Neither keeps state
// besides constant tables, so they can be called in either order.
QString detectLibrary(const VersionLibrary& library)
{
    if (library.server.count('/') > 1) { // group/artifact/version/file
        QString path = library.server;
        // Each call shortens `path`, so the calls must run from right to left.
        // "com/google/guava/guava/17.0/guava-17.0.jar" loses the file, then "17.0", then "guava",
        // and the rest becomes the group "com.google.guava".
        const auto cutLast = [&path] {
            const qsizetype slash = path.lastIndexOf('/');
            const QString last = path.mid(slash + 1);
            path = path.left(slash);
            return last;
        };
        cutLast();
        const QString version = cutLast();
        const QString artifact = cutLast();
        return path.replace('/', '.') + ':' + artifact + ':' + version;
    }

    static const QHash<QString, QString> groups = {{"guava", "com.google.guava"},
                                                   {"commons-lang3", "org.apache.commons"}};
    // The last dash counts, as an artifact can contain one itself: "commons-lang3-3.4.jar" gives
    // "commons-lang3" and "3.4".
    const qsizetype dash = library.file.lastIndexOf('-');
    const QString artifact = library.file.left(dash);
    if (dash >= 0 && groups.contains(artifact))
        return groups[artifact] + ':' + artifact + ':' + library.file.mid(dash + 1).remove(".jar");
    // The digest serves as the artifact, so different files never pass for versions of one
    // library.
    return "org.bellweir.atlauncher:" + library.md5 + ":1";
}

QString liteLoaderVersion(const VersionLibrary& library)
{
    static const QHash<QString, QString> versions = {
        {"61179803bcd5fb7790789b790908663d", "1.12-SNAPSHOT"},
        {"1420785ecbfed5aff4a586c5c9dd97eb", "1.12.2-SNAPSHOT"},
        {"073f68e2fcb518b91fd0d99462441714", "1.6.2_03"},
        {"10a15b52fc59b1bfb9c05b56de1097d6", "1.6.2_02"},
        {"b52f90f08303edd3d4c374e268a5acf1", "1.6.2_04"},
        {"ea747e24e03e24b7cad5bc8a246e0319", "1.6.2_01"},
        {"55785ccc82c07ff0ba038fe24be63ea2", "1.7.10_01"},
        {"63ada46e033d0cb6782bada09ad5ca4e", "1.7.10_04"},
        {"7983e4b28217c9ae8569074388409c86", "1.7.10_03"},
        {"c09882458d74fe0697c7681b8993097e", "1.7.10_02"},
        {"db7235aefd407ac1fde09a7baba50839", "1.7.10_00"},
        {"6e9028816027f53957bd8fcdfabae064", "1.8"},
        {"5e732dc446f9fe2abe5f9decaec40cde", "1.10-SNAPSHOT"},
        {"3a98b5ed95810bf164e71c1a53be568d", "1.11.2-SNAPSHOT"},
        {"ba8e6285966d7d988a96496f48cbddaa", "1.8.9-SNAPSHOT"},
        {"8524af3ac3325a82444cc75ae6e9112f", "1.11-SNAPSHOT"},
        {"53639d52340479ccf206a04f5e16606f", "1.5.2_01"},
        {"1fcdcf66ce0a0806b7ad8686afdce3f7", "1.6.4_00"},
        {"531c116f71ae2b11033f9a11a0f8e668", "1.6.4_01"},
        {"4009eeb99c9068f608d3483a6439af88", "1.7.2_03"},
        {"66f343354b8417abce1a10d557d2c6e9", "1.7.2_04"},
        {"ab554c21f28fbc4ae9b098bcb5f4cceb", "1.7.2_05"},
        {"e1d76a05a3723920e2f80a5e66c45f16", "1.7.2_02"},
        {"00318cb0c787934d523f63cdfe8ddde4", "1.9-SNAPSHOT"},
        {"986fd1ee9525cb0dcab7609401cef754", "1.9.4-SNAPSHOT"},
        {"571ad5e6edd5ff40259570c9be588bb5", "1.9.4"},
        {"1cdd72f7232e45551f16cc8ffd27ccf3", "1.10.2-SNAPSHOT"},
        {"8a7c21f32d77ee08b393dd3921ced8eb", "1.10.2"},
        {"b9bef8abc8dc309069aeba6fbbe58980", "1.12.1-SNAPSHOT"},
    };
    // A digest that is not in the table gives an empty text, which callers test for.
    return versions.value(library.md5);
}

} // namespace ATLauncher
