#pragma once
#include <cairo/cairo.h>

#include <string>

// A picture in the making, of plain rectangles and short texts.
class Drawing {
public:
    Drawing(int width, int height);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    void Colour(double red, double green, double blue);  // of all that follows
    void Rectangle(double left, double top, double width, double height);
    void Text(double left, double bottom, const std::string& text);
    void Save(const std::string& file) const;  // as PNG

    double left = 0, top = 0;  // from where all places count

private:
    cairo_surface_t* const surface;
    cairo_t* const canvas;
};
