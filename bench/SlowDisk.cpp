// SPDX-License-Identifier: GPL-3.0-or-later
#include "SlowDisk.h"

#include <climits>
#include <cstdarg>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <set>
#include <thread>

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Stands in front of the C library's functions that take a path, and delays the first access to
// each path below a chosen folder. Each wrapper calls touch(), which makes the path absolute,
// notes it and its parent folders in a shared set and sleeps 1 ms for each new entry; then the
// wrapper passes the call on. The folder comes from the environment at the first use, or from a
// SlowDisk object, which also empties the set. One mutex guards the folder and the set.
struct Disk
{
    std::mutex mutex;
    std::string folder; ///< empty: no folder is slow
    // Absolute, normalized paths without a slash at the end, so that each file has one spelling.
    std::set<std::string> touched;
};

/// Never destroyed, as the program opens files until its very end.
Disk& disk()
{
    static Disk& theDisk = *[] {
        const char* const folder = std::getenv("SLOW_FOLDER");
        // getenv() returns null for a variable that is not set, and a string cannot be made from
        // that.
        return new Disk{.mutex = {}, .folder = folder ? folder : "", .touched = {}};
    }();
    return theDisk;
}

std::string fullPath(int folder, const std::filesystem::path& path)
{
    if (path.is_absolute())
        return path.lexically_normal();
    // The kernel offers the current folder and each open one as a link, so a relative name can be
    // completed: "a.jar" in a descriptor open on /data becomes /data/a.jar.
    const std::string link = folder == AT_FDCWD ? "/proc/self/cwd" : "/proc/self/fd/" + std::to_string(folder);
    char base[PATH_MAX];
    // readlink() is not among the functions replaced below, so this does not lead back into
    // touch(). It writes no null at the end, hence the use of the length, and on failure it
    // returns -1, which counts as an empty base.
    const ssize_t length = ::readlink(link.c_str(), base, sizeof(base));
    return (std::filesystem::path(base, base + std::max<ssize_t>(length, 0)) / path).lexically_normal();
}

/// Each folder on the path of a file has to be read as well.
void touch(int folder, const char* name)
{
    if (*name == '\0') // an open file, by its number
        return;
    Disk& slow = disk();
    int count = 0;
    {
        const std::lock_guard lock(slow.mutex);
        if (slow.folder.empty())
            return;
        std::string path = fullPath(folder, name);
        // Normalizing keeps a slash at the end, and "/data/a/" would otherwise count as another
        // folder than "/data/a".
        if (path.back() == '/')
            path.pop_back();
        // The added slash keeps "/data2/x" out when the folder is "/data". The folder itself is
        // not delayed either, and it has to be given without a slash at its end.
        if (path.compare(0, slow.folder.size() + 1, slow.folder + '/') != 0)
            return;
        // Cuts the path at each slash after the slow folder, and at last takes it whole. Below
        // "/d", a first "/d/a/b.jar" adds "/d/a" and the file, so it costs 2 ms; "/d/a/c.jar" then
        // costs only 1 ms.
        for (size_t end = slow.folder.size(); end != std::string::npos;) {
            end = path.find('/', end + 1);
            count += slow.touched.insert(path.substr(0, end)).second;
        }
    }
    // Sleeps after the lock is released, so that threads wait side by side and not one after
    // another.
    std::this_thread::sleep_for(std::chrono::milliseconds(count));
}

} // namespace

SlowDisk::SlowDisk(const std::string& folder)
{
    const std::lock_guard lock(disk().mutex);
    disk().folder = folder;
    // Forgets earlier accesses, so each new object starts as with an empty cache.
    disk().touched.clear();
}

SlowDisk::~SlowDisk()
{
    const std::lock_guard lock(disk().mutex);
    // With an empty folder, touch() returns before it looks at any path.
    disk().folder.clear();
}

// These replace the C library's functions, through which Qt, the standard library and tools read the disk.

#define NEXT(function) reinterpret_cast<decltype(&function)>(::dlsym(RTLD_NEXT, #function))

// RTLD_NEXT finds the definition after this one; a plain call would come back here. It is looked
// up once per function. The body uses the name `path`, so each parameter list must have it, and
// the last argument carries the noexcept with which the C library declares some of these
// functions.
#define TOUCH_FIRST(Result, function, folder, parameters, arguments, ...)                                              \
    extern "C" Result function parameters __VA_ARGS__                                                                  \
    {                                                                                                                  \
        static const auto next = NEXT(function);                                                                       \
        touch(folder, path);                                                                                           \
        return next arguments;                                                                                         \
    }

// The names with and without 64 are separate symbols, and callers may use either. A name left out
// would pass without delay.
TOUCH_FIRST(int, access, AT_FDCWD, (const char* path, int mode), (path, mode), noexcept)
TOUCH_FIRST(int, stat, AT_FDCWD, (const char* path, struct stat* result), (path, result), noexcept)
TOUCH_FIRST(int, stat64, AT_FDCWD, (const char* path, struct stat64* result), (path, result), noexcept)
TOUCH_FIRST(int, lstat, AT_FDCWD, (const char* path, struct stat* result), (path, result), noexcept)
TOUCH_FIRST(int, lstat64, AT_FDCWD, (const char* path, struct stat64* result), (path, result), noexcept)
TOUCH_FIRST(int, fstatat, folder, (int folder, const char* path, struct stat* result, int flags),
            (folder, path, result, flags), noexcept)
TOUCH_FIRST(int, statx, folder, (int folder, const char* path, int flags, unsigned mask, struct statx* result),
            (folder, path, flags, mask, result), noexcept)
TOUCH_FIRST(DIR*, opendir, AT_FDCWD, (const char* path), (path))

#define TOUCH_FIRST_WITH_MODE(function, folder, parameters, ...)                                                       \
    extern "C" int function parameters                                                                                 \
    {                                                                                                                  \
        static const auto next = NEXT(function);                                                                       \
        va_list rest;                                                                                                  \
        va_start(rest, flags);                                                                                         \
        const mode_t mode = va_arg(rest, mode_t); /* means nothing unless the flags say that it is there */            \
        va_end(rest);                                                                                                  \
        touch(folder, path);                                                                                           \
        return next(__VA_ARGS__, flags, mode);                                                                         \
    }

TOUCH_FIRST_WITH_MODE(open, AT_FDCWD, (const char* path, int flags, ...), path)
TOUCH_FIRST_WITH_MODE(open64, AT_FDCWD, (const char* path, int flags, ...), path)
TOUCH_FIRST_WITH_MODE(openat, folder, (int folder, const char* path, int flags, ...), folder, path)
