// Reference counts of the writer's objects. A count starts at 0: the first owner takes the first reference.
#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

#include "cvkwriter/public/cvk_interfaces.h"

namespace kvo {

// Gives a class that implements a counted interface its count.
template <typename T>
class irefobj_del final : public T {
  public:
    using T::T;
    virtual ~irefobj_del() = default;
    int32_t AddRef() override { return ++references_; }
    int32_t Release() override {
        const int32_t left = --references_;
        if (left == 0) delete this;
        return left;
    }

  private:
    std::atomic<int32_t> references_ = 0;
};

// The same for an object that lives as long as the library.
template <typename T>
class irefobj_nodel final : public T {
  public:
    int32_t AddRef() override { return 2; }
    int32_t Release() override { return 1; }
};

// Base of counted records inside the library.
class refobj {
  public:
    refobj() = default;
    refobj(const refobj&) = delete;
    refobj& operator=(const refobj&) = delete;
    virtual ~refobj() = default;
    int32_t AddRef() { return ++references_; }
    int32_t Release() {
        const int32_t left = --references_;
        if (left == 0) DeleteSelf();
        return left;
    }

  private:
    virtual void DeleteSelf() { delete this; }

    std::atomic<int32_t> references_ = 0;
};

// Holds one reference.
template <typename T>
class Ref {
  public:
    Ref() = default;
    Ref(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    Ref(const Ref& other) : Ref(other.object_) {}
    Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Ref& operator=(Ref other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Ref() {
        if (object_) object_->Release();
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }

  private:
    T* object_ = nullptr;
};

}  // namespace kvo
