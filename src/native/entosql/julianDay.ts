// Dates are stored as Julian days, which SQLite's own date functions understand, and leave as ISO texts.

const dayOfEpoch = 2440587.5;
const dayLength = 86_400_000;

export function isoFromJulianDay(day: number): string {
  return new Date(Math.round((day - dayOfEpoch) * dayLength)).toISOString();
}

/** NaN for a text that is no date. */
export function julianDayFromIso(text: string): number {
  return Date.parse(text) / dayLength + dayOfEpoch;
}
