// Dead keys, which wait for the letter that they change. In shortcuts they are signs like others, and in
// formulas the one for powers is. The toolkit's own input method hears of it before it sees them.
#pragma once

#include <optional>
#include <QAbstractNativeEventFilter>
#include <QKeyEvent>
#include <vector>

class DeadKeys final : public QAbstractNativeEventFilter
{
public:
    static DeadKeys& shared();

    // Of the key that was pressed last.
    bool isShortcut() const { return isShortcut_; }
    bool isPower() const { return isPower_; }

    // Whether the key only ends the sign for powers, as it must elsewhere: a space, or the same key again.
    bool endsPower(QKeyEvent const& press);

    // The dead key before this one where the two make no letter, as in f'[x]; the toolkit would lose it. 0
    // for none.
    int lostBefore(QKeyEvent const& press);
    // The sign for powers and the letter that it stands on, where the two were composed before it was known
    // that they are for a formula. Null for any other text that comes composed.
    std::optional<QString> powerIn(QString const& composed);
    // Some desktops tell nobody of a key before their input method has it. There that is off in formulas, but
    // not where people write with it.
    static bool areHidden();
    // Of dead keys that come as keys, what they are with the next one: nothing yet for the first of the two.
    // Null for a key that stays what it is.
    std::optional<QString> join(QKeyEvent const& press);
    bool isJoining() const { return joining_ != 0; }

    // A key as it is pressed: the number of its sign on the desktop, its own, and when that was.
    void follow(quint32 sign, quint32 key, quint32 time);

    bool nativeEventFilter(QByteArray const& type, void* message, qintptr* result) override;

private:
    bool isShortcut_ = false;
    bool isPower_ = false;
    bool hasTypedPower_ = false; // and nothing since

    struct DeadKey
    {
        int key = 0; // 0 for none
        quint32 time = 0;
        bool operator==(DeadKey const&) const = default;
    };
    struct KeyBehind
    {
        DeadKey before;
        quint32 key, time;
    };
    DeadKey waiting_;
    std::vector<KeyBehind> keysBehind_; // that have not come as events yet
    int joining_ = 0;                   // that waits for the next key
    DeadKey typed_;                     // the last that came as a key, and was a sign
};

// The sign that a dead key has by itself; other keys stay what they are.
int SignOfDeadKey(int key);

// The toolkit reads at the first key what the user composes by his own rules, and waits for his disk. With
// this it finds them in memory.
void KeepCompositions();
