#include "core/base/guarded.h"

namespace {
ErrorHandler &Handler()
{
    static ErrorHandler handler;
    return handler;
}
}

void SetErrorHandler(ErrorHandler handler)
{
    Handler() = std::move(handler);
}

void HandleError(QObject *where, std::exception_ptr error) noexcept
{
    try {
        if (Handler())
            return Handler()(where, error);
        std::rethrow_exception(error);
    } catch (const std::exception &e) {
        qCritical("Error: %s", e.what());
    } catch (...) {
        qCritical("Unknown error");
    }
}
