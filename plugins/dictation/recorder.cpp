// The dictation system "Recorder": the computer's own microphone and loudspeaker. It records behind what a file holds already.
#include <QAudioDevice>
#include <QAudioSink>
#include <QMediaDevices>
#include <QtWidgets>
#include <pulse/pulseaudio.h>

#include "dictationserver.h"

namespace {
constexpr int failed = -1, windMilliseconds = 3000, tickMilliseconds = 50;

// The samples of a WAV file. Another clinic's system may have written it.
class Wave {
public:
    QAudioFormat format;
    qint64 size = 0;                    // of the samples

    bool Open(const QString &name, bool writes)
    {
        Close();
        file_.setFileName(name);
        if (!file_.open((writes ? QIODevice::ReadWrite : QIODevice::ReadOnly) | QIODevice::Unbuffered))
            return false;
        if (file_.size())
            ReadChunks();
        else
            SetFormat(16000, 1, 16);
        return true;
    }
    void Close()
    {
        file_.close();
        format = {};
        size = start_ = 0;
    }
    bool IsOpen() const { return file_.isOpen(); }
    bool CanAppend() const { return file_.isWritable() && format.isValid() && start_ + size == file_.size(); }
    int Milliseconds(qint64 bytes) const { return format.isValid() ? int(bytes * 1000 / (qint64(format.bytesPerFrame()) * format.sampleRate())) : 0; }
    qint64 Bytes(int milliseconds) const { return std::clamp(qint64(milliseconds) * format.sampleRate() / 1000 * format.bytesPerFrame(), qint64(0), size); }

    QByteArray Read(qint64 from, qint64 most) { return file_.seek(start_ + from) ? file_.read(std::min(most, size - from)) : QByteArray(); }
    // The file is whole after each piece.
    bool Append(const QByteArray &samples)
    {
        if (!start_) {
            QDataStream head(&file_);
            head.setByteOrder(QDataStream::LittleEndian);
            head.writeRawData("RIFF\0\0\0\0WAVEfmt ", 16);
            head << quint32(16) << quint16(1) << quint16(format.channelCount()) << quint32(format.sampleRate())
                 << quint32(format.sampleRate() * format.bytesPerFrame()) << quint16(format.bytesPerFrame()) << quint16(8 * format.bytesPerSample());
            if (head.writeRawData("data\0\0\0\0", 8) != 8)
                return file_.resize(0), false;
            start_ = file_.pos();
        }
        if (!file_.seek(start_ + size) || file_.write(samples) != samples.size())
            return file_.resize(start_ + size), false;
        size += samples.size();
        return WriteNumber(4, start_ + size - 8) && WriteNumber(start_ - 4, size);
    }

private:
    void SetFormat(int rate, int channels, int bits)
    {
        if (rate < 1000 || rate > 192000 || channels < 1 || channels > 2 || (bits != 8 && bits != 16))
            return;
        format.setSampleRate(rate);
        format.setChannelCount(channels);
        format.setSampleFormat(bits == 8 ? QAudioFormat::UInt8 : QAudioFormat::Int16);
    }
    void ReadChunks()
    {
        const QByteArray kind = file_.read(12);
        for (int chunks = 0; kind.startsWith("RIFF") && kind.endsWith("WAVE") && chunks < 100; ++chunks) {
            const QByteArray head = file_.read(8);
            if (head.size() < 8)
                break;
            const qint64 begin = file_.pos(), length = qFromLittleEndian<quint32>(head.constData() + 4);
            if (head.startsWith("data") && format.isValid()) {
                start_ = begin;
                size = std::min(length, file_.size() - begin) / format.bytesPerFrame() * format.bytesPerFrame();
                return;
            }
            if (const QByteArray fields = file_.read(16); head.startsWith("fmt ") && fields.size() == 16 && qFromLittleEndian<quint16>(fields.constData()) == 1)
                SetFormat(qFromLittleEndian<qint32>(fields.constData() + 4), qFromLittleEndian<quint16>(fields.constData() + 2),
                          qFromLittleEndian<quint16>(fields.constData() + 14));
            file_.seek(begin + length + length % 2);
        }
        format = {};
    }
    bool WriteNumber(qint64 at, qint64 number)
    {
        const quint32 bytes = qToLittleEndian(quint32(number));
        return file_.seek(at) && file_.write(reinterpret_cast<const char *>(&bytes), 4) == 4;
    }

    QFile file_;
    qint64 start_ = 0;                  // of the samples; 0 in an empty file
};

// The microphone that the computer's settings have chosen. The recording ends when it is unplugged; one by Qt would go on with
// another microphone, or with silence.
class Microphone {
public:
    explicit Microphone(const QAudioFormat &format)
    {
        pa_context_connect(service_, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
        Await([this] { return pa_context_get_state(service_) != PA_CONTEXT_READY && PA_CONTEXT_IS_GOOD(pa_context_get_state(service_)); });
        if (pa_operation *const question = AskForChosen()) {
            Await([=] { return pa_operation_get_state(question) == PA_OPERATION_RUNNING; });
            pa_operation_unref(question);
        }
        const pa_sample_spec samples{format.sampleFormat() == QAudioFormat::UInt8 ? PA_SAMPLE_U8 : PA_SAMPLE_S16LE, quint32(format.sampleRate()),
                                     quint8(format.channelCount())};
        stream_ = pa_stream_new(service_, "Dictation", &samples, nullptr);
        if (!stream_)
            return;
        constexpr quint32 any = -1;
        const pa_buffer_attr pieces{any, any, any, any, quint32(format.bytesForDuration(tickMilliseconds * 1000))};
        // The chosen microphone is asked for by its name: without one the service may give another that it remembers for this program.
        pa_stream_connect_record(stream_, chosen_.isEmpty() ? nullptr : chosen_.constData(), &pieces,
                                 pa_stream_flags_t(PA_STREAM_DONT_MOVE | PA_STREAM_ADJUST_LATENCY));
        Await([this] { return pa_stream_get_state(stream_) == PA_STREAM_CREATING; });
    }
    ~Microphone()
    {
        pa_context_disconnect(service_);
        if (stream_)
            pa_stream_unref(stream_);
        pa_context_unref(service_);
        pa_mainloop_free(loop_);
    }
    Q_DISABLE_COPY_MOVE(Microphone)

    // Without any the service offers what the loudspeaker plays. A headset's socket in the computer stays, and records silence, when it is pulled out.
    bool IsThere() const
    {
        return isPluggedIn_ && stream_ && pa_stream_get_state(stream_) == PA_STREAM_READY
               && !QByteArrayView(pa_stream_get_device_name(stream_)).endsWith(".monitor");
    }
    // A headset that is plugged in is what the user speaks into from then on.
    bool IsChosen() const { return chosen_.isEmpty() || chosen_ == pa_stream_get_device_name(stream_); }
    QByteArray Read()
    {
        if (pa_operation *const question = AskForChosen())
            pa_operation_unref(question);
        Work();
        QByteArray samples;
        const void *piece = nullptr;
        for (size_t size = 0; IsThere() && pa_stream_peek(stream_, &piece, &size) == 0 && size; pa_stream_drop(stream_))
            if (piece)
                samples.append(static_cast<const char *>(piece), qsizetype(size));
        return samples;
    }

private:
    pa_operation *AskForChosen()
    {
        const auto take = [](pa_context *, const pa_source_info *source, int isLast, void *self) {
            auto &microphone = *static_cast<Microphone *>(self);
            if (source)
                microphone.chosen_ = source->name;
            if (source || isLast < 0)           // there is none any more
                microphone.isPluggedIn_ = source && !(source->active_port && source->active_port->available == PA_PORT_AVAILABLE_NO);
        };
        return pa_context_get_source_info_by_name(service_, "@DEFAULT_SOURCE@", take, this);
    }
    void Work()
    {
        while (pa_mainloop_iterate(loop_, false, nullptr) > 0) {}
    }
    template<class State> void Await(State isUnderWay)
    {
        for (const QDeadlineTimer end(1000); isUnderWay() && !end.hasExpired(); QThread::msleep(1))
            Work();
    }
    pa_mainloop *const loop_ = pa_mainloop_new();
    pa_context *const service_ = pa_context_new(pa_mainloop_get_api(loop_), QGuiApplication::applicationDisplayName().toUtf8());
    pa_stream *stream_ = nullptr;
    QByteArray chosen_;
    bool isPluggedIn_ = true;
};

// The one that the computer's settings have chosen. Qt names the first of several.
QAudioDevice Loudspeaker()
{
    QProcess settings;
    settings.start("pactl", {"get-default-sink"});
    const QByteArray id = settings.waitForFinished(1000) ? settings.readAllStandardOutput().trimmed() : QByteArray();
    const QList<QAudioDevice> devices = QMediaDevices::audioOutputs();
    const auto found = std::ranges::find(devices, id, &QAudioDevice::id);
    return found == devices.end() ? QMediaDevices::defaultAudioOutput() : *found;
}

class Recorder : public IZRKDictationServer {
    Q_DECLARE_TR_FUNCTIONS(Recorder)

public:
    ~Recorder() override { delete controls_; }

    int GetName(QString &name) override { return name = "Recorder", 0; }
    int SetHost(IDictationHost *host) override { return host_ = host, 0; }
    int CanRecord(bool &can) override { return can = !QMediaDevices::defaultAudioInput().isNull(), 0; }
    int GetPosition(int &milliseconds) override { return milliseconds = wave_.Milliseconds(Heard()), 0; }
    int GetLength(int &seconds) override { return seconds = (wave_.Milliseconds(wave_.size) + 500) / 1000, 0; }
    int Initialize(int &result) override;

    int OpenFile(const QString &fileName, bool mayRecord, int &result) override
    {
        CloseFile(result);
        const bool isOpen = fileName.isEmpty() || wave_.Open(fileName, mayRecord);
        trouble_ = wave_.IsOpen() && !wave_.format.isValid() ? tr("Unknown sound format") : QString();
        Show();
        return isOpen ? 0 : failed;
    }
    int CloseFile(int &result) override
    {
        Stop();
        wave_.Close();
        place_ = result = 0;
        Show();
        return 0;
    }
    int SetPosition(int milliseconds) override
    {
        if (microphone_)
            return 0;
        const bool plays = bool(sink_);
        Stop();
        place_ = wave_.Bytes(milliseconds);
        Show();
        return plays && place_ < wave_.size ? Play() : 0;
    }

    int Record() override
    {
        Stop();
        if (!wave_.CanAppend())
            return failed;
        microphone_ = std::make_unique<Microphone>(wave_.format);
        if (!Begin(microphone_->IsThere(), tr("No microphone")))
            return failed;
        place_ = wave_.size;
        host_->Modified(true);
        return 0;
    }
    int Play() override
    {
        Stop();
        if (!wave_.size)
            return failed;
        if (place_ >= wave_.size)
            place_ = 0;
        sink_ = std::make_unique<QAudioSink>(Loudspeaker(), wave_.format);
        sink_->setBufferSize(wave_.format.bytesForDuration(500'000));       // the window may be busy for a moment
        from_ = place_;
        playing_.start();
        device_ = sink_->start();
        return Begin(device_, tr("No loudspeaker")) ? 0 : failed;
    }
    int Stop() override
    {
        TakeSamples();
        microphone_.reset();
        place_ = Heard();
        if (sink_) {
            sink_->reset();
            // Its destructor handles waiting events: a second click on "Save" would be obeyed in the midst of the first.
            sink_.release()->deleteLater();
        }
        ticks_.stop();
        Show();
        return 0;
    }

private:
    // The loudspeaker has been given more than it has played.
    qint64 Heard() const { return sink_ ? std::min(place_, from_ + wave_.Bytes(int(playing_.elapsed()))) : place_; }

    bool Begin(bool isThere, const QString &missing)
    {
        trouble_ = isThere ? QString() : missing;
        if (!isThere)
            return Stop(), false;
        ticks_.start(tickMilliseconds);
        Show();
        return true;
    }
    void TakeSamples()
    {
        // A microphone that is off gives nothing but zeros. The time of a new dictation stands still until something is heard.
        const QByteArray samples = microphone_ ? microphone_->Read() : QByteArray();
        if (samples.isEmpty() || (!wave_.size && samples.count('\0') == samples.size()))
            return;
        if (!wave_.Append(samples))
            trouble_ = tr("The recording cannot be written");
        place_ = wave_.size;
    }
    void Tick()
    {
        TakeSamples();
        if (microphone_ && microphone_->IsThere() && !microphone_->IsChosen())
            microphone_ = std::make_unique<Microphone>(wave_.format);
        if (microphone_ && !microphone_->IsThere())
            trouble_ = tr("No microphone");
        if (sink_ && sink_->state() == QAudio::StoppedState)
            trouble_ = tr("No loudspeaker");
        else if (sink_ && place_ < wave_.size)
            place_ += std::max(qint64(0), device_->write(wave_.Read(place_, sink_->bytesFree() / wave_.format.bytesPerFrame() * wave_.format.bytesPerFrame())));
        const bool isOver = sink_ && place_ >= wave_.size && playing_.elapsed() > wave_.Milliseconds(wave_.size - from_) + 600;
        // The client hides its window when nobody is at the desk: strangers must not hear what they may not read.
        const bool isOverheard = sink_ && !controls_->window()->isVisible();
        if (isOver || isOverheard || !trouble_.isEmpty())
            Stop();
        Show();
    }
    void Show();

    IDictationHost *host_ = nullptr;
    Wave wave_;
    qint64 place_ = 0, from_ = 0;       // in the samples: what comes next, and where playing began
    QElapsedTimer playing_;
    QTimer ticks_;
    std::unique_ptr<Microphone> microphone_;        // while it records
    std::unique_ptr<QAudioSink> sink_;
    QPointer<QIODevice> device_;        // of the loudspeaker; gone when the computer's sound service ends
    QString trouble_;

    QPointer<QWidget> controls_;
    QToolButton *record_, *play_, *stop_, *rewind_, *forward_;
    QSlider *slider_;
    QLabel *time_;
};

int Recorder::Initialize(int &result)
{
    QWidget *panel = nullptr;
    result = 0;
    if (!host_ || host_->GetParentWindow(panel) || !panel)
        return failed;
    controls_ = new QWidget;
    auto *const row = new QHBoxLayout(controls_);
    row->setContentsMargins(6, 0, 6, 0);
    row->setSpacing(2);
    // A click leaves the focus where the user is writing.
    const auto button = [&](const char *name, const char *icon, const QString &hint, std::function<void()> click) {
        auto *const made = new QToolButton;
        made->setObjectName(name);
        made->setIcon(QIcon(QString(":/icons/%1.svg").arg(icon)));
        made->setText(hint);
        made->setToolTip(hint);
        made->setAutoRaise(true);
        made->setFocusPolicy(Qt::TabFocus);
        QObject::connect(made, &QToolButton::clicked, controls_, click);
        row->addWidget(made);
        return made;
    };
    record_ = button("btnRecord", "record", tr("Record"), [this] { microphone_ ? Stop() : Record(); });
    play_ = button("btnPlay", "play", tr("Play"), [this] { sink_ ? Stop() : Play(); });
    stop_ = button("btnStop", "stop", tr("Stop"), [this] { Stop(); });
    rewind_ = button("btnRewind", "rewind", tr("Rewind"), [this] { SetPosition(wave_.Milliseconds(Heard()) - windMilliseconds); });
    forward_ = button("btnForward", "forward", tr("Forward"), [this] { SetPosition(wave_.Milliseconds(Heard()) + windMilliseconds); });
    record_->setCheckable(true);
    play_->setCheckable(true);
    slider_ = new QSlider(Qt::Horizontal);
    slider_->setFixedWidth(90);
    slider_->setFocusPolicy(Qt::TabFocus);
    slider_->setTracking(false);
    slider_->setSingleStep(1000);
    slider_->setPageStep(10000);
    row->addWidget(slider_);
    time_ = new QLabel;
    time_->setObjectName("lblTime");
    time_->setIndent(4);
    row->addWidget(time_);
    QObject::connect(slider_, &QSlider::valueChanged, controls_, [this](int milliseconds) { SetPosition(milliseconds); });
    QObject::connect(&ticks_, &QTimer::timeout, controls_, [this] { Tick(); });
    panel->layout()->addWidget(controls_);
    Show();
    return 0;
}

void Recorder::Show()
{
    if (!controls_)
        return;
    const int place = wave_.Milliseconds(Heard()), length = wave_.Milliseconds(wave_.size);
    record_->setEnabled(microphone_ || wave_.CanAppend());
    record_->setChecked(bool(microphone_));
    play_->setChecked(bool(sink_));
    stop_->setEnabled(microphone_ || sink_);
    for (QWidget *const control : QWidgetList{play_, rewind_, forward_, slider_})
        control->setEnabled(wave_.size && !microphone_);
    if (const QSignalBlocker quiet(slider_); !slider_->isSliderDown()) {
        slider_->setMaximum(length);
        slider_->setValue(place);
    }
    const auto text = [](int milliseconds) {
        const int seconds = (milliseconds + 500) / 1000;
        return QString::asprintf("%02d:%02d", seconds / 60, seconds % 60);
    };
    time_->setText(!trouble_.isEmpty() ? trouble_ : microphone_ ? tr("Recording %1").arg(text(length)) : text(place) + " / " + text(length));
}
}

extern "C" IZRKDictationServer *CreateDictationServer()
{
    return new Recorder;
}
