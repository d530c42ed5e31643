import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { useViewList } from "#ui/framework/viewSelector/useViewList.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { useAppScreens } from "./appScreens.ts";
import { isDrawing } from "./savedViews.ts";
import { coordinateScreenId, drawingsScreenId, reviewScreenId } from "./screens.tsx";
import "#ui/kit/input/Segments.css";
import "./ScreenSwitch.css";

/** Leads from one screen of the workspace to another, those of apps too. Drawings have theirs if there are any. */
export function ScreenSwitch({ varnix }: { readonly varnix: VarnixConnection }) {
  const active = useActiveFrontstageDef()?.id;
  const hasDrawings = useViewList(varnix)?.some(isDrawing);
  const appScreens = useAppScreens((state) => state.screens);
  const screens = [
    { id: reviewScreenId, label: text("screens.review") },
    { id: coordinateScreenId, label: text("screens.coordinate") },
    ...(hasDrawings ? [{ id: drawingsScreenId, label: text("screens.drawings") }] : []),
    // None of them moves from under the pointer when that of the drawings comes.
    ...(hasDrawings === undefined ? [] : appScreens),
  ];
  return (
    <nav className="dxu-segments screen-switch" aria-label={text("screens.label")}>
      {screens.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-current={id === active ? "page" : undefined}
          onClick={() => UiFramework.frontstages.setActiveFrontstage(id).catch(reportFailure)}
        >
          {label}
        </button>
      ))}
    </nav>
  );
}
