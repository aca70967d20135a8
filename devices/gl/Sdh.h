#pragma once

#include "devices/gl/MeshModel.h"

namespace lirka::dev::gl
{
/// A hand with three fingers of two links each. A chain of its own turns the first finger and the third one, in
/// opposite senses.
class Sdh : public MeshModel<aux::gl::ObjectVisualization>
{
public:
  Sdh(const KinematicChainPtr& fingerOne, const KinematicChainPtr& fingerTwo, const KinematicChainPtr& fingerThree,
      const KinematicChainPtr& base);

  void draw() override;

private:
  static constexpr unsigned int mPalmVertexNumber = 7103, mPalmFacesNumber = 6364;
  static constexpr unsigned int mRootVertexNumber = 5428, mRootFacesNumber = 4802;
  static constexpr unsigned int mKnuckleVertexNumber = 5216, mKnuckleFacesNumber = 4690;
  static constexpr unsigned int mProximalLinkVertexNumber = 5830, mProximalLinkFacesNumber = 5124;
  static constexpr unsigned int mProximalSkinVertexNumber = 600, mProximalSkinFacesNumber = 432;
  static constexpr unsigned int mDistalLinkVertexNumber = 3386, mDistalLinkFacesNumber = 2892;
  static constexpr unsigned int mDistalSkinVertexNumber = 528, mDistalSkinFacesNumber = 436;

  void drawHand();
  void drawPalm();
  /// Begins at the finger's root.
  void drawFinger(const KinematicChainPtr& finger);
  void drawSticks() const;
  void drawAxesIfWanted();

  const KinematicChainPtr mFingerOne;
  const KinematicChainPtr mFingerTwo;
  const KinematicChainPtr mFingerThree;
  const KinematicChainPtr mBase;
};
}
