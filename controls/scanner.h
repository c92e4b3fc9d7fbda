#pragma once

// The scanners and cameras that are connected to this computer.
struct ScanSource {
    QString name;                       // by which it is opened
    QString caption;                    // vendor and model
};
QList<ScanSource> ScanSources();        // none where there is none; asking them takes a moment
QList<int> ScanResolutions(const ScanSource &source);       // in dots an inch; none where the device takes almost any

struct ScanOptions {
    bool colour = true;                 // else black and white
    int resolution = 0;                 // dots an inch; 0: as the device is set
};

// Shows its progress in a dialog. Empty when the user cancelled; what the device refuses is thrown as an Error.
QImage Scan(const ScanSource &source, const ScanOptions &options, QWidget *owner);
