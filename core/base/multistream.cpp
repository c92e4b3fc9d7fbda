#include "core/base/multistream.h"
#include "core/base/error.h"

QByteArray ByteReader::Bytes(qint64 size)
{
    if (size < 0 || size > data_.size() - next_)
        throw ConvertError(QCoreApplication::translate("MultiStream", "Stream read error"));
    return data_.mid(std::exchange(next_, next_ + size), size);
}

void AppendNumber(QByteArray &data, qint64 number)
{
    const qint32 value = qToLittleEndian(qint32(number));
    data.append(reinterpret_cast<const char *>(&value), sizeof value);
}

void TZVMultiStream::LoadFromStream(const QByteArray &source)
{
    ByteReader reader(source);
    const qint32 count = reader.Number();
    ByteReader sizes(reader.Bytes(4 * qint64(count)));
    QList<QByteArray> streams;
    for (qint32 i = 0; i < count; ++i)
        streams << reader.Bytes(sizes.Number());
    streams_ = streams;
}

QByteArray TZVMultiStream::SaveToStream() const
{
    QByteArray data;
    AppendNumber(data, streams_.size());
    for (const QByteArray &stream : streams_)
        AppendNumber(data, stream.size());
    for (const QByteArray &stream : streams_)
        data += stream;
    return data;
}
