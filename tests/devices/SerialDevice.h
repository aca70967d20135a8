#pragma once

#include <QTemporaryDir>
#include <algorithm>
#include <atomic>
#include <functional>
#include <mutex>
#include <poll.h>
#include <pty.h>
#include <stdexcept>
#include <string>
#include <sys/ioctl.h>
#include <termios.h>
#include <thread>
#include <unistd.h>
#include <vector>

/// A device at the other end of a serial line, which a pseudo-terminal stands in for. A test says how it answers.
class SerialDevice
{
public:
  /// Gets a command without its delimiter, on the device's thread. The text that it returns is sent as it is, so that
  /// a device can answer wrongly, twice, half, or not at all by an empty text. For one that is late, see send().
  using Answer = std::function<std::string(const std::string& command)>;

  explicit SerialDevice(const Answer& answer, const std::string& delimiter = "\r\n")
    : mAnswer(answer),
      mDelimiter(delimiter)
  {
    appear();
  }
  ~SerialDevice() { disappear(); }
  SerialDevice(const SerialDevice&) = delete;

  /// Once more at the same path, as if its cable had been plugged in again.
  void appear()
  {
    termios settings;
    char path[64];
    if (openpty(&mDeviceEnd, &mLineEnd, path, nullptr, nullptr) != 0 || tcgetattr(mLineEnd, &settings) != 0)
      throw std::runtime_error("no pseudo-terminal");
    cfmakeraw(&settings);
    tcsetattr(mLineEnd, TCSANOW, &settings);
    // The number of a terminal that is gone is soon given to another process.
    mPath = mFolder.filePath("line").toStdString();
    if (symlink(path, mPath.c_str()) != 0)
      throw std::runtime_error("no folder for the line");
    mIsGone = false;
    mThread = std::thread([this] { listen(); });
  }

  /// For the channel's "device path".
  const std::string& getPath() const { return mPath; }

  std::vector<std::string> commands() const
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mCommands;
  }

  /// Sends without having been asked, and returns when the text has arrived. Nobody may be reading meanwhile.
  void send(const std::string& text)
  {
    int before = 0, now = 0;
    ioctl(mLineEnd, FIONREAD, &before);
    write(text);
    while (now < before + static_cast<int>(text.size()))
    {
      std::this_thread::yield();
      ioctl(mLineEnd, FIONREAD, &now);
    }
  }

  /// While deaf, it leaves in the line what it is sent.
  void setDeaf(bool isDeaf) { mIsDeaf = isDeaf; }

  /// As if its cable had been pulled.
  void disappear()
  {
    if (!mThread.joinable())
      return;
    mIsGone = true;
    mThread.join();
    unlink(mPath.c_str());
    ::close(mDeviceEnd);
    ::close(mLineEnd);
  }

private:
  void listen()
  {
    std::string received;
    while (!mIsGone)
    {
      pollfd line{mDeviceEnd, POLLIN, 0};
      char bytes[256];
      if (mIsDeaf)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      else if (poll(&line, 1, 5) > 0)
        received.append(bytes, std::max<ssize_t>(0, ::read(mDeviceEnd, bytes, sizeof(bytes))));
      for (size_t end; (end = received.find(mDelimiter)) != std::string::npos;)
      {
        obey(received.substr(0, end));
        received.erase(0, end + mDelimiter.size());
      }
    }
  }

  void obey(const std::string& command)
  {
    {
      const std::lock_guard<std::mutex> guard(mMutex);
      mCommands.push_back(command);
    }
    write(mAnswer(command));
  }

  void write(const std::string& text)
  {
    if (::write(mDeviceEnd, text.data(), text.size()) != static_cast<ssize_t>(text.size()))
      throw std::runtime_error("the line is full");
  }

  const Answer mAnswer;
  const std::string mDelimiter;
  const QTemporaryDir mFolder;
  std::string mPath;
  int mDeviceEnd = -1;
  int mLineEnd = -1; // Open as long as the device, so that closing a channel does not hang up.
  std::atomic<bool> mIsGone{false};
  std::atomic<bool> mIsDeaf{false};
  mutable std::mutex mMutex;
  std::vector<std::string> mCommands;
  std::thread mThread;
};
