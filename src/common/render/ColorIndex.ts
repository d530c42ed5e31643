import { ColorDef } from "#common/symbology/ColorDef.ts";

/** A colour for each vertex, by its index in a table. All colours are opaque, or all are translucent. */
export class NonUniformColor {
  /** `ColorDef.tbgr` numbers. */
  readonly colors: Uint32Array;
  /** The place of each vertex's colour in `colors`. */
  readonly indices: Uint16Array;
  readonly isOpaque: boolean;

  /** Keeps `colors` itself, which has at most 65,536 colours, and a copy of `indices`. */
  constructor(colors: Uint32Array, indices: ArrayLike<number>, hasAlpha: boolean) {
    this.colors = colors;
    this.indices = Uint16Array.from(indices);
    this.isOpaque = !hasAlpha;
  }
}

/** The colour of a primitive: one for all of it, or one for each vertex. White and opaque at first. */
export class ColorIndex {
  private color: ColorDef | NonUniformColor = ColorDef.white;

  get hasAlpha(): boolean {
    return !this.color.isOpaque;
  }

  get isUniform(): boolean {
    return this.color instanceof ColorDef;
  }

  /** The one colour, if there is only one. */
  get uniform(): ColorDef | undefined {
    return this.color instanceof ColorDef ? this.color : undefined;
  }

  /** The colours of the vertices, if they have colours of their own. */
  get nonUniform(): NonUniformColor | undefined {
    return this.color instanceof NonUniformColor ? this.color : undefined;
  }

  get numColors(): number {
    return this.color instanceof NonUniformColor ? this.color.colors.length : 1;
  }

  reset(): void {
    this.color = ColorDef.white;
  }

  /** Takes a colour or its `tbgr` number. */
  initUniform(color: ColorDef | number): void {
    this.color = typeof color === "number" ? ColorDef.fromTbgr(color) : color;
  }

  /** See `NonUniformColor`. */
  initNonUniform(colors: Uint32Array, indices: ArrayLike<number>, hasAlpha: boolean): void {
    this.color = new NonUniformColor(colors, indices, hasAlpha);
  }
}
