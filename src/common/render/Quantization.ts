/** The largest number of 16 bits, which the end of a range becomes. */
const rangeScale16 = 0xffff;
/** The largest number of 8 bits. */
const rangeScale8 = 0xff;

/**
 * Coordinates as whole numbers from 0 to `rangeScale`, spread over the range of what is quantized: a position is about
 * origin + quantized / scale. An axis without extent has the scale 0, and all positions on it become the origin.
 */
export const Quantization = {
  rangeScale16,
  rangeScale8,
  computeScale,
  isInRange,
  quantize,
  isQuantizable,
  unquantize,
  isQuantized,
} as const;

function computeScale(extent: number, rangeScale: number = rangeScale16): number {
  return extent === 0 ? 0 : rangeScale / extent;
}

function isInRange(quantized: number, rangeScale: number = rangeScale16): boolean {
  return quantized >= 0 && quantized < rangeScale + 1;
}

/** The nearest whole number; positions outside of the range go to its ends. */
function quantize(position: number, origin: number, scale: number, rangeScale: number = rangeScale16): number {
  return Math.floor(Math.max(0, Math.min(rangeScale, 0.5 + (position - origin) * scale)));
}

/** Whether the position, the origin and the scale are numbers. Positions outside of the range are clamped. */
function isQuantizable(position: number, origin: number, scale: number, rangeScale: number = rangeScale16): boolean {
  return isInRange(quantize(position, origin, scale, rangeScale));
}

function unquantize(quantized: number, origin: number, scale: number): number {
  return scale === 0 ? origin : origin + quantized / scale;
}

/** Whether a value is a whole number of 16 bits. */
function isQuantized(value: number): boolean {
  return isInRange(value) && Number.isInteger(value);
}
