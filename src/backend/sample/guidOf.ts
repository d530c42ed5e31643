import { createHash } from "node:crypto";
import { Guid, type GuidString } from "#core/ids/Guid.ts";

/** The same GUID for the same name, in the form of those that are made from names. */
export function guidOf(name: string): GuidString {
  const digits = createHash("sha1").update(`sample building ${name}`).digest("hex");
  return Guid.normalize(`${digits.slice(0, 12)}5${digits.slice(13, 16)}8${digits.slice(17, 32)}`);
}
