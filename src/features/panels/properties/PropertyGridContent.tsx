/*
 * Draws a header and a filterable property grid from one data provider. The search text and the
 * setting for empty values both feed the filterer, and the trimmed text also drives the highlight
 * and the message for an empty grid. Data is loaded here for the label and description, and the
 * load state decides when a new title may appear. The remaining props reach the grid after the
 * defaults and before the values worked out here, so they can replace only the former.
 */
import { Fragment, type ReactNode, useMemo, useState } from "react";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { useContainerWidth } from "#ui/kit/foundation/elementHooks.ts";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import {
  FilteringPropertyGrid,
  type FilteringPropertyGridProps,
} from "#ui/property/grid/filtering/FilteringPropertyGrid.tsx";
import { usePropertyData } from "#ui/property/grid/model/hooks.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import type { ActionButtonRendererProps } from "#ui/property/grid/rows/ActionButtonList.tsx";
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

/**
 * The omitted props are set by PropertyGridContent itself. Callers give actionButtonRenderers in a
 * wider form that also receives the provider.
 */
type GridProps = Omit<
  FilteringPropertyGridProps,
  "filterer" | "width" | "highlight" | "emptyContent" | "actionButtonRenderers"
>;

export interface SettingsMenuItemProps {
  readonly dataProvider: IPropertyDataProvider;
  readonly close: () => void;
}

export interface PropertyButtonProps extends ActionButtonRendererProps {
  readonly dataProvider: IPropertyDataProvider;
}

export interface PropertyGridContentProps extends GridProps {
  /** Stands in place of the label that comes with the properties. */
  readonly title?: ReactNode;
  /** Buttons in the header. */
  readonly headerControls?: ReactNode;
  readonly onBackButtonClick?: () => void;
  /** Further entries of the menu in the header. */
  readonly settingsMenuItems?: readonly ((props: SettingsMenuItemProps) => ReactNode)[];
  /** Buttons behind each property. Keep them the same between renders. */
  readonly actionButtonRenderers?: readonly ((props: PropertyButtonProps) => ReactNode)[];
}

/** In characters. Below the header, people can read all of a label. */
const maxTitleLength = 500;

/**
 * A text of 500 characters is kept as it is. One of 5000 becomes a new string record with the
 * first 500 and " …", 502 in all. A label that is not primitive counts as empty text here and so
 * goes to the renderer unchanged.
 */
function renderLabel(label: PropertyRecord): ReactNode {
  const text = isPrimitiveValue(label.value) ? (label.value.displayValue ?? "") : "";
  const isLong = text.length > maxTitleLength;
  return PropertyValueRendererManager.defaultManager.render(
    isLong ? PropertyRecord.fromString(`${text.slice(0, maxTitleLength)} …`) : label,
  );
}

/** Properties below a header that says whose they are, finds some of them, and hides those without a value. */
export function PropertyGridContent({
  title,
  headerControls,
  onBackButtonClick,
  settingsMenuItems = [],
  actionButtonRenderers,
  ...grid
}: PropertyGridContentProps) {
  // Read without taking it out of grid, which still has to carry it to usePropertyData and to the
  // grid below.
  const { dataProvider } = grid;
  const { translate } = usePropertyGridTranslation();
  const { value: data, inProgress } = usePropertyData(grid);
  useLoadTime(inProgress);
  // While newer properties load, the ones before are still there.
  const shownTitle = useSettled(title, inProgress && data !== undefined);
  const [container, width] = useContainerWidth<HTMLDivElement>();
  const { showEmptyValues, setShowEmptyValues } = useEmptyValuesSetting();
  const [filterText, setFilterText] = useState("");
  const filterer = useFilterer({ showEmptyValues, filterText });
  const { menu, onPropertyContextMenu } = useFavoritesMenu(dataProvider);
  // Adds the provider to what each renderer receives. The wrappers are new functions, so the memo
  // keeps them the same between renders; without renderers the result stays undefined.
  const propertyButtons = useMemo(
    () =>
      actionButtonRenderers?.map((render) => (props: ActionButtonRendererProps) => render({ ...props, dataProvider })),
    [actionButtonRenderers, dataProvider],
  );
  // The filterer gets the text untrimmed. Blanks alone give no highlight, and an empty grid then
  // says that there are no properties, not that nothing matches.
  const highlightedText = filterText.trim();
  // Keeps the same object as long as the trimmed text is the same.
  const highlight = useMemo(() => (highlightedText ? { highlightedText } : undefined), [highlightedText]);
  return (
    <div className="pg-content">
      <Header
        title={
          <div>
            <h2>{shownTitle ?? (data && renderLabel(data.label))}</h2>
            <p>{data?.description}</p>
          </div>
        }
        onBackButtonClick={onBackButtonClick}
        onSearchStringChange={setFilterText}
        headerTools={
          <>
            {headerControls}
            <SettingsDropdownMenu
              menuItems={(close) => [
                <MenuItem
                  key="show-empty-values"
                  isSelected={showEmptyValues}
                  onClick={() => setShowEmptyValues(!showEmptyValues, { persist: true })}
                >
                  {translate("settings.show-empty-values")}
                </MenuItem>,
                ...settingsMenuItems.map((render, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing else
                  <Fragment key={index}>{render({ dataProvider, close })}</Fragment>
                )),
              ]}
            />
          </>
        }
      />
      <div ref={container} className="pg-grid">
        <FilteringPropertyGrid
          horizontalOrientationMinWidth={minWidthForTwoColumns}
          onPropertyContextMenu={onPropertyContextMenu}
          {...grid}
          actionButtonRenderers={propertyButtons}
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
  // Holds the first value, then the latest one that came while nothing was waiting.
  const [settled, setSettled] = useState(value);
  if (isWaiting) return settled;
  // Setting state during render makes React run the component again at once, now with settled
  // equal to value. The comparison ends it there; without it, the renders would not stop.
  if (!Object.is(settled, value)) setSettled(value);
  return value;
}
