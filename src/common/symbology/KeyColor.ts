import { compareNumbers } from "#core/collections/compare.ts";
import { ColorDef, type ColorDefProps } from "./ColorDef.ts";

/** The JSON form of a `KeyColor`. */
export interface KeyColorProps {
  readonly value: number;
  readonly color: ColorDefProps;
}

/** The colour that a gradient has at a value from 0 to 1. Immutable. */
export class KeyColor {
  readonly value: number;
  readonly color: ColorDef;

  constructor(props: KeyColorProps) {
    this.value = props.value;
    this.color = ColorDef.fromJSON(props.color);
  }

  static compare(a: KeyColor, b: KeyColor): number {
    return compareNumbers(a.value, b.value) || compareNumbers(a.color.tbgr, b.color.tbgr);
  }

  equals(other: KeyColor): boolean {
    return this.value === other.value && this.color.equals(other.color);
  }

  toJSON(): KeyColorProps {
    return { value: this.value, color: this.color.toJSON() };
  }
}
