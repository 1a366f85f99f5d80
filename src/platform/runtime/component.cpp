#include "platform/runtime/component.h"

#include <algorithm>

namespace vexa {
namespace {

// Components mostly go in the reverse order of their coming, so the search starts at the end.
void RemoveFrom(std::vector<TComponent*>& list, TComponent* component) {
  auto found = std::find(list.rbegin(), list.rend(), component);
  if (found != list.rend()) list.erase(std::next(found).base());
}

bool Contains(const std::vector<TComponent*>& list, const TComponent* component) {
  return std::find(list.begin(), list.end(), component) != list.end();
}

}  // namespace

const ClassInfo TComponent::kClass{"TComponent"};

const ClassInfo& TComponent::Class() const {
  return kClass;
}

TComponent::TComponent(TComponent* owner) {
  if (!owner) return;
  owner->components_.push_back(this);
  owner_ = owner;
}

void TComponent::TellWatchers() {
  while (!watched_.empty()) {
    TComponent* other = watched_.back();
    watched_.pop_back();
    other->Forget(this);
  }
}

TComponent::~TComponent() {
  TellWatchers();
  while (!components_.empty()) {
    TComponent* component = components_.back();
    components_.pop_back();
    component->owner_ = nullptr;
    delete component;
  }
  if (owner_) {
    RemoveFrom(owner_->components_, this);
    owner_->ComponentRemoved(this);
  }
}

void TComponent::FreeNotification(TComponent* other) {
  if (!other || other == this) return;
  // Each stands in the list of the other, so the shorter one tells whether they know each other.
  bool known =
      watched_.size() < other->watched_.size() ? Contains(watched_, other) : Contains(other->watched_, this);
  if (known) return;
  watched_.push_back(other);
  other->watched_.push_back(this);
}

void TComponent::Forget(TComponent* other) {
  RemoveFrom(watched_, other);
  ComponentRemoved(other);
}

void TComponent::ComponentRemoved(TComponent*) {}

}  // namespace vexa
