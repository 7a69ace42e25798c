/*
 * Turns a store item or a livery into an offer for the inherited dialog. Both overloads hand over
 * a function, not a finished offer, because the base class calls it again when a sale ends and
 * must then get the offer as it is at that moment.
 */
using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>Shows an offer of the shop that the game opens by itself, for example on the home screen.</summary>
public class OpenAppBundleDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(() =>
    {
        var offer = StoreScreenBundleItem.CreatePopupOffer(item);
        // A section that the switch doesn't list gives null, and the offer keeps the text it was
        // created with.
        if (GetOfferTypeText(item.section) is { } kind) offer.Text = Localisation.Localise(kind);
        return offer;
    });

    private static string? GetOfferTypeText(Sections section) => section switch
    {
        Sections.Starter1 => Texts.StarterPack,
        Sections.Starter2 => Texts.StarterPack2,
        Sections.PromotionDeals => Texts.PromotionOffer,
        Sections.FormulaE => Texts.ElectricCarOffer,
        Sections.ClassicCar => Texts.ClassicCarOffer,
        Sections.SixtiesCar => Texts.SixtiesCarOffer,
        Sections.Daily or Sections.HomeScreen or Sections.ConvertBundles or Sections.DailyBundles
            or Sections.LiveryBundles => Texts.SpecialOffer,
        _ => null,
    };

    public void Show(LiveryPropertiesEntry livery) => Show(() => LiveryStoreWidget.CreateOffer(livery));
}
