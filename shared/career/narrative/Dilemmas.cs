namespace Career;

public class Dilemma
{
    public enum Sender { Engineer, Media, Fan, BestDriver, WorstDriver }

    public int ID;
    public Sender sender;
    public string subject = "", text = "";
    public List<DilemmaOption> options = [];
    public List<DilemmaCriteria> criteria = [];
}

public class DilemmaOption
{
    public string ID = "";
    public int tweet;
    public DilemmaOutcome outcome = new();
}

public class DilemmaOutcome
{
    /// <summary>
    /// The money and the tokens that the answer brings; negative if it costs them. In
    /// the content files, money is a percentage of the prize for a win.
    /// </summary>
    public int? MN, PT;
    public List<int>? Materials;
    public int? EngineerPerf, EngineerRel, EngineerPit, EngineerTrait, TempTrait, BothTempTrait, XPBoth;
}

public class DilemmaCriteria
{
    public string criteria = "";
    public int comparison, iValue;
}
