#include "modules/worklists/webbrowser/xwindows.h"
#include <xcb/res.h>
#include <xcb/xcb.h>

// Any of these windows can be gone at any moment. Every request is made so that its error comes here, where it means nothing.
namespace xwindows {
namespace {
// Qt's own: the save-set holds only for windows inside one of the same connection.
xcb_connection_t *Connection()
{
    const auto *const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

template<class Reply, class Cookie> auto Await(Reply *(*reply)(xcb_connection_t *, Cookie, xcb_generic_error_t **), Cookie cookie)
{
    xcb_generic_error_t *error = nullptr;
    std::unique_ptr<Reply, void (*)(void *)> answer(reply(Connection(), cookie, &error), free);
    free(error);
    return answer;
}

void Do(xcb_void_cookie_t checked)
{
    free(xcb_request_check(Connection(), checked));
}

xcb_atom_t Atom(const char *name)
{
    const auto reply = Await(xcb_intern_atom_reply, xcb_intern_atom(Connection(), false, qstrlen(name), name));
    return reply ? reply->atom : XCB_ATOM_NONE;
}

QByteArray Property(Window window, const char *name)
{
    const auto reply = Await(xcb_get_property_reply, xcb_get_property(Connection(), false, window, Atom(name), XCB_ATOM_ANY, 0, 4096));
    return reply ? QByteArray(static_cast<const char *>(xcb_get_property_value(reply.get())), xcb_get_property_value_length(reply.get())) : QByteArray();
}

QList<quint32> Numbers(Window window, const char *name)
{
    const QByteArray bytes = Property(window, name);
    QList<quint32> numbers(bytes.size() / 4);
    if (!numbers.empty())
        std::memcpy(numbers.data(), bytes.constData(), numbers.size() * 4);
    return numbers;
}

Window Root()
{
    return xcb_setup_roots_iterator(xcb_get_setup(Connection())).data->root;
}

// The server reads 32 bytes of every event.
template<class Event> void Send(Window to, quint32 mask, const Event &event)
{
    char bytes[32]{};
    std::memcpy(bytes, &event, sizeof event);
    Do(xcb_send_event_checked(Connection(), false, to, mask, bytes));
}
}

bool IsAvailable()
{
    return Connection();
}

QList<Window> ShownTopLevels()
{
    QList<Window> windows = Numbers(Root(), "_NET_CLIENT_LIST");
    if (windows.isEmpty())              // no window manager
        if (const auto tree = Await(xcb_query_tree_reply, xcb_query_tree(Connection(), Root()))) {
            const Window *const children = xcb_query_tree_children(tree.get());
            windows = QList<Window>(children, children + xcb_query_tree_children_length(tree.get()));
        }
    windows.removeIf([](Window window) {
        const auto state = Await(xcb_get_window_attributes_reply, xcb_get_window_attributes(Connection(), window));
        return !state || state->map_state != XCB_MAP_STATE_VIEWABLE || state->override_redirect;
    });
    std::ranges::reverse(windows);
    return windows;
}

qint64 ProcessOf(Window window)
{
    if (const QList<quint32> told = Numbers(window, "_NET_WM_PID"); !told.isEmpty())
        return told[0];
    if (!xcb_get_extension_data(Connection(), &xcb_res_id)->present)
        return 0;
    const xcb_res_client_id_spec_t owner{window, XCB_RES_CLIENT_ID_MASK_LOCAL_CLIENT_PID};
    const auto reply = Await(xcb_res_query_client_ids_reply, xcb_res_query_client_ids(Connection(), 1, &owner));
    if (!reply)
        return 0;
    const xcb_res_client_id_value_iterator_t ids = xcb_res_query_client_ids_ids_iterator(reply.get());
    return ids.rem && ids.data->length ? *xcb_res_client_id_value_value(ids.data) : 0;
}

QString TitleOf(Window window)
{
    const QByteArray title = Property(window, "_NET_WM_NAME");
    return title.isEmpty() ? QString::fromLatin1(Property(window, "WM_NAME")) : QString::fromUtf8(title);
}

bool IsShown(Window window)
{
    const auto state = Await(xcb_get_window_attributes_reply, xcb_get_window_attributes(Connection(), window));
    return state && state->map_state != XCB_MAP_STATE_UNMAPPED;
}

void Withdraw(Window window)
{
    Do(xcb_unmap_window_checked(Connection(), window));
    Send(Root(), XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
         xcb_unmap_notify_event_t{.response_type = XCB_UNMAP_NOTIFY, .event = Root(), .window = window});
}

bool IsWithdrawn(Window window)
{
    const auto tree = Await(xcb_query_tree_reply, xcb_query_tree(Connection(), window));
    return !tree || (tree->parent == tree->root && Numbers(window, "WM_STATE").value(0) == 0);
}

// No window manager gives the keyboard to a window inside another: a click in it is held up until that is done here.
void TakeIn(Window window, Window host)
{
    xcb_connection_t *const x = Connection();
    const quint32 events = XCB_EVENT_MASK_FOCUS_CHANGE;
    Do(xcb_change_save_set_checked(x, XCB_SET_MODE_INSERT, window));
    Do(xcb_reparent_window_checked(x, window, host, 0, 0));
    Do(xcb_change_window_attributes_checked(x, window, XCB_CW_EVENT_MASK, &events));
    Do(xcb_grab_button_checked(x, false, window, XCB_EVENT_MASK_BUTTON_PRESS, XCB_GRAB_MODE_SYNC, XCB_GRAB_MODE_ASYNC, XCB_NONE, XCB_NONE,
                               XCB_BUTTON_INDEX_1, XCB_MOD_MASK_ANY));
    Do(xcb_map_window_checked(x, window));
}

void Resize(Window window, QSize size)
{
    const int values[] = {0, 0, std::max(size.width(), 1), std::max(size.height(), 1)};
    Do(xcb_configure_window_checked(Connection(), window, XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH
                                    | XCB_CONFIG_WINDOW_HEIGHT, values));
}

void GiveBack(Window window)
{
    xcb_connection_t *const x = Connection();
    const quint32 events = XCB_EVENT_MASK_NO_EVENT;
    Do(xcb_ungrab_button_checked(x, XCB_BUTTON_INDEX_1, window, XCB_MOD_MASK_ANY));
    Do(xcb_allow_events_checked(x, XCB_ALLOW_REPLAY_POINTER, XCB_CURRENT_TIME));
    Do(xcb_change_window_attributes_checked(x, window, XCB_CW_EVENT_MASK, &events));
    Do(xcb_unmap_window_checked(x, window));
    Do(xcb_reparent_window_checked(x, window, Root(), 40, 40));
    Do(xcb_change_save_set_checked(x, XCB_SET_MODE_DELETE, window));
    Do(xcb_map_window_checked(x, window));
}

void AskToClose(Window window)
{
    Send(window, XCB_EVENT_MASK_NO_EVENT, xcb_client_message_event_t{.response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = window,
                                                                     .type = Atom("WM_PROTOCOLS"), .data = {.data32 = {Atom("WM_DELETE_WINDOW")}}});
}

void Focus(Window window)
{
    Do(xcb_set_input_focus_checked(Connection(), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME));
}

bool IsTurnedTo(const void *event, Window window)
{
    const int type = static_cast<const xcb_generic_event_t *>(event)->response_type & 0x7f;
    if (const auto *const focus = static_cast<const xcb_focus_in_event_t *>(event); type == XCB_FOCUS_IN)
        return focus->event == window && focus->detail != XCB_NOTIFY_DETAIL_POINTER;
    if (type == XCB_BUTTON_PRESS && static_cast<const xcb_button_press_event_t *>(event)->event == window) {
        Focus(window);
        Do(xcb_allow_events_checked(Connection(), XCB_ALLOW_REPLAY_POINTER, XCB_CURRENT_TIME));
    }
    return false;
}
}
