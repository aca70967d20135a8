// Writing and reading whole configurations should grow linearly with the number of objects, and take at most three
// times what the bare JSON writer and parser take for the same text.
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/VectorParameter.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <boost/make_shared.hpp>
#include <boost/property_tree/json_parser.hpp>

using namespace lirka::aux;

namespace
{
// Each parameter is given the step as its owner, so no pointers to them are kept here.
struct Step : NamedConfigurable
{
  Step()
  {
    new DoubleParameter(this, "gain factor", 0.1);
    new BoolParameter(this, "is looped", true);
    new UIntVectorParameter(this, "sizes", 2, 50);
    setName("step");
  }
};

/// Groups of ten steps, in groups of ten groups and so on.
void addSteps(Configurable& owner, int count)
{
  for (int i = 0; i < 10 && i < count; ++i)
  {
    const auto step = boost::make_shared<Step>();
    // Shares out what remains after these ten steps. For 110, each gets (110 - 10) / 10 = 10 below
    // it, which makes 10 + 10 * 10 = 110. Those get (10 - 10) / 10 = 0, which ends the recursion.
    addSteps(*step, (count - 10) / 10);
    owner.addConfigurableChild("step " + std::to_string(i), step);
  }
}

// Prepares the objects and a file with their configuration, so that the reading benchmarks have
// something to read at once.
struct Architecture
{
  explicit Architecture(const benchmark::State& state)
  {
    addSteps(*root, state.range(0));
    root->writeJson(file);
  }
  const boost::shared_ptr<Step> root{new Step};
  // Must be declared before the file, whose path is made from it. The directory goes away together
  // with this object.
  const QTemporaryDir directory;
  const Path file{directory.path().toStdString() + "/architecture.json"};
};

void writeArchitecture(benchmark::State& state)
{
  const Architecture architecture(state);
  for (auto _ : state)
    architecture.root->writeJson(architecture.file);
  state.SetComplexityN(state.range(0));
}

void writeBareTree(benchmark::State& state)
{
  const Architecture architecture(state);
  ConfigurationNode tree;
  // The tree is filled before the loop, so the time is that of the JSON writer alone.
  architecture.root->writeConfiguration(tree);
  for (auto _ : state)
    boost::property_tree::write_json(architecture.file.toString(), tree);
  state.SetComplexityN(state.range(0));
}

void readArchitecture(benchmark::State& state)
{
  const Architecture architecture(state);
  // Reads into the objects that wrote the file, so the names in it match what is there.
  for (auto _ : state)
    architecture.root->readJson(architecture.file);
  state.SetComplexityN(state.range(0));
}

void readBareTree(benchmark::State& state)
{
  const Architecture architecture(state);
  for (auto _ : state)
  {
    // A new tree for each pass, whose construction and destruction count as well.
    ConfigurationNode tree;
    boost::property_tree::read_json(architecture.file.toString(), tree);
  }
  state.SetComplexityN(state.range(0));
}
}

// These sizes fill the levels of ten exactly: 10 + 100, then 1000 and 10000 more. The fit is fixed
// to linear growth, so its error shows any departure from that.
#define LIRKA_SIZES Arg(110)->Arg(1110)->Arg(11110)->Complexity(benchmark::oN)->Unit(benchmark::kMillisecond)
BENCHMARK(writeArchitecture)->LIRKA_SIZES;
BENCHMARK(writeBareTree)->LIRKA_SIZES;
BENCHMARK(readArchitecture)->LIRKA_SIZES;
BENCHMARK(readBareTree)->LIRKA_SIZES;
BENCHMARK_MAIN();
