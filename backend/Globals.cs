// The simulation also has a class GameEnums. In the backend, the name means the one of the career.
global using GameEnums = Career.GameEnums;
