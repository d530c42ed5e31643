/*
 * Draws one line of the grid: an outer element moved to its place by a transform, and in it a
 * category heading, a property with a value, or a property that can be opened. The type of the
 * item picks the content. Expansion, edits, selection and heights come in as props and aren't kept
 * here; each change goes back through a callback of the shared settings, with the item it is
 * about. For a primitive property the edit is applied to the record first, the value is rendered
 * from that, and then an editor, a clickable box or the bare value goes into the row.
 */
import { type MouseEvent, memo, useCallback, useMemo, useRef } from "react";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import {
  PropertyContainerType,
  type PropertyValueRendererContext,
  type ValueRenderers,
} from "#ui/property/render/PropertyValueRenderer.ts";
import { findMatches } from "#ui/property/text/findMatches.ts";
import { HighlightedText } from "#ui/property/text/HighlightedText.tsx";
import { CustomCategoryContent } from "./CustomCategoryContent.tsx";
import { CustomizablePropertyRenderer, type GridRowProps } from "./CustomizablePropertyRenderer.tsx";
import { EditedValue } from "./EditedValue.tsx";
import { FlatItemNestedBorderWrapper } from "./FlatItemNestedBorderWrapper.tsx";
import { FlatNonPrimitivePropertyRenderer } from "./FlatNonPrimitivePropertyRenderer.tsx";
import { getActiveMatchIndex, type HighlightInfo } from "./highlight.ts";
import {
  FlatGridItemType,
  type MutableCategorizedProperty,
  type MutableGridCategory,
  type MutableGridItem,
} from "./model/GridItem.ts";
import { getBorderCount, ValueHeight } from "./nodeHeights.ts";
import { PropertyCategoryBlock } from "./PropertyCategoryBlock.tsx";
import type { PropertyCategoryRendererManager } from "./PropertyCategoryRendererManager.ts";
import { usePropertyGridContext } from "./PropertyGridContext.ts";
import { useHasCustomEditor } from "./useHasCustomEditor.ts";
import { getShownRecord, type PropertyEdit, type PropertyEdits } from "./usePropertyEdits.ts";

/** What is the same for all rows. Another object draws them again. */
export interface FlatGridSettings
  extends Pick<GridRowProps, "width" | "columnRatio" | "minLabelWidth" | "isHoverable" | "actionButtonRenderers"> {
  readonly valueRenderers: ValueRenderers;
  readonly categoryRenderers: PropertyCategoryRendererManager;
  readonly editorSystem: EditorSystem;
  /**
   * Without it, labels are drawn as plain text and values get no textHighlighter.
   */
  readonly highlight?: HighlightInfo;
  /** Absent when nothing can be edited. */
  readonly edits?: Pick<PropertyEdits, "start" | "commit" | "cancel">;
  /**
   * Called for opening as well as for closing, with the item but without the direction.
   */
  readonly onExpansionToggled: (item: MutableGridItem) => void;
  /** Shows all lines of a long text, or one. */
  readonly onTextToggled: (item: MutableGridItem) => void;
  /** Called with the height of a row's content, for those that may have another one than usual. */
  readonly onHeightChanged: (item: MutableGridItem, height: number) => void;
  /**
   * When absent, property rows get no click handler and lines carry no aria-selected.
   */
  readonly onSelected?: (item: MutableCategorizedProperty) => void;
  readonly onContextMenu?: (record: PropertyRecord, event: MouseEvent) => void;
}

export interface FlatGridItemNodeProps {
  /**
   * The memo around the node compares this by identity. A change made inside the same item doesn't
   * draw the line again by itself; another prop has to change with it.
   */
  readonly item: MutableGridItem;
  /** The place of the item among all lines. */
  readonly index: number;
  /** How far below the first line it stands, in pixels. */
  readonly start: number;
  readonly height: number;
  readonly settings: FlatGridSettings;
  readonly edit?: PropertyEdit;
  readonly isSelected: boolean;
  readonly isTextExpanded: boolean;
  /** Whether the value may have more than one line. */
  readonly isMeasured: boolean;
  readonly bottomBorderCount: number;
}

/** A line of the grid. Those that stay in view while people scroll aren't drawn again. */
export const FlatGridItemNode = memo(function FlatGridItemNode(props: FlatGridItemNodeProps) {
  const { item, index, start, height, settings, edit, isSelected, isMeasured, bottomBorderCount } = props;
  const row = useRef<HTMLDivElement>(null);
  const isCategory = item.type === FlatGridItemType.Category;
  // With 0 the content goes straight into the row. With 3 frames and a bottomBorderCount of 2, the
  // outermost frame stays open below, since 2 is less than 3, and the two inside it are closed.
  const borderCount = getBorderCount(item);
  // The last branch takes whatever is neither a category nor a primitive. The item is passed again
  // after the spread because only this variable has been narrowed; the one in props still has the
  // wide type.
  const content = isCategory ? (
    <CategoryNode item={item} settings={settings} />
  ) : item.type === FlatGridItemType.Primitive ? (
    <PrimitiveNode {...props} item={item} />
  ) : (
    <NonPrimitiveNode {...props} item={item} />
  );
  // A constant of its own keeps its narrowed type inside the arrow function below, which a
  // property read from settings would not.
  const { onContextMenu } = settings;
  // ValueHeight stands beside the row and reaches it through the ref; only measured lines mount
  // it. For the level, a property with a category depth of 1 and a depth of 2 gives 1 + 1 + 2 = 4,
  // while a category leaves its own depth out.
  return (
    <>
      <div
        ref={row}
        role="treeitem"
        className={isCategory ? "virtualized-grid-node virtualized-grid-node-category" : "virtualized-grid-node"}
        tabIndex={-1}
        data-dxu-index={index}
        aria-level={item.categoryDepth + 1 + (isCategory ? 0 : item.depth)}
        aria-expanded={item.type === FlatGridItemType.Primitive ? undefined : item.isExpanded}
        aria-selected={settings.onSelected && isSelected}
        style={{ height, transform: `translateY(${start}px)` }}
        // Here, since the menu key opens it for what has the focus. An editor has a menu of its own.
        onContextMenu={
          onContextMenu && !isCategory && !isEditing(edit)
            ? (event) => onContextMenu(item.derivedRecord, event)
            : undefined
        }
      >
        {borderCount === 0 ? (
          content
        ) : (
          <FlatItemNestedBorderWrapper borderCount={borderCount} bottomBorderCount={bottomBorderCount}>
            {content}
          </FlatItemNestedBorderWrapper>
        )}
      </div>
      {isMeasured && <ValueHeight row={row} onChanged={(value) => settings.onHeightChanged(item, value)} />}
    </>
  );
});

function CategoryNode({ item, settings }: { readonly item: MutableGridCategory; readonly settings: FlatGridSettings }) {
  const gridContext = usePropertyGridContext(CategoryNode);
  // This has to be undefined, not null or false, when there is nothing to draw, since the block
  // hides its content only for undefined children. A renderer should return the same component
  // each time: React mounts another one anew and drops its state.
  const renderer = settings.categoryRenderers.getCategoryComponent(item);
  // CustomCategoryContent measures itself in a layout effect that depends on this function. A new
  // function on each draw would make it measure and report each time; this one changes only with
  // the settings or the item.
  const onHeightChanged = useCallback((height: number) => settings.onHeightChanged(item, height), [settings, item]);
  return (
    <PropertyCategoryBlock
      className={renderer && "virtualized-grid-node-custom-category"}
      category={item.derivedCategory}
      highlight={settings.highlight}
      onExpansionToggled={() => settings.onExpansionToggled(item)}
      triggerTabIndex={-1}
    >
      {renderer && (
        <CustomCategoryContent
          renderer={renderer}
          categoryItem={item}
          gridContext={gridContext}
          onHeightChanged={onHeightChanged}
        />
      )}
    </PropertyCategoryBlock>
  );
}

interface PropertyNodeProps extends FlatGridItemNodeProps {
  readonly item: MutableCategorizedProperty;
}

/**
 * Draws the derived record as it is: the edit and the height are among the props but aren't read
 * here.
 */
function NonPrimitiveNode({ item, settings, isSelected }: PropertyNodeProps) {
  const { orientation } = usePropertyGridContext(NonPrimitiveNode);
  return (
    <FlatNonPrimitivePropertyRenderer
      {...getRowProps(item, settings, isSelected)}
      orientation={orientation}
      propertyRecord={item.derivedRecord}
      isExpanded={item.isExpanded}
      onExpandToggled={() => settings.onExpansionToggled(item)}
    />
  );
}

function PrimitiveNode({ item, height, settings, edit, isSelected, isTextExpanded }: PropertyNodeProps) {
  const { orientation } = usePropertyGridContext(PrimitiveNode);
  const { derivedRecord } = item;
  // The value, the check for an editor and the row all use this record, so that they agree on what
  // is shown.
  const record = useMemo(() => getShownRecord(derivedRecord, edit), [derivedRecord, edit]);
  const canEdit = useCanEdit(record, settings);
  const { highlight, edits, editorSystem } = settings;
  // Here isExpanded means that a long text shows all its lines, not that a node of the tree is
  // open. The memo gives renderers the same object until something in it changes.
  const context = useMemo(
    (): PropertyValueRendererContext => ({
      containerType: PropertyContainerType.PropertyPane,
      orientation,
      isExpanded: isTextExpanded,
      // The item is bound here because a renderer gets a record and this context, but no grid
      // item.
      onExpansionToggled: () => settings.onTextToggled(item),
      onHeightChanged: (height) => settings.onHeightChanged(item, height),
      textHighlighter: highlight && ((text) => <FoundText text={text} highlight={highlight} record={derivedRecord} />),
    }),
    [orientation, isTextExpanded, settings, item, highlight, derivedRecord],
  );
  const rendered = settings.valueRenderers.render(record, context);
  // The type name has to match as a whole, in any case: "Point3d" is wrapped, "Point3dList" is
  // not.
  const value = isPoint(derivedRecord) ? <div className="components-wrapped-value">{rendered}</div> : rendered;
  // An edit in the state "kept" doesn't count as editing, so a saved value is shown in the
  // clickable box again and can be edited once more. Without edits in the settings, the bare value
  // is drawn.
  return (
    <CustomizablePropertyRenderer
      {...getRowProps(item, settings, isSelected)}
      orientation={orientation}
      propertyRecord={record}
      highlight={highlight}
      valueElement={
        edits && isEditing(edit) ? (
          <EditedValue
            edit={edit}
            rowHeight={height}
            editorSystem={editorSystem}
            onCommit={(newValue) => edits.commit(item, newValue)}
            onCancel={() => edits.cancel(item)}
          />
        ) : edits && canEdit ? (
          // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the grid handles the keys
          <div className="components-editable-value" onClick={() => edits.start(item)}>
            {value}
          </div>
        ) : (
          value
        )
      }
    />
  );
}

/** Whether the row has an editor. What was saved is shown as a value. */
export const isEditing = (edit: PropertyEdit | undefined): edit is PropertyEdit =>
  edit !== undefined && edit.state !== "kept";

/** Points have as many lines as they need: without its last coordinate, one is of no use. */
export const isPoint = ({ property }: PropertyRecord) => /^point[23]d$/i.test(property.typename);

/**
 * Shared by both kinds of property rows. The indentation is the depth of the item alone; its
 * category depth isn't added.
 */
function getRowProps(
  item: MutableCategorizedProperty,
  { width, columnRatio, minLabelWidth, isHoverable, actionButtonRenderers, onSelected }: FlatGridSettings,
  isSelected: boolean,
) {
  return {
    indentation: item.depth,
    width,
    columnRatio,
    minLabelWidth,
    isHoverable,
    actionButtonRenderers,
    isSelected,
    onClick: onSelected && (() => onSelected(item)),
  };
}

/** Values that lead to other elements need an editor of an app. */
function useCanEdit(record: PropertyRecord, { editorSystem, edits }: FlatGridSettings): boolean {
  // This hook has to stay above the early return, since React needs the same hooks in the same
  // order on each draw, and edits may come and go.
  const hasCustomEditor = useHasCustomEditor(record, editorSystem);
  // Each of these rules out editing even if there is a custom editor. The type name counts only
  // after them.
  if (!edits || record.isReadonly || record.isDisabled || !isPrimitiveValue(record.value)) return false;
  return hasCustomEditor || record.property.typename !== StandardTypeNames.Navigation;
}

interface FoundTextProps {
  readonly text: string;
  readonly highlight: HighlightInfo;
  readonly record: PropertyRecord;
}

/** The text of a value with its matches. Those in the label come before them. */
function FoundText({ text, highlight, record: { property } }: FoundTextProps) {
  // The index runs through the matches of the label first and then through those of the value.
  // With 2 matches in the label, an active index of 2 becomes 0, the first in the value; 1 becomes
  // -1, as that match is in the label. Undefined is passed on as it is.
  const active = getActiveMatchIndex(highlight, property.name);
  const { highlightedText } = highlight;
  return (
    <HighlightedText
      text={text}
      searchText={highlightedText}
      activeMatchIndex={
        active === undefined ? undefined : active - findMatches(property.displayLabel, highlightedText).length
      }
    />
  );
}
