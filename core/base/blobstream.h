#pragma once
#include "core/base/recordset.h"

// The content of a blob field in memory, read and written like a file.
class TZVADOBlobStream : public QBuffer {
public:
    TZVADOBlobStream() { open(ReadWrite); }
    qint64 Size() const { return size(); }
    void Clear();
    void LoadFromFile(const QString &fileName);
    virtual void LoadFromBlob(const Recordset &rows, FieldKey field);       // and goes to the start
    virtual void SaveToBlob(Recordset &rows, FieldKey field) const;         // all of it, from wherever the stream stands

protected:
    void SetContent(const QByteArray &content);
};

// The same for fields that are stored compressed. Loading throws ConvertError for damaged data.
class TZVADOBlobCompressionStream : public TZVADOBlobStream {
public:
    void LoadFromBlob(const Recordset &rows, FieldKey field) override;
    void SaveToBlob(Recordset &rows, FieldKey field) const override;
};
