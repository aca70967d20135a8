#pragma once

#include <atomic>
#include <string>
#include <utility>

namespace lirka::proc::tcp
{
/// An open connection or a listening port, closed at the end. Nothing here waits longer than it is told, except
/// sending, which ends when the given flag is set or the peer takes nothing for a second.
class TCPSocket
{
public:
  TCPSocket() = default;
  TCPSocket(TCPSocket&& other) noexcept : mHandle(std::exchange(other.mHandle, NONE)) {}
  TCPSocket& operator=(TCPSocket&& other) noexcept;
  ~TCPSocket() { close(); }

  /// Whether these are the four numbers of an address, such as "127.0.0.1".
  static bool isAddress(const std::string& text);
  /// These say on the console what went wrong and give a closed socket.
  static TCPSocket connectTo(const std::string& address, unsigned int port, const std::atomic<bool>& isAborted);
  static TCPSocket listenOn(unsigned int port);

  bool isOpen() const { return mHandle != NONE; }
  void close();
  /// Closed when nobody connects in time.
  TCPSocket accept(int milliseconds) const;
  bool hasInput(int milliseconds) const { return waitFor(false, milliseconds); }
  /// The number of bytes; 0 when the peer has gone.
  size_t receive(char* buffer, size_t size) const;
  /// Sends all or closes the connection, since half a message would spoil the next one.
  bool send(const std::string& bytes, const std::atomic<bool>& isAborted);
  /// Sends what the peer has room for at once, which is nothing when it never reads.
  void offer(const std::string& bytes) const;

private:
  static constexpr int NONE = -1;
  explicit TCPSocket(int handle) : mHandle(handle) {}

  static TCPSocket create(const char* failure);
  bool waitFor(bool isOutput, int milliseconds) const;
  bool waitForAnswer(const std::atomic<bool>& isAborted) const;
  bool isConnected() const;
  bool isItsOwnPeer() const;

  int mHandle = NONE;
};
}
