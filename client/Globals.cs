global using Engine;
global using Sim = VLTShared;
