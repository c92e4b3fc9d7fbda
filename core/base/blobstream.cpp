#include "core/base/blobstream.h"
#include "core/base/compress.h"

void TZVADOBlobStream::SetContent(const QByteArray &content)
{
    buffer() = content;
    seek(0);
}

void TZVADOBlobStream::Clear()
{
    SetContent({});
}

void TZVADOBlobStream::LoadFromFile(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(ReadOnly))
        throw Error(QString("Cannot open file %1. %2").arg(fileName, file.errorString()));
    const QByteArray content = file.readAll();
    if (file.error() != QFile::NoError)
        throw Error(QString("Cannot read file %1. %2").arg(fileName, file.errorString()));
    SetContent(content);
}

void TZVADOBlobStream::LoadFromBlob(const Recordset &rows, FieldKey field)
{
    SetContent(rows.Bytes(field));
}

void TZVADOBlobStream::SaveToBlob(Recordset &rows, FieldKey field) const
{
    rows.Set(field, QVariant(data()));
}

void TZVADOBlobCompressionStream::LoadFromBlob(const Recordset &rows, FieldKey field)
{
    const QByteArray packed = rows.Bytes(field);
    SetContent(packed.isEmpty() ? packed : Inflate(packed));
}

void TZVADOBlobCompressionStream::SaveToBlob(Recordset &rows, FieldKey field) const
{
    rows.Set(field, QVariant(Deflate(data())));
}
