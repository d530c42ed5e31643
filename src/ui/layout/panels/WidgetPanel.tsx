import { type CSSProperties, useEffect, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useOverlay } from "#ui/kit/overlay/useOverlay.tsx";
import { PanelTarget } from "#ui/layout/drag/targets.tsx";
import { PanelSideContext, useLayout, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { frontstageEvents, getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { getTabLocation } from "#ui/stage/nineZone/locations.ts";
import type { PanelSide, PanelState } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { PanelSections } from "./PanelSections.tsx";
import { PanelStrip } from "./PanelStrip.tsx";
import { foldPanelInSmallWindow, openPanelInSmallWindow, usePanelInSmallWindow } from "./panelInSmallWindow.ts";
import { WidgetPanelGrip } from "./WidgetPanelGrip.tsx";

/** Below this width of the layout, in pixels, panels at its sides fold, and open over the content. */
const smallWidth = 1000;

/** One panel with its sections, or what is left of it while it is collapsed. */
export function WidgetPanelProvider({ side }: { readonly side: PanelSide }) {
  const { widgets, collapsed, pinned } = useLayout(({ panels }) => panels[side]);
  const isSmall = useLayout(({ size }) => size.width > 0 && size.width < smallWidth);
  // The layout of the large window stays as it is.
  const isOpenInSmall = usePanelInSmallWindow((state) => state.side === side);
  useOpenedWidget(side, isSmall);
  const dispatch = useLayoutDispatch();
  const isOpen = !collapsed && (!isSmall || isOpenInSmall);
  const fold = () => {
    if (isSmall) foldPanelInSmallWindow(side);
    else if (UiShowHideManager.autoCollapseUnpinnedPanels)
      dispatch({ type: "PANEL_SET_COLLAPSED", side, collapsed: true });
  };
  return (
    <PanelSideContext value={side}>
      {widgets.length > 0 && (isSmall || collapsed) && (
        <PanelStrip side={side} onOpened={() => isSmall && openPanelInSmallWindow(side)} />
      )}
      {widgets.length > 0 && isOpen && (
        <OpenPanel side={side} isOverContent={isSmall || !pinned} isSmall={isSmall} onFold={fold} />
      )}
      <PanelTarget side={side} />
    </PanelSideContext>
  );
}

/** Opens the panel over the content of a small window when one of its widgets opens, such as by a button elsewhere. */
function useOpenedWidget(side: PanelSide, isSmall: boolean): void {
  useEffect(() => {
    if (!isSmall) return;
    const stopListening = frontstageEvents.onWidgetStateChangedEvent.addListener(({ widgetDef, widgetState }) => {
      const state = getActiveFrontstageDef()?.nineZoneState;
      const location = state && getTabLocation(state, widgetDef.id);
      if (widgetState === WidgetState.Open && location && "side" in location && location.side === side)
        openPanelInSmallWindow(side);
    });
    return () => {
      stopListening();
      foldPanelInSmallWindow(side);
    };
  }, [side, isSmall]);
}

interface OpenPanelProps {
  readonly side: PanelSide;
  /** Whether it lies over the content, and may fold when people go on there. */
  readonly isOverContent: boolean;
  readonly isSmall: boolean;
  readonly onFold: () => void;
}

function OpenPanel({ side, isOverContent, isSmall, onFold }: OpenPanelProps) {
  const panel = useLayout(({ panels }) => panels[side]);
  const [element, setElement] = useState<HTMLElement | null>(null);
  const { translate } = useTranslation();
  const isMaximized = useMaximizedWidgetStore(({ id }) => id !== undefined && panel.widgets.includes(id));
  useFoldByContent(element, isOverContent, onFold);
  // What is selected stays when people only put away what lies over the content.
  useOverlay(isOverContent ? element : null, {
    zIndex: 0,
    onKeyDown: ({ key }) => {
      if (key === "Escape") onFold();
      return key === "Escape";
    },
  });
  return (
    <section
      ref={setElement}
      aria-label={translate(`widget.panels.${side}`)}
      className={joinClasses(
        "nz-panel",
        `nz-${side}`,
        isHorizontalPanelSide(side) ? "nz-horizontal" : "nz-vertical",
        isOverContent && "nz-over-content",
        isSmall && "nz-small",
        isMaximized && "nz-maximized",
      )}
      style={getPanelStyle(panel)}
      data-nz-region
    >
      <PanelSections />
      {panel.resizable && !isMaximized && <WidgetPanelGrip side={side} panel={element} />}
    </section>
  );
}

/** The style has the limits of panels without their own. */
function getPanelStyle({ size, minSize, maxSize }: PanelState) {
  const toLength = (pixels: number | undefined) => (pixels ? `${pixels}px` : undefined);
  return {
    "--nz-size": toLength(size),
    "--nz-min-size": toLength(minSize),
    "--nz-max-size": toLength(maxSize),
  } as CSSProperties;
}

/** Folds a panel that lies over the content when people press there. */
function useFoldByContent(element: HTMLElement | null, isOverContent: boolean, fold: () => void): void {
  const latest = useRef(fold);
  latest.current = fold;
  useEffect(() => {
    const content = element?.closest(".nz-standardLayout")?.querySelector(":scope > .nz-appContent");
    if (!isOverContent || !content) return;
    const onPress = () => latest.current();
    content.addEventListener("pointerdown", onPress);
    return () => content.removeEventListener("pointerdown", onPress);
  }, [element, isOverContent]);
}
