/*
 * Renders the places where dragged tabs and widgets can be dropped, each with the `DropTarget`
 * that says what a drop there means. The components read the dragged item and the layout, and
 * return null where a drop doesn't apply. `DropPlace` registers its element with the drag manager
 * through `useTarget`, and the target hit reaches `dropTabs` in the result of the drag. Outlines
 * for a widget that is about to be sent home look alike but aren't registered, so they take no
 * drops.
 */
import { useState } from "react";
import { Guid } from "#core/ids/Guid.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useSendBackHome } from "#ui/layout/floating/useSendBackHome.ts";
import { useLayout, usePanelSide, useTabId, useWidgetId, useWidgetRecord } from "#ui/layout/LayoutContext.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { DropTarget } from "#ui/stage/nineZone/LayoutAction.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";
import { useDraggedItem, useTarget } from "./useDrag.ts";
import { useAllowedTarget, useDraggedWidgetId } from "./useDraggedTabs.ts";

interface DropPlaceProps {
  readonly target: DropTarget;
  readonly label?: string;
  readonly className: string;
}

/** A place that takes what is dropped on it. All places show during a drag; the one under the pointer is filled. */
function DropPlace({ target, label, className }: DropPlaceProps) {
  // Targets are compared by their content, so callers may pass a new object at each render.
  const [ref, isTargeted] = useTarget(target);
  return (
    <div ref={ref} className={joinClasses("nz-drop", isTargeted && "nz-here", className)}>
      {label && <span>{label}</span>}
    </div>
  );
}

/** Shows where something would go that people are about to send there. */
const Outline = ({ className }: { readonly className: string }) => (
  <div className={joinClasses("nz-drop nz-here nz-outline", className)} />
);

/** The places over the content of a widget: before and behind it in its panel, or among its tabs. */
export function WidgetTargets() {
  const { translate } = useTranslation();
  const id = useWidgetId();
  const side = usePanelSide();
  const isAllowed = useAllowedTarget(side);
  const draggedWidgetId = useDraggedWidgetId();
  const home = useSendBackHome();
  // The dragged widget isn't counted, since it gives up its own place: with a `maxWidgetCount` of
  // 2 and widgets A and B, dragging A leaves 1 < 2, so there is room beside B.
  const hasRoom = useLayout(({ panels }) => {
    if (!side) return false;
    const { widgets, maxWidgetCount } = panels[side];
    return widgets.filter((widgetId) => widgetId !== draggedWidgetId).length < maxWidgetCount;
  });
  const name = useActiveTabLabel();
  // The outlines come before the check of `isAllowed`, which is false when no tab or widget is
  // dragged; they have to show then too.
  if (home?.widgetId === id) return <Outline className="nz-all" />;
  if (home?.sectionIndex !== undefined && home.side === side)
    return <Outline className={getSectionClass(side, home.sectionIndex)} />;
  if (!isAllowed || draggedWidgetId === id) return null;
  // Without two sections to offer, the whole content becomes one place that adds the tabs to this
  // widget.
  if (!side || !hasRoom)
    return (
      <DropPlace
        target={{ type: "widget", widgetId: id }}
        label={translate("widget.drop.beside", { name })}
        className="nz-all"
      />
    );
  // `getSectionClass` makes the same choice for the halves. Both have to agree, or a label would
  // name the wrong one.
  const [before, behind] = isHorizontalPanelSide(side)
    ? (["leftOf", "rightOf"] as const)
    : (["above", "below"] as const);
  return (
    <>
      <SectionTarget side={side} sectionIndex={0} label={translate(`widget.drop.${before}`, { name })} />
      <SectionTarget side={side} sectionIndex={1} label={translate(`widget.drop.${behind}`, { name })} />
    </>
  );
}

interface SectionTargetProps {
  readonly side: PanelSide;
  readonly sectionIndex: 0 | 1;
  readonly label: string;
}

function SectionTarget({ side, sectionIndex, label }: SectionTargetProps) {
  // Kept in state because the id is part of the target's content: a new one at each render would
  // make `useTarget` register the element again every time.
  const [newWidgetId] = useState(() => Guid.createValue());
  const target = { type: "section", side, sectionIndex, newWidgetId } as const;
  return <DropPlace target={target} label={label} className={getSectionClass(side, sectionIndex)} />;
}

function getSectionClass(side: PanelSide, sectionIndex: number): string {
  const [first, last] = isHorizontalPanelSide(side)
    ? ["nz-left-half", "nz-right-half"]
    : ["nz-upper-half", "nz-lower-half"];
  return sectionIndex === 0 ? first : last;
}

/** The free part of a tab bar: what is dropped there stands behind the other tabs. */
export function TitleBarTarget() {
  const { translate } = useTranslation();
  const id = useWidgetId();
  // A floating widget has no side, and then any dragged tab or widget is allowed.
  const isAllowed = useAllowedTarget(usePanelSide());
  const isOwn = useDraggedWidgetId() === id;
  const name = useActiveTabLabel();
  if (!isAllowed || isOwn) return null;
  return (
    <DropPlace
      target={{ type: "widget", widgetId: id }}
      label={translate("widget.drop.beside", { name })}
      className="nz-title-bar-target"
    />
  );
}

/** A tab: what is dropped on it takes its place in the row. */
export function TabTarget() {
  const tabId = useTabId();
  const widgetId = useWidgetId();
  const widget = useWidgetRecord();
  const item = useDraggedItem();
  const isAllowed = useAllowedTarget(usePanelSide());
  const isOwn = useDraggedWidgetId() === widgetId;
  // Gives -1 when there is no widget record or the tab isn't in it, and no place is shown then. In
  // a row of a, b and c, the place on b has index 1.
  const tabIndex = widget?.tabs.indexOf(tabId) ?? -1;
  // In a widget with several tabs only the dragged tab itself is left out, so it can still be
  // dropped on its neighbours to change the order.
  if (!isAllowed || isOwn || item?.id === tabId || tabIndex < 0) return null;
  return <DropPlace target={{ type: "tab", widgetId, tabIndex }} className="nz-tab-target" />;
}

/** The edge of a panel that is empty or collapsed. */
export function PanelTarget({ side }: { readonly side: PanelSide }) {
  const { translate } = useTranslation();
  const isAllowed = useAllowedTarget(side);
  const draggedWidgetId = useDraggedWidgetId();
  const home = useSendBackHome();
  // An open panel that keeps another widget leaves the drop to the places over that widget. A
  // collapsed one offers its edge however many widgets it has.
  const isHidden = useLayout(({ panels }) => {
    const { widgets, collapsed } = panels[side];
    return !collapsed && widgets.some((id) => id !== draggedWidgetId);
  });
  // Also covers an open panel whose only widget is being dragged, which `isHidden` lets through.
  const isDraggedFromHere = useLayout(({ panels }) => panels[side].widgets.includes(draggedWidgetId ?? ""));
  const [newWidgetId] = useState(() => Guid.createValue());
  const className = `nz-panel-target nz-${side}`;
  if (home?.side === side && home.widgetId === undefined && home.sectionIndex === undefined)
    return <Outline className={className} />;
  if (!isAllowed || isHidden || isDraggedFromHere) return null;
  return (
    <DropPlace
      target={{ type: "panel", side, newWidgetId }}
      label={translate(`widget.drop.${side}`)}
      className={className}
    />
  );
}

function useActiveTabLabel(): string {
  const id = useWidgetRecord()?.activeTabId ?? "";
  return useLayout(({ tabs }) => tabs[id]?.label ?? "");
}
