#include "framework/display.h"
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/syscall.h>
#include <unistd.h>

// Qt's VNC would listen on all addresses without a password.
extern "C" __attribute__((visibility("default"))) int bind(int fd, const sockaddr *address, socklen_t size) noexcept
{
    sockaddr_in6 local;
    if (address->sa_family == AF_INET6 && size >= sizeof local && qgetenv("QT_QPA_PLATFORM").startsWith("vnc")) {
        memcpy(&local, address, sizeof local);
        if (IN6_IS_ADDR_UNSPECIFIED(&local.sin6_addr)) {
            inet_pton(AF_INET6, "::ffff:127.0.0.1", &local.sin6_addr);
            return int(syscall(SYS_bind, fd, &local, sizeof local));
        }
    }
    return int(syscall(SYS_bind, fd, address, size));
}

static bool IsFree(int port)
{
    const int fd = socket(AF_INET, SOCK_STREAM, 0), on = 1;
    setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in local{};
    local.sin_family = AF_INET;
    local.sin_port = htons(quint16(port));
    local.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const bool isFree = bind(fd, reinterpret_cast<const sockaddr *>(&local), sizeof local) == 0;
    close(fd);
    return isFree;
}

void PrepareDisplay()
{
    const QString platform = qEnvironmentVariable("QT_QPA_PLATFORM");
    const auto found = QRegularExpression("^vnc:port=(\\d+)").match(platform);
    const int wanted = found.captured(1).toInt();
    int port = wanted;
    while (found.hasMatch() && port < 65535 && !IsFree(port))
        ++port;
    if (port == wanted)
        return;
    qputenv("QT_QPA_PLATFORM", QString(platform).replace(found.captured(), QString("vnc:port=%1").arg(port)).toUtf8());
    fprintf(stderr, "Another program shows its windows at localhost:%d\n", port);
}
