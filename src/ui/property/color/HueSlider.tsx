import type { HSVColor } from "#common/symbology/ColorDef.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { ColorBar } from "./ColorBar.tsx";
import { getPlaceInElement, type PointerLike } from "./pointerPlace.ts";

/** The largest hue, in degrees: the next one is red again. */
const maxHue = 359;

export interface HueSliderProps {
  readonly hsv: HSVColor;
  readonly onHueChange: (hsv: HSVColor) => void;
  /** A horizontal one begins at the left, another one at the bottom. */
  readonly isHorizontal?: boolean;
}

/** Chooses a hue. */
export function HueSlider({ hsv, onHueChange, isHorizontal = true }: HueSliderProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const change = (hue: number) => {
    const next = Math.min(Math.max(hue, 0), maxHue);
    if (next !== hsv.h) onHueChange(hsv.clone(next));
  };
  return (
    <ColorBar
      kind="hue"
      label={translate("color.hue")}
      value={hsv.h}
      max={maxHue}
      isHorizontal={isHorizontal}
      onDrag={(event, track) => change(calculateChange(hsv.h, event, isHorizontal, track))}
      onStep={(direction) => change(hsv.h + direction)}
    />
  );
}

/** Returns the hue at a place along a slider of a length, in whole degrees. */
export function calculateHue(position: number, extent: number, isVertical: boolean): number {
  const part = Math.min(Math.max(position / extent, 0), 1);
  return Math.round(maxHue * (isVertical ? 1 - part : part));
}

/** Returns the hue that a press or a touch chooses; the present one when the event has no place. */
export function calculateChange(hue: number, event: PointerLike, isHorizontal: boolean, slider: Element): number {
  const place = getPlaceInElement(event, slider);
  if (!place) return hue;
  return isHorizontal ? calculateHue(place.x, place.width, false) : calculateHue(place.y, place.height, true);
}
