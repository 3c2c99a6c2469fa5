// Layout has nothing to draw on: it asks here how large controls are in the look that they will have.
#pragma once

class Graphics;

Graphics& ControlMeasures();
