const number = String.raw`[+-]?(?:\d+\.?\d*|\.\d+)`;
const anglePattern = new RegExp(
  String.raw`^\s*(?<degrees>${number}(?:e[+-]?\d+)?)\s*°?\s*` +
    String.raw`(?:(?<minutes>\d+(?:\.\d+)?)\s*['′’]\s*)?(?:(?<seconds>\d+(?:\.\d+)?)\s*["″”]\s*)?(?<side>[NSEW](?![a-z]))?`,
  "i",
);

interface Angle {
  readonly value: number;
  /** Which axis its letter names, if it has one. */
  readonly axis?: "latitude" | "longitude";
}

/**
 * Reads a position as people type it: "47.5, 8.25" or 47°30'N, 8°15'E. Latitude comes first, unless letters say otherwise.
 * Returns [latitude, longitude], or `undefined` for what is no position.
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
  const { degrees, minutes = "0", seconds = "0", side } = anglePattern.exec(text)?.groups ?? {};
  if (degrees === undefined || Number(minutes) >= 60 || Number(seconds) >= 60) return undefined;
  const sign = degrees.startsWith("-") ? -1 : 1;
  const value = Number(degrees) + sign * (Number(minutes) / 60 + Number(seconds) / 3600);
  if (!side) return { value };
  const letter = side.toUpperCase();
  return {
    value: letter === "S" || letter === "W" ? -value : value,
    axis: letter === "N" || letter === "S" ? "latitude" : "longitude",
  };
}
