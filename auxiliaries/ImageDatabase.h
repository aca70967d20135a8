#pragma once

#include "auxiliaries/Enum.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"

#include <iosfwd>
#include <map>
#include <opencv2/core.hpp>
#include <optional>
#include <set>

namespace lirka::aux
{
class CommandLineParser;

/// The samples of a labelled image collection, for learning experiments: each has tags, a class and annotations.
/// Copies share the samples. For one thread; pictures are loaded when they are first needed.
class ImageDatabase
{
public:
  /// The layouts of collections that can be read.
  class Type : public EnumType<Type>
  {
  public:
    static constexpr unsigned int ScanFolder = 0;
    static constexpr unsigned int ETH80CroppedClose = 1;
    static constexpr unsigned int COIL100 = 2;

    static std::string prefix() { return "lirka::aux::ImageDatabase::Type::"; }
    static void construct(EnumBase& table);
  };

  struct Annotation
  {
    virtual ~Annotation() = default;
  };
  using AnnotationPtr = boost::shared_ptr<Annotation>;

  struct ClassIdAnnotation : Annotation
  {
    unsigned int mClassId = 0;
  };

  struct ObjectPoseAnnotation : Annotation
  {
    double mX = 0; // pixels from the centre of the picture
    double mY = 0;
    bool mHasPosition = false;
    double mOrientation = 0; // degrees
    bool mHasOrientation = false;
    double mScaleFactor = 1;
    bool mHasScaleFactor = false;
  };
  using ObjectPoseAnnotationPtr = boost::shared_ptr<ObjectPoseAnnotation>;

  /// Annotations that change over the frames of a video. An empty one says that the object is absent from there on.
  class FrameAnnotation : public Annotation
  {
  public:
    void setAnnotationAtFrame(int frame, AnnotationPtr annotation) { mFrames[frame] = annotation; }
    /// Poses between two frames are interpolated; the last one holds for all later frames.
    AnnotationPtr getAnnotationAtFrame(int frame) const;
    /// Throws NotFoundException when there is none, or one of another kind.
    template<class T> boost::shared_ptr<T> getAnnotationAtFrame(int frame) const
    {
      return cast<T>(getAnnotationAtFrame(frame),
                     "Annotation at specified frame could not be converted to the requested type.");
    }

  private:
    std::map<int, AnnotationPtr> mFrames;
  };

  /// Named objects with their poses, each an ObjectPoseAnnotation or a FrameAnnotation of such.
  class MultiObjectPoseAnnotation : public Annotation
  {
  public:
    using Objects = std::map<int, std::pair<std::string, AnnotationPtr>>;

    const Objects& getObjects() const { return mObjects; }
    int getNextObjectNumber() const { return mObjects.empty() ? 0 : mObjects.rbegin()->first + 1; }
    /// Keeps an object that already has the number.
    void addObject(int number, const std::string& name, AnnotationPtr annotation);
    /// Needs at least one object. Throws NotFoundException when its annotation is of another kind.
    template<class T> boost::shared_ptr<T> getLastAddedAnnotation() const
    {
      return cast<T>(mObjects.rbegin()->second.second,
                     "Last added annotation could not be converted to the requested type.");
    }

  private:
    Objects mObjects;
  };

  struct ETH80Annotation : Annotation
  {
    Path mMapPath; // the segmentation map; empty when there is none
  };

  /// One sample: a picture, or a video that is shown by its first frame.
  class Image
  {
  public:
    const Path& getFileName() const { return mFileName; }
    void setFileName(const Path& path) { mFileName = path; }

    const std::set<std::string>& getTags() const { return mTags; }
    bool hasTag(const std::string& tag) const { return mTags.count(tag) != 0; }
    /// Takes a list separated by commas.
    void addTags(const std::string& text);

    void setAnnotation(const std::string& name, AnnotationPtr annotation) { mAnnotations[name] = annotation; }
    /// Both throw NotFoundException, the second also for an annotation of another kind.
    AnnotationPtr getAnnotation(const std::string& name) const;
    template<class T> boost::shared_ptr<T> getAnnotation(const std::string& name) const
    {
      return cast<T>(getAnnotation(name),
                     "Annotation with ID \"" + name + "\" could not be converted to the requested type.");
    }
    void setClassId(unsigned int id);
    /// Throws NotFoundException for a sample without a class.
    unsigned int getClassId() const;

    /// Empty when the file cannot be read.
    cv::Mat getImage() const;
    int getWidth() const { return getImage().cols; }
    int getHeight() const { return getImage().rows; }

  private:
    Path mFileName;
    std::set<std::string> mTags;
    std::map<std::string, AnnotationPtr> mAnnotations;
    mutable cv::Mat mImage;
  };
  using ImagePtr = boost::shared_ptr<Image>;
  using Images = std::set<ImagePtr>;

  static constexpr const char* M_STANDARD_CLASS_ID_ANNOTATION_NAME = "class id";
  static constexpr const char* M_STANDARD_OBJECT_POSE_ANNOTATION_NAME = "object pose";
  static constexpr const char* M_STANDARD_MULTI_OBJECT_POSE_ANNOTATION_NAME = "multi_object_pose";
  static constexpr const char* M_STANDARD_OBJECT_IMAGE_ANNOTATION_NAME = "object";
  static constexpr const char* M_STANDARD_FRAME_OBJECT_ANNOTATION_NAME = "frame_object";
  static const std::vector<std::string> M_STANDARD_KNOWN_IMAGE_FILE_EXTENSIONS;
  static const std::vector<std::string> M_STANDARD_KNOWN_VIDEO_FILE_EXTENSIONS;
  static bool isKnownImageExtension(const std::string& extension);
  static bool isKnownVideoExtension(const std::string& extension);

  /// Adds the samples of a folder, in the layout that the name of a Type tells. Throws UnknownTypeException.
  void readDatabase(const Path& path, const std::string& type);

  bool hasClass(const std::string& name) const { return mClassIds.count(name) != 0; }
  /// Throws UnknownTypeException.
  const std::string& getClass(unsigned int id) const;
  /// Throws UnknownNameException.
  unsigned int getClass(const std::string& name) const;
  std::set<std::string> listClasses() const;
  std::set<unsigned int> listIds() const;
  std::set<std::string> listTags() const;
  size_t getClassCount() const { return mClassIds.size(); }
  size_t getTagCount() const { return listTags().size(); }
  size_t getImageCount() const { return mImages.size(); }

  Images getImages() const { return Images(mImages.begin(), mImages.end()); }
  Images getImagesWithTag(const std::string& tag) const;
  /// Tags as text are separated by commas.
  Images getImagesWithAllTags(const std::vector<std::string>& tags) const;
  Images getImagesWithAllTags(const std::string& tags) const;
  Images getImagesWithAnyTags(const std::vector<std::string>& tags) const;
  Images getImagesWithAnyTags(const std::string& tags) const;
  /// Throws NotFoundException when any sample has no class.
  Images getImagesWithClass(unsigned int id) const;
  /// Throws NotFoundException.
  ImagePtr findImageByFilename(const Path& path) const;
  void writeSummary(std::ostream& stream) const;

  /// Defines the options by which a program's user chooses the collection, its training and its test samples.
  static void addCommandLineOptions(CommandLineParser& parser);
  void readDatabase(const CommandLineParser& parser);
  Images getTrainingImages(const CommandLineParser& parser) const;
  Images getTestImages(const CommandLineParser& parser) const;
  /// The samples of one class after those of the other, by ascending class id.
  static std::vector<ImagePtr> orderTrainingImagesByClassId(const Images& images);
  /// Draws from rand(), so that srand() makes the order repeatable.
  static std::vector<ImagePtr> shuffle(const Images& images);

private:
  class MultiObjectReader;

  template<class T> static boost::shared_ptr<T> cast(const AnnotationPtr& annotation, const std::string& failure)
  {
    const auto result = boost::dynamic_pointer_cast<T>(annotation);
    if (!result)
      LIRKA_THROW(NotFoundException, failure);
    return result;
  }

  ImagePtr addImage(const Path& file, const std::string& tags);
  unsigned int createClass(const std::string& name);
  void createClass(const std::string& name, unsigned int id);
  unsigned int getOrCreateClass(const std::string& name);
  /// Takes the next free id when another class has the given one.
  unsigned int getOrCreateClass(const std::string& name, unsigned int id);
  /// Takes a file's name without extension. Null when there is no such sample.
  ImagePtr findImageWithFilenameNoPath(const std::string& name) const;
  Images getImagesByTagStr(const std::string& tagStr) const;

  void scanDirectory(const Path& path);
  void readETH80CroppedClose(const Path& path);
  void readETH80Object(const Path& folder, unsigned int classId);
  void readCOIL100(const Path& path);
  void readAnnotations(const Path& path);
  void readMultiAnnotations(const Path& path);

  Images getImagesWithClasses(const std::string& names) const;
  void selectImages(Images& images, const CommandLineParser& parser) const;
  void selectImagesByClasses(Images& images, const std::vector<std::string>& names) const;
  void selectImagesFromFirstNClasses(Images& images, unsigned int numberOfClasses) const;
  void selectImagesFromNRandomClasses(Images& images, unsigned int numberOfClasses,
                                      std::optional<unsigned int> seed) const;
  static void selectImagesWithClassesInSet(Images& images, const std::set<unsigned int>& ids);

  std::map<std::string, unsigned int> mClassIds;
  std::map<unsigned int, std::string> mClassNames;
  std::vector<ImagePtr> mImages;
};
}
