// Asks for the address of a document on the network, and opens it.
#pragma once

bool RunOpenURLDialog();
