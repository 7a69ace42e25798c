global using Engine;
global using VLTShared;
