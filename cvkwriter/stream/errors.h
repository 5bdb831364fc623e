// What the writer throws. ICvkWriter::Write is the only place that catches it.
#pragma once

#include <cstddef>
#include <exception>
#include <string>
#include <utility>

namespace kvo {

class ErrorX : public std::exception {
  public:
    // The category says who failed: "Unknown", "ReadString", "JPEG lib" ...
    ErrorX(std::string category, std::string text) : category_(std::move(category)), text_(std::move(text)) {}
    const char* what() const noexcept override { return text_.c_str(); }
    const std::string& Category() const { return category_; }

  private:
    std::string category_, text_;
};

class BitStreamX : public ErrorX {
  public:
    explicit BitStreamX(std::string text) : ErrorX("BitStream", std::move(text)) {}
};

class MemErrorX : public ErrorX {
  public:
    explicit MemErrorX(std::string text, size_t size = 0) : ErrorX("unknown", std::move(text)), size_(size) {}
    size_t Size() const { return size_; }  // what was asked for, 0 when it is not known

  private:
    size_t size_;
};

}  // namespace kvo
