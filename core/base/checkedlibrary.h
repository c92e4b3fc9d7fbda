#pragma once
#include "core/base/error.h"

// The library is on neither list.
class UnknownLibraryError : public Error {
public:
    using Error::Error;
};

// A library of another maker, which may come out of the clinic's store. It runs with all rights of the user, so a library is only loaded when
// its content is listed, in the form of sha256sum: by the administrator in /etc/zrk/plugins.sha256, or in the list beside the program, for
// those that come with it. The library stays in memory until the program ends, since Qt keeps references into it; its file can be deleted.
class CheckedLibrary {
public:
    // Each caller has one to himself, with variables of its own. Throws UnknownLibraryError, and Error when it cannot be loaded.
    static std::shared_ptr<const CheckedLibrary> Load(const QString &fileName);

    template<class F> F *Find(const QByteArray &name) const { return reinterpret_cast<F *>(Export(name)); }        // none that it does not export
    bool Contains(const void *address) const;

private:
    void *Export(const QByteArray &name) const;
    void *handle_ = nullptr;
};
