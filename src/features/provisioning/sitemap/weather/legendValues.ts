/** A colour of the scale, and the value that it means. */
export interface ColorStop {
  readonly color: string;
  readonly value: number;
}

/** Returns the value at a place along the scale, whose stops stand at equal distances. */
export function percentageToValue(stops: readonly ColorStop[], percentage: number): number {
  const last = stops.length - 1;
  if (last < 1) return stops[0]?.value ?? 0;
  const place = (Math.min(Math.max(percentage, 0), 100) / 100) * last;
  const index = Math.min(Math.floor(place), last - 1);
  const [{ value: from }, { value: to }] = [stops[index], stops[index + 1]];
  return from + (to - from) * (place - index);
}

/** Small values get more decimals. */
export function formatLegendValue(value: number): string {
  const digits = Math.abs(value) >= 1 ? 2 : 4;
  const format = { minimumFractionDigits: digits, maximumFractionDigits: digits };
  return new Intl.NumberFormat(globalThis.document?.documentElement.lang || undefined, format).format(value);
}
