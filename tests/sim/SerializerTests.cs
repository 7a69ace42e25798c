using System.Buffers.Binary;
using VLTShared;

namespace Tests;

public class SerializerTests
{
    private class Small
    {
        public int number;
        public string? text;
        public short last;
    }

    private class Base
    {
        public long fromBase = 7;
    }

    private class Everything : Base
    {
        public float single = 1.5f;
        public double exact = -2.25;
        public byte tiny = 200;
        public bool flag = true;
        public char letter = 'é';
        public RaceSessionLength length = RaceSessionLength.Long;
        public string text = "Köln";
        [SerializerCharsetISO_8859_1] public string latin = "é";
        public byte[] bytes = [1, 2, 3, 4];
        public int[] numbers = [5, 6];
        public List<Small?> list = [new Small { number = 1 }, null, new Small { text = "" }];
        public SimVector3 place = new(1, 2, 3);
        public Small? nothing = null;
    }

    [Fact]
    public void A_missing_value_leaves_only_its_number() => Assert.Equal(
        [1, 0, 0, 0, 2, 0, 5, 0, 0, 0, 0xFE, 0xFF],
        Serializer.Serialize(new Small { number = 5, last = -2 }));

    [Fact]
    public void Every_kind_of_value_comes_back()
    {
        var sent = new Everything();
        var read = Serializer.Deserialize(new Everything { list = [], text = "x", place = default }, Serializer.Serialize(sent))!;

        Assert.Equal(Json.Write(sent), Json.Write(read));
        Assert.Null(read.list[1]);
        Assert.Equal("", read.list[2]!.text);
    }

    [Fact]
    public void Values_travel_alone_too()
    {
        Assert.Equal("654", Serializer.Deserialize("", Serializer.Serialize("654")));
        Assert.Equal([1, 2], Serializer.Deserialize(new List<int>(), Serializer.Serialize(new List<int> { 1, 2 }))!);
    }

    [Fact]
    public void Messages_that_end_early_or_lie_about_their_length_are_refused()
    {
        var whole = Serializer.Serialize(new Everything());
        for (var length = 0; length < whole.Length; length++)
        {
            Assert.ThrowsAny<Exception>(() => Serializer.Deserialize(new Everything(), whole[..length]));
        }

        var lying = Serializer.Serialize(new Holder { numbers = [1] });
        BinaryPrimitives.WriteInt32LittleEndian(lying.AsSpan(4), int.MaxValue);
        Assert.Throws<InvalidDataException>(() => Serializer.Deserialize(new Holder(), lying));
    }

    private class Holder
    {
        public int[] numbers = [];
    }
}

public class BitSerializerTests
{
    private class Car
    {
        [SerializerBitSize(0, BPBitCount.BC31)] public int id;
        [SerializerBitSize(1, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)] public float x;
        [SerializerBitAttribute(2)] public bool flag;
    }

    private class Field
    {
        [SerializerBitArraySize(0, 20)] public Car?[] cars = new Car?[20];
        [SerializerBitSize(1, BPBitCount.BC63)] public int lap;
        [SerializerBitArrayNoSize(2)] public Stint[] stints = [];
        [SerializerBitAttribute(3)] public string text = "";
    }

    private class Stint
    {
        [SerializerBitSize(0, BPBitCount.BC63)] public short lap;
    }

    private class FlagAndNumber
    {
        [SerializerBitAttribute(0)] public bool flag = true;
        [SerializerBitSize(1, BPBitCount.BC7)] public int number = 5;
    }

    [Fact]
    public void Bits_stand_where_the_format_has_them() =>
        Assert.Equal([0, 0, 0, 0, 0b1101_0000], BitSerializer.Serialize(new FlagAndNumber()));

    [Theory]
    [InlineData(-12.5f, -12.5f)]
    [InlineData(12.5f, 12.5f)]
    [InlineData(0.9996f, 0.999f)]
    [InlineData(0, 0)]
    public void Fractions_are_cut_to_their_places(float sent, float read) =>
        Assert.Equal(read, BitSerializer.Deserialize(new Car(), BitSerializer.Serialize(new Car { x = sent }))!.x, 1e-6f);

    [Theory]
    [InlineData(70, 6)]
    [InlineData(-3, 3)]
    public void Numbers_that_do_not_fit_lose_their_high_bits_and_their_sign(int sent, int read)
    {
        var field = new Field { cars = [.. Enumerable.Repeat(new Car(), 20)], lap = sent };
        Assert.Equal(read, BitSerializer.Deserialize(new Field(), BitSerializer.Serialize(field))!.lap);
    }

    [Fact]
    public void A_field_with_empty_places_comes_back_whole()
    {
        var sent = new Field
        {
            cars = [.. Enumerable.Range(0, 20).Select(i => i < 19 ? new Car { id = i, x = i * -1.25f, flag = i % 2 == 0 } : null)],
            lap = 9,
            stints = [new() { lap = 3 }, new() { lap = 7 }],
            text = new string('x', 2000),
        };
        var read = BitSerializer.Deserialize(new Field(), BitSerializer.Serialize(sent));
        Assert.Equal(Json.Write(sent), Json.Write(read));
    }

    [Fact]
    public void Whole_numbers_and_fractions_can_also_travel_as_they_are()
    {
        var writer = new BitWriter();
        writer.WriteBool(true);
        writer.WriteInt(int.MaxValue);
        writer.WriteLong(-5_000_000_000);
        writer.WriteFloat(-0.1f);
        writer.WriteDouble(Math.PI);
        var reader = new BitReader();
        reader.Setup(writer.ToArray());
        Assert.Equal((true, int.MaxValue, -5_000_000_000, -0.1f, Math.PI),
            (reader.ReadBool(), reader.ReadInt(), reader.ReadLong(), reader.ReadFloat(), reader.ReadDouble()));
    }

    [Fact]
    public void A_message_that_ends_early_is_refused()
    {
        var whole = BitSerializer.Serialize(new Field { cars = [.. Enumerable.Repeat(new Car(), 20)] });
        Assert.ThrowsAny<IOException>(() => BitSerializer.Deserialize(new Field(), whole[..^20]));
    }
}
