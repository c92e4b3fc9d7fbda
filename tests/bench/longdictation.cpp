#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A recording of 30 minutes lies in the recorder 1 s after its row was selected; the list waits 0.2 s of that.
class BenchLongDictation : public QObject {
    Q_OBJECT

private slots:
    void load()
    {
        RegisterModuleDataClass<TZVDictateData>();
        CaseBooks desk;
        constexpr int samples = 30 * 60 * 32000;
        QByteArray sound = Ask(&IDictate::GetAudio, DataRowID(2111), 1).Bytes("Audio").left(44) + QByteArray(samples, 1);
        qToLittleEndian(samples, sound.data() + 40);
        desk.clinic.Run("UPDATE Recording SET Audio = ? WHERE RecordingID = 1", {sound});
        TZVDictateData::Settings().WriteString("DictationServerName", "Recorder");
        auto &module = *static_cast<TZVDictateData *>(desk.Show(516).GetParty()->FindModule(miDictate));
        const auto dictation = FromRow<Dictation>(module.GetRow(DataRowID(2111)));
        QBENCHMARK {
            TzvDictationTape tape(true);
            module.Insert(tape, dictation);
            int seconds = 0;
            TzvDictationClient::Instance().GetServer()->GetLength(seconds);
            QCOMPARE(seconds, 30 * 60);
        }
    }
    void cleanupTestCase() { TzvDictationClient::End(); }
};

TEST_CLASS(BenchLongDictation)
#include "longdictation.moc"
