#include "Drawing/PostScript/OwnFilesOnly.h"

#include <cstdint>
#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr std::uint64_t ReadFile = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE;
constexpr std::uint64_t Read = ReadFile | LANDLOCK_ACCESS_FS_READ_DIR;
// All that the first version of the interface knows.
constexpr std::uint64_t Everything = (LANDLOCK_ACCESS_FS_MAKE_SYM << 1) - 1;

constexpr char const* SystemFolders[] = {"/usr",
                                         "/lib",
                                         "/lib64",
                                         "/etc/fonts",
                                         "/var/cache/fontconfig",
                                         "/etc/ghostscript",
                                         "/var/lib/ghostscript"};
constexpr char const* SystemFiles[] = {"/etc/ld.so.cache", "/dev/null", "/dev/urandom"};

void allow(int rules, char const* path, std::uint64_t access)
{
    landlock_path_beneath_attr rule{access, open(path, O_PATH | O_CLOEXEC)};
    if (rule.parent_fd < 0)
        return;
    syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
    close(rule.parent_fd);
}

}

void KeepToOwnFiles(char const* folder)
{
    landlock_ruleset_attr ruled{};
    ruled.handled_access_fs = Everything;
    const int rules = int(syscall(SYS_landlock_create_ruleset, &ruled, sizeof ruled, 0));
    if (rules < 0)
        return;
    for (char const* const path : SystemFolders)
        allow(rules, path, Read);
    for (char const* const path : SystemFiles)
        allow(rules, path, ReadFile);
    allow(rules, folder, Everything);
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    syscall(SYS_landlock_restrict_self, rules, 0);
    close(rules);
}
