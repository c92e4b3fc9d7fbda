#include "controls/scanner.h"
#include "core/base/error.h"
#include <sane/sane.h>
#include <sane/saneopts.h>

namespace {
struct Scanners {
    Q_DECLARE_TR_FUNCTIONS(Scanners)
};

void Check(SANE_Status status)
{
    if (status != SANE_STATUS_GOOD)
        throw Error(Scanners::tr("The scanner does not answer as it should: %1").arg(QString::fromLocal8Bit(sane_strstatus(status))));
}

bool Start()
{
    static const bool started = sane_init(nullptr, nullptr) == SANE_STATUS_GOOD;
    return started;
}

class Device {
public:
    explicit Device(const QString &name)
    {
        if (!Start())
            throw Error(Scanners::tr("There is no scanner."));
        Check(sane_open(name.toLocal8Bit().constData(), &handle_));
    }
    ~Device()
    {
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
    void SetResolution(int dots)
    {
        const auto [number, option] = Find(SANE_NAME_SCAN_RESOLUTION);
        if (!option || dots <= 0)
            return;
        SANE_Word value = option->type == SANE_TYPE_FIXED ? SANE_FIX(dots) : dots;
        sane_control_option(handle_, number, SANE_ACTION_SET_VALUE, &value, nullptr);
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
    SANE_Handle Handle() const { return handle_; }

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

// Lines arrive one after the other; three-pass devices, which nobody makes any more, are not read.
QImage ToImage(const QByteArray &data, const SANE_Parameters &format)
{
    const int lines = int(data.size() / std::max(1, format.bytes_per_line)), samples = format.format == SANE_FRAME_RGB ? 3 : 1, bytes = format.depth == 16 ? 2 : 1;
    QImage image(format.pixels_per_line, lines, QImage::Format_RGB32);
    for (int y = 0; y < lines; ++y) {
        const auto *const line = reinterpret_cast<const uchar *>(data.constData()) + qsizetype(y) * format.bytes_per_line;
        auto *const pixels = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < format.pixels_per_line; ++x) {
            // The higher byte of 16 bits stands last on the machines that we run on; in black and white a set bit is ink.
            const auto sample = [&](int n) { return int(line[(x * samples + n) * bytes + bytes - 1]); };
            const int grey = format.depth == 1 ? (line[x / 8] >> (7 - x % 8) & 1 ? 0 : 255) : sample(0);
            pixels[x] = samples == 3 ? qRgb(sample(0), sample(1), sample(2)) : qRgb(grey, grey, grey);
        }
    }
    return image;
}
}

QList<ScanSource> ScanSources()
{
    QList<ScanSource> sources;
    const SANE_Device **devices = nullptr;
    if (Start() && sane_get_devices(&devices, SANE_TRUE) == SANE_STATUS_GOOD)
        for (; *devices; ++devices)
            sources << ScanSource{QString::fromLocal8Bit((*devices)->name),
                                  QString::fromLocal8Bit((*devices)->vendor) + ' ' + QString::fromLocal8Bit((*devices)->model)};
    return sources;
}

QList<int> ScanResolutions(const ScanSource &source)
{
    return Device(source.name).Resolutions();
}

QImage Scan(const ScanSource &source, const ScanOptions &options, QWidget *owner)
{
    Device device(source.name);
    device.SetMode(options.colour ? QList<QByteArray>{"color", "gray"} : QList<QByteArray>{"lineart", "gray"});
    device.SetResolution(options.resolution);
    Check(sane_start(device.Handle()));
    SANE_Parameters format;
    Check(sane_get_parameters(device.Handle(), &format));
    const qsizetype expected = qsizetype(std::max(0, format.lines)) * format.bytes_per_line;        // unknown for hand-held ones

    QProgressDialog progress(Scanners::tr("Scanning..."), Scanners::tr("Cancel"), 0, expected ? 100 : 0, owner);
    progress.setWindowModality(Qt::WindowModal);
    QByteArray data, part(64 << 10, Qt::Uninitialized);
    for (;;) {
        SANE_Int length = 0;
        const SANE_Status status = sane_read(device.Handle(), reinterpret_cast<SANE_Byte *>(part.data()), SANE_Int(part.size()), &length);
        if (status == SANE_STATUS_EOF)
            break;
        Check(status);
        data.append(part.constData(), length);
        progress.setValue(expected ? int(std::min<qsizetype>(99, data.size() * 100 / expected)) : 0);
        QCoreApplication::processEvents();
        if (progress.wasCanceled())
            return {};
    }
    return ToImage(data, format);
}
