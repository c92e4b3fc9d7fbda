#pragma once
#include "core/base/error.h"

// Folders end with a separator. They may not exist yet: who writes there creates them.
QString GetUserDataFolder();
QString GetCommonDataFolder();                          // shared by all users of this computer
QString GetSpecialFolder(QStandardPaths::StandardLocation folder);       // throws Error when the system has none
qint64 GetFileSizeOf(const QString &fileName);          // -1 when it does not exist

// "debug.txt" and "Debug.txt" are one file to the program. Gives the name as asked when there is none yet.
QString FindFile(const QString &folder, const QString &name);

class EZVTempFileError : public Error {
public:
    using Error::Error;
};

// A new file that belongs to an object. Patient documents are written to it and opened by other programs: only the user may read
// it, and it never takes over a file or link that is already there.
class TZVTempFile {
public:
    explicit TZVTempFile(const QString &extension);
    TZVTempFile(const QString &folder, bool deleteOnFree, const QString &extension);
    virtual ~TZVTempFile();
    TZVTempFile(const TZVTempFile &) = delete;
    TZVTempFile &operator=(const TZVTempFile &) = delete;

    const QString &GetFileName() const { return fileName_; }
    void SetDeleteOnFree(bool on) { deleteOnFree_ = on; }
    void LoadFromStream(QIODevice &stream);
    void SaveToStream(QIODevice &stream) const;
    virtual void DeleteFile();                          // throws EZVTempFileError; a class of its own that overrides it frees in its destructor

private:
    QString fileName_;
    bool deleteOnFree_ = true;
};

QString NewRecordFileName(const QString &extension);    // a new temporary file that stays after use
bool IsOwnTempFile(const QString &fileName, const QString &extension);          // one that this run of the program has made, and no link
