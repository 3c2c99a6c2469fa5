#pragma once

void InitOutputPackets();
