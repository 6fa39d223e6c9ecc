#include "kvjoxt/tStatus2.h"

namespace nKVJOXT100 {
struct tStatus2::tImplementation {
  i32 code = 0;  // the one that the rest belongs to
  tNString component, sourceFile;
  i32 line = 0;
  std::unique_ptr<tStatus2Description> description;

  tImplementation(i32 code, const char* component, std::string_view sourceFile, i32 line)
      : code(code), component(component), sourceFile(sourceFile), line(line) {}
  tImplementation(const tImplementation& other) : tImplementation(other.code, other.component.c_str(), other.sourceFile, other.line) {
    setDescription(other.description.get());
  }
  void setDescription(const tStatus2Description* newDescription) {
    i32 own = 0;  // without memory there is none
    description.reset(newDescription ? nKVVUX100::objectCast<tStatus2Description>(newDescription->clone(own)) : nullptr);
  }
};

namespace {
// "host/kvjoxtu/tStatus2" of wherever the project lies.
std::string_view placeInProject(std::string_view path) {
  for (const std::string_view folder : {"/source/", "/includes/", "/codegen/", "/host/"})
    if (const auto found = path.rfind(folder); found != path.npos) {
      path.remove_prefix(found + 1);
      break;
    }
  return path.substr(0, path.rfind('.'));
}
}

tStatus2::tStatus2() noexcept = default;
tStatus2::tStatus2(const tStatus2& other) { *this = other; }
tStatus2::tStatus2(tStatus2&& other) noexcept : code(std::exchange(other.code, 0)), implementation(std::move(other.implementation)) {}
tStatus2& tStatus2::operator=(const tStatus2& other) {
  if (this == &other) return *this;
  i32 own = 0;
  code = other.code;
  implementation.reset(other.hasImplementation() ? newObject<tImplementation>(own, *other.implementation) : nullptr);
  return *this;
}
tStatus2& tStatus2::operator=(tStatus2&& other) noexcept {
  if (this == &other) return *this;
  code = std::exchange(other.code, 0);
  implementation = std::move(other.implementation);
  return *this;
}
tStatus2::~tStatus2() = default;

bool tStatus2::setCode(i32 newCode, const char* component, const tStatus2Description* description, std::source_location where) {
  if (i32 merged = code; !mergeStatus(merged, newCode)) return false;  // most calls pass on a result of 0: they need no file name
  const tNString sourceFile = placeInProject(where.file_name());
  return setCode(newCode, component, sourceFile.c_str(), static_cast<i32>(where.line()), description);
}

bool tStatus2::setCode(i32 newCode, const char* component, const char* sourceFile, i32 line, const tStatus2Description* description) {
  if (!mergeStatus(code, newCode)) return false;
  i32 own = 0;
  implementation.reset(newObject<tImplementation>(own, newCode, component, sourceFile ? sourceFile : "", line));
  if (implementation) implementation->setDescription(description);
  return true;
}

bool tStatus2::merge(const tStatus2& other) {
  i32 merged = code;
  if (!mergeStatus(merged, other.code)) return false;
  *this = other;
  return true;
}

tStatus2& tStatus2::clear() noexcept {
  code = 0;
  implementation.reset();
  return *this;
}

bool tStatus2::hasImplementation() const { return code != 0 && implementation && implementation->code == code; }
const char* tStatus2::getComponent() const { return hasImplementation() ? implementation->component.c_str() : ""; }
const char* tStatus2::getSourceFile() const { return hasImplementation() ? implementation->sourceFile.c_str() : ""; }
i32 tStatus2::getLine() const { return hasImplementation() ? implementation->line : 0; }
tStatus2Description* tStatus2::getDescription() { return hasImplementation() ? implementation->description.get() : nullptr; }
const tStatus2Description* tStatus2::getDescription() const { return hasImplementation() ? implementation->description.get() : nullptr; }

void tStatus2::setDescription(const tStatus2Description& description) {
  if (code == 0) return;
  i32 own = 0;
  if (!hasImplementation()) implementation.reset(newObject<tImplementation>(own, code, "", "", 0));
  if (implementation) implementation->setDescription(&description);
}

void tStatus2::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  const tStatus2Description* description = getDescription();
  writer.writeI32(code, status);
  writer.writeString(getComponent(), status);
  writer.writeString(getSourceFile(), status);
  writer.writeI32(getLine(), status);
  writer.writeU8(description != nullptr, status);
  if (description) description->writeExternal(writer, status);
}

void tStatus2::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  const i32 newCode = reader.readI32(status);
  if (status < 0) return;
  i32 own = 0;  // the code counts, even when the rest was cut off
  const tNString component = reader.readString(own), sourceFile = reader.readString(own);
  const i32 line = reader.readI32(own);
  tStatus2Description description;
  const bool hasDescription = reader.readU8(own) != 0;
  if (hasDescription) description.readExternal(reader, own);
  clear().setCode(newCode, component.c_str(), sourceFile.c_str(), line, hasDescription ? &description : nullptr);
}
}
