/*
 * Finds the types and methods marked with NotYetAttribute in two assemblies of the built game, and
 * prints each mark's text with the places that carry it. Run locates the build and groups the
 * marks by text, while Marks reads them from one assembly's metadata. The assemblies are never
 * loaded, so none of their code runs.
 */
using System.Reflection.Metadata;
using System.Reflection.PortableExecutable;

namespace SimTool;

/// <summary>Lists what only holds the place of a feature, as its marks in the built game say.</summary>
public sealed class UnfinishedCommand : ISimCommand
{
    public string Name => "unfinished";
    public string Summary => "Lists what only holds the place of a feature to come.";
    public string Usage => "";

    /// <summary>
    /// The game's folder is derived from the tool's own: /out/SimTool/debug/ leads to
    /// /out/Client/debug. The slash at the end is trimmed first, because GetFileName would
    /// otherwise return an empty name.
    /// </summary>
    public int Run(Arguments arguments)
    {
        // The tool's own folder has its twin beside it, where the game was built.
        var game = Path.Combine(AppContext.BaseDirectory, "..", "..", "Client", Path.GetFileName(AppContext.BaseDirectory.TrimEnd('/')));
        if (!File.Exists(Path.Combine(game, "undercut.dll"))) throw new CommandError("The game has not been built yet: run ./play once.");

        var marks = new[] { "undercut.dll", "Undercut.Backend.dll" }.SelectMany(file => Marks(Path.Combine(game, file)));
        foreach (var feature in marks.GroupBy(mark => mark.What).OrderBy(feature => feature.Key, StringComparer.Ordinal))
            Console.WriteLine($"{feature.Key}\n    {string.Join(", ", feature.Select(mark => mark.Where).Order(StringComparer.Ordinal))}");
        return 0;
    }

    /// <summary>
    /// Looks at types and their methods only, so a mark on a property or field isn't listed. Names
    /// come without their namespace.
    /// </summary>
    private static List<(string What, string Where)> Marks(string file)
    {
        using var assembly = new PEReader(File.OpenRead(file));
        var data = assembly.GetMetadataReader();
        var marks = new List<(string, string)>();
        foreach (var handle in data.TypeDefinitions)
        {
            var type = data.GetTypeDefinition(handle);
            var name = data.GetString(type.Name);
            Add(type.GetCustomAttributes(), name);
            foreach (var member in type.GetMethods())
                Add(data.GetMethodDefinition(member).GetCustomAttributes(), $"{name}.{data.GetString(data.GetMethodDefinition(member).Name)}");
        }
        return marks;

        void Add(CustomAttributeHandleCollection attributes, string where)
        {
            foreach (var handle in attributes)
            {
                var attribute = data.GetCustomAttribute(handle);
                // An attribute class from another assembly has its constructor as a
                // MemberReference. One defined in the same assembly has a MethodDefinition
                // instead, and is passed over.
                if (attribute.Constructor.Kind != HandleKind.MemberReference) continue;
                var constructor = data.GetMemberReference((MemberReferenceHandle)attribute.Constructor);
                if (constructor.Parent.Kind != HandleKind.TypeReference
                    || data.GetString(data.GetTypeReference((TypeReferenceHandle)constructor.Parent).Name) != "NotYetAttribute") continue;

                // The value starts with a prolog of two bytes, which must be skipped before the
                // constructor's first argument, a string, can be read. A null string becomes an
                // empty text.
                var value = data.GetBlobReader(attribute.Value);
                value.ReadUInt16();
                marks.Add((value.ReadSerializedString() ?? "", where));
            }
        }
    }
}
