#pragma once
#include <glm/glm.hpp>
#include <string_view>
#include <utility>

#include "engine/core/Archive.h"

// Wrappers for calls of OpenGL ES 3 that are needed in several places. Code that draws also
// includes <GLES3/gl3.h>, but only in its .cpp files.

// Owns an OpenGL object, such as a texture, and deletes it in the destructor. The OpenGL context
// must still exist at that time.
template <void (*deleteObject)(unsigned name)>
class GlObject {
public:
    GlObject() = default;
    explicit GlObject(unsigned id) : id(id) {}
    GlObject(GlObject&& other) noexcept : id(std::exchange(other.id, 0)) {}
    GlObject& operator=(GlObject&& other) noexcept {
        std::swap(id, other.id);
        return *this;
    }
    ~GlObject() {
        if (id) deleteObject(id);
    }

    operator unsigned() const { return id; }

private:
    unsigned id = 0;  // OpenGL's number for the object; 0: none
};

void DeleteTexture(unsigned id);
void DeleteBuffer(unsigned id);
void DeleteVertexArray(unsigned id);
void DeleteFramebuffer(unsigned id);
void DeleteRenderbuffer(unsigned id);
void DeleteProgram(unsigned id);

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

bool IsSoftwareRendering();  // true if the processor draws instead of a graphics card

// Compiles and links a shader program. Both sources are inserted after the GLSL version and
// `defines`; the fragment shader also gets a default precision for floats. The driver can do this
// on other threads, so make all programs before you check the first one.
GlProgram MakeShaderProgram(std::string_view defines, std::string_view vertexShader,
                            std::string_view fragmentShader);
// Waits until the program is linked. Throws std::logic_error with the compiler's messages.
void CheckShaderProgram(const GlProgram& program);

// Creates an RGBA texture with linear filtering and leaves it bound. If `pixels` is null, its
// content is undefined.
GlTexture MakeTexture(glm::ivec2 size, const void* pixels, bool repeats = false);
// Creates a texture from the bytes of a PNG or JPEG file. Throws ContentError.
GlTexture DecodeTexture(ByteView image, bool repeats = false);

// Sets a uniform variable of a shader program. The program must be in use.
void SetUniform(const GlProgram& program, const char* uniform, int value);
void SetUniform(const GlProgram& program, const char* uniform, float value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec2 value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec3 value);
void SetUniform(const GlProgram& program, const char* uniform, glm::vec4 value);
void SetUniform(const GlProgram& program, const char* uniform, const glm::mat4& value);
