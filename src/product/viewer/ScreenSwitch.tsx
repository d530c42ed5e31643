import { useEffect, useState } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { isDrawing } from "./savedViews.ts";
import { coordinateScreenId, drawingsScreenId, reviewScreenId } from "./screens.tsx";
import "#ui/kit/input/Segments.css";
import "./ScreenSwitch.css";

/** Leads from one screen of the workspace to another. Drawings have theirs if there are any. */
export function ScreenSwitch({ varnix }: { readonly varnix: VarnixConnection }) {
  const active = useActiveFrontstageDef()?.id;
  const hasDrawings = useHasDrawings(varnix);
  const screens = [
    [reviewScreenId, "screens.review"],
    [coordinateScreenId, "screens.coordinate"],
    ...(hasDrawings ? [[drawingsScreenId, "screens.drawings"] as const] : []),
  ] as const;
  return (
    <nav className="dxu-segments screen-switch" aria-label={text("screens.label")}>
      {screens.map(([id, name]) => (
        <button
          key={id}
          type="button"
          aria-current={id === active ? "page" : undefined}
          onClick={() => UiFramework.frontstages.setActiveFrontstage(id).catch(reportFailure)}
        >
          {text(name)}
        </button>
      ))}
    </nav>
  );
}

function useHasDrawings(varnix: VarnixConnection): boolean {
  const [hasDrawings, setHasDrawings] = useState(false);
  useEffect(() => {
    let isWanted = true;
    varnix.views.getViewList().then((views) => isWanted && setHasDrawings(views.some(isDrawing)), reportFailure);
    return () => {
      isWanted = false;
    };
  }, [varnix]);
  return hasDrawings;
}
