import type { GuidString } from "#core/ids/Guid.ts";
import { guidFromName } from "#native/VarnixNative.ts";

/** The same GUID for the same name, each time that the sample is made. */
export function guidOf(name: string): GuidString {
  return guidFromName(`sample building ${name}`);
}
