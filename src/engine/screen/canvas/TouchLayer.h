#pragma once
#include <functional>

#include "engine/core/WeakRef.h"

class App;
class Touch;

// Registers something that is open over the screen, such as a dialog, so that it can receive the
// back key. Call Open when it appears. The layer is closed by Close or when this object is
// destroyed.
class TouchLayer : public WeakRefTarget {
public:
    explicit TouchLayer(App& app) : app(app) {}
    ~TouchLayer() { Close(); }

    // `onBack` is called when the player presses the back key while this layer is the topmost one.
    // If `handlesBackWhenCovered` is true, it is also called while other layers are above it.
    void Open(std::function<void()> onBack, bool handlesBackWhenCovered = false);
    void Close();

    bool IsTopmost() const;

private:
    friend Touch;
    App& app;
    int zIndex = 0;  // 0 while the layer is not open
    std::function<void()> onBack;
    bool handlesBackWhenCovered = false;
};
