/*
 * Ties each control's static id to its class in the UI manager. The ids that `findNavigationAidId`
 * returns are among them, so this has to run before a control is looked up by id.
 */
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import {
  CubeNavigationAidControl,
  DrawingNavigationAidControl,
  SheetNavigationAidControl,
  StandardRotationNavigationAidControl,
} from "./navigationAidControls.tsx";
import { VarnixViewportControl } from "./ViewportContentControl.tsx";

/** Registers viewports and navigation aids, so that screens find them by their ids. */
export function registerViewControls(): void {
  // Called below without its object, so `register` can't rely on `this`.
  const { register } = InternalConfigurableUiManager;
  register(VarnixViewportControl.id, VarnixViewportControl);
  register(CubeNavigationAidControl.navigationAidId, CubeNavigationAidControl);
  register(DrawingNavigationAidControl.navigationAidId, DrawingNavigationAidControl);
  register(SheetNavigationAidControl.navigationAidId, SheetNavigationAidControl);
  register(StandardRotationNavigationAidControl.navigationAidId, StandardRotationNavigationAidControl);
}
