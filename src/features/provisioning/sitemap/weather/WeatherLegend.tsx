/*
 * Draws the collapsible key to a scale of weather colours: a bar, and the values as text. Where
 * the pointer is along the bar, kept as a percentage, decides the text: without one it gives both
 * ends of the scale, otherwise the value at that place. Values are interpolated between the stops
 * first, then converted to the unit system and formatted.
 */
import { type PointerEvent, useState } from "react";
import type { WeatherOptions } from "#clients/site/siteRecords.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgChevronDown, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { formatLegendValue, percentageToValue } from "./legendValues.ts";
import { getUnitConverter, type WeatherUnit, type WeatherUnitSystem } from "./weatherUnits.ts";

export interface WeatherLegendProps {
  readonly options: WeatherOptions;
  readonly unitSystem: WeatherUnitSystem;
}

/** Says what the colours mean. Pointing at one tells its value. */
export function WeatherLegend({ options: { colors, unit }, unitSystem }: WeatherLegendProps) {
  const { translate } = useSiteMapTranslation();
  const [isExpanded, setExpanded] = useState(false);
  // Undefined while the pointer is off the bar; 0 is its left end.
  const [percentage, setPercentage] = useState<number>();
  // A unit without a conversion in this system, such as dBZ, stays as it is.
  const [convert, shownUnit] = getUnitConverter(unit as WeatherUnit, unitSystem);
  const describe = (place: number) =>
    `${formatLegendValue(convert(percentageToValue(colors, place)))} ${translate(`measurementUnits.${shownUnit}`)}`;
  const point = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    // On a bar 200 pixels wide, 50 pixels from the left edge give 25. Above 100, percentageToValue
    // does the limiting.
    setPercentage(Math.max(((clientX - left) / width) * 100, 0));
  };
  return (
    <div className="mapls-legend">
      <button
        type="button"
        className="mapls-legend-main-label"
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
      >
        {isExpanded ? <SvgChevronDown /> : <SvgChevronRight />}
        {translate("common.legend")}
      </button>
      {isExpanded && (
        <>
          <span
            className="mapls-legend-color"
            style={{ background: `linear-gradient(to right, ${colors.map(({ color }) => color).join(", ")})` }}
            onPointerMove={point}
            onPointerLeave={() => setPercentage(undefined)}
          />
          <span className="mapls-legend-values">
            {percentage === undefined ? `${describe(0)} – ${describe(100)}` : describe(percentage)}
          </span>
        </>
      )}
    </div>
  );
}
