#include "core/facade/remote.h"
#include "core/facade/errors.h"

namespace {
std::map<std::string_view, RemoteClasses::Make> &Classes()
{
    static std::map<std::string_view, RemoteClasses::Make> classes;
    return classes;
}
}

RemoteClasses::Make RemoteClasses::Provide(const char *interface, Make make)
{
    return std::exchange(Classes()[interface], std::move(make));
}

std::shared_ptr<void> RemoteClasses::Create(const char *interface, const QString &host)
{
    const auto found = Classes().find(interface);
    if (found == Classes().end() || !found->second)
        throw ServerError(erNotConnected);
    return found->second(host);
}
