#include "framework/display.h"
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool IsVnc()
{
    // VNC can also be chosen by "-platform", or be the second in a list of platforms.
    return qgetenv("QT_QPA_PLATFORM").startsWith("vnc") || QGuiApplication::platformName() == u"vnc";
}

template<class Address> static int BindLocal(int fd, const Address &local, in_port_t port)
{
    const int result = int(syscall(SYS_bind, fd, &local, sizeof local));
    if (result == 0 && port)
        fprintf(stderr, "The window is served at 127.0.0.1:%d, to every user of this computer and to no other.\n", ntohs(port));
    return result;
}

// Qt's VNC would listen on all addresses without a password.
extern "C" __attribute__((visibility("default"))) int bind(int fd, const sockaddr *address, socklen_t size) noexcept
{
    if (sockaddr_in6 local; size >= sizeof local && address->sa_family == AF_INET6) {
        memcpy(&local, address, sizeof local);
        if (IN6_IS_ADDR_UNSPECIFIED(&local.sin6_addr) && IsVnc()) {
            inet_pton(AF_INET6, "::ffff:127.0.0.1", &local.sin6_addr);
            return BindLocal(fd, local, local.sin6_port);
        }
    }
    if (sockaddr_in local; size >= sizeof local && address->sa_family == AF_INET) {
        memcpy(&local, address, sizeof local);
        if (local.sin_addr.s_addr == htonl(INADDR_ANY) && IsVnc()) {
            local.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
            return BindLocal(fd, local, local.sin_port);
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
    // X11 is preferred to Wayland, where programs cannot place their windows: calendars and lists would open far from their field.
    if (platform.isEmpty() && qEnvironmentVariableIsSet("DISPLAY") && qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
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
