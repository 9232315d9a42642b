// What the parts of the layer that have windows or descriptors of their own need from its core.
#pragma once

#include <functional>

#include "platform/messages.h"

class QDialog;
class QSocketNotifier;
class QWidget;

namespace platform {

// Null for a dead handle. A parent for the toolkit's own dialogs.
QWidget* WidgetOf(HWND window);

// Shows a chooser of the toolkit as a modal dialog; true on OK. Like our own dialogs it blocks only the window it was
// opened from, so an alarm that comes up meanwhile can be answered.
bool RunToolkitDialog(QDialog& dialog, HWND owner);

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
