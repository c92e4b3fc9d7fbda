#pragma once

// The scanners and cameras that are connected to this computer or stand in its network.
struct ScanSource {
    QString name;                       // by which it is opened
    QString caption;                    // vendor and model
};
// Scanners in the network take seconds to answer. The search ends with the process that is returned, which the receiver owns.
QProcess *FindScanSources(QObject *receiver, std::function<void(const QList<ScanSource> &)> found);
QList<int> ScanResolutions(const ScanSource &source);       // in dots an inch; none where the device takes almost any

struct ScanOptions {
    bool colour = true;                 // else black and white
    int resolution = 0;                 // dots an inch; 0: as the device is set
    std::chrono::milliseconds patience = std::chrono::minutes(1);       // with a silent scanner, whose lamp may have to warm up
};

// Shows a modal dialog with the progress. The image has the resolution that the scanner has chosen, and is empty when the user cancelled. Throws
// an Error when the scanner refuses.
QImage Scan(const ScanSource &source, const ScanOptions &options, QWidget *owner);

constexpr int pageIsTooLarge = 2;       // an answer of zrk-scan
