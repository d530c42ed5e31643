import { ColorDef } from "#common/symbology/ColorDef.ts";

/** Colours of an item in place of the usual ones, as `ColorDef` has them. */
export interface ItemColorOverrides {
  readonly color?: number;
  readonly backgroundColor?: number;
  readonly colorSelected?: number;
  readonly backgroundColorSelected?: number;
}

/** An item that isn't selected can't be black: 0 means no colour there. */
export function getForegroundColor(isSelected: boolean, colors?: ItemColorOverrides): string | undefined {
  return isSelected ? toCss(colors?.colorSelected) : toCss(colors?.color || undefined);
}

/** Like `getForegroundColor`. */
export function getBackgroundColor(isSelected: boolean, colors?: ItemColorOverrides): string | undefined {
  return isSelected ? toCss(colors?.backgroundColorSelected) : toCss(colors?.backgroundColor || undefined);
}

function toCss(color: number | undefined): string | undefined {
  return color === undefined ? undefined : colorDecimalToHex(color);
}

/** Writes a colour as "#rrggbb". */
export function colorDecimalToHex(color: number): string {
  return ColorDef.fromTbgr(color).toHexString();
}
