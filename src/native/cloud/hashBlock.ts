import { hash } from "node:crypto";

/** The name of a block: the SHA-256 of its bytes. */
export function hashBlock(bytes: Uint8Array): string {
  return hash("sha256", bytes, "hex");
}
