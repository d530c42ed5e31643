import type { HSVColor } from "#common/symbology/ColorDef.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { getPlaceInElement, type PointerLike } from "./pointerPlace.ts";
import { useDraggedValue } from "./useDraggedValue.ts";
import "./color.css";

export interface SaturationPickerProps {
  readonly hsv: HSVColor;
  readonly onSaturationChange: (hsv: HSVColor) => void;
}

/** Chooses among all shades of a hue: paler to the left, darker to the bottom. */
export function SaturationPicker({ hsv, onSaturationChange }: SaturationPickerProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const change = (next: HSVColor) => {
    if (next.s !== hsv.s || next.v !== hsv.v) onSaturationChange(next);
  };
  const handlers = useDraggedValue(
    (event, element) => change(calculateChange(event, hsv, element)),
    ({ x, y }) => change(hsv.clone(undefined, toPercent(hsv.s + x), toPercent(hsv.v - y))),
  );
  return (
    <div className="components-saturation-container">
      <div
        {...handlers}
        role="slider"
        tabIndex={0}
        aria-label={translate("color.saturation")}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={hsv.s}
        aria-valuetext={`${hsv.s}%, ${hsv.v}%`}
        className="components-saturation-region"
        style={{ "--hue": `hsl(${hsv.h} 100% 50%)` } as React.CSSProperties}
      >
        <div className="components-saturation-pointer" style={{ left: `${hsv.s}%`, top: `${100 - hsv.v}%` }} />
      </div>
    </div>
  );
}

/** Returns the colour that a press or a touch chooses; the present one when the event has no place. */
export function calculateChange(event: PointerLike, hsv: HSVColor, region: Element): HSVColor {
  const place = getPlaceInElement(event, region);
  if (!place) return hsv;
  const { x, y, width, height } = place;
  return hsv.clone(undefined, toPercent((x * 100) / width), toPercent(100 - (y * 100) / height));
}

function toPercent(value: number): number {
  return Math.round(Math.min(Math.max(value, 0), 100));
}
