// The simulation has enumerations of the same name; here the career's are meant.
global using GameEnums = Career.GameEnums;
