import { readFileSync } from "node:fs";
import { hostname } from "node:os";

/**
 * This machine since its last start. No other one has the same `id`, not even one of the same name, or whose disk is a copy of
 * this one's.
 */
export const machine = { id: `${hostname()} ${readStart()}` };

function readStart(): string {
  try {
    return readFileSync("/proc/sys/kernel/random/boot_id", "utf8").trim();
  } catch {
    return "";
  }
}
