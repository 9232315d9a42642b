// What the parts of the layer that have windows or descriptors of their own need from its core.
#pragma once

#include <functional>

#include "platform/messages.h"

class QSocketNotifier;
class QWidget;

namespace platform {

// Null for a dead handle. A parent for the toolkit's own dialogs.
QWidget* WidgetOf(HWND window);

// Held around exec() of a dialog or menu of the toolkit: posted messages, paints and timers go on being handed out.
struct ForeignLoop {
    ForeignLoop();
    ~ForeignLoop();
};

// Takes waiting posted messages out of the queue.
void DropPostedMessages(const std::function<bool(const MSG&)>& matches);

// Calls `ready` from the message loop when the descriptor can be read, or written. It fires once and then rests until
// it is armed again; it starts unarmed. `ready` should only post a message. May be destroyed inside `ready`.
class DescriptorWatch {
public:
    enum Kind { Read, Write };
    DescriptorWatch(int descriptor, Kind kind, std::function<void()> ready);
    ~DescriptorWatch();
    void Arm(bool armed = true);

private:
    QSocketNotifier* notifier_;
};

}  // namespace platform
