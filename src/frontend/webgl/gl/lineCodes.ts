import { linePixelsByCode } from "#common/symbology/LinePixels.ts";
import { QoEvent } from "#core/events/QoEvent.ts";

/** How many line patterns there can be at once: a code has one byte. */
const maxLineCodeSlots = 256;

/** Gives line patterns short codes, which feature tables and shaders use. Code 0 is the solid line. */
export class LineCodes {
  /** The pattern of each code. */
  readonly patterns = new Uint32Array(maxLineCodeSlots);
  /** Raised when a pattern got a code. */
  readonly onAssigned = new QoEvent<(assigned: { readonly code: number; readonly pattern: number }) => void>();
  private readonly codes = new Map<number, number>();

  constructor() {
    for (const pattern of linePixelsByCode) this.assignCodeForPattern(pattern);
  }

  /** Returns the code of a 32-bit pattern; 0 when there are too many patterns. */
  assignCodeForPattern(pattern: number): number {
    const unsigned = pattern >>> 0;
    const known = this.codes.get(unsigned);
    if (known !== undefined) return known;
    const code = this.codes.size;
    if (code >= maxLineCodeSlots) return 0;
    this.patterns[code] = unsigned;
    this.codes.set(unsigned, code);
    this.onAssigned.raiseEvent({ code, pattern: unsigned });
    return code;
  }
}
