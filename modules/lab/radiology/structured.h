#pragma once
#include "controls/layout.h"
#include "frames/docframe.h"

class TZVHyperLinkLabel;
class TZVParty;
class TZVTreeList;
class TfrmPreViewRich;

// What radiology orders, radiology results, referrals and their answers share as attachments of a document.
class StructuredFrame : public TDocFrame {
    Q_OBJECT

public:
    bool HasOwnPrint() const override { return true; }

    // The first rows are the main ones; DocumentInfo goes last.
    void PrintRows(const QString &report, const std::vector<std::pair<QString, Recordset>> &rows) const;

    // Body sides, stored as "N", "L", "R" and "B"
    static QStringList LocationTexts();
    static int LocationCodeToIndex(const QString &code);        // 0 for an unknown one
    static QString LocationIndexToCode(int index);
    static QString LocationCodeToText(const QString &code) { return LocationTexts()[LocationCodeToIndex(code)]; }
    static QString LocationTextToCode(const QString &text) { return LocationIndexToCode(int(LocationTexts().indexOf(text))); }

protected:
    StructuredFrame(QWidget *owner, TZVParty *party) : TDocFrame(owner), party_(party) {}
    TZVParty &Party() const { return *party_; }

private:
    TZVParty *const party_;
};

class StructuredEditor : public StructuredFrame {
    Q_OBJECT

public:
    bool FillsWorkspace() const override { return true; }
    void LoadFromStream(const QByteArray &content) final;
    void BeginAnew() override { isAnew_ = true; }
    void UpdateContent() override { DoCanSendChanged(); }
    void AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow) override;
    TAttachmentKinds GetAllowedAttachmentKinds() const override { return akImageFile; }
    bool CanSend() const override { return receiverAccepts_; }

protected:
    StructuredEditor(QWidget *owner, TZVParty *party, const QString &messageType, bool onlyActiveType = true);

    virtual void Load(const QByteArray &content) = 0;
    bool WasLoaded() const { return loaded_; }
    bool IsAnew() const { return isAnew_; }             // a copy: Load leaves out what held on the former day
    void Watch(std::initializer_list<QWidget *> fields);
    static void ShareHeight(std::initializer_list<QWidget *> fields, int leastLines);       // the page then scrolls only when it must
    void OpenLink(const TZVHyperLinkLabel &link) const;
    static QString WithAddress(const QString &heading, const QString &address);

private:
    void CheckReceiverMessageType();

    QWidget *const host_;
    const QString messageType_;
    const bool onlyActiveType_;
    ui::Changes changes_;
    bool loaded_ = false, isAnew_ = false, receiverAccepts_ = false;
};

class StructuredView : public StructuredFrame {
    Q_OBJECT

public:
    bool FillsWorkspace() const override { return true; }
    void LoadFromStream(const QByteArray &content) final;

    TfrmPreViewRich *const PreView;

protected:
    StructuredView(QWidget *owner, TZVParty *party);
    virtual void Show(const QByteArray &content) = 0;
};

// Rows of texts that are typed in place, with "Add" and "Remove" beside them.
class TypedRows : public QWidget {
    Q_OBJECT

public:
    TypedRows(const char *list, const char *add, const char *remove, QPushButton *first = nullptr);

    TZVTreeList *const List;
    void Append(const QStringList &texts);
    QList<QStringList> Rows() const;

signals:
    void Changed();                     // by the user

private:
    QPushButton *const remove_;
};

// Name and code; "Find..." takes one of the patient's.
TypedRows *MakeDiagnosisRows(const TZVParty &party);
bool CheckDiagnosisNames(const TypedRows &diagnoses);          // asks for those that were lost when another code was typed over theirs

// Date texts of the attachments. Older ones have the short form of the workstation that wrote them. No date for any other text.
DateTime ReadAttachmentDate(const QString &text);
QString AttachmentDateText(DateTime date);
