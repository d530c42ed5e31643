/*
 * Shows the buttons and the typed position field with which people draw a boundary, and saves what
 * they drew. The shape itself lives in the drawing that is passed in: buttons, keys and the typed
 * corner call its methods, and the drawing part of the map's state decides what is enabled and
 * which hint is shown. Saving hands the finished result to the boundary of the map and calls onEnd
 * once that has succeeded. A failed save keeps the tools open with the reason in the status line.
 */
import { useEffect, useRef, useState } from "react";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { confirmLoss } from "#features/provisioning/confirmLoss.ts";
import { parseLatLong } from "#features/provisioning/geo/parseLatLong.ts";
import type { BoundaryDrawing } from "#features/provisioning/sitemap/drawing/BoundaryDrawing.ts";
import type { DrawingMode } from "#features/provisioning/sitemap/drawing/LineDrawingTool.ts";
import { useMapSelector, useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgDelete, SvgUndo } from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { SvgBoundary, SvgTypedCorner } from "./icons.tsx";
import "./BoundaryTools.css";

/**
 * The buttons appear in this order. The literal types are kept, so each mode also forms a typed
 * text key and a test id, such as "Polygon" to "mapls-tool-polygon".
 */
const modes = ["Polygon", "Rectangle"] as const satisfies readonly DrawingMode[];

/** Leads to drawing the boundary. */
export function BoundaryButton({ onClick }: { readonly onClick: () => void }) {
  const { translate } = useSiteMapTranslation();
  // Missing data and data without coordinates both count as no boundary, and the button then
  // offers to draw one instead of changing it.
  const hasBoundary = useMapSelector(({ boundary }) => (boundary.data?.coordinates.length ?? 0) > 0);
  const isInitialized = useMapSelector(({ boundary }) => boundary.isInitialized);
  return (
    <Button styleType="borderless" startIcon={<SvgBoundary />} disabled={!isInitialized} onClick={onClick}>
      {translate(hasBoundary ? "boundary.change" : "boundary.draw")}
    </Button>
  );
}

export interface BoundaryToolsProps {
  readonly drawing: BoundaryDrawing;
  readonly onEnd: () => void;
}

/** What people need while they draw a boundary. Undo, Enter and Escape work on the whole map. */
export function BoundaryTools({ drawing, onEnd }: BoundaryToolsProps) {
  const { boundary, map } = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const state = useMapSelector(({ drawing }) => drawing);
  // One visible tile layer is enough. Without any, the hint for the first corner gets an extra
  // sentence.
  const hasStreets = useMapSelector(({ layers }) => layers.some(({ type, isVisible }) => type === "tile" && isVisible));
  const [failure, setFailure] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    const { result } = drawing;
    // There is no result to save until the drawing offers one, and a second call during a running
    // save does nothing.
    if (!result || isSaving) return;
    setSaving(true);
    setFailure(undefined);
    try {
      await boundary.setSelectedProjectBoundary(result);
      // Comes after the await, so a rejected save skips it and goes to the catch block.
      onEnd();
    } catch (error) {
      // What was drawn stays.
      setFailure(CorvaneError.getErrorMessage(error));
      // Only a failure enables the button again for another try. After a success the drawing has
      // ended through onEnd.
      setSaving(false);
    }
  };
  // A key that was pressed by mistake costs nobody what they have drawn.
  const leave = async () => {
    // The question is asked only if there is a step to undo. An untouched drawing ends at once,
    // and a declined question changes nothing.
    if (!state?.canUndo || (await confirmLoss(translate("boundary.confirmLoss")))) onEnd();
  };
  // The key listener stays registered across renders, so it reads leave from here. A leave that it
  // had captured itself would go on judging canUndo by the state of an old render.
  const latest = useRef({ leave });
  latest.current = { leave };
  useEffect(() => {
    // Listening on the parent also catches keys that bubble up from elements beside the map's
    // container, not just from the map itself.
    const wrapper = map.control.getContainer().parentElement;
    const onKeyDown = (event: KeyboardEvent) => {
      // A text field has its own.
      if (event.target instanceof HTMLInputElement && event.key !== "Escape") return;
      // Escape is the one key that gets here from a text field. Enter in the field therefore
      // submits its form, and Ctrl+Z undoes typing instead of a corner.
      if (event.key === "Escape") void latest.current.leave();
      else if (event.key === "z" && (event.ctrlKey || event.metaKey)) drawing.undo();
      else if (event.key === "Enter" && !(event.target instanceof HTMLButtonElement)) drawing.complete();
      else return;
      // Reached only for keys that were handled. Enter on a focused button returns before this, so
      // it still presses that button.
      event.preventDefault();
    };
    wrapper?.addEventListener("keydown", onKeyDown);
    return () => wrapper?.removeEventListener("keydown", onKeyDown);
  }, [drawing, map]);
  // Has to stay below the hooks, because React needs the same hooks in the same order on every
  // render.
  if (!state) return null;
  const hint = getHint(state);
  return (
    <section className="mapls-float mapls-boundary-tools" aria-labelledby="mapls-boundary">
      <h2 id="mapls-boundary">{translate("boundary.title")}</h2>
      <ButtonGroup aria-label={translate("boundary.shape")} role="toolbar">
        {modes.map((mode) => (
          <Button
            key={mode}
            styleType="borderless"
            aria-pressed={state.mode === mode}
            data-testid={`mapls-tool-${mode.toLowerCase()}`}
            onClick={() => drawing.setMode(mode)}
          >
            {translate(`boundary.modes.${mode}`)}
          </Button>
        ))}
      </ButtonGroup>
      <IconButton
        styleType="borderless"
        label={translate("boundary.undo")}
        disabled={!state.canUndo}
        onClick={() => drawing.undo()}
      >
        <SvgUndo />
      </IconButton>
      <IconButton
        styleType="borderless"
        label={translate("boundary.clear")}
        disabled={state.cornerCount === 0}
        onClick={() => drawing.clear()}
      >
        <SvgDelete />
      </IconButton>
      <TypedCorner isDisabled={state.isComplete} drawing={drawing} />
      <Button styleType="borderless" onClick={onEnd}>
        {translate("boundary.cancel")}
      </Button>
      <Button styleType="high-visibility" disabled={!state.isComplete || isSaving} onClick={save}>
        {translate("boundary.save")}
      </Button>
      <p role="status" data-problem={failure !== undefined || state.isRefused || undefined}>
        {failure !== undefined
          ? translate("boundary.notSaved", { reason: failure })
          : translate(`boundary.hints.${hint}`)}
        {hint === "first" && !hasStreets && ` ${translate("boundary.hints.noStreets")}`}
      </p>
    </section>
  );
}

/**
 * The first match wins, so a refusal hides the other hints and a complete shape needs no count. A
 * rectangle with one corner gives "opposite". A polygon gives "next" with one or two corners and
 * "finish" from three on, the fewest that enclose an area.
 */
function getHint(state: {
  readonly mode: DrawingMode;
  readonly cornerCount: number;
  readonly isComplete: boolean;
  readonly isRefused: boolean;
}): "refused" | "complete" | "first" | "opposite" | "next" | "finish" {
  if (state.isRefused) return "refused";
  if (state.isComplete) return "complete";
  if (state.cornerCount === 0) return "first";
  if (state.mode === "Rectangle") return "opposite";
  return state.cornerCount < 3 ? "next" : "finish";
}

/** Adds a corner at a position that people type. */
function TypedCorner({ isDisabled, drawing }: { readonly isDisabled: boolean; readonly drawing: BoundaryDrawing }) {
  const { translate } = useSiteMapTranslation();
  const [text, setText] = useState("");
  const [isInvalid, setInvalid] = useState(false);
  const add = () => {
    const position = parseLatLong(text);
    // Marks the field when the text can't be read as a position. The text stays, so that people
    // can correct it.
    setInvalid(!position);
    if (!position) return;
    const [latitude, longitude] = position;
    // People type latitude first, but the drawing takes longitude first: "52.5, 13.4" becomes
    // [13.4, 52.5].
    drawing.addTypedCorner([longitude, latitude]);
    setText("");
  };
  return (
    <form
      className="mapls-typed-corner"
      onSubmit={(event) => {
        // Without this the browser would submit the form and load the page anew.
        event.preventDefault();
        add();
      }}
    >
      <SvgTypedCorner />
      <input
        aria-label={translate("boundary.typedCorner")}
        aria-invalid={isInvalid || undefined}
        placeholder={translate("boundary.latitudeLongitude")}
        title={isInvalid ? translate("boundary.notAPosition") : undefined}
        disabled={isDisabled}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          // The mark goes with the next keystroke and comes back only if adding fails again.
          setInvalid(false);
        }}
      />
    </form>
  );
}
