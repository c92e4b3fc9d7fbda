#include "core/base/compress.h"
#include "core/base/error.h"
#include <zlib.h>

QByteArray Deflate(const QByteArray &bytes)
{
    return qCompress(bytes).mid(4);     // Qt writes the length before the stream
}

QByteArray Inflate(const QByteArray &stream, qsizetype limit)
{
    z_stream z{};
    z.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(stream.data()));
    z.avail_in = uInt(stream.size());
    QByteArray bytes;
    int result = inflateInit(&z);
    while (result == Z_OK && bytes.size() <= limit) {
        char block[1 << 16];
        z.next_out = reinterpret_cast<Bytef *>(block);
        z.avail_out = sizeof block;
        result = inflate(&z, Z_NO_FLUSH);
        bytes.append(block, qsizetype(sizeof block - z.avail_out));
    }
    inflateEnd(&z);
    if (result != Z_STREAM_END || bytes.size() > limit)
        throw ConvertError(QCoreApplication::translate("Compress", "The compressed data are damaged."));
    return bytes;
}
