#pragma once

// Types at the pace of a user. When the machine stood still meanwhile, a key came later than meant, and all is done again:
//     Typist typist;
//     do {
//         ...
//         typist.Pause(200);
//         QTest::keyClick(...);
//     } while (typist.WasLate());
class Typist {
public:
    Typist() { last_.start(); }
    void Pause(int ms)                  // since the last key, or the beginning
    {
        QTest::qWait(ms);
        wasLate_ |= last_.restart() > ms + 150;
    }
    bool WasLate()
    {
        last_.start();
        return std::exchange(wasLate_, false) && ++attempts_ < 20;
    }

private:
    QElapsedTimer last_;
    bool wasLate_ = false;
    int attempts_ = 0;
};
