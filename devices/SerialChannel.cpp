#define BOOST_ASIO_DISABLE_FENCED_BLOCK // One thread at a time uses a channel, and the thread sanitizer knows no
                                        // fences.
#include "devices/SerialChannel.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"
#include "devices/exceptions.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/serial_port.hpp>
#include <boost/asio/streambuf.hpp>
#include <boost/asio/write.hpp>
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

  asio::io_context service;
  asio::serial_port line{service};
  asio::streambuf received;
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
  error_code error;
  mPort->line.open(getDevicePath(), error);
  if (error)
    logError("Error opening serial port: " + error.message(), SOURCE);
  mPort->line.set_option(asio::serial_port::baud_rate(getBaudRate()), error);
  if (error)
    logError("Error setting baud rate: " + error.message(), SOURCE);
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

std::string SerialChannel::writeAndReadLocked(const std::string& command)
{
  const std::lock_guard<std::mutex> guard(mExchangeMutex);
  discardReceived();
  write(command);
  return read();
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
  error_code error =
    mPort->run(getTimeout(), [&](const auto& end) { asio::async_write(mPort->line, asio::buffer(command), end); })
      .error;
  if (error == asio::error::operation_aborted)
  {
    // A device that stopped listening must not obey old commands when it listens again.
    tcflush(mPort->line.native_handle(), TCOFLUSH);
    error = asio::error::timed_out;
  }
  if (error)
    LIRKA_THROW(WriteException, "Error during writing. Error is: " + error.message());
}

std::string SerialChannel::read()
try
{
  const std::string delimiter = copyOfDelimiter();
  const Outcome outcome = mPort->run(
    getTimeout(), [&](const auto& end) { asio::async_read_until(mPort->line, mPort->received, delimiter, end); });
  if (outcome.error == asio::error::operation_aborted)
    LIRKA_THROW(TimeoutException, "Timeout expired on receiving data on the serial channel.");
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
