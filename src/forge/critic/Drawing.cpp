#include "forge/critic/Drawing.h"

#include "engine/core/Archive.h"

Drawing::Drawing(int width, int height)
    : cairoSurface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height)),
      cairoContext(cairo_create(cairoSurface)) {
    cairo_set_font_size(cairoContext, 10);
}

Drawing::~Drawing() {
    cairo_destroy(cairoContext);
    cairo_surface_destroy(cairoSurface);
}

void Drawing::SetColour(double red, double green, double blue) {
    cairo_set_source_rgb(cairoContext, red, green, blue);
}

void Drawing::FillRectangle(double x, double y, double width, double height) {
    cairo_rectangle(cairoContext, originX + x, originY + y, width, height);
    cairo_fill(cairoContext);
}

void Drawing::DrawText(double x, double y, const std::string& text) {
    cairo_move_to(cairoContext, originX + x, originY + y);
    cairo_show_text(cairoContext, text.c_str());
}

void Drawing::SaveAsPng(const std::string& file) const {
    if (cairo_surface_write_to_png(cairoSurface, file.c_str()) != CAIRO_STATUS_SUCCESS)
        throw ContentError(file + ": cannot be written; check that the folder exists");
}
