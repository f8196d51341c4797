#include "platform/deployment.h"

#include <json/value.h>

#include "platform/files.h"
#include "platform/json.h"
#include "platform/log.h"

namespace Welm {
namespace {

Json::Value& Values() {
  static Json::Value& values = *new Json::Value(Json::objectValue);  // lives as long as any thread
  return values;
}

const Json::Value* Find(std::string_view section, std::string_view name) {
  const Json::Value* found = Values().find(section.data(), section.data() + section.size());
  if (!found || !found->isObject()) return nullptr;
  return found->find(name.data(), name.data() + name.size());
}

}  // namespace

CStringT DeploymentText(std::string_view section, std::string_view name) {
  const Json::Value* value = Find(section, name);
  return value && value->isString() ? CStringT(value->asString()) : CStringT();
}

std::vector<CStringT> DeploymentList(std::string_view section, std::string_view name) {
  std::vector<CStringT> list;
  const Json::Value* value = Find(section, name);
  if (!value || !value->isArray()) return list;
  for (const Json::Value& item : *value) {
    if (item.isString()) list.push_back(item.asString());
  }
  return list;
}

bool LoadDeployment(const std::string& path) {
  Values() = Json::Value(Json::objectValue);
  if (path.empty()) return false;
  std::string text;
  Json::Value values;
  if (!ReadFile(path, text, kLargestSettings) || !ParseJson(text, values) || !values.isObject()) {
    Log(LogLevel::Error, "[LoadDeployment] can't read the deployment file");
    return false;
  }
  Values() = std::move(values);
  if (DeploymentText("hosts", "web").empty()) {
    Log(LogLevel::Warning, "[LoadDeployment] the deployment file names no web server");
  }
  return true;
}

void SetDeploymentForTesting(std::string_view json) {
  Json::Value values;
  Values() = ParseJson(json, values) && values.isObject() ? values : Json::Value(Json::objectValue);
}

}  // namespace Welm
