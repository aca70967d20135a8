/*
 * Keeps the fixed list of announcements and picks from it: those still to be shown, or the whole
 * list with the newest first. Both lists hold shared pointers to the same message objects, so
 * copying them is cheap. What has been read is remembered by id in mReadMessages, which
 * markAsRead() fills and getUnreadOneTimeMessages() looks up. Asking for unread messages marks
 * nothing, so they come again until they are passed to markAsRead().
 */
#include "auxiliaries/SetParameter.h"
#include "processing/gui/Settings.h"

namespace lirka::proc::gui
{
namespace
{
const Settings::OneTimeMessages& allMessages()
{
  // The braces fill the message in the order of its members: version, id, title, text.
  static const auto make = [](unsigned int version, const char* id, const char* title, const char* text) {
    return boost::make_shared<Settings::OneTimeMessage>(Settings::OneTimeMessage{version, id, title, text});
  };
  // The id is what stays remembered of a read message: a changed id makes the message count as
  // unread again, and two messages with one id would be marked together. Versions are compared as
  // plain numbers, so 0x60100 comes after 0x50200.
  static const Settings::OneTimeMessages messages = {
    make(0x50000, "looped-trigger-overhaul", "Looped Trigger Overhaul",
         "<p>In a recent overhaul, looped triggers have been redesigned.</p><p>You no longer have to manually connect "
         "steps to looped triggers. Rather, they are connected to a default trigger (thread) automatically. If you "
         "want more threads, you can add them in the new thread control widget. Assigning them can be done in the "
         "right-click menu.</p><p>Please refer to the changelog for more details."),
    make(0x50100, "netreader/writer changes", "Netreader/writer changes",
         "<p>Due to a change in the netreader/writers data protocol older lirka versions will no longer be able to "
         "communicate with the new version. Please make sure that all your lirka installations are updated.</p>"),
    make(0x50200, "autosave feature", "Auto-Saved Architectures",
         "<p>Lirka now automatically saves your work in progress in separate backup files. Restore your auto-saved "
         "architectures from the Open File dialog by selecting the file type 'backup'.</p>"),
    make(0x60000, "robotics framework", "Connect your architectures to robots!",
         "<p>You can now set-up communication with robotic hardware from within your architectures. Open the robot "
         "manager, setup and connect the robot of your choice (OpenGL simulation, hardware interface or via network). "
         "Lirka will communicate with your robot in a separate thread. Finally, drag the robotic 'component' step onto "
         "your canvas and use it like any other step.</p>"),
    make(0x60100, "comment tab", "Comment on your steps",
         "<p>You can now comment directly on a selected step by clicking on the comments tab in the property panel on "
         "the right side of the screen. The comments also show up in the tool-tip that appears while hovering over the "
         "steps graphical representation. Feel free to jot down notes or explain your architecture with the help of "
         "the new comments tab.</p>"),
    make(
      0x60100, "connection anchor", "Add drag nodes for connections",
      "<p>You can now add \"drag nodes\" to any connection by double-clicking on a connection, at the position where "
      "you want the node to appear. You can also do this by right-clicking on the connection and selecting \"add drag "
      "node\". This adds a small circle which can be dragged to customize the path of the connection.</p>"),
    make(0x60200, "undoredo", "Undo/Redo", "<p>You can now undo and redo actions by pressing CTRL+Z and CTRL+Y.</p>"),
  };
  return messages;
}
}

Settings::OneTimeMessages Settings::getUnreadOneTimeMessages() const
{
  // Messages below this version are skipped whether read or not. With 0x60200 only "undoredo" can
  // be returned.
  constexpr unsigned int PRESENT_VERSION = 0x60200;
  OneTimeMessages unread;
  for (const OneTimeMessagePtr& message : allMessages())
    if (message->mVersion >= PRESENT_VERSION && mReadMessages->getValue().count(message->mId) == 0)
      unread.push_back(message);
  return unread;
}

Settings::OneTimeMessages Settings::getRecentOneTimeMessages() const
{
  // A copy, since sorting must not reorder the shared list.
  OneTimeMessages messages = allMessages();
  // Stable, so messages of one version keep their order in the list: "comment tab" stays before
  // "connection anchor", both of 0x60100.
  std::stable_sort(
    messages.begin(), messages.end(),
    [](const OneTimeMessagePtr& first, const OneTimeMessagePtr& second) { return first->mVersion > second->mVersion; });
  return messages;
}

void Settings::markAsRead(const OneTimeMessages& messages)
{
  for (const OneTimeMessagePtr& message : messages)
    mReadMessages->insert(message->mId);
}
}
