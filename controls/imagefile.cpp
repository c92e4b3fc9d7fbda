#include "controls/imagefile.h"
#include "core/base/error.h"
#include <gif_lib.h>
#include <tiffio.h>

namespace {
struct ImageFiles {
    Q_DECLARE_TR_FUNCTIONS(ImageFiles)
};

constexpr double inchesPerMeter = 100 / 2.54;
constexpr const char *qtFormats[] = {"bmp", "jpeg", "", "gif", "png"};

void Need(bool done)
{
    if (!done)
        throw Error(ImageFiles::tr("The image is damaged, or of a kind that cannot be handled."));
}

// Most formats and paper have no transparency: transparent parts would turn black, and hide what is drawn in black.
QImage OnWhite(const QImage &image)
{
    if (!image.hasAlphaChannel())
        return image;
    QImage white(image.size(), QImage::Format_RGB32);
    Need(!white.isNull());
    white.fill(Qt::white);
    QPainter(&white).drawImage(0, 0, image);
    white.setDotsPerMeterX(image.dotsPerMeterX());
    white.setDotsPerMeterY(image.dotsPerMeterY());
    return white;
}

// The decoders fill what a cut file lacks with something and report success.
bool HasItsEnd(ImageFile::Format format, const QByteArray &bytes)
{
    const auto at = [&](qsizetype place) { return place < bytes.size() ? uchar(bytes[place]) : 0; };
    if (format == ImageFile::Jpeg) {    // segments are skipped whole, since a thumbnail inside of one has its own end mark
        qsizetype place = 2;
        while (place + 4 <= bytes.size() && at(place) == 0xFF && at(place + 1) != 0xDA)
            place += at(place + 1) == 0xFF ? 1 : 2 + at(place + 2) * 256 + at(place + 3);
        return bytes.indexOf("\xFF\xD9", place) >= 0;
    }
    if (format == ImageFile::Gif) {     // up to the first picture's end: not every program writes that of the file
        const auto colours = [&](qsizetype flags) { return at(flags) & 0x80 ? 6 << (at(flags) & 7) : 0; };
        qsizetype place = 13 + colours(10);
        const auto skipBlocks = [&] {
            while (at(place))
                place += 1 + at(place);
            ++place;
        };
        while (at(place) == 0x21) {
            place += 2;
            skipBlocks();
        }
        place += 11 + colours(place + 9);
        skipBlocks();
        return place <= bytes.size();
    }
    const auto number = [&](qsizetype place) { return at(place) | at(place + 1) << 8 | at(place + 2) << 16 | qint64(at(place + 3)) << 24; };
    constexpr int isPacked = 30, usualHeader = 40;
    if (format != ImageFile::Bmp || number(14) < usualHeader || number(isPacked) == 1 || number(isPacked) == 2)
        return true;
    const qint64 bitsInRow = number(18) * (at(28) | at(29) << 8), rows = std::abs(qint64(qint32(number(22))));
    return double((bitsInRow + 31) / 32 * 4) * rows <= bytes.size() - number(10);
}

std::optional<ImageFile::Format> FormatOf(const QImageReader &reader)
{
    const auto format = std::ranges::find_if(qtFormats, [read = reader.format()](const char *name) { return *name && read == name; });
    constexpr int mostScans = 200;      // each goes over the whole picture; cameras write ten
    const bool isEndless = reader.format() == "jpeg" && static_cast<QBuffer *>(reader.device())->data().count("\xFF\xDA") > mostScans;
    return format == std::end(qtFormats) || isEndless ? std::nullopt : std::optional(ImageFile::Format(format - qtFormats));
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

Tiff OpenTiff(QBuffer &buffer, const char *mode)
{
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    static constexpr auto of = [](thandle_t handle) { return static_cast<QBuffer *>(handle); };
    Tiff tiff(TIFFClientOpen(
        "image", mode, &buffer, [](thandle_t h, void *data, tmsize_t size) -> tmsize_t { return of(h)->read(static_cast<char *>(data), size); },
        [](thandle_t h, void *data, tmsize_t size) -> tmsize_t { return of(h)->write(static_cast<char *>(data), size); },
        [](thandle_t h, toff_t offset, int from) -> toff_t {
            const qint64 place = qint64(offset + toff_t(from == SEEK_CUR ? of(h)->pos() : from == SEEK_END ? of(h)->size() : 0));
            return place >= 0 && (of(h)->isWritable() || place <= of(h)->size()) && of(h)->seek(place) ? place : -1;
        },
        [](thandle_t) { return 0; }, [](thandle_t h) -> toff_t { return of(h)->size(); }, nullptr, nullptr), TIFFClose);
    Need(bool(tiff));
    return tiff;
}

template<class T> T Tag(const Tiff &tiff, uint32_t tag, T standard = {})
{
    TIFFGetField(tiff.get(), tag, &standard);
    return standard;
}

ImageFile ReadTiff(QBuffer &buffer, int page)
{
    const Tiff tiff = OpenTiff(buffer, "rm");
    Need(!page || TIFFSetDirectory(tiff.get(), tdir_t(page)));
    const auto width = Tag<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH), height = Tag<uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    Need(width && height && double(width) * height <= mostPixels);
    const int samples = Tag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1), colours = Tag<uint16_t>(tiff, TIFFTAG_PHOTOMETRIC);
    const bool grey = samples == 1 && colours <= PHOTOMETRIC_MINISBLACK;
    ImageFile file{.format = ImageFile::Tiff, .compression = Tag<uint16_t>(tiff, TIFFTAG_COMPRESSION, COMPRESSION_NONE),
                   .blackAndWhite = grey && Tag<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE, 1) == 1};
    file.image = QImage(int(width), int(height), QImage::Format_RGBA8888_Premultiplied);
    Need(!file.image.isNull() && TIFFReadRGBAImageOriented(tiff.get(), width, height, reinterpret_cast<uint32_t *>(file.image.bits()), ORIENTATION_TOPLEFT, 1));
    file.image = OnWhite(file.image);
    if (grey)
        file.image.convertTo(QImage::Format_Grayscale8);
    if (file.compression == COMPRESSION_CCITTRLE || file.compression == COMPRESSION_CCITTRLEW)
        file.compression = ImageFile::Group4;
    const double perMeter = Tag<uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH) == RESUNIT_CENTIMETER ? 100 : inchesPerMeter;
    if (const float x = Tag<float>(tiff, TIFFTAG_XRESOLUTION), y = Tag<float>(tiff, TIFFTAG_YRESOLUTION); x > 0 && y > 0 && x < 1e5 && y < 1e5) {
        file.image.setDotsPerMeterX(qRound(x * perMeter));
        file.image.setDotsPerMeterY(qRound(y * perMeter));
    }
    file.pages = int(TIFFNumberOfDirectories(tiff.get()));
    return file;
}

void WriteTiff(const ImageFile &file, QBuffer &buffer)
{
    const bool grey = file.image.format() == QImage::Format_Grayscale8;
    QImage image = file.blackAndWhite ? file.image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither)
                                      : file.image.convertToFormat(grey ? QImage::Format_Grayscale8 : QImage::Format_RGB888);
    if (file.blackAndWhite && qGray(image.color(0)) < 128)
        image.invertPixels();           // a set bit is ink
    const int samples = file.blackAndWhite || grey ? 1 : 3;
    const QList<int> kept = file.blackAndWhite ? QList{COMPRESSION_CCITTFAX3, COMPRESSION_CCITTFAX4} : QList{COMPRESSION_JPEG};
    const bool isKept = (kept + QList{COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_ADOBE_DEFLATE}).contains(file.compression);
    const int compression = isKept ? file.compression : COMPRESSION_PACKBITS;
    const Tiff tiff = OpenTiff(buffer, "w");
    const std::pair<uint32_t, int> tags[] = {
        {TIFFTAG_IMAGEWIDTH, image.width()}, {TIFFTAG_IMAGELENGTH, image.height()}, {TIFFTAG_BITSPERSAMPLE, file.blackAndWhite ? 1 : 8},
        {TIFFTAG_SAMPLESPERPIXEL, samples}, {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}, {TIFFTAG_COMPRESSION, compression},
        {TIFFTAG_PHOTOMETRIC, file.blackAndWhite ? PHOTOMETRIC_MINISWHITE : grey ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB},
        {TIFFTAG_ROWSPERSTRIP, file.blackAndWhite ? image.height() : 64}, {TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH}};
    for (const auto &[tag, value] : tags)
        Need(TIFFSetField(tiff.get(), tag, value));
    TIFFSetField(tiff.get(), TIFFTAG_XRESOLUTION, std::round(file.image.dotsPerMeterX() / inchesPerMeter));
    TIFFSetField(tiff.get(), TIFFTAG_YRESOLUTION, std::round(file.image.dotsPerMeterY() / inchesPerMeter));
    if (compression == COMPRESSION_JPEG)
        TIFFSetField(tiff.get(), TIFFTAG_JPEGQUALITY, file.quality);
    for (int y = 0; y < image.height(); ++y)
        Need(TIFFWriteScanline(tiff.get(), image.scanLine(y), y) == 1);
    Need(TIFFFlush(tiff.get()));
}

void WriteGif(const QImage &source, QBuffer &buffer)
{
    QImage image = source.convertToFormat(QImage::Format_RGB32).convertToFormat(QImage::Format_Indexed8);
    GifColorType colours[256] = {};
    for (int i = 0; i < image.colorCount(); ++i)
        colours[i] = {GifByteType(qRed(image.color(i))), GifByteType(qGreen(image.color(i))), GifByteType(qBlue(image.color(i)))};
    const ColorMapObject map{256, 8, false, colours};
    GifFileType *const gif = EGifOpen(&buffer, [](GifFileType *file, const GifByteType *data, int size) {
        return int(static_cast<QBuffer *>(file->UserData)->write(reinterpret_cast<const char *>(data), size));
    }, nullptr);
    Need(gif);
    const auto close = qScopeGuard([gif] { EGifCloseFile(gif, nullptr); });
    Need(EGifPutScreenDesc(gif, image.width(), image.height(), 8, 0, &map) && EGifPutImageDesc(gif, 0, 0, image.width(), image.height(), false, nullptr));
    for (int y = 0; y < image.height(); ++y)
        Need(EGifPutLine(gif, image.scanLine(y), image.width()));
}
}

QString ImageFile::Extension() const
{
    return std::array{"bmp", "jpg", "tif", "gif", "png"}[format];
}

void SetResolution(QImage &image, double dotsPerInch)
{
    image.setDotsPerMeterX(qRound(dotsPerInch * inchesPerMeter));
    image.setDotsPerMeterY(image.dotsPerMeterX());
}

QByteArray LoadPicture(const QString &fileName)
{
    Need(QFileInfo(fileName).isFile());
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(file.errorString());
    return file.readAll();
}

ImageFile ReadImageFile(const QByteArray &bytes, int page)
{
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    if (bytes.startsWith("II") || bytes.startsWith("MM"))
        return ReadTiff(buffer, page);
    QImageReader::setAllocationLimit(int(mostPixels * 4 >> 20) + 1);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);      // turns the picture upright now; the camera's note about that is not written again
    const std::optional<ImageFile::Format> format = FormatOf(reader);
    Need(format && HasItsEnd(*format, bytes));
    ImageFile file{.image = OnWhite(reader.read()), .format = *format};
    if (file.image.isNull())
        throw Error(reader.errorString());
    file.blackAndWhite = file.image.depth() == 1 && file.image.allGray();
    if (file.blackAndWhite)
        file.image.convertTo(QImage::Format_Grayscale8);
    return file;
}

QImage PictureOf(const QByteArray &bytes)
{
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    return FormatOf(reader) ? reader.read() : QImage();
}

QByteArray WriteImageFile(const ImageFile &file)
{
    if (file.image.isNull())
        return {};
    if (qint64(file.image.width()) * file.image.height() > mostPixels)
        throw Error(ImageFiles::tr("The image is too large: it could not be opened again."));
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    if (file.format == ImageFile::Tiff)
        WriteTiff(file, buffer);
    else if (file.format == ImageFile::Gif)
        WriteGif(file.image, buffer);
    else if (file.format == ImageFile::Jpeg)
        Need(file.image.save(&buffer, "jpeg", file.quality));
    else
        Need((file.blackAndWhite ? file.image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither) : file.image).save(&buffer, qtFormats[file.format]));
    return buffer.data();
}
