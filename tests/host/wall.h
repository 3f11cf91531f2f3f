// A wall to look at: a square of 2 x 2 that glows white by itself. Its front looks along the x axis, where
// the camera is.
#pragma once

#include "tests/host/player_host.h"

inline void buildWall(PlayerWindow& player)
{
    for (const char* statement : {"Mesh New",
                                  "Mesh SetCurrent 0",
                                  "Vertex New",
                                  "Vertex New",
                                  "Vertex New",
                                  "Vertex New",
                                  "Vertex[0] Position 0,-1,-1",
                                  "Vertex[1] Position 0,1,-1",
                                  "Vertex[2] Position 0,1,1",
                                  "Vertex[3] Position 0,-1,1",
                                  "Vertex[1] TexCoord 1,0",
                                  "Vertex[2] TexCoord 1,1",
                                  "Vertex[3] TexCoord 0,1",
                                  "Face New",
                                  "Face[0] A 0",
                                  "Face[0] B 1",
                                  "Face[0] C 2",
                                  "Face[0] D 3",
                                  "Object New",
                                  "Object[1] Name 'Wall'",
                                  "Object['Wall'] Shape 0",
                                  "Color New",
                                  "Color[1] RGB 1,1,1",
                                  "Material New",
                                  "Material[0] Ambient 0",
                                  "Material[0] Diffuse 0",
                                  "Material[0] Emissive 1",
                                  "Material[0] DiffuseColor 1",
                                  "Instance New 'Wall'",
                                  "Instance[0] Material 0"})
        player.run(statement);
}
