import { ASystem } from "./ASystem.ts";

const two32 = 0x1_0000_0000n;

/** A signed whole number of 64 bits, which never changes: sizes and offsets in large files. */
export class ALong {
  static readonly ZERO = new ALong(0n);
  static readonly ONE = new ALong(1n);
  static readonly MINUS_ONE = new ALong(-1n);

  private readonly value: bigint;

  private constructor(value: bigint) {
    this.value = BigInt.asIntN(64, value);
  }

  /** Drops a fraction. */
  static fromInt(value: number): ALong {
    return new ALong(BigInt(Math.trunc(value)));
  }

  /** @param high are the upper 32 bits, `low` the lower ones */
  static fromHighLow(high: number, low: number): ALong {
    return new ALong(BigInt(high) * two32 + BigInt(low));
  }

  /** Takes the most significant byte first. Bytes may be signed. */
  static fromBytes(
    b7: number,
    b6: number,
    b5: number,
    b4: number,
    b3: number,
    b2: number,
    b1: number,
    b0: number,
  ): ALong {
    const high = ((b7 & 255) << 24) | ((b6 & 255) << 16) | ((b5 & 255) << 8) | (b4 & 255);
    const low = ((b3 & 255) << 24) | ((b2 & 255) << 16) | ((b1 & 255) << 8) | (b0 & 255);
    return ALong.fromHighLow(high, low >>> 0);
  }

  /** Returns byte `index`; 0 is the least significant, 7 the most. */
  getByte(index: number): number {
    return Number((this.value >> BigInt(8 * index)) & 255n);
  }

  /** Loses digits above 2^53. */
  toNumber(): number {
    return Number(this.value);
  }

  isZero(): boolean {
    return this.value === 0n;
  }

  isOne(): boolean {
    return this.value === 1n;
  }

  isNegative(): boolean {
    return this.value < 0n;
  }

  isPositive(): boolean {
    return this.value > 0n;
  }

  negate(): ALong {
    return new ALong(-this.value);
  }

  add(other: ALong): ALong {
    return new ALong(this.value + other.value);
  }

  addInt(other: number): ALong {
    return new ALong(this.value + BigInt(other));
  }

  sub(other: ALong): ALong {
    return new ALong(this.value - other.value);
  }

  subInt(other: number): ALong {
    return new ALong(this.value - BigInt(other));
  }

  mul(other: ALong): ALong {
    return new ALong(this.value * other.value);
  }

  mulInt(other: number): ALong {
    return new ALong(this.value * BigInt(other));
  }

  /** Drops the fraction. */
  div(other: ALong): ALong {
    ASystem.assertNot(other.isZero(), "ALong division by ALong zero");
    return new ALong(this.value / other.value);
  }

  /** Drops the fraction. */
  divInt(divisor: number): ALong {
    ASystem.assertNot(divisor === 0, "ALong division by int zero");
    return new ALong(this.value / BigInt(divisor));
  }

  /** Returns the remainder of the absolute values, which is never negative. */
  modInt(divisor: number): number {
    ASystem.assertNot(divisor === 0, "ALong modulo by int zero");
    return Math.abs(Number(this.value % BigInt(divisor)));
  }

  same(other: ALong): boolean {
    return this.value === other.value;
  }

  isSmallerThan(other: ALong): boolean {
    return this.value < other.value;
  }

  isLargerThanOrEqualTo(other: ALong): boolean {
    return this.value >= other.value;
  }

  toString(): string {
    return this.value.toString();
  }

  /** Reads digits "0" to "9" and "A" to "Z", with "-" before them if negative. They aren't checked against the radix. */
  static fromRadixString(text: string, radix: number): ALong {
    checkRadix(radix);
    const isNegative = text.startsWith("-");
    let sum = 0n;
    for (let i = isNegative ? 1 : 0; i < text.length; i++) {
      const code = text.charCodeAt(i);
      sum = sum * BigInt(radix) + BigInt(Math.max(0, code >= 65 ? code - 55 : code - 48));
    }
    return new ALong(isNegative ? -sum : sum);
  }

  /** Writes at most 20 digits; throws if the number has more. */
  getRadixString(radix: number): string {
    checkRadix(radix);
    const digits = this.value.toString(radix).toUpperCase();
    const hasRoom = digits.length - (this.isNegative() ? 1 : 0) <= 20;
    const halves = `${this.value >> 32n};${BigInt.asUintN(32, this.value)}`;
    ASystem.assertNot(!hasRoom, `Failed to convert longHL to string (radix ${radix}): ${halves}`);
    return digits;
  }
}

function checkRadix(radix: number): void {
  ASystem.assertNot(radix < 2 || radix > 36, `Invalid radix: ${radix}`);
}
