import { type ReactNode, useMemo, useState } from "react";
import { useContainerWidth } from "#ui/kit/foundation/elementHooks.ts";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import {
  FilteringPropertyGrid,
  type FilteringPropertyGridProps,
} from "#ui/property/grid/filtering/FilteringPropertyGrid.tsx";
import { usePropertyData } from "#ui/property/grid/model/hooks.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { Header, SettingsDropdownMenu } from "./PropertyGridHeader.tsx";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";
import { useEmptyValuesSetting } from "./useEmptyValuesSetting.ts";
import { useFavoritesMenu } from "./useFavoritesMenu.tsx";
import { useFilterer } from "./useFilterer.ts";
import { useLoadTime } from "./useLoadTime.ts";
import "./PropertyGridContent.css";

/** In a panel that is less wide, values stand below their names. */
const minWidthForTwoColumns = 220;

export interface PropertyGridContentProps
  extends Omit<FilteringPropertyGridProps, "filterer" | "width" | "highlight" | "emptyContent"> {
  /** Stands in place of the label that comes with the properties. */
  readonly title?: ReactNode;
  /** Buttons in the header. */
  readonly headerControls?: ReactNode;
  readonly onBackButtonClick?: () => void;
}

/** Properties below a header that says whose they are, finds some of them, and hides those without a value. */
export function PropertyGridContent({ title, headerControls, onBackButtonClick, ...grid }: PropertyGridContentProps) {
  const { translate } = usePropertyGridTranslation();
  const { value: data, inProgress } = usePropertyData(grid);
  useLoadTime(inProgress);
  // While newer properties load, the ones before are still there.
  const shownTitle = useSettled(title, inProgress && data !== undefined);
  const [container, width] = useContainerWidth<HTMLDivElement>();
  const { showEmptyValues, setShowEmptyValues } = useEmptyValuesSetting();
  const [filterText, setFilterText] = useState("");
  const filterer = useFilterer({ showEmptyValues, filterText });
  const { menu, onPropertyContextMenu } = useFavoritesMenu(grid.dataProvider);
  const highlightedText = filterText.trim();
  const highlight = useMemo(() => (highlightedText ? { highlightedText } : undefined), [highlightedText]);
  return (
    <div className="pg-content">
      <Header
        title={
          <div>
            <h2>{shownTitle ?? (data && PropertyValueRendererManager.defaultManager.render(data.label))}</h2>
            <p>{data?.description}</p>
          </div>
        }
        onBackButtonClick={onBackButtonClick}
        onSearchStringChange={setFilterText}
        headerTools={
          <>
            {headerControls}
            <SettingsDropdownMenu>
              <MenuItem
                isSelected={showEmptyValues}
                onClick={() => setShowEmptyValues(!showEmptyValues, { persist: true })}
              >
                {translate("settings.show-empty-values")}
              </MenuItem>
            </SettingsDropdownMenu>
          </>
        }
      />
      <div ref={container} className="pg-grid">
        <FilteringPropertyGrid
          horizontalOrientationMinWidth={minWidthForTwoColumns}
          onPropertyContextMenu={onPropertyContextMenu}
          {...grid}
          width={width}
          filterer={filterer}
          highlight={highlight}
          emptyContent={
            <p role="status">
              {highlightedText ? translate("no-matches", { text: highlightedText }) : translate("no-properties")}
            </p>
          }
        />
      </div>
      {menu}
    </div>
  );
}

/** Returns the value of before as long as the new one has to wait. */
function useSettled<T>(value: T, isWaiting: boolean): T {
  const [settled, setSettled] = useState(value);
  if (isWaiting) return settled;
  if (!Object.is(settled, value)) setSettled(value);
  return value;
}
