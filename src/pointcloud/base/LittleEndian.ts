/*
 * Converts numbers and texts to and from bytes, either in a byte array at a given offset or in a
 * stream. The buffer functions hold the byte layout; the stream functions for numbers of several
 * bytes pass a small array through them, so both routes share one format. A text is a four-byte
 * count of UTF-16 units, then two bytes for each unit, with a negative count for an absent text.
 * Floats and doubles go through one shared scratch array, which is filled and read within the same
 * call.
 */
import type { InStream, OutStream } from "./ABufferInStream.ts";
import { ALong } from "./ALong.ts";
import { ASystem } from "./ASystem.ts";

// Scratch space: each call overwrites it.
const scratch = new Uint8Array(8);
/**
 * Shares its eight bytes with `scratch`, so what is set as bytes there can be read here as a
 * number, and the other way round.
 */
const scratchView = new DataView(scratch.buffer);

/**
 * Reads and writes numbers and texts, the least significant byte first. Bytes, shorts and integers of three bytes are
 * read as unsigned, those of four bytes as signed.
 */
export const LittleEndian = {
  readBufferByte: (buffer: Uint8Array, offset: number): number => buffer[offset],
  // The bytes 34 12 give 0x1234. A position past the end counts as zero here, because the bit
  // operators turn `undefined` into 0.
  readBufferShort: (buffer: Uint8Array, offset: number): number => buffer[offset] | (buffer[offset + 1] << 8),
  readBufferInteger3: (buffer: Uint8Array, offset: number): number =>
    buffer[offset] | (buffer[offset + 1] << 8) | (buffer[offset + 2] << 16),
  // Shifting the last byte by 24 puts its top bit into the sign, so FF FF FF FF reads as -1.
  readBufferInteger: (buffer: Uint8Array, offset: number): number =>
    buffer[offset] | (buffer[offset + 1] << 8) | (buffer[offset + 2] << 16) | (buffer[offset + 3] << 24),

  readBufferLong(buffer: Uint8Array, offset: number): ALong {
    const [b0, b1, b2, b3, b4, b5, b6, b7] = buffer.subarray(offset, offset + 8);
    // The last byte in the buffer is the most significant one and therefore goes first.
    return ALong.fromBytes(b7, b6, b5, b4, b3, b2, b1, b0);
  },

  readBufferFloat(buffer: Uint8Array, offset: number): number {
    // Replaces four of the eight scratch bytes; the rest may hold an earlier value, which
    // `getFloat32` doesn't touch.
    scratch.set(buffer.subarray(offset, offset + 4));
    return scratchView.getFloat32(0, true);
  },

  readBufferDouble(buffer: Uint8Array, offset: number): number {
    scratch.set(buffer.subarray(offset, offset + 8));
    return scratchView.getFloat64(0, true);
  },

  /** `undefined` for an absent text. */
  readBufferString(buffer: Uint8Array, offset: number): string | undefined {
    const length = LittleEndian.readBufferInteger(buffer, offset);
    if (length < 0) return undefined;
    // Checked before the loop, since reading past the end would yield zero characters instead of
    // failing. Three characters at offset 0 need 4 + 2 * 3 = 10 bytes.
    ASystem.assert0(offset + 4 + 2 * length <= buffer.length, `A text of ${length} characters is cut short`);
    let text = "";
    for (let i = 0; i < length; i++) {
      // Joins UTF-16 units, so a character outside the basic plane comes as two units that form a
      // pair again.
      text += String.fromCharCode(LittleEndian.readBufferShort(buffer, offset + 4 + 2 * i));
    }
    return text;
  },

  writeBufferByte: (buffer: Uint8Array, offset: number, value: number): void => {
    buffer[offset] = value;
  },
  writeBufferShort: (buffer: Uint8Array, offset: number, value: number): void => write(buffer, offset, value, 2),
  writeBufferInteger3: (buffer: Uint8Array, offset: number, value: number): void => write(buffer, offset, value, 3),
  // Negative numbers are written in two's complement: -5 becomes FB FF FF FF.
  writeBufferInteger: (buffer: Uint8Array, offset: number, value: number): void => write(buffer, offset, value, 4),

  writeBufferLong(buffer: Uint8Array, offset: number, value: ALong): void {
    for (let i = 0; i < 8; i++) buffer[offset + i] = value.getByte(i);
  },

  writeBufferFloat(buffer: Uint8Array, offset: number, value: number): void {
    // Rounds to single precision, so 0.1 is read back as about 0.100000001.
    scratchView.setFloat32(0, value, true);
    buffer.set(scratch.subarray(0, 4), offset);
  },

  writeBufferDouble(buffer: Uint8Array, offset: number, value: number): void {
    scratchView.setFloat64(0, value, true);
    buffer.set(scratch, offset);
  },

  // The size given here must match the number of bytes that the buffer function reads.
  readStreamByte: (stream: InStream): number => readStream(stream, 1, LittleEndian.readBufferByte),
  readStreamShort: (stream: InStream): number => readStream(stream, 2, LittleEndian.readBufferShort),
  readStreamInteger3: (stream: InStream): number => readStream(stream, 3, LittleEndian.readBufferInteger3),
  readStreamInteger: (stream: InStream): number => readStream(stream, 4, LittleEndian.readBufferInteger),
  readStreamLong: (stream: InStream): ALong => readStream(stream, 8, LittleEndian.readBufferLong),
  readStreamFloat: (stream: InStream): number => readStream(stream, 4, LittleEndian.readBufferFloat),
  readStreamDouble: (stream: InStream): number => readStream(stream, 8, LittleEndian.readBufferDouble),

  /** `undefined` for an absent text. */
  readStreamString(stream: InStream): string | undefined {
    const length = LittleEndian.readStreamInteger(stream);
    if (length < 0) return undefined;
    let text = "";
    // The length can't be checked beforehand as in a buffer; a stream that ends too early makes
    // `readStream` throw.
    for (let i = 0; i < length; i++) text += String.fromCharCode(LittleEndian.readStreamShort(stream));
    return text;
  },

  // Hands the number to the stream directly, so it is cut to 0 to 255 here: -1 is written as 255.
  writeStreamByte: (stream: OutStream, value: number): void => stream.write(value & 255),
  writeStreamShort: (stream: OutStream, value: number): void =>
    writeStream(stream, 2, LittleEndian.writeBufferShort, value),
  writeStreamInteger3: (stream: OutStream, value: number): void =>
    writeStream(stream, 3, LittleEndian.writeBufferInteger3, value),
  writeStreamInteger: (stream: OutStream, value: number): void =>
    writeStream(stream, 4, LittleEndian.writeBufferInteger, value),
  writeStreamLong: (stream: OutStream, value: ALong): void =>
    writeStream(stream, 8, LittleEndian.writeBufferLong, value),
  writeStreamFloat: (stream: OutStream, value: number): void =>
    writeStream(stream, 4, LittleEndian.writeBufferFloat, value),
  writeStreamDouble: (stream: OutStream, value: number): void =>
    writeStream(stream, 8, LittleEndian.writeBufferDouble, value),

  writeStreamString(stream: OutStream, text: string | undefined): void {
    // Counts UTF-16 units, not visible characters: "🌍" counts as 2. An absent text is -1 with
    // nothing after it, which keeps it apart from the empty text with count 0.
    LittleEndian.writeStreamInteger(stream, text?.length ?? -1);
    for (let i = 0; i < (text?.length ?? 0); i++) LittleEndian.writeStreamShort(stream, text?.charCodeAt(i) ?? 0);
  },
};

function write(buffer: Uint8Array, offset: number, value: number, size: number): void {
  // The shift takes the value as a 32-bit integer, dropping a fraction, and the byte array keeps
  // the lowest eight bits of the result. 0x1234 in two bytes becomes 34, then 12.
  for (let i = 0; i < size; i++) buffer[offset + i] = value >> (8 * i);
}

function readStream<T>(stream: InStream, size: number, read: (buffer: Uint8Array, offset: number) => T): T {
  const bytes = new Uint8Array(size);
  for (let i = 0; i < size; i++) {
    const byte = stream.read();
    // A negative result marks the end of the stream. Without the check, -1 would be stored as the
    // byte 255.
    ASystem.assert0(byte >= 0, "The data end within a value");
    bytes[i] = byte;
  }
  return read(bytes, 0);
}

function writeStream<T>(
  stream: OutStream,
  size: number,
  writeValue: (buffer: Uint8Array, offset: number, value: T) => void,
  value: T,
): void {
  const bytes = new Uint8Array(size);
  writeValue(bytes, 0, value);
  for (const byte of bytes) stream.write(byte);
}
