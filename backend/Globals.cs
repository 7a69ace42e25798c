// In the backend, the name GameEnums means the class of the career, not the one of the simulation.

global using GameEnums = Career.GameEnums;
