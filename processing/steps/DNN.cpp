#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/dnn.hpp>

namespace lirka::proc::steps
{
namespace
{
struct Network
{
  const char *name, *file;
};

/// By their ids. All but the first end at an earlier block of layers, and show more places.
constexpr Network NETWORKS[] = {{"TL", "model_topless"},  {"B5", "model_early_b5"}, {"B4", "model_early_b4"},
                                {"B3", "model_early_b3"}, {"B2", "model_early_b2"}, {"B1", "model_early_b1"}};
}

/// Shows the features that a neural network finds at each place of an image.
class DNN : public MatrixFunction
{
public:
  class dnnType : public aux::EnumType<dnnType>
  {
  public:
    static std::string prefix() { return "dnnType::"; }
    static void construct(aux::EnumBase& table)
    {
      for (unsigned int id = 0; id < std::size(NETWORKS); ++id)
        table.def(aux::Enum(id, NETWORKS[id].name));
    }
  };

  DNN()
    : MatrixFunction({{"image", typecheck::Matrix().addAcceptedDimensionality(2).addAcceptedType(CV_32FC3)}},
                     "DNN Inference", KEEPS_OUTPUT, true)
  {
    triggerOnChangeOf({mType});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    load(mType->getValue());
    const cv::Mat& image = inputs[0];
    if (isLastImage(image))
      return getLastResult();
    const cv::Mat features = findFeatures(image);
    if (features.dims != 4)
      LIRKA_THROW(aux::ValidationFailedException,
                  "The network \"" + getFileName()
                    + "\" does not tell features for each place of an image. Let it end before its layers that "
                      "classify whole images.");
    mLastImage = image.clone();
    return withFeaturesLast(features);
  }

  cv::Mat findFeatures(const cv::Mat& image)
  try
  {
    const cv::Scalar meanColor(123.68, 116.779, 103.939); // of the images that such networks learn from
    // The library subtracts the colour within the image that it gets, if that has the right size already.
    mNetwork.setInput(cv::dnn::blobFromImage(image.clone(), 1, cv::Size(224, 224), meanColor));
    return mNetwork.forward();
  }
  catch (const cv::Exception& error)
  {
    LIRKA_THROW(aux::ValidationFailedException, "The network \"" + getFileName()
                                                  + "\" cannot compute. It must take images of 224 x 224 pixels with "
                                                    "three channels. "
                                                  + error.err);
  }

  std::string getFileName() const { return NETWORKS[mLoadedType.value()].file + std::string(".onnx"); }

  /// Loading waits for the first computation, so that a missing network costs nobody the step.
  void load(unsigned int type)
  {
    if (mLoadedType == type)
      return;
    if (type >= std::size(NETWORKS)) // as a file may name it
      LIRKA_THROW(aux::UnhandledValueException, "\"dnn type\" names no network. Choose one that the list offers.");
    mNetwork = read(NETWORKS[type].file);
    mLoadedType = type;
    mLastImage.release();
  }

  static cv::dnn::Net read(const std::string& name)
  {
    const aux::Path file = aux::Path("resource://dnn/" + name + ".onnx").absolute();
    if (!file.exists())
      LIRKA_THROW(aux::FileNotFoundException, "There is no network file \"" + file.toString()
                                                + "\". Put a trained network there, or let tools/writeNetworks.py "
                                                  "write small ones to try the step with.");
    try
    {
      return cv::dnn::readNetFromONNX(file.toString());
    }
    catch (const cv::Exception& error)
    {
      LIRKA_THROW(aux::ParseException, "Cannot read the network file \"" + file.toString() + "\": " + error.err);
    }
  }

  bool isLastImage(const cv::Mat& image) const
  {
    return haveSameShape(image, mLastImage) && cv::countNonZero(cv::Mat(image != mLastImage).reshape(1)) == 0;
  }

  /// Networks give one plane for each feature.
  static cv::Mat withFeaturesLast(const cv::Mat& features)
  {
    const int count = features.size[1], height = features.size[2], width = features.size[3];
    const cv::Mat planes(count, height * width, CV_32F, const_cast<float*>(features.ptr<float>()));
    return cv::Mat(planes.t()).reshape(1, {height, width, count});
  }

  cv::dnn::Net mNetwork;
  std::optional<unsigned int> mLoadedType;
  cv::Mat mLastImage; // Computing again would give the same.
  const boost::intrusive_ptr<aux::EnumParameter> mType =
    new aux::EnumParameter(this, "dnn type", dnnType::typePtr(), 0);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<DNN>({"lirka.processing.steps.DNN", "Image Processing", ":/steps/dnn.svg", "DNN inference"});
}
}
