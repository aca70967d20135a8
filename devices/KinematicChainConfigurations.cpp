// The named postures of a kinematic chain.
#include "devices/KinematicChain.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/property_tree/json_parser.hpp>

namespace lirka::dev
{
namespace
{
constexpr auto ZEROS = "zeros";
constexpr auto SOURCE = "lirka::dev::KinematicChain::applyInitialConfiguration";

/// Exactly the value again when it is read.
std::string textOf(float value)
{
  // A new stream takes the global locale, which may write a decimal comma, so the classic one is
  // set before the value goes in. With the default six digits 0.1234567 would become 0.123457;
  // max_digits10 gives the nine that a float needs to survive the round trip.
  std::ostringstream text;
  text.imbue(std::locale::classic());
  text.precision(std::numeric_limits<float>::max_digits10);
  text << value;
  return text.str();
}
}

cv::Mat KinematicChain::zeros() const { return cv::Mat::zeros(getNumberOfJoints(), 1, CV_32F); }

// Restores the rule that there is at least one configuration and a current name. It replaces only
// an empty current name, by the first in alphabetical order; a name that is set but not registered
// stays. It takes the mutex itself, so callers must have released it.
void KinematicChain::checkInitialConfigurations()
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  if (mInitialConfigurations.empty())
    mInitialConfigurations[ZEROS] = zeros();
  if (mCurrentInitialConfiguration.empty())
    mCurrentInitialConfiguration = mInitialConfigurations.begin()->first;
}

// Matches angles to joints by index, counted from the root: with three joints, 0.5 and 1.0 become
// 0.5, 1.0 and 0. Surplus angles are cut off at the end, so the angle of a joint removed further
// in must be taken out by removeFromInitialConfigurations() first.
void KinematicChain::fitInitialConfigurations()
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  for (auto& [name, angles] : mInitialConfigurations)
  {
    cv::Mat fitting = zeros();
    for (int i = 0; i < std::min(angles.rows, fitting.rows); ++i)
      fitting.at<float>(i) = angles.at<float>(i);
    angles = fitting;
  }
}

/// The joints behind it would else get the angles of others.
void KinematicChain::removeFromInitialConfigurations(int joint)
{
  if (mIsReading)
    return;
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  // The entry is made even if no configuration has an angle for this joint, so that the list holds
  // every removal handled here, in order.
  std::map<std::string, float>& removed = mRemovedAngles.emplace_back(joint, std::map<std::string, float>()).second;
  for (auto& [name, angles] : mInitialConfigurations)
  {
    cv::Mat others;
    for (int i = 0; i < angles.rows; ++i)
      if (i != joint)
        others.push_back(angles.at<float>(i));
      else
        removed[name] = angles.at<float>(i);
    angles = others;
  }
}

void KinematicChain::returnAnglesOfRemovedJoints()
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  // Goes backwards because each index counts the joints that were left at that removal. If b and
  // then c are taken from a, b, c, d, both are noted with index 1; putting c back first gives a,
  // c, d, and then b gives a, b, c, d.
  for (; !mRemovedAngles.empty(); mRemovedAngles.pop_back())
    for (auto& [name, angles] : mInitialConfigurations)
    {
      std::vector<float> all(angles.begin<float>(), angles.end<float>());
      const size_t place = std::min<size_t>(mRemovedAngles.back().first, all.size());
      // A configuration that has no angle noted for this removal, such as one added later, gets 0
      // here.
      all.insert(all.begin() + static_cast<std::ptrdiff_t>(place), mRemovedAngles.back().second[name]);
      // The matrix made from the vector only points to the vector's memory, which is gone after
      // this round; the clone owns its data.
      angles = cv::Mat(all).clone();
    }
}

void KinematicChain::addInitialConfiguration(const std::string& name, const cv::Mat& angles)
{
  setInitialConfigurations({{name, angles}});
}

void KinematicChain::setInitialConfigurations(const std::map<std::string, cv::Mat>& configurations)
{
  {
    const std::lock_guard<std::mutex> guard(mConfigurationMutex);
    // Converts to float, as all readers use at<float>, and clones so that the caller's matrix is
    // not shared. The number of angles is not checked until the configuration is applied.
    for (const auto& [name, angles] : configurations)
      mInitialConfigurations[name] = cv::Mat(cv::Mat_<float>(angles)).clone();
  }
  checkInitialConfigurations();
}

void KinematicChain::deleteInitialConfiguration(const std::string& name)
{
  {
    const std::lock_guard<std::mutex> guard(mConfigurationMutex);
    if (mInitialConfigurations.erase(name) == 0)
      LIRKA_THROW(InitialConfigurationNotFoundException,
                  "You are deleting the initial configuration " + name + " which doesn't exist.");
    // The empty name lets checkInitialConfigurations() choose another. If the last configuration
    // was deleted, that call also puts "zeros" back.
    if (mCurrentInitialConfiguration == name)
      mCurrentInitialConfiguration.clear();
  }
  checkInitialConfigurations();
}

bool KinematicChain::hasInitialConfiguration(const std::string& name) const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  return mInitialConfigurations.count(name) > 0;
}

cv::Mat KinematicChain::getInitialConfiguration(const std::string& name) const
{
  // The result shares its data with the stored matrix. The functions here replace stored matrices
  // instead of writing into them, so one handed out earlier keeps its values.
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  const auto configuration = mInitialConfigurations.find(name);
  if (configuration == mInitialConfigurations.end())
    LIRKA_THROW(aux::InvalidNameException, "You requested initial configuration " + name
                                             + " which is not registered. Use addInitialConfiguration().");
  return configuration->second;
}

std::vector<std::string> KinematicChain::getInitialConfigurationNames() const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  std::vector<std::string> names;
  for (const auto& configuration : mInitialConfigurations)
    names.push_back(configuration.first);
  return names;
}

// The current one

bool KinematicChain::setCurrentInitialConfiguration(const std::string& name)
{
  // Until a configuration of this name is registered, the getters for the current configuration
  // and its index throw.
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  mCurrentInitialConfiguration = name;
  return true;
}

std::string KinematicChain::getCurrentInitialConfigurationName() const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  return mCurrentInitialConfiguration;
}

cv::Mat KinematicChain::getCurrentInitialConfiguration() const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  const auto current = mInitialConfigurations.find(mCurrentInitialConfiguration);
  if (current == mInitialConfigurations.end())
    LIRKA_THROW(aux::InvalidNameException,
                "You requested the current initial configuration, but none is set. Use addInitialConfiguration().");
  return current->second;
}

// The index counts in alphabetical order, like getInitialConfigurationNames(). Adding "arm" to
// "bend" and "home" moves "home" from 1 to 2.
unsigned int KinematicChain::getCurrentInitialConfigurationIndex() const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  const auto current = mInitialConfigurations.find(mCurrentInitialConfiguration);
  if (current == mInitialConfigurations.end())
    LIRKA_THROW(aux::InvalidNameException, "Current initial configuration index is not a valid initial configuration");
  return std::distance(mInitialConfigurations.begin(), current);
}

void KinematicChain::applyInitialConfiguration(const std::string& name)
{
  const auto warn = [&](const std::string& before, const std::string& after) {
    aux::Singleton<aux::Log>::getInstance()->warning(
      before + " an initial configuration \"" + name + "\" for \"" + getName() + "\", but the " + after, SOURCE);
  };
  // Throws for an unknown name before anything has changed. A wrong number of angles only gives a
  // warning, and the current configuration and the command stay as they were.
  const cv::Mat angles = getInitialConfiguration(name);
  if (angles.rows != static_cast<int>(getNumberOfJoints()))
    return warn("Tried to apply", "specified number of angles was not correct.");
  setCurrentInitialConfiguration(name);
  clearUserSideCommand(); // The chain would go back when it has arrived.
  applyInitialConfigurationController(angles);
  if (!isCommunicating())
    warn("Applied", "component is not communicating.");
}

// Files

void KinematicChain::readInitialConfigurations()
{
  // Comes first so that there is a posture without a file too. If no current name was set, this
  // makes "zeros" current, and it stays so whatever the file adds.
  addInitialConfiguration(ZEROS, zeros());
  aux::ConfigurationNode file;
  try
  {
    aux::readJsonFile(aux::Path::globalCofigurationBaseDirectory()
                        + aux::Path("initial_configurations_" + copyOfName() + ".json"),
                      file);
  }
  catch (const boost::property_tree::json_parser_error&) // Most chains have none.
  {
    return;
  }
  readInitialConfigurations(file);
}

void KinematicChain::readInitialConfigurations(const aux::ConfigurationNode& node)
{
  for (const auto& [name, angles] : node)
  {
    cv::Mat configuration = zeros();
    // Angles are stored under their joint's index as text. A missing one becomes 0, and those
    // beyond the last joint are ignored.
    for (int i = 0; i < configuration.rows; ++i)
      configuration.at<float>(i) = angles.get(std::to_string(i), 0.f);
    addInitialConfiguration(name, configuration);
  }
}

void KinematicChain::writeInitialConfigurations(aux::ConfigurationNode& node) const
{
  const std::lock_guard<std::mutex> guard(mConfigurationMutex);
  for (const auto& [name, angles] : mInitialConfigurations)
  {
    aux::ConfigurationNode configuration;
    // push_back takes the key literally, whereas a path would be split at a dot in a
    // configuration's name. It appends, so the caller should pass a node without these names.
    for (int i = 0; i < angles.rows; ++i)
      configuration.push_back({std::to_string(i), aux::ConfigurationNode(textOf(angles.at<float>(i)))});
    node.push_back({name, configuration});
  }
}
}
