#pragma once
#include <cairo/cairo.h>

#include <string>

// An image that consists of filled rectangles and short texts.
class Drawing {
public:
    Drawing(int width, int height);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    void SetColour(double red, double green, double blue);
    void FillRectangle(double left, double top, double width, double height);
    void DrawText(double left, double bottom, const std::string& text);
    void SaveAsPng(const std::string& file) const;

    double originX = 0, originY = 0;  // position in the image where x and y are 0

private:
    cairo_surface_t* const cairoSurface;
    cairo_t* const cairoContext;
};
