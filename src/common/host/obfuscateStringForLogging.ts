/** Stands for a secret in log records: equal secrets look equal, and nothing of them shows. */
export function obfuscateStringForLogging(secret: string | undefined): string {
  return secret ? `****${hash(secret).toString(16).padStart(8, "0")}` : "none";
}

/** FNV-1a. Its 32 bits tell secrets apart, and are far too few to find one by. */
function hash(text: string): number {
  let bits = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) bits = Math.imul(bits ^ text.charCodeAt(i), 0x01000193);
  return bits >>> 0;
}
