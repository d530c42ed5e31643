import { compareNumbers } from "#core/collections/compare.ts";
import { ColorDef } from "./ColorDef.ts";

/** The JSON form of an `RgbColor`. */
export interface RgbColorProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/** An immutable opaque colour: red, green and blue, whole numbers from 0 to 255. */
export class RgbColor implements RgbColorProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;

  /** Components are rounded and brought into the range. */
  constructor(r: number, g: number, b: number) {
    const colors = ColorDef.getColors(ColorDef.computeTbgrFromComponents(r, g, b));
    this.r = colors.r;
    this.g = colors.g;
    this.b = colors.b;
  }

  /** Drops the transparency. */
  static fromColorDef(color: ColorDef): RgbColor {
    const { r, g, b } = color.colors;
    return new RgbColor(r, g, b);
  }

  /** A missing component is 255. */
  static fromJSON(json?: Partial<RgbColorProps>): RgbColor {
    const read = (value: unknown): number => (typeof value === "number" ? value : 255);
    return new RgbColor(read(json?.r), read(json?.g), read(json?.b));
  }

  toColorDef(transparency?: number): ColorDef {
    return ColorDef.from(this.r, this.g, this.b, transparency);
  }

  equals(other: RgbColorProps): boolean {
    return this.r === other.r && this.g === other.g && this.b === other.b;
  }

  compareTo(other: RgbColorProps): number {
    return compareNumbers(this.r, other.r) || compareNumbers(this.g, other.g) || compareNumbers(this.b, other.b);
  }

  toJSON(): RgbColorProps {
    return { r: this.r, g: this.g, b: this.b };
  }
}
