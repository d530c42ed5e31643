/*
 * Draws the viewport with an overlay on top and an alert for each of three troubles: the view
 * can't be shown, there was no WebGL from the start, or its context got lost later. The alerts
 * don't exclude each other. The viewport comes back up from ViewportComponent through a ref, and
 * goes both to the owner of the panel and into state, which makes the panel render again with the
 * overlay.
 */
import { type Ref, useState } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { RestartHint } from "#product/settings/RestartHint.tsx";
import { text } from "#product/texts.ts";
import { ViewOverlayHost } from "#ui/framework/views/ViewOverlayHost.tsx";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { ViewportComponent } from "#ui/view/ViewportComponent.tsx";
import { useGraphicsLoss } from "./useGraphicsLoss.ts";
import "./ViewPanel.css";

export interface ViewPanelProps {
  readonly varnix: VarnixConnection | undefined;
  /** Absent until the first view is loaded. */
  readonly viewState: ViewState | undefined;
  /** Takes the viewport that shows the view. */
  readonly viewportRef: Ref<ScreenViewport>;
  /** Why the view can't be shown. */
  readonly failure: string | undefined;
}

/** The picture of the model, with what there is to play in it. */
export function ViewPanel({ varnix, viewState, viewportRef, failure }: ViewPanelProps) {
  // Null in the first render, so the overlay is left out until there is a viewport to lay it over.
  const [viewport, setViewport] = useState<ScreenViewport | null>(null);
  const keepViewport = useRefs(viewportRef, setViewport);
  // The failure is read only after startup, so a page that is still starting shows no alert for
  // it.
  const missing = VarnixApp.initialized ? VarnixApp.renderSystemFailure : undefined;
  const isLost = useGraphicsLoss();
  return (
    <section className="view" aria-label={text("view.label")}>
      <ViewportComponent varnix={varnix} viewState={viewState} viewportRef={keepViewport} className="viewport" />
      {viewport && <ViewOverlayHost viewport={viewport} />}
      {failure !== undefined && <p role="alert">{text("view.cantDraw", { reason: failure })}</p>}
      {missing !== undefined && <p role="alert">{text("view.noWebGl", { reason: missing })}</p>}
      {isLost && (
        <div role="alert">
          <p>{text("view.noWebGl", { reason: "WebGL context lost" })}</p>
          <RestartHint isDue onRestart={LumaroIpcApp.callRoot.relaunch} />
        </div>
      )}
    </section>
  );
}
