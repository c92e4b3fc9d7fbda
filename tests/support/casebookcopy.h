#pragma once
#include "frames/addresses/addresslist.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// The next "Send / print casebook" is for "Allmän"; the user has agreed and chosen the address.
inline void CopyCaseBook(const char *address, const std::function<void(QWidget &)> &use = [](QWidget &window) { Trigger(window, "btnSend"); })
{
    AnswerDialog([=](QWidget &window) {
        QVERIFY(Type(window, "cmbCaseBook", "Allmän"));
        AnswerDialog([=](QWidget &book) {
            Type(book, "edtSearch", address);
            book.findChild<TZVAddressListFrame *>()->TreeList->SetSelectedRow(0);
            Trigger(book, "btnOK");
        });
        QVERIFY(Trigger(window, "btnAddress") && !Trigger(window, "btnSend") && !Trigger(window, "btnPrint") && Trigger(window, "chkAgree"));
        use(window);
        window.close();
    });
}
