/*
 * Supplies one picture by name: Get gives DrawnSprite a callback that clips to a rounded box,
 * fills it with a gradient ending in the team's colour, and lets DrawRobotHead paint on top.
 */
using SkiaSharp;

/// <summary>Draws the profile picture of computer teams in races with friends, in the team's colour.</summary>
public static class ProfilePictureArt
{
    public const string Bot = "ProfileImages-ProfileImage_Bot";

    public static Sprite? Get(string name) => name != Bot
        ? null
        : new DrawnSprite(100, 100, (canvas, box, team) =>
        {
            canvas.Save();
            using (var roundedBox = new SKRoundRect(box, box.Width * .12f))
                canvas.ClipRoundRect(roundedBox, antialias: true);
            canvas.Fill(box, ShapeUtility.Down(box, Theme.Mix(team, Theme.DarkestNavy, .42f), team));
            DrawRobotHead(canvas, box);
            canvas.Restore();
        }) { Name = name };

    /// <summary>Draws an empty helmet with two lights for eyes.</summary>
    private static void DrawRobotHead(SKCanvas canvas, SKRect box)
    {
        // From here on, coordinates run from 0 to 100 across the box: in one 200 wide, x = 50
        // lands 100 from its left edge. The caller's Restore undoes this along with the clip.
        canvas.Translate(box.Left, box.Top);
        canvas.Scale(box.Width / 100, box.Height / 100);
        canvas.Fill(ShapeUtility.At(47.5f, 8, 5, 16), Theme.SoftTextColour);
        canvas.DrawDisc(50, 9, 6, Theme.Amber);
        FillRoundedBox(20, 22, 60, 62, 27, Theme.Bone);
        // Reaches down to 84 + 30 = 114, past the box's bottom at 100, so the caller's clip cuts
        // off its lower corners.
        FillRoundedBox(31, 84, 38, 30, 6, Theme.DarkNavy);
        FillRoundedBox(14, 42, 10, 24, 4, Theme.DarkNavy);
        FillRoundedBox(76, 42, 10, 24, 4, Theme.DarkNavy);
        // Must come after the helmet and before the eyes, as later shapes cover earlier ones.
        FillRoundedBox(27, 40, 46, 26, 11, Theme.DarkestNavy);
        canvas.DrawDisc(40, 53, 5, Theme.Amber);
        canvas.DrawDisc(60, 53, 5, Theme.Amber);
        for (var slot = 0; slot < 3; slot++) canvas.Fill(ShapeUtility.At(42 + slot * 6, 72, 3, 6), Theme.DarkNavy);

        void FillRoundedBox(float x, float y, float width, float height, float corner, SKColor colour)
        {
            using var paint = new SKPaint { Color = colour, IsAntialias = true };
            canvas.DrawRoundRect(x, y, width, height, corner, corner, paint);
        }
    }
}
