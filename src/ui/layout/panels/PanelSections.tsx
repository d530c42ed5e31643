/*
 * Divides the length of a panel among its widgets and lets people move the border between them.
 * The mode of a section is worked out from the layout state on each read and isn't stored, so it
 * follows when a neighbour is minimized or changes its tab. While the border is dragged, sizes are
 * written straight to the elements; the layout state gets the new share once, at the end.
 */
import { type RefObject, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { PanelSideContext, useLayout, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { ResizeBorder } from "#ui/layout/ResizeBorder.tsx";
import { Widget } from "#ui/layout/widgets/Widget.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { NineZoneState, PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";

/** How a section shares the length of its panel: it takes what is free, is as long as its content, or shows its tabs only. */
export type SectionMode = "fill" | "fit" | "minimized";

/** No section gets smaller than this share of its panel when people drag the border. */
const minPercent = 10;

/** The widgets of a panel, and the border between them. */
export function PanelSections() {
  const side = useSafeContext(PanelSideContext);
  const widgets = useLayout(({ panels }) => panels[side].widgets);
  const sections = useRef<HTMLDivElement>(null);
  return (
    <div ref={sections} className="nz-panel-sections">
      {widgets.map((widgetId, index) => (
        <PanelSection
          key={widgetId}
          widgetId={widgetId}
          index={index}
          sectionLength={widgets.length}
          sections={sections}
        />
      ))}
    </div>
  );
}

/**
 * Here sectionLength is the number of sections in the panel, not a size in pixels.
 */
interface PanelSectionProps {
  readonly widgetId: string;
  readonly index: number;
  readonly sectionLength: number;
  readonly sections: RefObject<HTMLDivElement | null>;
}

function PanelSection({ widgetId, index, sectionLength, sections }: PanelSectionProps) {
  const side = useSafeContext(PanelSideContext);
  const mode = useLayout((state) => getSectionMode(state, side, widgetId));
  const percent = useLayout(({ panels }) => panels[side].splitterPercent ?? 50);
  // A share in percent has a meaning only where all sections fill the panel; one that fits its
  // content or is minimized has its own length, so no border is offered then.
  const canSplit = useLayout((state) =>
    state.panels[side].widgets.every((id) => getSectionMode(state, side, id) === "fill"),
  );
  const maximizedId = useMaximizedWidgetStore(({ id }) => id);
  const isMaximizedPanel = useLayout(({ panels }) => panels[side].widgets.some((id) => id === maximizedId));
  // The other sections give way to the maximized one. This return has to stay below the hooks, as
  // React needs the same hooks in each render.
  if (isMaximizedPanel && maximizedId !== widgetId) return null;
  // Only the first section draws the border, so there is one between two sections and none after a
  // single one.
  const hasSplitter = index === 0 && sectionLength > 1 && canSplit && !isMaximizedPanel;
  return (
    <>
      <div
        className={joinClasses("nz-panel-section", `nz-panel-section-${index}`, `nz-${mode}`)}
        style={{ flexGrow: mode === "fill" ? (index === 0 ? percent : 100 - percent) : undefined }}
      >
        <Widget widgetId={widgetId} />
      </div>
      {hasSplitter && <Splitter side={side} percent={percent} sections={sections} />}
    </>
  );
}

interface SplitterProps {
  readonly side: PanelSide;
  readonly percent: number;
  readonly sections: RefObject<HTMLDivElement | null>;
}

function Splitter({ side, percent, sections }: SplitterProps) {
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  const isHorizontal = isHorizontalPanelSide(side);
  // The offset counts from where the drag began, and percent stays the stored share meanwhile. In
  // an upright panel 600 pixels high, 120 pixels down from 50 give 50 + 20 = 70, while 300 would
  // give 100 and are held at 90. Without a measured length the divisor is 1, which avoids a
  // division by zero.
  const getPercent = (offset: number) => {
    const { clientWidth = 0, clientHeight = 0 } = sections.current ?? {};
    const next = percent + (100 * offset) / ((isHorizontal ? clientWidth : clientHeight) || 1);
    return Math.min(Math.max(next, minPercent), 100 - minPercent);
  };
  // Called without an offset it writes the stored share back. That is needed after a drag that
  // changes nothing, since React doesn't rewrite a style whose value is the same as in the last
  // render.
  const preview = (offset = 0) => {
    const next = getPercent(offset);
    const [first, last] = sections.current?.querySelectorAll<HTMLElement>(":scope > .nz-panel-section") ?? [];
    first?.style.setProperty("flex-grow", String(next));
    last?.style.setProperty("flex-grow", String(100 - next));
  };
  return (
    <ResizeBorder
      item={{ type: "splitter", id: side }}
      isUpright={isHorizontal}
      label={translate("widget.tooltips.resizeGrip")}
      value={percent}
      className="nz-splitter"
      onPreview={preview}
      onMoved={(offset) => dispatch({ type: "PANEL_SET_SPLITTER_PERCENT", side, percent: getPercent(offset) })}
      onDoubleClick={() => dispatch({ type: "PANEL_SET_SPLITTER_PERCENT", side, percent: 50 })}
    />
  );
}

/** Returns the first open widget of a panel that doesn't prefer to be as long as its content. */
export function findFillWidget({ panels, widgets, tabs }: NineZoneState, side: PanelSide): string | undefined {
  // A tab that isn't found counts as having no preference, so its widget can fill. The result is
  // undefined for an empty panel too.
  return panels[side].widgets.find((id) => {
    const widget = widgets[id];
    return widget && !widget.minimized && !tabs[widget.activeTabId]?.preferredPanelWidgetSize;
  });
}

/** Where all open widgets would rather fit their content, the last one takes what is free. */
function getSectionMode(state: NineZoneState, side: PanelSide, widgetId: string): SectionMode {
  const { panels, widgets, tabs } = state;
  const widget = widgets[widgetId];
  if (!widget || widget.minimized) return "minimized";
  // Minimized widgets at the end are passed over, so the open one before them takes the free room.
  const lastOpenId = panels[side].widgets.findLast((id) => !widgets[id]?.minimized);
  // This comes before the preference of the widget itself. With two open widgets that both prefer
  // their content, the first is "fit" and the second "fill"; if the first has no preference, it
  // fills and the second stays "fit".
  if (findFillWidget(state, side) === undefined && widgetId === lastOpenId) return "fill";
  return tabs[widget.activeTabId]?.preferredPanelWidgetSize ? "fit" : "fill";
}
