import { useSyncExternalStore } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { CubeNavigationAid } from "#ui/view/cube/CubeNavigationAid.tsx";
import { DrawingNavigationAid } from "#ui/view/drawing/DrawingNavigationAid.tsx";
import { SheetNavigationAid } from "#ui/view/sheet/SheetNavigationAid.tsx";

/**
 * Shows where the active view looks, and leads elsewhere: a cube for views in space, a map for drawings, a list for
 * sheets.
 */
export function DefaultNavigationAid() {
  const viewport = useActiveViewport();
  return viewport && <NavigationAid viewport={viewport} />;
}

function NavigationAid({ viewport }: { readonly viewport: ScreenViewport }) {
  const view = useSyncExternalStore(
    (onChange) => viewport.onChangeView.addListener(onChange),
    () => viewport.view,
  );
  const props = { varnixConnection: viewport.varnix, viewport };
  if (view.is3d()) return <CubeNavigationAid {...props} />;
  if (view.isSheetView()) return <SheetNavigationAid varnixConnection={viewport.varnix} />;
  return view.isDrawingView() && <DrawingNavigationAid {...props} />;
}
