import type { ColorIndex } from "#common/render/ColorIndex.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";

/** Colours are referred to by 16 bits. */
const maxColors = 65535;

/** The colours of a mesh, as `ColorDef.tbgr` numbers. Either all are translucent, or none is. */
export class ColorMap {
  private readonly indices = new Map<number, number>();
  private _hasTransparency = false;

  get length(): number {
    return this.indices.size;
  }

  get isFull(): boolean {
    return this.length >= maxColors;
  }

  get hasTransparency(): boolean {
    return this._hasTransparency;
  }

  get isUniform(): boolean {
    return this.indices.size === 1;
  }

  static isTranslucent(color: number): boolean {
    return !ColorDef.isOpaque(color);
  }

  hasColor(color: number): boolean {
    return this.indices.has(color);
  }

  /** Returns the index of the colour. Throws when the map is full. */
  insert(color: number): number {
    const known = this.indices.get(color);
    if (known !== undefined) return known;
    if (this.isFull) throw new RangeError(`A mesh can't have more than ${maxColors} colours`);
    if (this.indices.size === 0) this._hasTransparency = ColorMap.isTranslucent(color);
    this.indices.set(color, this.indices.size);
    return this.indices.size - 1;
  }

  /** Sets the colours of a mesh, given the index of each vertex's colour here. */
  toColorIndex(result: ColorIndex, indices: ArrayLike<number>): void {
    result.reset();
    const colors = Uint32Array.from(this.indices.keys());
    if (colors.length === 1) result.initUniform(colors[0]);
    else if (colors.length > 1) result.initNonUniform(colors, indices, this._hasTransparency);
  }
}
