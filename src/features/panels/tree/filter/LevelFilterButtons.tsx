/*
 * Draws the small buttons at a row for filtering the level below it. The caller holds the filter
 * and passes in whether there is one, which decides on the filled or hollow icon and on the button
 * that clears it.
 */
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { SvgCloseSmall, SvgFilter, SvgFilterHollow } from "#ui/kit/icons/icons.tsx";
import "./LevelFilterButtons.css";

export interface LevelFilterButtonsProps {
  readonly isFiltered: boolean;
  readonly onFilterClick: () => void;
  readonly onClearFilterClick: () => void;
}

/** Filters what lies below a row, and ends that. */
export function LevelFilterButtons({ isFiltered, onFilterClick, onClearFilterClick }: LevelFilterButtonsProps) {
  const { translate } = useTreeWidgetTranslation();
  const filter = translate("presentation-hierarchies.filterHierarchyLevel");
  const clear = translate("presentation-hierarchies.clearHierarchyLevelFilter");
  // The buttons are out of the Tab order, so Tab doesn't stop at them in every row. The data
  // attribute is left out, not "false", when there is no filter.
  return (
    <span className="tw-filter" data-filtered={isFiltered || undefined}>
      {isFiltered && (
        <button type="button" tabIndex={-1} aria-label={clear} title={clear} onClick={onClearFilterClick}>
          <SvgCloseSmall />
        </button>
      )}
      <button type="button" tabIndex={-1} aria-label={filter} title={filter} onClick={onFilterClick}>
        {isFiltered ? <SvgFilter /> : <SvgFilterHollow />}
      </button>
    </span>
  );
}
