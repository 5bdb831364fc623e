// What the writer throws, beside the std::bad_alloc of small things. ICvkWriter::Write is the only place that catches
// it.
#pragma once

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
    MemErrorX(std::string text, size_t size) : ErrorX("unknown", std::move(text)), size(size) {}
    const size_t size;  // that was asked for
};

}  // namespace kvo
