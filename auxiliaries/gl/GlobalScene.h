#pragma once

#include "auxiliaries/Singleton.h"
#include "auxiliaries/gl/Scene.h"

namespace lirka::aux::gl
{
/// The one scene that robots, steps, cameras and editors share: Singleton<GlobalScene>::getInstance().
class GlobalScene : public Scene
{
public:
  virtual ~GlobalScene() = default;
};
}

extern template class lirka::aux::Singleton<lirka::aux::gl::GlobalScene>;
