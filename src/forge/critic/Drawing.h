#pragma once
#include <cairo/cairo.h>

#include <string>

// An image that consists of filled rectangles and short texts.
class Drawing {
public:
    Drawing(int width, int height);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    void Colour(double red, double green, double blue);  // for everything that is drawn afterwards
    void Rectangle(double left, double top, double width, double height);
    void Text(double left, double bottom, const std::string& text);
    void Save(const std::string& file) const;  // as a PNG file

    double left = 0, top = 0;  // origin of the coordinates that are passed to the functions above

private:
    cairo_surface_t* const surface;
    cairo_t* const canvas;
};
