import { memo, type RefObject, useState } from "react";
import { ElementSeparator, Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";

/** The part of the width that labels have at first. */
export const defaultColumnRatio = 0.42;

export interface ColumnBorderProps {
  /** The element that the rows are in. */
  readonly grid: RefObject<HTMLElement | null>;
  readonly width: number;
  /** The part of the width that labels have. It is kept here while there is no border. */
  readonly chosenRatio: RefObject<number>;
  /** The least width of labels and of values, in pixels. */
  readonly minColumnWidth: number;
}

/** The line between labels and values. It moves by a custom property of the grid, for which no row is drawn again. */
export const ColumnBorder = memo(function ColumnBorder({
  grid,
  width,
  chosenRatio,
  minColumnWidth,
}: ColumnBorderProps) {
  const { translate } = UiComponents.useTranslation();
  const [ratio, setRatio] = useState(chosenRatio.current);
  const move = (wanted: number) => {
    const least = Math.min(0.5, minColumnWidth / width);
    const next = Math.min(Math.max(wanted, least), 1 - least);
    chosenRatio.current = next;
    setRatio(next);
    grid.current?.style.setProperty("--components-label-ratio", `${next * 100}%`);
  };
  return (
    <ElementSeparator
      className="components-property-column-border"
      orientation={Orientation.Horizontal}
      separatorSize={8}
      name={translate("property.columns")}
      ratio={ratio}
      movableArea={width}
      onRatioChanged={move}
      style={{ left: `${ratio * 100}%` }}
    />
  );
});
