#pragma once

// Several pieces of binary data that travel in one field: their count, their sizes, then their bytes. Numbers stand in the order of
// bytes that PCs have.
class TZVMultiStream {
public:
    void Add(const QByteArray &stream) { streams_ << stream; }
    int Count() const { return int(streams_.size()); }
    const QByteArray &GetStream(int index) const { return streams_.at(index); }

    void LoadFromStream(const QByteArray &source);      // in place of what was there; throws ConvertError for damaged data
    QByteArray SaveToStream() const;

private:
    QList<QByteArray> streams_;
};

// Reads numbers and bytes one after the other. Nothing is believed: what goes beyond the end throws ConvertError before memory is taken.
class ByteReader {
public:
    explicit ByteReader(const QByteArray &data) : data_(data) {}
    QByteArray Bytes(qint64 size);
    qint32 Number() { return qFromLittleEndian<qint32>(Bytes(4).constData()); }

private:
    QByteArray data_;
    qsizetype next_ = 0;
};
void AppendNumber(QByteArray &data, qint64 number);
