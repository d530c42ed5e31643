import { type ReactNode, type Ref, useEffect } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { type PanelSide, panelSides } from "#ui/stage/nineZone/NineZoneState.ts";
import { FloatingWidgets } from "./floating/FloatingWidget.tsx";
import { useLayout } from "./LayoutContext.ts";
import { useMaximizedWidgetStore } from "./maximizedWidget.ts";
import { useHorizontalPanelAlignment } from "./panels/horizontalAlignment.tsx";
import { WidgetPanelProvider } from "./panels/WidgetPanel.tsx";
import { usePreviewFeatures } from "./previewFeatures.ts";
import { useRegionKeys } from "./useRegionKeys.ts";
import "./StandardLayout.css";

export interface StandardLayoutProps {
  /** What the application shows, such as a view of its model. Panels that aren't pinned lie over it. */
  readonly children?: ReactNode;
  readonly contentRef?: Ref<HTMLElement>;
  /** Lies over the content between the panels, such as toolbars. */
  readonly centerContent?: ReactNode;
  readonly toolSettings?: ReactNode;
  readonly statusBar?: ReactNode;
}

/** Divides the screen into the content, the panels around it, the tool settings and the status bar. */
export function StandardLayout({ children, contentRef, centerContent, toolSettings, statusBar }: StandardLayoutProps) {
  const { contentAlwaysMaxSize } = usePreviewFeatures();
  useEndOfMaximizing();
  return (
    <div
      ref={useRegionKeys()}
      className={joinClasses("nz-standardLayout", ...usePinnedPanels(), contentAlwaysMaxSize && "nz-content-max")}
    >
      <div ref={useRefs(contentRef)} className="nz-appContent" data-nz-region>
        {children}
      </div>
      <div className="nz-centerContent" data-nz-region>
        {centerContent}
      </div>
      {panelSides.map((side) => (
        <PanelRegion key={side} side={side} />
      ))}
      {toolSettings && (
        <div className="nz-toolSettings" data-nz-region>
          {toolSettings}
        </div>
      )}
      {statusBar && (
        <div className="nz-statusBar" data-nz-region>
          {statusBar}
        </div>
      )}
      <div className="nz-floating-widgets">
        <FloatingWidgets />
      </div>
    </div>
  );
}

function PanelRegion({ side }: { readonly side: PanelSide }) {
  return (
    <div className={`nz-panel-region nz-standardLayout_${side}Panel`} {...useHorizontalPanelAlignment()}>
      <WidgetPanelProvider side={side} />
    </div>
  );
}

/** A maximized widget that goes, with its last tab or its screen, has its usual size when it comes back. */
function useEndOfMaximizing(): void {
  const { id, setId } = useMaximizedWidgetStore();
  const isGone = useLayout(({ widgets }) => id !== undefined && !widgets[id]);
  useEffect(() => {
    if (isGone) setId(undefined);
  }, [isGone, setId]);
  useEffect(() => () => setId(undefined), [setId]);
}

/** Returns a class name for each pinned panel. */
export function usePinnedPanels(): readonly string[] {
  const panels = useLayout((state) => state.panels);
  return panelSides.flatMap((side) => (panels[side].pinned ? `nz-pinned-${side}` : []));
}
