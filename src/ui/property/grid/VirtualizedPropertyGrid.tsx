import { type MouseEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { findFirstFocusableDescendant } from "#ui/kit/overlay/focus.ts";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import type { ValueRenderers } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { ColumnBorder, defaultColumnRatio } from "./ColumnBorder.tsx";
import { FlatGridItemNode, type FlatGridSettings, isEditing, isPoint } from "./FlatGridItemNode.tsx";
import type { HighlightInfo } from "./highlight.ts";
import { FlatGridItemType, type MutableCategorizedProperty, type MutableGridItem } from "./model/GridItem.ts";
import type { PropertyGridModel } from "./model/PropertyGridModel.ts";
import type { PropertyGridEventHandler } from "./model/PropertyGridModelSource.ts";
import { getBottomBorderCount, useNodeHeights } from "./nodeHeights.ts";
import { PropertyCategoryRendererManager } from "./PropertyCategoryRendererManager.ts";
import type { IPropertyDataProvider } from "./PropertyData.ts";
import { PropertyGridCommons } from "./PropertyGridCommons.ts";
import { PropertyGridContextProvider } from "./PropertyGridContext.ts";
import type { ActionButtonRenderer } from "./rows/ActionButtonList.tsx";
import { type OnPropertyUpdated, usePropertyEdits } from "./usePropertyEdits.ts";
import { useRowFocus } from "./useRowFocus.ts";
import "./VirtualizedPropertyGrid.css";

/** The least width of labels and of values, in pixels. */
const minColumnWidth = 64;

export interface VirtualizedPropertyGridProps {
  readonly model: PropertyGridModel;
  readonly eventHandler: PropertyGridEventHandler;
  readonly dataProvider: IPropertyDataProvider;
  /**
   * What the properties are of, such as the selected elements. Another one ends the edits that people have begun. Without it,
   * other data does: it may be of something else.
   */
  readonly subject?: unknown;
  /** Whether newer data is on its way. What is shown of another subject until then can't be edited. */
  readonly isLoading?: boolean;
  /** The width of the grid, in pixels. */
  readonly width: number;
  /** How rows are laid out where there is room. */
  readonly orientation?: Orientation;
  readonly isOrientationFixed?: boolean;
  /** In a grid that is less wide, values stand below their labels: 300 pixels unless given. */
  readonly horizontalOrientationMinWidth?: number;
  /** The part of the width that labels have at first, from 0 to 1. People can move the border. */
  readonly columnRatio?: number;
  readonly highlight?: HighlightInfo;
  readonly editorSystem?: EditorSystem;
  /** Makes the values editable. */
  readonly onPropertyUpdated?: OnPropertyUpdated;
  /** Lets people select a property. */
  readonly onPropertySelectionChanged?: (record: PropertyRecord) => void;
  readonly onPropertyContextMenu?: (record: PropertyRecord, event: MouseEvent) => void;
  readonly isPropertyHoverEnabled?: boolean;
  readonly actionButtonRenderers?: readonly ActionButtonRenderer[];
  readonly propertyValueRendererManager?: ValueRenderers;
  readonly propertyCategoryRendererManager?: PropertyCategoryRendererManager;
  readonly className?: string;
  /** What the properties are of, for screen readers. */
  readonly "aria-label"?: string;
}

/** Properties by their categories in one list, of which only the lines in view are drawn. */
export function VirtualizedPropertyGrid({
  model,
  eventHandler,
  dataProvider,
  subject,
  isLoading,
  width,
  orientation: preferredOrientation,
  isOrientationFixed,
  horizontalOrientationMinWidth,
  columnRatio = defaultColumnRatio,
  highlight,
  editorSystem = "legacy",
  onPropertyUpdated,
  onPropertySelectionChanged,
  onPropertyContextMenu,
  isPropertyHoverEnabled = true,
  actionButtonRenderers,
  propertyValueRendererManager = PropertyValueRendererManager.defaultManager,
  propertyCategoryRendererManager = PropertyCategoryRendererManager.defaultManager,
  className,
  "aria-label": label,
}: VirtualizedPropertyGridProps) {
  const { translate } = UiComponents.useTranslation();
  const grid = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const orientation = PropertyGridCommons.getCurrentOrientation(
    width,
    preferredOrientation,
    isOrientationFixed,
    horizontalOrientationMinWidth,
  );
  const items = model.getVisibleFlatGrid();
  const chosenRatio = useRef(columnRatio);
  const { edits, start, commit, cancel, cancelAll } = usePropertyEdits({
    dataProvider,
    onPropertyUpdated,
    items,
    subject,
    isLoading,
  });
  const [expandedTexts, setExpandedTexts] = useState<ReadonlySet<string>>(new Set());
  const [selectedKey, setSelectedKey] = useState<string>();
  const isMeasured = ({ key, derivedRecord }: MutableCategorizedProperty) =>
    expandedTexts.has(key) || isPoint(derivedRecord) || isEditing(edits.get(key));
  const { getHeight, setHeight, version } = useNodeHeights(items, orientation, isMeasured);

  const toggle = useUnreactiveCallback((item: MutableGridItem) => eventHandler.onExpansionToggled(item.selectionKey));
  const { activeIndex, focusActiveRow, treeProps, beforeProps, afterProps } = useRowFocus({
    tree: list,
    items,
    getPageSize: () => Math.floor((list.current?.clientHeight ?? 0) / getHeight(0)) || 1,
    scrollToIndex: (index) => virtualizer.scrollToIndex(index),
    onExpansionToggled: toggle,
    onOpened: (item, row) => {
      const editor = isEditing(edits.get(item.key)) && row.querySelector(".components-edited-value");
      // Elements of other windows are of other classes.
      if (editor) (findFirstFocusableDescendant(editor) as HTMLElement | undefined)?.focus();
      // As a click does: on a link, or on a value that can be edited.
      else row.querySelector<HTMLElement>(".components-editable-value, a, button")?.click();
    },
    onLeft: (item) => {
      const isTyped = edits.get(item.key)?.state === "typing";
      if (isTyped && item.type !== FlatGridItemType.Category) cancel(item);
      return isTyped;
    },
  });
  const { virtualizer } = useVirtualScroll<HTMLDivElement, HTMLDivElement>({
    count: items.length,
    getScrollElement: () => list.current,
    estimateSize: getHeight,
    // Another function has the places computed again.
    getItemKey: useMemo(() => (index: number) => items[index].key, [items]),
    keptIndex: activeIndex,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each version has other heights, and so have other measured rows
  useLayoutEffect(() => virtualizer.measure(), [version, orientation, expandedTexts, edits]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it scrolls for another match, not for another model
  useEffect(() => {
    const name = highlight?.activeHighlight?.highlightedItemIdentifier;
    const index = name === undefined ? -1 : items.findIndex((item) => isNamed(item, name));
    if (index >= 0) virtualizer.scrollToIndex(index);
  }, [highlight]);
  // An editor that closes takes the focus with it.
  const lastEdits = useRef(edits);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the end of an edit counts
  useEffect(() => {
    const { activeElement, body } = list.current?.ownerDocument ?? document;
    const hasEnded = [...lastEdits.current].some(([key, edit]) => isEditing(edit) && !isEditing(edits.get(key)));
    if (hasEnded && activeElement === body) focusActiveRow();
    lastEdits.current = edits;
  }, [edits]);

  const canEdit = onPropertyUpdated !== undefined;
  const canSelect = onPropertySelectionChanged !== undefined;
  const select = useUnreactiveCallback((item: MutableGridItem) => {
    setSelectedKey(item.key);
    if (item.type !== FlatGridItemType.Category) onPropertySelectionChanged?.(item.derivedRecord);
  });
  const settings = useMemo(
    (): FlatGridSettings => ({
      width,
      columnRatio,
      minLabelWidth: minColumnWidth,
      isHoverable: isPropertyHoverEnabled,
      actionButtonRenderers,
      valueRenderers: propertyValueRendererManager,
      categoryRenderers: propertyCategoryRendererManager,
      editorSystem,
      highlight,
      edits: canEdit ? { start, commit, cancel } : undefined,
      onExpansionToggled: toggle,
      onTextToggled: ({ key }) => setExpandedTexts((keys) => keys.symmetricDifference(new Set([key]))),
      onHeightChanged: setHeight,
      onSelected: canSelect ? select : undefined,
      onContextMenu: onPropertyContextMenu,
    }),
    [
      width,
      columnRatio,
      isPropertyHoverEnabled,
      actionButtonRenderers,
      propertyValueRendererManager,
      propertyCategoryRendererManager,
      editorSystem,
      highlight,
      canEdit,
      start,
      commit,
      cancel,
      toggle,
      setHeight,
      canSelect,
      select,
      onPropertyContextMenu,
    ],
  );
  const context = useMemo(
    () => ({ dataProvider, orientation, onEditCancel: cancelAll }),
    [dataProvider, orientation, cancelAll],
  );
  return (
    <PropertyGridContextProvider value={context}>
      <div
        ref={grid}
        className={joinClasses("components-virtualized-property-grid components-smallEditor-host", className)}
        style={{ "--components-label-ratio": `${columnRatio * 100}%` } as React.CSSProperties}
      >
        {orientation === Orientation.Horizontal && (
          <ColumnBorder grid={grid} width={width} chosenRatio={chosenRatio} minColumnWidth={minColumnWidth} />
        )}
        <div {...beforeProps} />
        <div
          {...treeProps}
          ref={list}
          role="tree"
          aria-label={label ?? translate("property.properties")}
          className="components-property-grid-wrapper"
        >
          <div role="presentation" style={{ height: virtualizer.getTotalSize() }}>
            {virtualizer.getVirtualItems().map(({ index, key, start, size }) => {
              const item = items[index];
              return (
                <FlatGridItemNode
                  key={key}
                  item={item}
                  index={index}
                  start={start}
                  height={size}
                  settings={settings}
                  edit={edits.get(item.key)}
                  isSelected={item.key === selectedKey}
                  isTextExpanded={expandedTexts.has(item.key)}
                  isMeasured={item.type === FlatGridItemType.Primitive && isMeasured(item)}
                  bottomBorderCount={getBottomBorderCount(item, items[index + 1])}
                />
              );
            })}
          </div>
        </div>
        <div {...afterProps} />
      </div>
    </PropertyGridContextProvider>
  );
}

/** Arrays and structs are not what people search for. */
function isNamed(item: MutableGridItem, name: string): boolean {
  if (item.type === FlatGridItemType.Category) return item.name === name;
  return item.type === FlatGridItemType.Primitive && item.derivedRecord.property.name === name;
}
