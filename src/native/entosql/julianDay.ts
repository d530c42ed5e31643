// Dates are stored as Julian days, which SQLite's own date functions understand, and leave as ISO texts.

/** The Julian day of 1 January 1970, 0:00 UTC, and the milliseconds of a day. */
const dayOfEpoch = 2440587.5;
const dayLength = 86_400_000;

const twoDigits = Array.from({ length: 60 }, (_, value) => String(value).padStart(2, "0"));

// Rows that lie together were mostly written on the same day, so its text is made once.
let knownDay = Number.NaN;
let knownDate = "";

export function isoFromJulianDay(julianDay: number): string {
  const time = Math.round((julianDay - dayOfEpoch) * dayLength);
  const day = Math.floor(time / dayLength);
  if (day !== knownDay) {
    knownDate = new Date(day * dayLength).toISOString().slice(0, -13);
    knownDay = day;
  }
  const milliseconds = time - day * dayLength;
  const seconds = Math.floor(milliseconds / 1000);
  const minutes = Math.floor(seconds / 60);
  const fraction = String(1000 + milliseconds - seconds * 1000).slice(1);
  const clock = `${twoDigits[Math.floor(minutes / 60)]}:${twoDigits[minutes % 60]}:${twoDigits[seconds % 60]}`;
  return `${knownDate}${clock}.${fraction}Z`;
}

const isoDate = /^([+-]\d\d)?\d{4}-\d\d-(\d\d)(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?$/i;

/**
 * The Julian day of an ISO text, rounded as SQLite's own `julianday` does, so that equal times are equal numbers.
 * A text that names no zone is in UTC. NaN for any other text, and for 30 February.
 */
export function julianDayFromIso(text: string): number {
  const [, , day, zone] = isoDate.exec(text) ?? [];
  if (day === undefined) return Number.NaN;
  const [date] = text.split(/[T ]/i);
  // Days that the month doesn't have would count on into the next one.
  if (new Date(Date.parse(date)).getUTCDate() !== Number(day)) return Number.NaN;
  return (Date.parse(date === text || zone ? text : `${text}Z`) + dayOfEpoch * dayLength) / dayLength;
}
