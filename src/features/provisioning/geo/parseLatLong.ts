const anglePattern = new RegExp(
  String.raw`^\s*(?<degrees>[-+−]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)\s*(?:[°º:]|deg(?:rees?)?)?\s*` +
    String.raw`(?:(?<minutes>\d+(?:\.\d+)?)\s*['′’:]?\s*)?(?:(?<seconds>\d+(?:\.\d+)?)\s*(?:["″”]|'')?\s*)?` +
    "(?:(?<side>north|south|east|west|[NSEW])(?![a-z]))?(?<rest>.*)$",
  "is",
);
/** Text after an angle is ignored, except where it may belong to the angle. */
const unreadPattern = /\d|\b(?:north|south|east|west|[NSEW])\b/i;

interface Angle {
  readonly value: number;
  /** Which axis its letter names, if it has one. */
  readonly axis?: "latitude" | "longitude";
}

/**
 * Reads a position as people type it: "47.5, 8.25" or 47°30'N, 8°15'E. Latitude comes first, unless letters say otherwise.
 * Returns [latitude, longitude], or `undefined` for anything that isn't a position.
 */
export function parseLatLong(text: string): [latitude: number, longitude: number] | undefined {
  // In "47,5, 8,25" and "47,5; 8,25" the other commas belong to the numbers.
  const spaced = text.split(/;|,\s+/);
  const parts = spaced.length === 2 ? spaced.map((part) => part.replace(/(\d),(\d)/, "$1.$2")) : text.split(",");
  if (parts.length !== 2) return undefined;
  const [first, second] = parts.map(parseAngle);
  if (!first || !second || (first.axis && first.axis === second.axis)) return undefined;
  const isSwapped = first.axis === "longitude" || second.axis === "latitude";
  const [latitude, longitude] = isSwapped ? [second.value, first.value] : [first.value, second.value];
  return Math.abs(latitude) < 90 && Math.abs(longitude) < 180 ? [latitude, longitude] : undefined;
}

function parseAngle(text: string): Angle | undefined {
  const { degrees, minutes, seconds, side, rest } = anglePattern.exec(text)?.groups ?? {};
  if (degrees === undefined || unreadPattern.test(rest)) return undefined;
  // Only the last of the numbers may have a fraction.
  if ((minutes && !/^\D?\d+$/.test(degrees)) || (seconds && !/^\d+$/.test(minutes))) return undefined;
  if (Number(minutes ?? 0) >= 60 || Number(seconds ?? 0) >= 60) return undefined;
  const isNegative = /^[-−]/.test(degrees);
  const size = Number(degrees.replace(/^[-+−]/, "")) + Number(minutes ?? 0) / 60 + Number(seconds ?? 0) / 3600;
  if (!side) return { value: isNegative ? -size : size };
  // "-33 S" may mean either side.
  if (isNegative) return undefined;
  const letter = side[0].toUpperCase();
  return {
    value: letter === "S" || letter === "W" ? -size : size,
    axis: letter === "N" || letter === "S" ? "latitude" : "longitude",
  };
}
