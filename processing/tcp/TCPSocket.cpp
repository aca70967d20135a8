/*
 * Wraps TCP sockets that do not block, for both the connecting and the listening side. A call that
 * has to wait does so in poll(); connecting and sending wait in short slices, so that a thread
 * soon notices when it shall end. Failures are told by a closed socket, and a failed send() closes
 * its own. Each handle has one owner: moving passes it on, and close() forgets it.
 */
#include "processing/tcp/TCPSocket.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstring>
#include <iostream>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace lirka::proc::tcp
{
namespace
{
constexpr int CONNECTION_TIMEOUT = 1000; // milliseconds, as all times here
constexpr int SLICE = 100;               // after which a waiting thread looks whether it shall end

sockaddr_in addressOf(unsigned int port)
{
  sockaddr_in address{};
  address.sin_family = AF_INET;
  // The network wants the high byte first, whatever the order of this machine.
  address.sin_port = htons(static_cast<uint16_t>(port));
  address.sin_addr.s_addr = htonl(INADDR_ANY);
  return address;
}

void switchOn(int handle, int level, int option)
{
  const int on = 1;
  if (setsockopt(handle, level, option, &on, sizeof on) < 0)
    std::cout << "Error Setting Socket Options" << std::endl;
}
}

TCPSocket& TCPSocket::operator=(TCPSocket&& other) noexcept
{
  // The old handle goes to the other socket and is closed there, so it does not leak and the other
  // ends up without one.
  std::swap(mHandle, other.mHandle);
  other.close();
  return *this;
}

void TCPSocket::close()
{
  // The handle is forgotten as it is closed: the system may soon give the same number to another
  // file, which a second close() would hit.
  if (isOpen())
    ::close(std::exchange(mHandle, NONE));
}

TCPSocket TCPSocket::create(const char* failure)
{
  // Other programs started from this one do not inherit the handle, which would keep the port in
  // use.
  TCPSocket socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (!socket.isOpen())
    std::cout << failure << std::endl;
  else
    switchOn(socket.mHandle, SOL_SOCKET, SO_REUSEADDR);
  return socket;
}

bool TCPSocket::isAddress(const std::string& text)
{
  in_addr address{};
  return inet_pton(AF_INET, text.c_str(), &address) == 1;
}

TCPSocket TCPSocket::connectTo(const std::string& ip, unsigned int port, const std::atomic<bool>& isAborted)
{
  TCPSocket socket = create("Socket creation error");
  if (!socket.isOpen())
    return socket;
  sockaddr_in address = addressOf(port);
  if (inet_pton(AF_INET, ip.c_str(), &address.sin_addr) != 1)
  {
    std::cout << "Invalid address/ Address not supported" << std::endl;
    return {};
  }
  // Without blocking, EINPROGRESS is the usual answer: the attempt goes on and its outcome is
  // asked for below.
  if (connect(socket.mHandle, reinterpret_cast<sockaddr*>(&address), sizeof address) < 0 && errno != EINPROGRESS)
  {
    std::cerr << "Error connecting " << errno << " - " << std::strerror(errno) << "\n";
    return {};
  }
  // The order matters: a socket becomes writable when the attempt has ended, be it well or badly,
  // and just then its error tells which. The peer is known only after success.
  if (!socket.waitForAnswer(isAborted) || !socket.isConnected() || socket.isItsOwnPeer())
    return {};
  // Small messages leave at once and do not wait to be joined with later ones.
  switchOn(socket.mHandle, IPPROTO_TCP, TCP_NODELAY);
  return socket;
}

TCPSocket TCPSocket::listenOn(unsigned int port)
{
  TCPSocket socket = create("cannot create socket");
  if (!socket.isOpen())
    return socket;
  const sockaddr_in address = addressOf(port);
  // create() has switched on SO_REUSEADDR before this, as it must: otherwise remains of earlier
  // connections could keep the port busy after a restart.
  if (bind(socket.mHandle, reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
  {
    std::cout << "cannot bind port " << port << "\n" << std::flush;
    return {};
  }
  if (listen(socket.mHandle, 1) < 0)
  {
    std::cout << "cannot listen for connections\n" << std::flush;
    return {};
  }
  return socket;
}

TCPSocket TCPSocket::accept(int milliseconds) const
{
  if (!hasInput(milliseconds))
    return {};
  // Under Linux a client does not take over the flags of the listening socket, so they are given
  // again. The client may have gone since the wait, hence the test below.
  TCPSocket client(accept4(mHandle, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
  if (client.isOpen())
    switchOn(client.mHandle, IPPROTO_TCP, TCP_NODELAY);
  return client;
}

bool TCPSocket::waitFor(bool isOutput, int milliseconds) const
{
  pollfd entry{mHandle, static_cast<short>(isOutput ? POLLOUT : POLLIN), 0}; // poll() passes over a closed one
  // An error or a hang-up counts as well, so true means that the next call will not have to wait,
  // not that it will succeed.
  return poll(&entry, 1, milliseconds) > 0;
}

/// A machine that is off gives none.
bool TCPSocket::waitForAnswer(const std::atomic<bool>& isAborted) const
{
  // At most ten slices of 100 ms, with a look at the flag before each.
  for (int idle = 0; idle < CONNECTION_TIMEOUT && !isAborted; idle += SLICE)
    if (waitFor(true, SLICE))
      return true;
  return false;
}

bool TCPSocket::isConnected() const
{
  int error = 0;
  socklen_t size = sizeof error;
  // Reading this error also clears it, so a second call would report success after a failed
  // attempt.
  return getsockopt(mHandle, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}

/// While nobody listens on a port of this machine, the system may lend that very port to who tries to connect to it.
bool TCPSocket::isItsOwnPeer() const
{
  sockaddr_in own{};
  sockaddr_in peer{};
  socklen_t size = sizeof own;
  getsockname(mHandle, reinterpret_cast<sockaddr*>(&own), &size);
  getpeername(mHandle, reinterpret_cast<sockaddr*>(&peer), &size);
  // Both sides are in network order, so they compare without conversion.
  return own.sin_port == peer.sin_port && own.sin_addr.s_addr == peer.sin_addr.s_addr;
}

size_t TCPSocket::receive(char* buffer, size_t size) const
{
  // Nothing there yet, a peer that has gone, an error and a closed socket all give 0, so the
  // result alone does not tell them apart.
  const ssize_t received = isOpen() ? recv(mHandle, buffer, size, 0) : 0;
  return received > 0 ? static_cast<size_t>(received) : 0;
}

bool TCPSocket::send(const std::string& bytes, const std::atomic<bool>& isAborted)
{
  size_t sent = 0;
  // One call may take just a part of the bytes, so the loop goes on from there. Only time without
  // room counts as idle: any room sets it back to 0, while eleven slices in a row without it close
  // the socket. Closing also keeps a peer from taking later bytes for the remainder of a broken
  // message.
  for (int idle = 0; isOpen() && sent < bytes.size();)
  {
    // Without the flag a peer that has gone would end the program.
    const ssize_t written = ::send(mHandle, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
    if (written > 0)
      sent += static_cast<size_t>(written);
    else if (errno != EAGAIN || isAborted || idle > CONNECTION_TIMEOUT)
      close();
    else
      idle = waitFor(true, SLICE) ? 0 : idle + SLICE;
  }
  return isOpen();
}

void TCPSocket::offer(const std::string& bytes) const
{
  // One attempt without waiting: if there is little room, a part or all of the bytes is lost, and
  // the socket stays open.
  if (isOpen())
    ::send(mHandle, bytes.data(), bytes.size(), MSG_NOSIGNAL);
}
}
