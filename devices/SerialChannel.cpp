#define BOOST_ASIO_DISABLE_FENCED_BLOCK // One thread at a time uses a channel, and the thread sanitizer knows no
                                        // fences.
#include "devices/SerialChannel.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"
#include "devices/exceptions.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/serial_port.hpp>
#include <boost/asio/streambuf.hpp>
#include <boost/asio/write.hpp>
#include <fcntl.h>
#include <sys/file.h>
#include <termios.h>

namespace asio = boost::asio;
using boost::system::error_code;

namespace lirka::dev
{
namespace
{
struct Outcome
{
  error_code error;
  std::size_t length = 0;
};

void logError(const std::string& message, const char* source)
{
  aux::Singleton<aux::Log>::getInstance()->error(message, source, "Serial channel error");
}
}

struct SerialChannel::Port
{
  error_code open(const std::string& path)
  {
    error_code error;
    line.open(path, error);
    if (error)
      return error;
    fcntl(line.native_handle(), F_SETFD, FD_CLOEXEC); // Programs that this one starts must not keep it.
    if (flock(line.native_handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
      return error;
    line.close(error); // Whoever has it would lose answers to this channel.
    return boost::system::errc::make_error_code(boost::system::errc::device_or_resource_busy);
  }

  error_code setBaudRate(unsigned int rate)
  {
    error_code error;
    line.set_option(asio::serial_port::baud_rate(rate), error);
    return error;
  }

  /// Looks now and then whether the device is back. A port that it has left stays dead, and gives it another name for
  /// as long as it is open.
  void find(const std::string& path, unsigned int baudRate)
  {
    constexpr auto PAUSE = std::chrono::milliseconds(500);
    const auto now = std::chrono::steady_clock::now();
    if (now < nextSearch)
      return;
    nextSearch = now + PAUSE;
    error_code ignored;
    line.close(ignored);
    loss = open(path);
    if (!loss)
      setBaudRate(baudRate);
  }

  /// Starts an operation of the line and waits for its end. One that takes longer is cancelled, which is its error
  /// then.
  template<class Start> Outcome run(const unit::Time& timeout, const Start& start)
  {
    Outcome outcome;
    service.restart();
    start([&outcome](const error_code& error, std::size_t length) { outcome = {error, length}; });
    service.run_for(
      std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::duration<double>(timeout.value())));
    service.poll(); // What came in time counts, even if this thread had to wait for the processor.
    if (!service.stopped())
    {
      line.cancel();
      service.run();
    }
    return outcome;
  }

  error_code send(const std::string& text, const unit::Time& timeout)
  {
    if (loss)
      return loss;
    loss = run(timeout, [&](const auto& end) { asio::async_write(line, asio::buffer(text), end); }).error;
    if (loss != asio::error::operation_aborted)
      return loss;
    loss.clear();
    tcflush(line.native_handle(), TCOFLUSH); // It must not obey old commands when it listens again.
    return asio::error::timed_out;
  }

  asio::io_context service;
  asio::serial_port line{service};
  asio::streambuf received;
  error_code loss; // why the device cannot be reached any more
  std::chrono::steady_clock::time_point nextSearch;
};

SerialChannel::SerialChannel()
  : mPort(new Port),
    mDevicePath(new aux::StringParameter(this, "device path", "/dev/rfcomm0")),
    mEscapedCommandDelimiter(new aux::StringParameter(this, "escaped command delimiter", "\\r\\n")),
    mBaudRate(new aux::UIntParameter(this, "baud rate", 115200, 0, 8000000)),
    mTimeout(new aux::TimeParameter(this, "time out", unit::Time::from_value(0.25), unit::Time::from_value(0),
                                    unit::Time::from_value(1000)))
{
  connect(mEscapedCommandDelimiter.get(), &aux::Parameter::valueChanged, this, &SerialChannel::updateCommandDelimiter,
          Qt::DirectConnection);
  updateCommandDelimiter();
}

SerialChannel::~SerialChannel()
{
  try
  {
    if (isOpen())
      close();
  }
  catch (const std::exception& error)
  {
    logError(std::string("Error closing serial port: ") + error.what(), "lirka::dev::SerialChannel::~SerialChannel()");
  }
}

void SerialChannel::setCommandDelimiter(const std::string& escaped)
{
  std::string delimiter = boost::replace_all_copy(escaped, "\\r", "\r");
  boost::replace_all(delimiter, "\\n", "\n");
  const std::lock_guard<std::mutex> guard(mDelimiterMutex);
  mDelimiter.swap(delimiter);
}

void SerialChannel::updateCommandDelimiter() { setCommandDelimiter(aux::lockedValue(mEscapedCommandDelimiter)); }

std::string SerialChannel::copyOfDelimiter() const
{
  const std::lock_guard<std::mutex> guard(mDelimiterMutex);
  return mDelimiter;
}

void SerialChannel::setParametersConstant(bool isConstant)
{
  mDevicePath->setConstant(isConstant);
  mEscapedCommandDelimiter->setConstant(isConstant);
  mBaudRate->setConstant(isConstant);
  mTimeout->setConstant(isConstant);
}

void SerialChannel::openHook()
{
  constexpr auto SOURCE = "lirka::dev::SerialChannel::openHook()";
  if (isOpen())
    close();
  const std::lock_guard<std::mutex> guard(mExchangeMutex);
  setParametersConstant(true);
  if (const error_code error = mPort->open(getDevicePath()))
    logError("Error opening serial port: " + error.message(), SOURCE);
  if (const error_code error = mPort->setBaudRate(getBaudRate()))
    logError("Error setting baud rate: " + error.message(), SOURCE);
  mPort->loss.clear();
  mIsOpen = mPort->line.is_open();
  if (!mIsOpen)
    logError("Port " + getDevicePath() + " not opened.", SOURCE);
}

void SerialChannel::closeHook()
{
  const std::lock_guard<std::mutex> guard(mExchangeMutex);
  if (mIsOpen.exchange(false))
    mPort->line.close();
  setParametersConstant(false); // also after it did not open
}

std::string SerialChannel::writeAndReadLocked(const std::string& command, const std::string& beginning)
{
  const std::lock_guard<std::mutex> guard(mExchangeMutex);
  discardReceived();
  write(command);
  std::string answer;
  do
  {
    ++mUnanswered;
    answer = readLast(read());
  } while (belongsToEarlierCommand(answer, beginning));
  return answer;
}

/// A line that came in place of an answer leaves this one to the next command, and so on for as long as one follows the
/// other at once.
bool SerialChannel::belongsToEarlierCommand(const std::string& answer, const std::string& beginning)
{
  const auto beginsWith = [&](const std::string& text) { return boost::starts_with(answer, text); };
  if (beginsWith(beginning))
  {
    mMissing.clear();
    return false;
  }
  const auto late = std::find_if(mMissing.begin(), mMissing.end(), beginsWith);
  if (late == mMissing.end())
  {
    mMissing.insert(beginning);
    return false;
  }
  mMissing.erase(late); // It comes once. What comes again and again must not keep the line for ever.
  return true;
}

/// A device that comes back first answers all that it was asked meanwhile, and would lag behind from then on.
std::string SerialChannel::readLast(std::string answer)
{
  const unit::Time pause = unit::Time::from_value(0.1);
  try
  {
    while (--mUnanswered > 0)
      answer = read(pause);
  }
  catch (const TimeoutException&) // The others are lost.
  {
    mUnanswered = 0;
  }
  return answer;
}

void SerialChannel::discardReceived()
{
  mPort->received.consume(mPort->received.size());
  if (mIsOpen)
    tcflush(mPort->line.native_handle(), TCIFLUSH);
}

void SerialChannel::write(std::string command)
{
  LIRKA_ASSERT(this->isOpen());
  command += copyOfDelimiter();
  if (mPort->loss)
    mPort->find(getDevicePath(), getBaudRate());
  noteQuestion();
  if (const error_code error = mPort->send(command, getTimeout()))
    LIRKA_THROW(WriteException, "Error during writing. Error is: " + error.message());
}

std::string SerialChannel::read(const unit::Time& timeout)
try
{
  const std::string delimiter = copyOfDelimiter();
  const Outcome outcome =
    mPort->run(timeout, [&](const auto& end) { asio::async_read_until(mPort->line, mPort->received, delimiter, end); });
  if (outcome.error == asio::error::operation_aborted)
    LIRKA_THROW(TimeoutException, "Timeout expired on receiving data on the serial channel.");
  mPort->loss = outcome.error;
  if (outcome.error)
    LIRKA_THROW(SerialCommunicationException,
                "Boost system error while receiving data on the serial channel. Error code: "
                  + std::string(outcome.error.category().name()) + ":" + std::to_string(outcome.error.value()));
  const auto begin = asio::buffers_begin(mPort->received.data());
  const std::string answer(begin, begin + (outcome.length - delimiter.size()));
  mPort->received.consume(outcome.length);
  return answer;
}
catch (const boost::system::system_error& error)
{
  LIRKA_THROW(BoostException, std::string("A boost exception occurred: ") + error.what());
}
}

#include "moc_SerialChannel.cpp"
