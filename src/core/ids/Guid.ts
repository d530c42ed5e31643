/** A GUID: 32 hexadecimal digits in groups of 8-4-4-4-12. */
export type GuidString = string;

const pattern = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
const patternV4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
const digitsInGroups = /^([0-9a-f]{8})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{12})$/;

export const Guid = {
  empty: "00000000-0000-0000-0000-000000000000",
  isGuid: (text: string): boolean => pattern.test(text),
  isV4Guid: (text: string): boolean => patternV4.test(text),
  createValue,
  normalize,
} as const;

/** A new random version-4 GUID. */
function createValue(): GuidString {
  // Pages outside a secure context have the random source, but not `randomUUID`.
  if (typeof crypto.randomUUID === "function") return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  return normalize(Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join(""));
}

/** The lower-case form with dashes of a GUID in any case, with dashes anywhere; other text comes back as it is. */
function normalize(text: string): GuidString {
  const lower = text.toLowerCase().trim();
  if (pattern.test(lower)) return lower;
  const groups = digitsInGroups.exec(lower.replaceAll("-", ""));
  return groups ? groups.slice(1).join("-") : text;
}
