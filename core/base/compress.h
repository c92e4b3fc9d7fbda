#pragma once

// A bare zlib stream, as settings and other stored fields hold it.
QByteArray Deflate(const QByteArray &bytes);
QByteArray Inflate(const QByteArray &stream, qsizetype limit = 256 << 20);      // throws ConvertError when damaged or beyond the limit
