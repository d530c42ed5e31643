/**
 * Reading and writing the text of ids: "0x" and up to 16 lower-case hexadecimal digits without leading zeros,
 * or "0" for the invalid id. The last 10 digits are the local id, those before them the briefcase id.
 * Everyone uses these through `Id64`.
 */

/** The text of a 64-bit id. */
export type Id64String = string;

/** The text of the id that names nothing. */
export const invalidId64: Id64String = "0";

/** The briefcase id of transient ids: the highest there is, which no briefcase is given. */
export const transientBriefcaseId = 0xffffff;
const transientPrefix = `0x${transientBriefcaseId.toString(16)}`;

/** "0x" and 16 digits. */
const maxTextLength = 18;
const localDigits = 10;
const highestLocalId = 2 ** 40 - 1;
const highestBriefcaseId = 2 ** 24 - 1;
const zeros = Array.from({ length: localDigits }, (_, count) => "0".repeat(count));

/** Whether a text is a well-formed id; "0" is one. */
export function isId64(text: string): boolean {
  const length = text.length;
  if (length === 0 || length > maxTextLength || text.charCodeAt(0) !== 48) return false;
  if (length === 1) return true;
  if (length === 2 || text.charCodeAt(1) !== 120) return false;
  if (!isHexNumber(text, 2, length <= localDigits + 2 ? length : length - localDigits)) return false;
  if (length <= localDigits + 2) return true;

  let start = length - localDigits;
  while (start < length && text.charCodeAt(start) === 48) start++;
  return isHexNumber(text, start, length);
}

/** Whether a text is a well-formed id other than "0". */
export function isValidId64(text: string): boolean {
  return text !== invalidId64 && isId64(text);
}

/** Whether an id belongs to graphics that were made while viewing and are stored nowhere. */
export function isTransientId(id: Id64String): boolean {
  return id.length === maxTextLength && id.startsWith(transientPrefix);
}

/** The low 32 bits of a well-formed id. */
export function getLowerUint32(id: Id64String): number {
  return wordFromDigits(id, Math.max(2, id.length - 8), id.length);
}

/** The high 32 bits of a well-formed id. */
export function getUpperUint32(id: Id64String): number {
  return wordFromDigits(id, 2, id.length - 8);
}

/** The id made of two 32-bit words, or "0" where its local id would be 0. */
export function fromUint32Pair(lower: number, upper: number): Id64String {
  if ((lower | (upper & 0xff)) === 0) return invalidId64;
  let length = writeDigits(upper, 2);
  length = writeDigits(lower, length);
  textCodes.length = length;
  return String.fromCharCode.apply(null, textCodes);
}

/** The id of a local id within a briefcase, or "0" where the two can't make an id. */
export function fromLocalAndBriefcaseIds(localId: number, briefcaseId: number): Id64String {
  if (typeof localId !== "number" || typeof briefcaseId !== "number") return invalidId64;
  const local = Math.floor(localId);
  const briefcase = Math.floor(briefcaseId);
  if (!(local > 0 && local <= highestLocalId && briefcase >= 0 && briefcase <= highestBriefcaseId)) return invalidId64;

  const digits = local.toString(16);
  if (briefcase === 0) return `0x${digits}`;
  return `0x${briefcase.toString(16)}${zeros[localDigits - digits.length]}${digits}`;
}

/** The id that a text means in any case, with spaces around it or leading zeros; "0" for all else. */
export function fromString(value: unknown): Id64String {
  if (typeof value !== "string") return invalidId64;
  if (isId64(value)) return value;
  const text = value.trim().toLowerCase();
  const start = text.length > localDigits + 2 ? text.length - localDigits : 2;
  if (!text.startsWith("0x") || !isHexDigits(text, 2)) return invalidId64;
  return fromLocalAndBriefcaseIds(
    Number.parseInt(text.slice(start), 16),
    start === 2 ? 0 : Number.parseInt(text.slice(2, start), 16),
  );
}

/** Lower-case hexadecimal digits, at least one, the first not "0". */
function isHexNumber(text: string, start: number, end: number): boolean {
  return start < end && text.charCodeAt(start) !== 48 && isHexDigits(text, start, end);
}

function isHexDigits(text: string, start: number, end = text.length): boolean {
  for (let i = start; i < end; i++) {
    const code = text.charCodeAt(i);
    if (!((code >= 48 && code <= 57) || (code >= 97 && code <= 102))) return false;
  }
  return start < end;
}

function wordFromDigits(text: string, start: number, end: number): number {
  let word = 0;
  for (let i = start; i < end; i++) {
    const code = text.charCodeAt(i);
    word = (word << 4) | (code > 57 ? code - 87 : code - 48);
  }
  return word >>> 0;
}

/** Character codes of the id being written, so that no part of it is a text of its own. */
const textCodes: number[] = [48, 120];

/** Writes the digits of a word at `length`, without leading zeros when they are the first. Returns the new length. */
function writeDigits(word: number, length: number): number {
  for (let shift = 28; shift >= 0; shift -= 4) {
    const digit = (word >>> shift) & 0xf;
    if (digit !== 0 || length > 2) textCodes[length++] = digit < 10 ? digit + 48 : digit + 87;
  }
  return length;
}
