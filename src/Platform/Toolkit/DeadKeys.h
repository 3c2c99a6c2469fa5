// Dead keys, which wait for the letter that they change. In shortcuts they are signs like others, and in
// formulas the one for powers is. The toolkit's own input method hears of it before it sees them.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QKeyEvent>

class DeadKeys final : public QAbstractNativeEventFilter
{
public:
    static DeadKeys& shared();

    // Of the key that was pressed last.
    bool isShortcut() const { return isShortcut_; }
    bool isPower() const { return isPower_; }

    // Whether the key only ends the sign for powers, as it must elsewhere: a space, or the same key again.
    bool endsPower(QKeyEvent const& press);

    bool nativeEventFilter(QByteArray const& type, void* message, qintptr* result) override;

private:
    bool isShortcut_ = false;
    bool isPower_ = false;
    bool hasTypedPower_ = false; // and nothing since
};

// The sign that a dead key has by itself; other keys stay what they are.
int SignOfDeadKey(int key);
