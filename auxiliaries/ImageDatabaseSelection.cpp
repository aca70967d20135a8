/*
 * Turns command line options into the sets of images for training and testing.
 * addCommandLineOptions has to define the options before the other methods ask for them.
 * getTrainingImages and getTestImages first select by tag, by class or by difference, then apply
 * the same restriction, which removes images of unwanted classes from the set in place. Two
 * further methods turn a set into a vector, ordered by class or shuffled.
 */
#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/ImageDatabase.h"

#include <algorithm>
#include <boost/lexical_cast.hpp>
#include <cstdlib>
#include <ctime>
#include <random>

namespace lirka::aux
{
namespace
{
// The words listed here are those that selectImages accepts, so both must change together.
const char* const RESTRICTION_HELP =
  "An instruction on how to restrict the sample selection. Possible instructions are: \n"
  "  \"unrestricted\": no restrictions,\n"
  "  \"first N\": selects only samples belonging to one of the first N classes.\n"
  "  \"random N [seed M]\": selects a random subset of N classes from the database. The optional seed is used to "
  "initialize the RNG.\n"
  "  \"any_of 'class A' 'class B' ... 'class N'\": only images that contain any of the specified class(es) are used.";

std::vector<std::string> quotedNames(const std::string& text)
{
  std::vector<std::string> parts;
  split(text, "'", parts);
  std::vector<std::string> names;
  // "'cat' 'big dog'" splits into "", "cat", " ", "big dog" and "", so the names have the odd
  // indices.
  for (size_t i = 1; i + 1 < parts.size(); i += 2) // What lies between names, or is never closed, is no name.
    names.push_back(parts[i]);
  return names;
}

std::optional<unsigned int> lastSeedIn(const std::vector<std::string>& argument_strs)
{
  std::optional<unsigned int> seed;
  // Starts at 1, since the first argument is the number of classes. "3 seed 7" gives 7; of several
  // seeds the last one counts, and other words are ignored.
  for (size_t part = 1; part < argument_strs.size(); ++part)
  {
    if (argument_strs[part] != "seed")
      continue;
    LIRKA_ASSERT(argument_strs.size() > part + 1);
    seed = boost::lexical_cast<unsigned int>(argument_strs[++part]);
  }
  return seed;
}
}

// With the defaults, images tagged "train" are for training, all others for testing, and no class
// is left out. The methods below ask for the options by the same strings, so a renamed option has
// to change there too.
void ImageDatabase::addCommandLineOptions(CommandLineParser& parser)
{
  const std::string settings = "image database settings";
  parser.defineValue("database-path", "Base path for the image database to read.", 0, settings);
  parser.defineEnum("database-type", "Type of image database to read.", Type::typePtr(), Type::ScanFolder, 0, settings);
  const std::string selection = "sample selection";
  parser.defineValue("sample-training-selection-mode", "Which mode to use for selecting training samples.", "by_tag", 0,
                     selection);
  parser.defineValue("sample-training-tags", "Tag combination to use for selecting the training samples.", "train", 0,
                     selection);
  parser.defineValue("sample-testing-selection-mode",
                     "Which mode to use for selecting testing samples. Possible values: not_in_training_set, by_tag, "
                     "by_class, all",
                     "not_in_training_set", 0, selection);
  parser.defineValue("sample-testing-tags", "Tag combination to use for selecting the testing samples.", "test", 0,
                     selection);
  parser.defineValue("sample-testing-classes",
                     "A class name or list of class names used for testing. If blank, all classes are used. Format: "
                     "\"class 1, class 2, ..., class N\"",
                     "", 0, selection);
  parser.defineValue("restrict-sample-selection", RESTRICTION_HELP, "unrestricted", 0, selection);
}

void ImageDatabase::readDatabase(const CommandLineParser& parser)
{
  readDatabase(parser.getValue<std::string>("database-path"), parser.getValue<Enum>("database-type").name());
}

ImageDatabase::Images ImageDatabase::getTrainingImages(const CommandLineParser& parser) const
{
  if (parser.getValue<std::string>("sample-training-selection-mode") != "by_tag")
    LIRKA_ASSERT(false && "Unknown sample selection mode.");
  Images images = getImagesByTagStr(parser.getValue<std::string>("sample-training-tags"));
  selectImages(images, parser);
  return images;
}

ImageDatabase::Images ImageDatabase::getTestImages(const CommandLineParser& parser) const
{
  const std::string mode = parser.getValue<std::string>("sample-testing-selection-mode");
  Images images;
  if (mode == "not_in_training_set")
  {
    images = getImages();
    // These are already restricted, so training images of the classes left out stay in the set for
    // now; the restriction at the end removes them.
    for (const ImagePtr& image : getTrainingImages(parser))
      images.erase(image);
  }
  else if (mode == "by_tag")
    images = getImagesByTagStr(parser.getValue<std::string>("sample-testing-tags"));
  else if (mode == "by_class")
    images = getImagesWithClasses(parser.getValue<std::string>("sample-testing-classes"));
  else if (mode == "all")
    images = getImages();
  else
    LIRKA_ASSERT(false && "Unknown sample selection mode.");
  selectImages(images, parser);
  return images;
}

ImageDatabase::Images ImageDatabase::getImagesWithClasses(const std::string& names) const
{
  std::vector<std::string> pieces, classes;
  split(names, ",", pieces);
  // Blank pieces are skipped, so "cat, dog," gives just "cat" and "dog".
  for (const std::string& piece : pieces)
    if (piece.find_first_not_of(" \t\r\n") != std::string::npos)
      classes.push_back(trim(piece));
  Images images = getImages();
  // An empty list must not get to selectImagesByClasses, which would then remove every image
  // instead of keeping all.
  if (!classes.empty())
    selectImagesByClasses(images, classes);
  return images;
}

// Restrictions

void ImageDatabase::selectImages(Images& images, const CommandLineParser& parser) const
{
  const std::string instruction = parser.getValue<std::string>("restrict-sample-selection");
  std::string word, arguments;
  // "random 3 seed 7" becomes the word "random" and the arguments "3 seed 7".
  splitFirst(instruction, " ", word, arguments);
  if (word == "unrestricted")
    return;
  // Checked before the arguments, so that a misspelt instruction is reported with its text even if
  // nothing follows it.
  if (word != "first" && word != "random" && word != "any_of")
    LIRKA_THROW(UnknownNameException,
                "Instruction \"" + word + "\" is not known; instruction string: \"" + instruction + "\"");
  LIRKA_ASSERT(!arguments.empty());
  if (word == "first")
    return selectImagesFromFirstNClasses(images, boost::lexical_cast<unsigned int>(arguments));
  if (word == "any_of")
    return selectImagesByClasses(images, quotedNames(arguments));

  // Only "random" is left at this point.
  std::vector<std::string> argument_strs;
  split(arguments, " ", argument_strs);
  selectImagesFromNRandomClasses(images, boost::lexical_cast<unsigned int>(argument_strs[0]),
                                 lastSeedIn(argument_strs));
}

void ImageDatabase::selectImagesByClasses(Images& images, const std::vector<std::string>& names) const
{
  std::set<unsigned int> ids;
  for (const std::string& name : names)
    ids.insert(getClass(name));
  selectImagesWithClassesInSet(images, ids);
}

// Counts classes, in the order of mClassNames, not images. A number above the count of classes
// selects all of them; 0 removes every image.
void ImageDatabase::selectImagesFromFirstNClasses(Images& images, unsigned int numberOfClasses) const
{
  std::set<unsigned int> ids;
  for (const auto& entry : mClassNames)
    if (ids.size() < numberOfClasses)
      ids.insert(entry.first);
  selectImagesWithClassesInSet(images, ids);
}

void ImageDatabase::selectImagesFromNRandomClasses(Images& images, unsigned int numberOfClasses,
                                                   std::optional<unsigned int> seed) const
{
  // The set is sorted, so the shuffle starts from the same order each time, and a given seed draws
  // the same classes for training and for testing.
  const std::set<unsigned int> ids = listIds();
  std::vector<unsigned int> class_ids(ids.begin(), ids.end());
  // Strictly fewer: of 10 classes, at most 9 can be drawn.
  LIRKA_ASSERT(numberOfClasses < class_ids.size());
  std::mt19937 generator(seed.value_or(static_cast<unsigned int>(std::time(nullptr))));
  std::shuffle(class_ids.begin(), class_ids.end(), generator);
  selectImagesWithClassesInSet(images, {class_ids.begin(), class_ids.begin() + numberOfClasses});
}

void ImageDatabase::selectImagesWithClassesInSet(Images& images, const std::set<unsigned int>& ids)
{
  // Erasing invalidates the iterator, so the next one comes from erase itself and the loop header
  // has no step.
  for (auto image = images.begin(); image != images.end();)
    image = ids.count((*image)->getClassId()) ? std::next(image) : images.erase(image);
}

// Order of presentation

std::vector<ImageDatabase::ImagePtr> ImageDatabase::orderTrainingImagesByClassId(const Images& images)
{
  std::vector<ImagePtr> ordered(images.begin(), images.end());
  // Stable, so images of one class keep the order they have in the set.
  std::stable_sort(ordered.begin(), ordered.end(), [](const ImagePtr& first, const ImagePtr& second) {
    return first->getClassId() < second->getClassId();
  });
  return ordered;
}

std::vector<ImageDatabase::ImagePtr> ImageDatabase::shuffle(const Images& images)
{
  // Draws from std::rand, so the order depends on the state that std::srand sets for the whole
  // process, and other calls of std::rand change it. std::shuffle relies on min and max to give
  // the range of the results.
  struct ProcessWideGenerator
  {
    using result_type = unsigned int;
    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return RAND_MAX; }
    result_type operator()() const { return std::rand(); }
  };
  std::vector<ImagePtr> shuffled(images.begin(), images.end());
  std::shuffle(shuffled.begin(), shuffled.end(), ProcessWideGenerator());
  return shuffled;
}
}
