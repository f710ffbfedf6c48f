#pragma once
#include <cairo/cairo.h>

#include <string>

// An image that consists of filled rectangles and short texts.
class Drawing {
public:
    Drawing(int width, int height);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    void SetColour(double red, double green,
                   double blue);  // for everything that is drawn afterwards
    void FillRectangle(double left, double top, double width, double height);
    void DrawText(double left, double bottom, const std::string& text);
    void Save(const std::string& file) const;  // as a PNG file

    double originX = 0,
           originY = 0;  // origin of the coordinates that are passed to the functions above

private:
    cairo_surface_t* const surface;
    cairo_t* const canvas;
};
