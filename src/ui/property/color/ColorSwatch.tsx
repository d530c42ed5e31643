import type { ComponentPropsWithRef, MouseEvent } from "react";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./color.css";

type OnColorPicked = (color: ColorDef, event: MouseEvent<HTMLButtonElement>) => void;

export interface ColorSwatchProps extends Omit<ComponentPropsWithRef<"button">, "onClick"> {
  readonly colorDef: ColorDef;
  readonly onColorPick?: OnColorPicked;
  /** Draws a circle instead of a square. */
  readonly round?: boolean;
}

/** A button that is filled with a colour. */
export function ColorSwatch({ colorDef, onColorPick, round, className, style, ...attributes }: ColorSwatchProps) {
  return (
    <button
      type="button"
      aria-label={colorDef.toHexString()}
      {...attributes}
      className={joinClasses("components-color-swatch", round && "round", className)}
      style={{ backgroundColor: getCSSColorFromDef(colorDef), ...style }}
      onClick={(event) => onColorPick?.(colorDef, event)}
    />
  );
}

export interface ColorOptionsProps {
  readonly options: readonly ColorDef[];
  readonly handleColorPicked: OnColorPicked;
  readonly numColumns: number;
  readonly round?: boolean;
  readonly title?: string;
}

/** Ready colours to choose from. */
export function ColorOptions({ options, handleColorPicked, numColumns, round, title }: ColorOptionsProps) {
  return (
    <div className="components-colorpicker-popup-container">
      {title && <h4>{title}</h4>}
      <div
        className="components-colorpicker-popup-colors"
        style={{ gridTemplateColumns: `repeat(${numColumns}, 1fr)` }}
      >
        {options.map((color, index) => (
          <ColorSwatch
            // biome-ignore lint/suspicious/noArrayIndexKey: a colour may be offered twice
            key={index}
            className="components-colorpicker-swatch"
            colorDef={color}
            round={round}
            onColorPick={handleColorPicked}
          />
        ))}
      </div>
    </div>
  );
}

/** Returns a colour with its opacity as styles have it. */
export function getCSSColorFromDef(color: ColorDef): string {
  return color.toRgbaString();
}
