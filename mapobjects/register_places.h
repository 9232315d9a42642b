// Fills the rows of the place tags, the street signs and the gateway's answer about a place.
#pragma once

void RegisterPlaces();
