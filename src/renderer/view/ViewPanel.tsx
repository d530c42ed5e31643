import { ArrowLeft, ArrowRight, Maximize } from "lucide-react";
import { useEffect, useReducer } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { text } from "#renderer/texts.ts";
import type { ViewportState } from "./useViewport.ts";
import "./ViewPanel.css";

/** The sides to look from, in the order of the menu. */
const sides = [
  ["iso", StandardViewId.Iso],
  ["top", StandardViewId.Top],
  ["front", StandardViewId.Front],
  ["right", StandardViewId.Right],
  ["back", StandardViewId.Back],
  ["left", StandardViewId.Left],
] as const;

/** The picture of the model, with the few commands that everybody needs at its edge. */
export function ViewPanel({ viewport, failure, ref }: ViewportState) {
  const missing = VarnixApp.initialized ? VarnixApp.renderSystemFailure : undefined;
  return (
    <section className="view" aria-label={text("view.label")}>
      <div ref={ref} className="viewport" />
      {viewport && <ViewCommands viewport={viewport} />}
      {failure !== undefined && <p role="alert">{text("view.cantDraw", { reason: failure })}</p>}
      {missing !== undefined && <p role="alert">{text("view.noWebGl", { reason: missing })}</p>}
    </section>
  );
}

function ViewCommands({ viewport }: { readonly viewport: ScreenViewport }) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => viewport.onViewChanged.addListener(redraw), [viewport]);
  return (
    <div className="view-commands" role="toolbar" aria-orientation="vertical" aria-label={text("view.label")}>
      <Command name={text("view.fit")} onClick={() => fit(viewport)}>
        <Maximize />
      </Command>
      <Command name={text("view.back")} isDisabled={!viewport.isUndoPossible} onClick={() => viewport.doUndo()}>
        <ArrowLeft />
      </Command>
      <Command name={text("view.forward")} isDisabled={!viewport.isRedoPossible} onClick={() => viewport.doRedo()}>
        <ArrowRight />
      </Command>
      <select
        aria-label={text("view.standard")}
        title={text("view.standard")}
        value=""
        onChange={({ target }) => lookFrom(viewport, Number(target.value) as StandardViewId)}
      >
        <option value="" hidden />
        {sides.map(([name, id]) => (
          <option key={name} value={id}>
            {text(`view.sides.${name}`)}
          </option>
        ))}
      </select>
    </div>
  );
}

interface CommandProps {
  readonly name: string;
  readonly isDisabled?: boolean;
  readonly onClick: () => void;
  readonly children: React.ReactNode;
}

function Command({ name, isDisabled, onClick, children }: CommandProps) {
  return (
    <button type="button" aria-label={name} title={name} disabled={isDisabled} onClick={onClick}>
      {children}
    </button>
  );
}

function fit(viewport: ScreenViewport): void {
  const { view } = viewport;
  const range = view instanceof SpatialViewState ? view.computeFitRange() : view.getViewedExtents();
  view.lookAtVolume(range, viewport.viewRect.aspect);
  viewport.synchWithView({ animateFrustumChange: true });
}

function lookFrom(viewport: ScreenViewport, side: StandardViewId): void {
  viewport.view.setRotation(StandardView.getStandardRotation(side));
  fit(viewport);
}
