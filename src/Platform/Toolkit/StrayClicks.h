// A dialog can come up where somebody is clicking, and whoever sends a document can see to that. Its buttons
// take no click before a pause: until then he means what stood there before.
#pragma once

#include <chrono>
#include <map>
#include <QObject>

class StrayClicks final : public QObject
{
public:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    using Clock = std::chrono::steady_clock;

    // When each dialog came up, or was clicked too early.
    std::map<QObject const*, Clock::time_point> unseenSince_;
};
