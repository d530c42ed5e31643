import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { ColorBar } from "./ColorBar.tsx";
import { getPlaceInElement } from "./pointerPlace.ts";

export interface AlphaSliderProps {
  /** From 0, which can't be seen, to 1. */
  readonly alpha: number;
  readonly onAlphaChange: (alpha: number) => void;
  readonly isHorizontal?: boolean;
}

/** Chooses how much of a colour is seen. */
export function AlphaSlider({ alpha, onAlphaChange, isHorizontal = true }: AlphaSliderProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const change = (wanted: number) => {
    const next = Math.round(Math.min(Math.max(wanted, 0), 1) * 100) / 100;
    if (next !== alpha) onAlphaChange(next);
  };
  return (
    <ColorBar
      kind="alpha"
      label={translate("color.opacity")}
      value={alpha}
      max={1}
      isHorizontal={isHorizontal}
      onDrag={(event, track) => {
        const found = getPlaceInElement(event, track);
        if (found) change(isHorizontal ? found.x / found.width : 1 - found.y / found.height);
      }}
      onStep={(direction) => change(alpha + direction / 100)}
    />
  );
}
