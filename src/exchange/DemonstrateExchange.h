#pragma once

// Adds to the demonstration company what the scheduling program has told of the activities that are ordered.
void DemonstrateExchange();
