/*
 * Shows the tabs of a folded panel as a row of buttons, and opens the panel by a click on one of
 * them or by a pointer that rests on the strip. Both ways first change the layout state and then
 * call onOpened, through which the owner can open the panel over the content of a small window.
 */
import { type PointerEvent, useEffect, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Point } from "#ui/kit/foundation/Rectangle.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useLayout, useLayoutContext, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";

export interface PanelStripProps {
  readonly side: PanelSide;
  readonly onOpened: () => void;
}

/** What a collapsed panel leaves at its edge: its tabs stay in reach. */
export function PanelStrip({ side, onOpened }: PanelStripProps) {
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  const element = useRef<HTMLElement>(null);
  const isHorizontal = isHorizontalPanelSide(side);
  const moveFocus = useRovingFocus(element, { orientation: isHorizontal ? "horizontal" : "vertical" });
  const widgets = useLayout((state) => state.widgets);
  const { widgets: widgetIds, pinned } = useLayout(({ panels }) => panels[side]);
  // Both steps are needed: a panel marked as collapsed stays closed in any window, and in a small
  // one it also has to be opened by the owner.
  const expander = useExpander(() => {
    dispatch({ type: "PANEL_SET_COLLAPSED", side, collapsed: false });
    onOpened();
  });
  return (
    <nav
      ref={element}
      aria-label={translate(`widget.panels.${side}`)}
      className={joinClasses("nz-panel-strip", `nz-${side}`)}
      onKeyDown={moveFocus}
      data-nz-region
      {...(!pinned && expander)}
    >
      {widgetIds.flatMap((id) =>
        widgets[id]?.tabs.map((tabId) => (
          <StripButton
            key={tabId}
            tabId={tabId}
            side={side}
            onClick={() => {
              // This path leaves out the wait, and is the only one for a pinned panel, which gets
              // no pointer handlers.
              dispatch({ type: "WIDGET_TAB_OPEN", id: tabId });
              onOpened();
            }}
          />
        )),
      )}
    </nav>
  );
}

interface StripButtonProps {
  readonly tabId: string;
  readonly side: PanelSide;
  readonly onClick: () => void;
}

/**
 * The icon is one element shared by all tabs; the context around it tells it which tab to draw. A
 * tab that isn't found gets an empty label.
 */
function StripButton({ tabId, side, onClick }: StripButtonProps) {
  const { tabIcon } = useLayoutContext();
  const label = useLayout(({ tabs }) => tabs[tabId]?.label ?? "");
  // The label appears on the inner side, away from the edge of the layout: to the right of a strip
  // on the left.
  const placement = ({ left: "right", right: "left", top: "bottom", bottom: "top" } as const)[side];
  return (
    <IconButton styleType="borderless" label={label} labelProps={{ placement }} aria-expanded={false} onClick={onClick}>
      <span className="nz-strip-icon">
        <TabIdContext value={tabId}>{tabIcon}</TabIdContext>
      </span>
      <span className="nz-strip-initial" aria-hidden>
        {label.slice(0, 1)}
      </span>
    </IconButton>
  );
}

/** How long the pointer rests before the panel opens, in milliseconds, and how far it may move meanwhile, in pixels. */
const restTime = 200;
const restDistance = 5;

/** Returns handlers that open a panel when the pointer rests on what is left of it. */
function useExpander(expand: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const rest = useRef(new Point());
  const latest = useRef(expand);
  // The timer reads the callback when it fires, so a render during the wait doesn't leave it with
  // an outdated one.
  latest.current = expand;
  // Without this, a strip that is gone could still open its panel.
  useEffect(() => () => clearTimeout(timer.current), []);
  // Clearing first keeps at most one timer running, so the wait begins anew.
  const restart = ({ clientX, clientY }: PointerEvent) => {
    clearTimeout(timer.current);
    rest.current = new Point(clientX, clientY);
    timer.current = setTimeout(() => latest.current(), restTime);
  };
  return {
    onPointerEnter: restart,
    onPointerMove: (event: PointerEvent) => {
      // The distance is taken from where the wait began, not from the last event. Two moves of 3
      // pixels in one direction make 6, which is over 5, so slow drifting restarts the wait too.
      if (rest.current.getDistanceTo(new Point(event.clientX, event.clientY)) > restDistance) restart(event);
    },
    onPointerLeave: () => clearTimeout(timer.current),
  };
}
