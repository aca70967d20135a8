#pragma once

#include "auxiliaries/UnitParameterTemplate.h"
#include "devices/Channel.h"

#include <QObject>
#include <atomic>
#include <memory>
#include <mutex>
#include <set>

namespace lirka::dev
{
/// A serial line to a device that answers each command. A delimiter ends commands and answers alike. The line stays
/// open while its device is gone, and finds it again as soon as that is back.
class SerialChannel : public QObject, public Channel
{
  Q_OBJECT

public:
  // clang-format off
  class BoostException : public aux::ExceptionBase {};
  class WriteException : public aux::ExceptionBase {};
  // clang-format on

  SerialChannel();
  ~SerialChannel() override;

  bool isOpen() const override { return mIsOpen; }
  /// Reopens an open port. A port that cannot be opened, or is in use, is logged and leaves the channel closed.
  void openHook() override;
  void closeHook() override;

  /// Sends a command and returns the answer to it. Whatever came before, such as a late answer to an earlier command,
  /// is dropped. Components that share the channel use nothing else. Those that know how the answer begins get it also
  /// from a device that sends other lines in between, such as "battery low".
  std::string writeAndReadLocked(const std::string& command, const std::string& beginning = "");
  // The halves of an exchange, for one thread at a time. Answers that were not read yet come first.
  void write(std::string command);
  /// Throws TimeoutException or SerialCommunicationException.
  std::string read() { return read(getTimeout()); }

  /// Takes "\r" and "\n" written out. The parameter keeps its text, and counts again once it changes.
  void setCommandDelimiter(const std::string& escaped);
  /// The text of the parameter.
  const std::string& getCommandDelimiter() const { return mEscapedCommandDelimiter->getValue(); }
  const std::string& getDevicePath() const { return mDevicePath->getValue(); }
  unsigned int getBaudRate() const { return mBaudRate->getValue(); }
  unit::Time getTimeout() const { return mTimeout->getValue(); }

private Q_SLOTS:
  void updateCommandDelimiter();

private:
  struct Port;

  void setParametersConstant(bool isConstant);
  std::string copyOfDelimiter() const;
  void discardReceived();
  std::string read(const unit::Time& timeout);
  std::string readLast(std::string answer);
  bool belongsToEarlierCommand(const std::string& answer, const std::string& beginning);

  const std::unique_ptr<Port> mPort;
  std::atomic<bool> mIsOpen{false};
  std::mutex mExchangeMutex; // also held while the port is opened or closed
  unsigned int mUnanswered = 0; // by exchanges since the last answer; guarded by that mutex
  std::set<std::string> mMissing; // how answers begin that other lines came in place of; guarded by it as well
  mutable std::mutex mDelimiterMutex;
  std::string mDelimiter;

  const boost::intrusive_ptr<aux::StringParameter> mDevicePath;
  const boost::intrusive_ptr<aux::StringParameter> mEscapedCommandDelimiter;
  const boost::intrusive_ptr<aux::UIntParameter> mBaudRate;
  const boost::intrusive_ptr<aux::TimeParameter> mTimeout;
};
}
