using SkiaSharp;

/// <summary>Seven small presents in a row. Today's stands out of it; a day that was missed moves nothing.</summary>
public class DailyLoginDialogBox : UIDialogBox
{
    public const int Days = 7;

    public DailyLoginDayEntry[] days;
    public Label info;

    /// <summary>The present of each day, which of them is next, and whether it can be had now.</summary>
    public static Func<(IReadOnlyList<RewardFace> Rewards, int Day, bool Ready)> Status { get; set; } = () => ([], 0, false);
    public static Action<Action> Claim { get; set; } = done => done();

    protected override void Layout(Ui ui) => ui.WideDialog(1088, 424, dialog =>
    {
        dialog.Title("Good to see you");
        dialog.Content.Words(out info, "Miss a day and your place in the row waits for you.");
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Row(row => days = row.Many<DailyLoginDayEntry>(Days), 8).Loose().Fill(24, 128, 24, 24);
    });

    public void Show()
    {
        var (rewards, day, ready) = Status();
        for (var i = 0; i < days.Length; i++)
        {
            days[i].SetActive(i < rewards.Count);
            if (i < rewards.Count) days[i].Setup(i, rewards[i], i < day ? RewardLook.Claimed : i == day && ready ? RewardLook.Ready : RewardLook.Ahead, OnClaim);
        }
        Open();
    }

    private void OnClaim()
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Claim(() =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            Show();
        });
    }

    public override void OnBackButton() => Hide();
}

/// <summary>A day of the row: its name over its present. Today's is wide and has the button; the last one is the largest of the others.</summary>
public class DailyLoginDayEntry : UIElement
{
    private const float Narrow = 110, Last = 146, Wide = 296, Low = 184, Middle = 224, High = 272;

    public Label dayLabel;
    public RewardCell reward;
    public Node today;
    public DayPicture picture;
    public Label amount;
    public Button button;

    protected override void Layout(Ui ui)
    {
        ui.Text(out dayLabel, "", Cut.NameS, Ink.Soft, Align.Centre).Along(18);
        ui.Add(out reward).Fill(0, 26);
        ui.Box(big =>
        {
            big.Put("Picture", out picture).Fill();
            big.Name("Today").At(20, 16, 200, 22);
            big.Text(out amount, "", Cut.Title).At(20, 40, 256, 40);
            big.Main(out button, Texts.Collect, "").AlongFoot(56, 16, 16, 8);
        }, "Today").Fill().As(out today);
    }

    public void Setup(int day, RewardFace face, RewardLook look, Action onClaim)
    {
        var now = look == RewardLook.Ready;
        Node.Rect.Size = now ? new(Wide, High) : day == DailyLoginDialogBox.Days - 1 ? new(Last, Middle) : new(Narrow, Low);
        dayLabel.Say(Texts.DayNumber, day + 1);
        dayLabel.SetActive(!now);
        reward.SetActive(!now);
        today.SetActive(now);
        reward.Setup(face, look);
        picture.Face = face;
        amount.Text = face.Value;
        button.Clicked.RemoveAll();
        button.Clicked.Add(onClaim);
    }
}

/// <summary>Today's present under the rays of the morning.</summary>
public sealed class DayPicture : StillPicture
{
    public RewardFace Face { get; set { field = value; Changed(); } } = new("", Theme.Bone, "");

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        using (var shape = new SKRoundRect(box, Theme.PanelCorner)) canvas.ClipRoundRect(shape, antialias: true);
        SkyArt.Dusk(canvas, box, .95f, .5f, .66f);
        SkyArt.Rays(canvas, box, new(box.MidX, box.Height * .66f), Theme.Bone.Alpha(.12f), 21);
        canvas.Translate(box.MidX, box.Height * .665f);
        canvas.Scale(1.15f);
        PictureArt.Floor(canvas, 76);
        if (Face.Sign == "cash") PictureArt.Notes(canvas, 3);
        else PictureArt.Token(canvas, Face.Sign, Face.Colour);
        canvas.Restore();
        SurfaceLook.LastLight(canvas, box);
    }
}
