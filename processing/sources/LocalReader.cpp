/*
 * Fetches, each time it computes, the matrix that is held under a port name shared with
 * LocalWriter. An empty name or a port that nobody has opened puts the step into a fault, and the
 * output keeps its last matrix.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/sinks/LocalWriter.h"

namespace lirka::proc::sources
{
/// Shows the matrix that a LocalWriter of the same process gave to the port last.
class LocalReader : public Step
{
public:
  LocalReader() : Step(true)
  {
    const std::string announce = "emit output properties changed signal";
    registerFunction(
      announce, [this] { emitOutputPropertiesChangedSignal("output"); }, false);
  }

private:
  void compute(const Arguments&) override
  {
    const std::string& port = mPort->getValue();
    if (port.empty())
      return setState(STATE_FAULT, "Local port name is empty!");
    // Comes before getMatrix(), so that a matrix is asked for only where the port is known.
    if (sinks::LocalWriter::getPortCount(port) == 0)
      return setState(STATE_FAULT, "Local port does not exist!");
    mOutput->setData(sinks::LocalWriter::getMatrix(port));
  }

  // The port can't be changed while the step runs; onStop() releases it again.
  void onStart() override { mPort->setConstant(true); }
  void onStop() override { mPort->setConstant(false); }

  const aux::MatDataPtr mOutput = declareMatrixOutput("output");
  const boost::intrusive_ptr<aux::StringParameter> mPort = new aux::StringParameter(this, "port", "default local port");
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<LocalReader>({"lirka.processing.sources.LocalReader", "Sources", ":/steps/local_reader.svg",
                               "Reads a tensor that was sent from a 'LocalWriter' inside the same local lirka "
                               "instance. See also the LocalWriter step."});
}
}
