/*
 * Lays out the viewport with its toolbars, navigation aid, messages and failures. The viewport
 * component is drawn from the start, while the toolbars and messages wait until a viewport is
 * handed in. The navigation aid also needs a view state: a 3d view gets the cube, a sheet gets
 * none, and other views get the drawing aid.
 */
import type { Ref } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { text } from "#product/texts.ts";
import { CubeNavigationAid } from "#ui/view/cube/CubeNavigationAid.tsx";
import { DrawingNavigationAid } from "#ui/view/drawing/DrawingNavigationAid.tsx";
import { ViewportComponent } from "#ui/view/ViewportComponent.tsx";
import { ViewMessages } from "./ViewMessages.tsx";
import { ViewToolbars } from "./ViewToolbars.tsx";
import "./ViewPanel.css";

export interface ViewPanelProps {
  readonly varnix: VarnixConnection | undefined;
  /** Absent until the first view is loaded. */
  readonly viewState: ViewState | undefined;
  readonly viewport: ScreenViewport | undefined;
  /** Takes the viewport that shows the view. */
  readonly viewportRef: Ref<ScreenViewport>;
  /** Why the view can't be shown. */
  readonly failure: string | undefined;
}

/** The picture of the model, with the tools at its edges. */
export function ViewPanel({ varnix, viewState, viewport, viewportRef, failure }: ViewPanelProps) {
  // Read only after initialization; until then nothing counts as missing. It is separate from the
  // failure passed in, so both alerts can stand at once.
  const missing = VarnixApp.initialized ? VarnixApp.renderSystemFailure : undefined;
  // Only undefined hides an alert: an empty reason would still show one.
  return (
    <section className="view" aria-label={text("view.label")}>
      <ViewportComponent varnix={varnix} viewState={viewState} viewportRef={viewportRef} className="viewport" />
      {viewport && <ViewToolbars viewport={viewport} />}
      {viewport && viewState && !viewState.isSheetView() && (
        <div className="navigation-aid">
          {viewState.is3d() ? (
            <CubeNavigationAid varnixConnection={varnix} viewport={viewport} />
          ) : (
            <DrawingNavigationAid varnixConnection={varnix} viewport={viewport} />
          )}
        </div>
      )}
      {viewport && <ViewMessages />}
      {failure !== undefined && <p role="alert">{text("view.cantDraw", { reason: failure })}</p>}
      {missing !== undefined && <p role="alert">{text("view.noWebGl", { reason: missing })}</p>}
    </section>
  );
}
