export interface TimeZone {
  /** Its IANA name. */
  readonly timezone: string;
  /** With its offset in front, as in "(UTC+01:00) Europe/Zurich". */
  readonly description: string;
}

let timeZones: readonly TimeZone[] | undefined;

/** The time zones that people can choose, from west to east. */
export function getTimeZones(): readonly TimeZone[] {
  timeZones ??= [...new Set([...Intl.supportedValuesOf("timeZone"), "UTC"])]
    .map((timezone) => ({ timezone, minutes: getStandardOffset(timezone) }))
    .sort((a, b) => a.minutes - b.minutes || a.timezone.localeCompare(b.timezone))
    .map(({ timezone, minutes }) => ({
      timezone,
      description: `(UTC${formatOffset(minutes)}) ${timezone.replaceAll("_", " ")}`,
    }));
  return timeZones;
}

export function isSupportedTimezone(name: string): boolean {
  return getTimeZones().some(({ timezone }) => timezone === name);
}

/** Returns the time zone of the browser; "" when it isn't among those to choose. */
export function getBrowserTimeZone(): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return isSupportedTimezone(timeZone) ? timeZone : "";
}

/** In minutes, without daylight saving time. */
function getStandardOffset(timeZone: string): number {
  const format = new Intl.DateTimeFormat("en", { timeZone, timeZoneName: "longOffset" });
  const year = new Date().getFullYear();
  const offsets = [0, 6].map((month) => {
    const name = format.formatToParts(new Date(year, month, 15)).find(({ type }) => type === "timeZoneName")?.value;
    const [, sign, hours, minutes] = /([+-])(\d+):(\d+)/.exec(name ?? "") ?? [];
    return sign === undefined ? 0 : (sign === "-" ? -1 : 1) * (Number(hours) * 60 + Number(minutes));
  });
  return Math.min(...offsets);
}

function formatOffset(minutes: number): string {
  const [hours, rest] = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60];
  return `${minutes < 0 ? "-" : "+"}${String(hours).padStart(2, "0")}:${String(rest).padStart(2, "0")}`;
}
