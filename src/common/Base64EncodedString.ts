import { type Bytes, fromBase64, toBase64 } from "./ipc/binaryJson.ts";

/** Bytes as a text, told from other texts by a first character that isn't typed. */
export type Base64EncodedString = string;

const prefix = "\u0001base64,";

/** How bytes stand in plain JSON: in the rows of queries, and in stored records. */
export const Base64EncodedString = {
  fromUint8Array: (bytes: Uint8Array): Base64EncodedString => prefix + toBase64(bytes),
  toUint8Array: (text: Base64EncodedString): Bytes => fromBase64(text.slice(prefix.length)),
  isEncoded: (value: unknown): value is Base64EncodedString => typeof value === "string" && value.startsWith(prefix),
  /** For `JSON.stringify`: writes bytes in this form. */
  replacer: (_key: string, value: unknown): unknown =>
    value instanceof Uint8Array ? Base64EncodedString.fromUint8Array(value) : value,
  /** For `JSON.parse`: brings the bytes back. */
  reviver: (_key: string, value: unknown): unknown =>
    Base64EncodedString.isEncoded(value) ? Base64EncodedString.toUint8Array(value) : value,
  /** The standard base64 of a text's UTF-8 bytes, without the sign. */
  encode: (text: string): string => toBase64(new TextEncoder().encode(text)),
} as const;
