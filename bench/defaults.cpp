// packages: libboost-program-options-dev
// libraries: boost_program_options
#include "comparison.h"
#include "tDefault.h"
#include "tProductDescriptor.h"

#include <boost/program_options.hpp>
#include <memory>
#include <unordered_map>

using namespace nKVHARLEK_1_0;

namespace {
// Finds the type of each attribute by a trial run. In the constructor's pass attributes is still
// empty, so each request gets a probe with one tAttribute per type in T. Then a real attribute is
// made for the type whose state has become kStateDefault, and later passes find that one.
template <class... T>
class tExpert : public iAttributeProvider {  // has every attribute of a chassis's timing
 public:
  tExpert() {  // probes tell which type each of them has
    applyTo(*this);
    for (const auto& [id, probe] : probes)
      ((probe.tAttribute<T>::getState() == nKVVIQ200::kStateDefault && (attributes[id] = std::make_unique<tAttribute<T>>(id))), ...);
  }
  iAttribute* getAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return getAttributePtr(id, status); }
  iAttribute* getAttributePtr(u32 id, tStatus2&) override {
    const auto found = attributes.find(id);
    // A probe has several tAttribute bases; the cast names one of them as the way to an
    // iAttribute.
    return found != attributes.end() ? found->second.get() : static_cast<tAttribute<i32>*>(&probes[id]);
  }
  static i32 applyTo(iAttributeProvider& expert) {
    tStatus2 status;
    applyDefaults(*findProductDescriptor(0x7945, status), &tAttributeDefaults::timingAI, expert, status);
    return status;
  }

 private:
  struct tProbe : tAttribute<T>... {};
  std::unordered_map<u32, tProbe> probes;
  std::unordered_map<u32, std::unique_ptr<iAttribute>> attributes;
};

i32 giveAttributes() {
  // Static, so that the trial run falls into the first call and later calls just apply the
  // defaults again.
  static tExpert<i32, u32, u64, f64, tCIWString, tJZTimeAbsolute, tVector<tCIWString>> expert;
  return expert.applyTo(expert);
}

std::size_t giveOptions() {
  namespace options = boost::program_options;
  static const options::options_description description = [] {
    options::options_description all;
    for (u32 i = 0; i < 132; ++i) all.add_options()(std::to_string(i).c_str(), options::value<f64>()->default_value(i));
    return all;
  }();
  options::variables_map values;
  // Nothing was parsed, so store fills in the defaults alone: option "5" gets 5.0, and size() is
  // 132.
  options::store(options::parsed_options(&description), values);
  return values.size();
}

const tComparison giveDefaults("Give 132 attributes their defaults", giveAttributes, giveOptions);
}
