import { createHash } from "node:crypto";

/** Stands for a secret in log records: equal secrets look equal, and nothing of them shows. */
export function obfuscateStringForLogging(secret: string | undefined): string {
  return secret ? `****${createHash("sha256").update(secret).digest("hex").slice(0, 8)}` : "none";
}
