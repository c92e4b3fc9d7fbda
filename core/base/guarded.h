#pragma once

// No exception may travel through Qt: it would end the event loop, and with it all that was typed.
using ErrorHandler = std::function<void(QObject *where, std::exception_ptr error)>;
void SetErrorHandler(ErrorHandler handler);
void HandleError(QObject *where, std::exception_ptr error) noexcept;

template<class F> void guarded(QObject *where, F &&work) noexcept
{
    const QPointer<QObject> alive = where;
    try {
        work();
    } catch (...) {
        HandleError(alive, std::current_exception());
    }
}

namespace detail {
// Calls the handler with as many of the signal's arguments as it takes.
template<class F, class Tuple, size_t... I> void CallWith(F &handler, Tuple &&arguments, std::index_sequence<I...>)
{
    if constexpr (std::is_invocable_v<F &, std::tuple_element_t<I, std::remove_reference_t<Tuple>>...>)
        std::invoke(handler, std::get<I>(arguments)...);
    else if constexpr (sizeof...(I) > 0)
        CallWith(handler, arguments, std::make_index_sequence<sizeof...(I) - 1>());
    else
        static_assert(std::is_invocable_v<F &>, "the handler takes arguments that the signal does not have");
}
}

// connect() for every handler of ours: what it throws reaches the one error handler.
template<class Sender, class Signal, class Receiver, class F>
QMetaObject::Connection on(const Sender *sender, Signal signal, Receiver *receiver, F handler, Qt::ConnectionType type = Qt::AutoConnection)
{
    return QObject::connect(sender, signal, receiver, [receiver, handler](auto &&...arguments) mutable -> void {
        guarded(receiver, [&] {
            if constexpr (std::is_member_function_pointer_v<F>) {
                auto member = [&](auto &&...some) -> decltype(std::invoke(handler, receiver, some...)) { return std::invoke(handler, receiver, some...); };
                detail::CallWith(member, std::forward_as_tuple(arguments...), std::make_index_sequence<sizeof...(arguments)>());
            } else {
                detail::CallWith(handler, std::forward_as_tuple(arguments...), std::make_index_sequence<sizeof...(arguments)>());
            }
        });
    }, type);
}
