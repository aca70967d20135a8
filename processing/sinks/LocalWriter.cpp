/*
 * Keeps a map from port names to matrices for the whole process, and a step that copies its input
 * into it. Starting the step opens its port and fills it at once, and each computation then
 * replaces the matrix there. One lock guards the map, held only for looking up, swapping or
 * erasing entries, while pixels are copied outside it.
 */
#include "processing/sinks/LocalWriter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::sinks
{
namespace
{
/// The matrices are never written to, so that they can be copied without the lock.
struct Ports
{
  QReadWriteLock lock;
  std::map<std::string, cv::Mat> matrices;
};

Ports& ports()
{
  static auto* const ports = new Ports; // Threads that compute may outlast static objects.
  return *ports;
}

void validatePortName(const std::string& port)
{
  if (LocalWriter::getPortCount(port) > 0)
    LIRKA_THROW(aux::ValidationFailedException, "Port name already in use.");
  if (port.find_first_of(" \r\n") != std::string::npos)
    LIRKA_THROW(aux::ValidationFailedException, "Port names may not contain whitespace characters.");
}
}

void LocalWriter::setMatrix(const std::string& port, const cv::Mat& matrix)
{
  cv::Mat copy = matrix.clone();
  const QWriteLocker locker(&ports().lock);
  // After the swap, copy holds the previous matrix. It was declared before the locker, so it is
  // released only once the lock is free.
  cv::swap(ports().matrices[port], copy);
}

cv::Mat LocalWriter::getMatrix(const std::string& port)
{
  // Takes just a header under the lock. The pixels stay valid after that, since a writer swaps in
  // another matrix and leaves this one alone.
  cv::Mat matrix;
  {
    const QReadLocker locker(&ports().lock);
    if (const auto found = ports().matrices.find(port); found != ports().matrices.end())
      matrix = found->second;
  }
  return matrix.clone();
}

unsigned int LocalWriter::getPortCount(const std::string& port)
{
  const QReadLocker locker(&ports().lock);
  return ports().matrices.count(port);
}

LocalWriter::LocalWriter() : Step(true)
{
  mPort->setValidator(&validatePortName);
  declareInput("input")->setCheck(typecheck::DerivedFrom<aux::MatData>());
}

void LocalWriter::compute(const Arguments&)
{
  if (getPort().empty())
    return setState(STATE_FAULT, "Local port name is empty!");
  setMatrix(getPort(), getMatrixInput("input")->getData());
}

void LocalWriter::onStart()
{
  // Without an input the port is neither opened nor made constant.
  if (!getMatrixInput("input"))
    return;
  mPort->setConstant(true);
  changeData([this] { openPort(); });
}

/// Readers find the port even if they compute first.
void LocalWriter::openPort()
{
  if (getPort() != mOpenedPort)
  {
    // This lock must end with the block: setMatrix() below takes the same lock, which is not
    // recursive, and would wait forever.
    const QWriteLocker locker(&ports().lock);
    ports().matrices.erase(mOpenedPort);
  }
  mOpenedPort = getPort();
  const aux::ConstMatDataPtr input = getMatrixInput("input");
  if (!mOpenedPort.empty() && input)
    setMatrix(mOpenedPort, input->getData());
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<LocalWriter>(
  {"lirka.processing.sinks.LocalWriter", "Sinks", ":/steps/local_writer.svg",
   "Forwards a tensor to a 'LocalReader' step inside the same local lirka instance. See also the LocalReader step."});
}
}
