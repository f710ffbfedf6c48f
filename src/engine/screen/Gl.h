#pragma once
#include <glm/glm.hpp>
#include <string_view>
#include <utility>

#include "engine/core/Archive.h"

// The few calls to OpenGL ES 3 that would otherwise repeat. Who draws includes <GLES3/gl3.h> too,
// in its .cpp file.

// The name of an OpenGL object, which ends with its owner. Its context must still be there by then.
template <void (*remove)(unsigned name)>
class GlObject {
public:
    GlObject() = default;
    explicit GlObject(unsigned name) : name(name) {}
    GlObject(GlObject&& other) noexcept : name(std::exchange(other.name, 0)) {}
    GlObject& operator=(GlObject&& other) noexcept {
        std::swap(name, other.name);
        return *this;
    }
    ~GlObject() {
        if (name) remove(name);
    }

    operator unsigned() const { return name; }

private:
    unsigned name = 0;
};

void DeleteTexture(unsigned name);
void DeleteBuffer(unsigned name);
void DeleteVertexArray(unsigned name);
void DeleteFramebuffer(unsigned name);
void DeleteRenderbuffer(unsigned name);
void DeleteProgram(unsigned name);

using GlTexture = GlObject<DeleteTexture>;
using GlBuffer = GlObject<DeleteBuffer>;
using GlVertexArray = GlObject<DeleteVertexArray>;
using GlFramebuffer = GlObject<DeleteFramebuffer>;
using GlRenderbuffer = GlObject<DeleteRenderbuffer>;
using GlProgram = GlObject<DeleteProgram>;

GlBuffer MakeBuffer();
GlVertexArray MakeVertexArray();
GlFramebuffer MakeFramebuffer();
GlRenderbuffer MakeRenderbuffer();

bool DrawsBySoftware();  // there is no graphics card

// Both sources start after the version and the lines of `defines`, that of pixels also after its
// usual precision. Throws std::logic_error with the compiler's words.
GlProgram MakeProgram(std::string_view defines, std::string_view vertex, std::string_view fragment);

// RGBA, smooth between its pixels; bound when this returns. `pixels` may be null.
GlTexture MakeTexture(glm::ivec2 size, const void* pixels, bool repeats = false);
// From a PNG or JPEG file. Throws ContentError.
GlTexture DecodeTexture(ByteView image, bool repeats = false);

// Sets a uniform of the program in use.
void SetUniform(const GlProgram& program, const char* uniform, int value);
void SetUniform(const GlProgram& program, const char* uniform, float value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec2 value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec3 value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec4 value);
void SetUniform(const GlProgram& program, const char* uniform, const glm::mat4& value);
