import type { ReactNode } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { useConfigurableUi } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { DefaultViewOverlay, type ViewOverlayFeatureOptions } from "./DefaultViewOverlay.tsx";

export interface ViewOverlayHostProps {
  readonly viewport: ScreenViewport;
  /** For the usual overlay. */
  readonly featureOptions?: ViewOverlayFeatureOptions;
  /** Returns what lies over the view in place of the usual overlay. */
  readonly userSuppliedOverlay?: (viewport: ScreenViewport) => ReactNode;
}

/** Shows what lies over a view, such as timelines, unless people or the application have switched that off. */
export function ViewOverlayHost({ viewport, featureOptions, userSuppliedOverlay }: ViewOverlayHostProps) {
  const { viewOverlay } = useConfigurableUi();
  const isChosen = useFrameworkState(({ configurableUiState }) => configurableUiState.viewOverlayDisplay);
  if (!(viewOverlay ?? isChosen ?? true)) return null;
  if (userSuppliedOverlay) return userSuppliedOverlay(viewport);
  return <DefaultViewOverlay viewport={viewport} featureOptions={featureOptions} />;
}
