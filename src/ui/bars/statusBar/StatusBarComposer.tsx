/*
 * Builds the status bar out of the screen's own items and those of providers. The items are
 * combined, sorted and split in two: those of the left section are always laid out, while the
 * others are counted by `OverflowContainer`. `FittingItems` reads from that container how many of
 * them fit and moves the rest behind a button. Both ways end in `DockedStatusBarItem`, which
 * guards against failures, and `Field`, which draws the item.
 */
import { type ReactNode, useMemo, useRef } from "react";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { OverflowContainer } from "#ui/kit/frame/OverflowContainer.tsx";
import { Badge } from "#ui/kit/icons/Badge.tsx";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import {
  isStatusBarActionItem,
  isStatusBarCustomItem,
  type StatusBarActionItem,
  type StatusBarItem,
  type StatusBarLabelItem,
  StatusBarSection,
} from "#ui/stage/items/StatusBarItem.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { useProvidedItems } from "#ui/stage/items/useProvidedItems.ts";
import { useConditionalProp } from "#ui/stage/sync/useConditionalValue.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { StatusBarField, StatusBarLabelIndicator, StatusBarPopover } from "./StatusBarField.tsx";
import { combineItems, sortItems } from "./statusBarItems.ts";
import "./StatusBar.css";

/**
 * Also the props of `FittingItems` and `StatusBarOverflow`, which get lists that are already
 * combined and sorted.
 */
export interface StatusBarComposerProps {
  /** The screen's own items. Those of providers join them. */
  readonly items: readonly StatusBarItem[];
}

/**
 * The status bar. What stands at its left takes the room that is left over; of the others, those nearest to it go into a
 * box when there is none.
 */
export function StatusBarComposer({ items }: StatusBarComposerProps) {
  const { translate } = useTranslation();
  const provided = useProvidedItems(getProvidedItems);
  // Sorting comes before the split, and `filter` keeps the order, so both parts stay sorted. The
  // container is told the count of `others` alone, as the left part gives way instead of moving
  // into the box.
  const [left, others] = useMemo(() => {
    const sorted = sortItems(combineItems(items, provided));
    const isLeft = ({ section }: StatusBarItem) => section === StatusBarSection.Left;
    return [sorted.filter(isLeft), sorted.filter((item) => !isLeft(item))];
  }, [items, provided]);
  // Shared by the container and `useRovingFocus`, which needs the element of the bar to move the
  // focus among its fields.
  const bar = useRef<HTMLDivElement>(null);
  return (
    <OverflowContainer
      ref={bar}
      itemsCount={others.length}
      role="toolbar"
      aria-label={translate("statusBar.label")}
      className="uifw-status-bar"
      onKeyDown={useRovingFocus(bar)}
      onPointerEnter={UiShowHideManager.handleWidgetMouseEnter}
    >
      <div className="uifw-status-left">
        {left.map((item) => (
          <DockedStatusBarItem key={item.id} item={item} />
        ))}
      </div>
      <FittingItems items={others} />
    </OverflowContainer>
  );
}

/**
 * Stands outside the component, so `useProvidedItems` gets the same function at each render.
 */
function getProvidedItems({ id, usage }: FrontstageDef): readonly StatusBarItem[] {
  return UiItemsManager.getStatusBarItems(id, usage);
}

function FittingItems({ items }: StatusBarComposerProps) {
  const { visibleCount } = OverflowContainer.useContext();
  // The button for the box needs a place, too, hence the 1 that is taken off. With 5 items and
  // room for 3, 5 - 2 = 3 are hidden, and the button stands with the last 2. With room for 0,
  // `Math.max` keeps the count at 5 instead of 6. When all fit, nothing is hidden.
  const hiddenCount = visibleCount < items.length ? items.length - Math.max(visibleCount - 1, 0) : 0;
  return (
    <>
      {hiddenCount > 0 && <StatusBarOverflow items={items.slice(0, hiddenCount)} />}
      {items.slice(hiddenCount).map((item) => (
        <DockedStatusBarItem key={item.id} item={item} />
      ))}
    </>
  );
}

/** Opens a box with the fields that don't fit. */
function StatusBarOverflow({ items }: StatusBarComposerProps) {
  const { translate } = useTranslation();
  // Items in the box are drawn just as in the bar, so they keep their guard, their attributes and
  // their conditions.
  const panel = (
    <div className="uifw-status-overflow">
      {items.map((item) => (
        <DockedStatusBarItem key={item.id} item={item} />
      ))}
    </div>
  );
  // The popover opens with the click on the field. The empty `onClick` is still needed, because
  // `StatusBarField` renders a button only when it has one, and a text otherwise.
  return (
    <StatusBarPopover content={panel}>
      <StatusBarField
        aria-label={translate("statusBar.overflow")}
        title={translate("statusBar.overflow")}
        onClick={() => {}}
      >
        <SvgMore />
      </StatusBarField>
    </StatusBarPopover>
  );
}

interface DockedStatusBarItemProps {
  readonly item: StatusBarItem;
}

/** One field, with attributes by which others find it. One that fails leaves the others. */
function DockedStatusBarItem({ item }: DockedStatusBarItemProps) {
  // `Field` is a component of its own so that its hooks and content run below the guard; a guard
  // can't catch what is thrown by the component that renders it.
  return (
    <FailureGuard fallback={null} resetKey={item}>
      <Field item={item} />
    </FailureGuard>
  );
}

function Field({ item }: DockedStatusBarItemProps): ReactNode {
  // Items may give a fixed value or a condition, and the hook yields the present value of either.
  // A hidden item leaves no wrapper or badge behind.
  const isHidden = useConditionalProp(item.isHidden);
  if (isHidden) return null;
  return (
    <div
      className="uifw-status-item"
      data-item-id={item.id}
      data-item-type="status-bar-item"
      data-item-location={item.section}
      data-item-priority={item.itemPriority}
      data-item-provider-id={item.providerId}
    >
      {isStatusBarCustomItem(item) ? item.content : <SimpleItem item={item} />}
      <Badge type={item.badgeKind ?? item.badge} />
    </div>
  );
}

function SimpleItem({ item }: { readonly item: StatusBarActionItem | StatusBarLabelItem }) {
  const label = useConditionalProp(item.label);
  const icon = useConditionalProp(item.icon);
  const isDisabled = useConditionalProp(item.isDisabled);
  const isAction = isStatusBarActionItem(item);
  // Labels have no tooltip to read, but the hook is called for them all the same: React needs the
  // same hooks in the same order at each render.
  const tooltip = useConditionalProp(isAction ? item.tooltip : undefined);
  // A node given as icon wins over an icon specification. The tooltip serves as the accessible
  // name just where there is no label, since it would otherwise replace the visible text for
  // screen readers. A label item gets no `onClick` and so ends up as text, not as a button.
  return (
    <StatusBarLabelIndicator
      iconSpec={item.iconNode ?? icon}
      label={label}
      labelSide={isAction ? "right" : item.labelSide}
      title={tooltip}
      aria-label={label ? undefined : tooltip}
      disabled={isDisabled}
      onClick={isAction ? item.execute : undefined}
    />
  );
}
