import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { text } from "#product/texts.ts";
import { CubeNavigationAid } from "#ui/view/cube/CubeNavigationAid.tsx";
import { DrawingNavigationAid } from "#ui/view/drawing/DrawingNavigationAid.tsx";
import { ViewportComponent } from "#ui/view/ViewportComponent.tsx";
import type { ViewportState } from "./useViewport.ts";
import { ViewMessages } from "./ViewMessages.tsx";
import { ViewToolbars } from "./ViewToolbars.tsx";
import "./ViewPanel.css";

/** The picture of the model, with the tools at its edges. */
export function ViewPanel({ varnix, viewState, viewport, viewportRef, ref, failure }: ViewportState) {
  const missing = VarnixApp.initialized ? VarnixApp.renderSystemFailure : undefined;
  return (
    <section className="view" aria-label={text("view.label")}>
      <ViewportComponent
        ref={ref}
        varnix={varnix}
        viewState={viewState}
        viewportRef={viewportRef}
        className="viewport"
      />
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
