/*
 * Checks two binary formats for messages by writing small private classes to bytes and reading
 * them back. SerializerTests covers the byte format of Serializer, and BitSerializerTests the
 * packed format of BitSerializer, whose fields carry attributes for their order and size.
 * Deserialize takes an instance to read into as well as the bytes. Whole messages are compared
 * through their JSON, and two tests compare exact bytes, so a change of format shows up there. Cut
 * or damaged input has to end in an exception.
 */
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

    private class BaseMessage
    {
        public long inheritedNumber = 7;
    }

    /// <summary>
    /// The values are picked for their edge cases: letters outside ASCII, a negative fraction, a
    /// byte above 127, and a null both as a field and inside a list.
    /// </summary>
    private class MessageWithAllTypes : BaseMessage
    {
        public float singlePrecision = 1.5f;
        public double doublePrecision = -2.25;
        public byte smallNumber = 200;
        public bool flag = true;
        public char letter = 'é';
        public RaceSessionLength length = RaceSessionLength.Long;
        public string text = "Köln";
        /// <summary>
        /// The same kind of letter goes through the Latin-1 encoding here, where it takes one byte,
        /// not two as in UTF-8.
        /// </summary>
        [SerializerCharsetISO_8859_1] public string latinText = "é";
        public byte[] bytes = [1, 2, 3, 4];
        public int[] numbers = [5, 6];
        public List<Small?> list = [new Small { number = 1 }, null, new Small { text = "" }];
        public SimVector3 place = new(1, 2, 3);
        public Small? emptyValue = null;
    }

    /// <summary>
    /// The bytes read as an int 1 for the number of null fields, a short 2 for text as the second
    /// field, then the values 5 and -2 without any numbering. Everything is little-endian, so -2 is
    /// FE FF.
    /// </summary>
    [Fact]
    public void Of_a_null_field_only_the_field_number_is_stored() => Assert.Equal(
        [1, 0, 0, 0, 2, 0, 5, 0, 0, 0, 0xFE, 0xFF],
        Serializer.Serialize(new Small { number = 5, last = -2 }));

    [Fact]
    public void Values_of_every_type_can_be_serialised_and_read_again()
    {
        var originalMessage = new MessageWithAllTypes();
        // The target starts with another list, text and place, so equality in these shows that
        // they came from the bytes.
        var deserializedMessage =
            Serializer.Deserialize(new MessageWithAllTypes { list = [], text = "x", place = default },
                Serializer.Serialize(originalMessage))!;

        Assert.Equal(Json.Write(originalMessage), Json.Write(deserializedMessage));
        // A null entry must keep its position, and an empty text must not turn into null.
        Assert.Null(deserializedMessage.list[1]);
        Assert.Equal("", deserializedMessage.list[2]!.text);
    }

    [Fact]
    public void Single_values_can_be_serialised_without_a_message_around_them()
    {
        Assert.Equal("654", Serializer.Deserialize("", Serializer.Serialize("654")));
        Assert.Equal([1, 2], Serializer.Deserialize(new List<int>(), Serializer.Serialize(new List<int> { 1, 2 }))!);
    }

    [Fact]
    public void Incomplete_messages_and_messages_with_a_wrong_length_are_rejected()
    {
        // Tries each shorter prefix, from no bytes to one byte too few. The kind of exception may
        // depend on where the cut falls, so any is accepted.
        var whole = Serializer.Serialize(new MessageWithAllTypes());
        for (var length = 0; length < whole.Length; length++)
        {
            Assert.ThrowsAny<Exception>(() => Serializer.Deserialize(new MessageWithAllTypes(), whole[..length]));
        }

        // No field is null, so the first four bytes are a count of 0 and the length of the array
        // follows at offset 4. Overwriting it claims far more numbers than the data holds.
        var damagedBytes = Serializer.Serialize(new NumbersMessage { numbers = [1] });
        BinaryPrimitives.WriteInt32LittleEndian(damagedBytes.AsSpan(4), int.MaxValue);
        Assert.Throws<InvalidDataException>(() => Serializer.Deserialize(new NumbersMessage(), damagedBytes));
    }

    private class NumbersMessage
    {
        public int[] numbers = [];
    }
}

public class BitSerializerTests
{
    /// <summary>
    /// Numbers in the attributes give the order of fields, and the bit count limits the range: up
    /// to 31 for id takes five bits.
    /// </summary>
    private class Car
    {
        [SerializerBitSize(0, BPBitCount.BC31)]
        public int id;
        [SerializerBitSize(1, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)]
        public float x;
        [SerializerBitAttribute(2)] public bool flag;
    }

    private class Field
    {
        /// <summary>
        /// The declared size is 20, and the tests fill in exactly 20 entries. The stints below have
        /// no declared size and may vary in number.
        /// </summary>
        [SerializerBitArraySize(0, 20)] public Car?[] cars = new Car?[20];
        [SerializerBitSize(1, BPBitCount.BC63)]
        public int lap;
        [SerializerBitArrayNoSize(2)] public Stint[] stints = [];
        [SerializerBitAttribute(3)] public string text = "";
    }

    private class Stint
    {
        [SerializerBitSize(0, BPBitCount.BC63)]
        public short lap;
    }

    private class FlagAndNumber
    {
        [SerializerBitAttribute(0)] public bool flag = true;
        [SerializerBitSize(1, BPBitCount.BC7)] public int number = 5;
    }

    /// <summary>
    /// After four zero bytes comes the flag as 1, then 5 in three bits as 101, highest bit first.
    /// The rest of the last byte is filled with zeros.
    /// </summary>
    [Fact]
    public void Bits_are_written_in_a_fixed_order() =>
        Assert.Equal([0, 0, 0, 0, 0b1101_0000], BitSerializer.Serialize(new FlagAndNumber()));

    /// <summary>
    /// Truncation goes towards zero: 0.9996 becomes 0.999, where rounding would give 1. The sign
    /// survives because x is declared as signed.
    /// </summary>
    [Theory]
    [InlineData(-12.5f, -12.5f)]
    [InlineData(12.5f, 12.5f)]
    [InlineData(0.9996f, 0.999f)]
    [InlineData(0, 0)]
    public void Fractions_are_truncated_to_the_decimal_places_that_are_sent(float originalValue, float expectedValue) =>
        Assert.Equal(expectedValue,
            BitSerializer.Deserialize(new Car(), BitSerializer.Serialize(new Car { x = originalValue }))!.x, 1e-6f);

    /// <summary>
    /// BC63 leaves six bits. 70 is 1000110 in binary, and its low six bits 000110 are 6. For -3 the
    /// magnitude 3 is sent; the low bits of its two's complement would give 61.
    /// </summary>
    [Theory]
    [InlineData(70, 6)]
    [InlineData(-3, 3)]
    public void Numbers_that_are_too_large_lose_their_highest_bits_and_negative_ones_their_sign(int originalValue,
        int expectedValue)
    {
        var field = new Field { cars = [.. Enumerable.Repeat(new Car(), 20)], lap = originalValue };
        Assert.Equal(expectedValue, BitSerializer.Deserialize(new Field(), BitSerializer.Serialize(field))!.lap);
    }

    [Fact]
    public void A_message_with_null_entries_in_an_array_can_be_serialised_and_read_again()
    {
        // The last of the 20 cars is null, and the long text makes the message much larger than
        // its numbers alone would.
        var originalMessage = new Field
        {
            cars =
            [
                .. Enumerable.Range(0, 20)
                    .Select(i => i < 19 ? new Car { id = i, x = i * -1.25f, flag = i % 2 == 0 } : null)
            ],
            lap = 9,
            stints = [new() { lap = 3 }, new() { lap = 7 }],
            text = new string('x', 2000),
        };
        var deserializedMessage = BitSerializer.Deserialize(new Field(), BitSerializer.Serialize(originalMessage));
        Assert.Equal(Json.Write(originalMessage), Json.Write(deserializedMessage));
    }

    [Fact]
    public void Numbers_can_also_be_written_with_full_precision()
    {
        // The bool goes first so that the numbers after it do not start on a byte boundary. Values
        // must be read in the order in which they were written.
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
        // Cuts 20 bytes off the end. Subclasses of IOException, such as the one for the end of a
        // stream, also count.
        var whole = BitSerializer.Serialize(new Field { cars = [.. Enumerable.Repeat(new Car(), 20)] });
        Assert.ThrowsAny<IOException>(() => BitSerializer.Deserialize(new Field(), whole[..^20]));
    }
}
