global using Sim = VLTShared;
