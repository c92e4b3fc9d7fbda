#include "modules/national_billing/bills/billvalidation.h"
#include "core/base/checkedlibrary.h"
#include "core/base/files.h"
#include "core/base/msgdialogs.h"
#include "formats/xml/dkvalidation.h"
#include "framework/errors.h"
#include "modules/national_billing/bills/dkmessages.h"

bool TEconomyDk::LoadValidationDll()
{
    try {
        if (!validationDll_)
            validationDll_ = std::make_shared<TValidationDll>();
    } catch (const FacadeError &) {
        throw;                          // an ended session leads to a new login
    } catch (const Error &error) {
        MessageDlgDefault(error.Text(), mtError, mbOK);
    }
    return bool(validationDll_);
}

bool TEconomyDk::ValidateBill(const DkBill &bill, const std::vector<DkPatientArticle> &lines)
{
    return LoadValidationDll() && validationDll_->Validate(bill, lines);
}

TValidationDll::TValidationDll()
{
    const Recordset row = Ask(&IEDkClient::GetValidationDll);
    if (!row.IsOpen() || row.IsEmpty())
        throw Error(tr("Dll for validation of bill is missing"));
    try {
        QByteArray bytes = row.Bytes("DLL");
        QBuffer content(&bytes);
        content.open(QIODevice::ReadOnly);
        TZVTempFile file("dll");
        file.LoadFromStream(content);
        library_ = CheckedLibrary::Load(file.GetFileName());
    } catch (const Error &error) {
        TZVError::WriteLog(error.Text());       // it tells the administrator which sum to list
        throw Error(tr("Could not load dll for validation of bill"));
    }
    validate_ = library_->Find<Entry>("Validate");
    if (!validate_)
        throw Error(tr("Function 'Validate' not found in dll for validation of bill"));
}

bool TValidationDll::Validate(const DkBill &bill, const std::vector<DkPatientArticle> &lines) const
{
    QString information;
    TValidationSeverity severity = sevError;
    try {
        char16_t *result = nullptr;
        const auto release = qScopeGuard([&] { std::free(result); });
        validate_(&result, WriteValidationDocument(bill, lines).toStdU16String().c_str());
        severity = ReadValidationResult(QString::fromUtf16(result), information);
    } catch (const Error &error) {
        information = tr("Could not validate") + "\r\n\r\n" + error.Text();
    }
    if (severity == sevWarning)
        return MessageDlgHelp(information + "\r\n\r\n" + tr("Do you want to save despite this warning?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
    if (severity != sevNone)
        MessageDlgDefault(information, severity == sevError ? mtError : mtInformation, mbOK);
    return severity != sevError;
}

QString WriteValidationDocument(const DkBill &bill, const std::vector<DkPatientArticle> &lines)
{
    const auto root = DkValidation::NewDkVal_Bill();
    root.SetInconvenienceCode(bill.inconvenienceCode);
    root.SetSpecialityType(SpecialityTypeOfText(bill.Speciality()));
    root.SetSpecialityNr(SpecialityNrOfText(bill.Speciality()));
    for (const DkPatientArticle &line : lines) {
        const auto article = root.DkVal_Article().Add();
        article.SetArticleGroup(line.articleGroup.left(1));
        article.SetArticleNr(QString::number(line.articleNr));
        article.SetInconvenienceCode(line.inconvenienceCode);
        article.SetMainArticle(line.mainArticle);
        article.SetDateTime(ZonedXMLDateTime(line.dataDate));
        article.SetText(line.articleText);
        article.Child("Quantity").SetNodeText(XMLText(line.quantity));      // in single precision 0,1 would be 0,100000001490116
    }
    for (Recordset counts = Ask(&IEDkClient::GetArticleCategoryCount, bill.referralID, bill.id); !counts.Eof(); counts.Next()) {
        const auto category = root.DkVal_ArticleCategory().Add();
        category.SetCategory(counts.Text("ArticleCategory").leftJustified(1, ' ', true));
        category.SetCount(counts.Int("ArticleCount"));
    }
    return root.XML();
}

TValidationSeverity ReadValidationResult(const QString &text, QString &information)
{
    const auto result = DkValidation::GetResult(LoadXMLText(text));
    const qsizetype severity = QStringList{"sevNone", "sevInformation", "sevWarning", "sevError"}.indexOf(result.Severity());
    information = severity < 0 ? TValidationDll::tr("'%1' is not a Severity type string").arg(result.Severity()) : result.Information();
    return severity < 0 ? sevError : TValidationSeverity(severity);
}
