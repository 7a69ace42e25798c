/*
 * Builds a small 3D wood in code and reports on it in a flat page, next to a packed texture and
 * two lines of text about texture sizes and scenes. The trees are made and coloured first, then a
 * box collects those inside it. The picture reads both results, the vertex colours and the list of
 * collected trees, at the time it is painted. The order of the steps therefore matters: tags have
 * to be set before the box collects.
 */
using SkiaSharp;

public static partial class ComponentGallery
{
    /// <summary>
    /// Shows the components that build 3D scenes, and the one that packs many pictures into one texture.
    /// </summary>
    private static void LayoutScenerySamples(UIBuilder ui)
    {
        ui.Name("A hundred pictures in one").At(856, 24, 400, 24);
        ui.Put("Packed", out TexturePackerTest _).At(856, 56, 400, 400);
        var (width, height) = (700, 400);
        // Both numbers are passed by reference and overwritten with the fitting size, which is why
        // the text below has to spell out 700 and 400 itself.
        GraphicsUtility.CalculateSensibleTextureSize(ref width, ref height);
        ui.Small($"A picture of 700 by 400 fits a texture of {width} by {height}").At(24, 24, 600, 24);
        var scene = new CircuitSceneData
            { circuitName = Game.instance.circuitManager.circuits[0].Name, sceneName = "Circuit" };
        ui.Small($"{Localisation.Localise(scene.circuitName)} is raced in the scene {scene.sceneName}")
            .At(24, 56, 600, 24);
        LayoutSceneryTrees(ui);
    }

    /// <summary>
    /// Shows a row of trees, to test two components: one colours the trees by
    /// their distance from the row's middle, the other finds those inside a box.
    /// </summary>
    private static void LayoutSceneryTrees(UIBuilder ui)
    {
        var forest = new Node("Wood");
        var trees = new List<MeshRenderer>();
        for (var i = 0; i < 7; i++)
        {
            var meshBuilder = new MeshBuilder();
            // One upright square, 1 wide and 1 high, with its foot at the origin of the node, so
            // the position of the node is where the tree stands.
            meshBuilder.AddFace(new(-.5f, 1, 0), new(.5f, 1, 0), new(.5f, 0, 0), new(-.5f, 0, 0));
            var tree = new Node($"Tree {i + 1}", forest);
            // The trees stand at 0, 2, 4 and so on up to 12, which puts the middle of the row at
            // 6.
            tree.Transform.LocalPosition = new(i * 2, 0, 0);
            trees.Add(tree.Add<MeshRenderer>());
            trees[i].Mesh = meshBuilder.Build(tree.Name);
        }
        // The seventh tree stands within the box but is tagged to be ignored, so the tag has to be
        // there before Collect runs.
        trees[6].Node.Add<GeometryMergeTag>().Tag = GeometryMergeTag.GeometryMergeTypes.Ignore;
        // The last argument maps the distance to the blend between the two colours. Here it passes
        // the distance on unchanged.
        BillboardLighting.ColourVerts(trees, Theme.FromHex("1D3A2A"), Theme.FromHex("83D457"), distance => distance);
        // Comes after the colouring of the row, so that the single colour is the last one given to
        // this tree.
        trees[6].Node.Add<SetVertexColour>().MeshColour = new(.9f, .6f, .2f, 1);

        var mergeVolumeNode = new Node("Box", forest);
        mergeVolumeNode.Transform.LocalPosition = new(12, .5f, 0);
        // A cube of size 1 with this place and scale spans 9.5 to 14.5 along the row, which takes
        // in the trees at 10 and 12.
        mergeVolumeNode.Transform.LocalScale = new(5, 2, 2);
        var volume = mergeVolumeNode.Add<SceneMergeVolume>();
        volume.Collect();
        var material = new Material("CarPaint");
        mergeVolumeNode.Add<LevelClipGizmo>().ClipMaterial = [material];
        mergeVolumeNode.Add<VectorOutput>();
        // The node starts inactive so that the fog has its material and its sun before it is
        // switched on.
        var fog = new Node("Fog", forest, active: false);
        fog.Add<CVN_Fog_Cheap>().VertexFog = material;
        fog.Get<CVN_Fog_Cheap>()!.Sun = mergeVolumeNode;
        fog.SetActive(true);

        ui.Name($"{trees.Count} trees, {volume.containedRenderers.Count} of them in the box").At(24, 500, 600, 24);
        ui.Put("Trees", out Graphic picture).At(24, 532, 700, 120);
        picture.Painter = (canvas, rect) =>
        {
            foreach (var (i, tree) in trees.Index())
            {
                // The colour is packed with red in the lowest byte, then green, then blue, and the
                // casts drop the higher bits. 0x332211 gives red 0x11, green 0x22 and blue 0x33.
                // The first vertex stands for the whole tree.
                var colour = tree.Mesh!.Vertices[0].Color;
                canvas.Fill(ShapeUtility.At(rect.Left + i * 100, rect.Top, 80, rect.Height),
                    new SKColor((byte)colour, (byte)(colour >> 8), (byte)(colour >> 16)));
                if (volume.containedRenderers.Contains(tree))
                    canvas.Outline(ShapeUtility.At(rect.Left + i * 100, rect.Top, 80, rect.Height), Theme.Bone, 3,
                        Theme.CornerRadius);
            }
        };
    }
}
