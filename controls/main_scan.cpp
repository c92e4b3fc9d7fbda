// zrk-scan                    names the scanners: "NAME<tab>VENDOR MODEL"
// zrk-scan NAME               the resolutions it offers, in dots an inch
// zrk-scan NAME MODE DPI      scans: a line that describes the page, then its bytes. MODE is "colour" or "ink"
//
// A program of its own, for the library waits without end for a scanner that is switched off, and then ends the program that gives up.
#include "controls/imagefile.h"
#include "controls/scanner.h"
#include <csignal>
#include <sane/sane.h>
#include <sane/saneopts.h>

namespace {
SANE_Handle scanning = nullptr;

void Check(SANE_Status status)
{
    if (status != SANE_STATUS_GOOD)
        throw std::runtime_error(sane_strstatus(status));
}

class Device {
public:
    explicit Device(const char *name) { Check(sane_open(name, &handle_)); }
    ~Device()
    {
        scanning = nullptr;
        sane_cancel(handle_);
        sane_close(handle_);
    }
    Q_DISABLE_COPY_MOVE(Device)

    // Devices differ: what one does not know stays as it is.
    void SetMode(const QList<QByteArray> &wanted)
    {
        const auto [number, option] = Find(SANE_NAME_SCAN_MODE);
        if (!option || option->type != SANE_TYPE_STRING || option->constraint_type != SANE_CONSTRAINT_STRING_LIST)
            return;
        for (const QByteArray &mode : wanted)
            for (const SANE_String_Const *offered = option->constraint.string_list; *offered; ++offered)
                if (QByteArray(*offered).toLower().startsWith(mode)) {
                    QByteArray value(*offered);
                    value.resize(std::max<qsizetype>(value.size() + 1, option->size));
                    sane_control_option(handle_, number, SANE_ACTION_SET_VALUE, value.data(), nullptr);
                    return;
                }
    }
    // The scanner takes the nearest that it knows. Answers which; 0 when it does not tell.
    int SetResolution(int dots)
    {
        const auto [number, option] = Find(SANE_NAME_SCAN_RESOLUTION);
        if (!option)
            return 0;
        SANE_Word value = option->type == SANE_TYPE_FIXED ? SANE_FIX(dots) : dots;
        if (dots > 0)
            sane_control_option(handle_, number, SANE_ACTION_SET_VALUE, &value, nullptr);
        if (sane_control_option(handle_, number, SANE_ACTION_GET_VALUE, &value, nullptr) != SANE_STATUS_GOOD)
            return 0;
        return option->type == SANE_TYPE_FIXED ? qRound(SANE_UNFIX(value)) : value;
    }
    QList<int> Resolutions() const
    {
        constexpr int longestList = 50;
        const SANE_Option_Descriptor *const option = Find(SANE_NAME_SCAN_RESOLUTION).second;
        QList<int> values;
        if (option && option->constraint_type == SANE_CONSTRAINT_WORD_LIST) {
            const SANE_Word *const counted = option->constraint.word_list;
            values = QList<int>(counted + 1, counted + 1 + counted[0]);
        } else if (option && option->constraint_type == SANE_CONSTRAINT_RANGE) {
            const auto [least, most, step] = *option->constraint.range;
            for (qint64 value = least; step > 0 && (most - least) / step < longestList && value <= most; value += step)
                values << int(value);
        }
        for (int &value : values)
            value = option->type == SANE_TYPE_FIXED ? int(SANE_UNFIX(value)) : value;
        return values;
    }
    SANE_Parameters Page() const
    {
        SANE_Parameters page;
        Check(sane_get_parameters(handle_, &page));
        return page;
    }
    void Start()
    {
        scanning = handle_;
        Check(sane_start(handle_));
    }
    int Read(QByteArray &part)          // 0 at the end
    {
        SANE_Int length = 0;
        for (const QDeadlineTimer end(10'000); !end.hasExpired(); QThread::msleep(10)) {
            const SANE_Status status = sane_read(handle_, reinterpret_cast<SANE_Byte *>(part.data()), SANE_Int(part.size()), &length);
            if (status == SANE_STATUS_EOF)
                return 0;
            Check(status);
            if (length)
                return length;
        }
        Check(SANE_STATUS_IO_ERROR);    // the library has nothing, over and over, from a scanner in the network that is gone
        return 0;
    }

private:
    std::pair<int, const SANE_Option_Descriptor *> Find(const char *name) const
    {
        for (int i = 1; const SANE_Option_Descriptor *const option = sane_get_option_descriptor(handle_, i); ++i)
            if (option->name && qstrcmp(option->name, name) == 0 && SANE_OPTION_IS_ACTIVE(option->cap) && SANE_OPTION_IS_SETTABLE(option->cap))
                return {i, option};
        return {};
    }
    SANE_Handle handle_ = nullptr;
};

int Scan(Device &device, const QByteArray &mode, int dots)
{
    device.SetMode(mode == "colour" ? QList<QByteArray>{"color", "gray"} : QList<QByteArray>{"lineart", "gray"});
    const int taken = device.SetResolution(dots);
    if (const SANE_Parameters page = device.Page(); double(page.pixels_per_line) * page.lines > mostPixels)
        return pageIsTooLarge;
    device.Start();
    const SANE_Parameters page = device.Page();
    printf("%d %d %d %d %d %d\n", page.pixels_per_line, page.lines, page.bytes_per_line, page.depth, page.format == SANE_FRAME_RGB ? 3 : 1, taken);
    QByteArray part(64 << 10, Qt::Uninitialized);
    while (const int length = device.Read(part))
        if (fwrite(part.constData(), 1, size_t(length), stdout) != size_t(length) || fflush(stdout))
            return 1;                   // the client has given up
    return 0;
}
}

int main(int argc, char **argv)
{
    signal(SIGPIPE, SIG_IGN);           // when the connection to a scanner breaks, the library reports an error
    signal(SIGTERM, [](int) {           // the lamp goes back to its place
        if (!scanning)
            _exit(1);
        sane_cancel(scanning);
    });
    try {
        Check(sane_init(nullptr, nullptr));
        const auto close = qScopeGuard(sane_exit);
        if (argc > 1) {
            Device device(argv[1]);
            if (argc > 3)
                return Scan(device, argv[2], atoi(argv[3]));
            for (const int dots : device.Resolutions())
                printf("%d\n", dots);
            return 0;
        }
        // One that hangs in the network keeps the library waiting until the client gives up: those at this computer are told before.
        QSet<QByteArray> told;
        for (const SANE_Bool isHere : {SANE_TRUE, SANE_FALSE}) {
            const SANE_Device **devices = nullptr;
            Check(sane_get_devices(&devices, isHere));
            for (; *devices; ++devices)
                if (const QByteArray name = (*devices)->name; !told.contains(name)) {
                    told << name;
                    printf("%s\t%s %s\n", name.constData(), (*devices)->vendor, (*devices)->model);
                }
            fflush(stdout);
        }
        return 0;
    } catch (const std::exception &error) {
        fputs(error.what(), stderr);
        return 1;
    }
}
