import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import { getPaperSurroundings } from "./getThemedSurroundings.ts";

/** Gives a new view of space edges and a pale sky, unless it follows one that has surroundings of its own. */
export function showOnPaper(view: ViewState): void {
  if (!(view instanceof ViewState3d)) return;
  const style = view.getDisplayStyle3d();
  if (style.environment.displaySky || !style.backgroundColor.equals(ColorDef.black)) return;
  // White walls are lost on a pale sky without their edges.
  style.viewFlags = style.viewFlags.with("visibleEdges", true);
  Object.assign(style, getPaperSurroundings(style.environment));
}
