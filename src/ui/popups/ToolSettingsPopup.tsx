/*
 * Shows a grid built from the provider's data inside a `PlacedPopup`, to which place, offset and
 * cancelling are handed on unchanged.
 */
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { DialogGridContainer } from "#ui/dialogs/form/DialogGridContainer.tsx";
import { PlacedPopup, type PlacedPopupProps } from "./PlacedPopup.tsx";

export interface ToolSettingsPopupProps extends Omit<PlacedPopupProps, "children"> {
  readonly dataProvider: UiLayoutDataProvider;
}

/** Settings at a place of the page. */
export function ToolSettingsPopup({ dataProvider, ...popup }: ToolSettingsPopupProps) {
  // The fixed props follow the spread, so they win over a layer or class of the same name in
  // `popup`.
  return (
    <PlacedPopup {...popup} moveFocus layer="tool-settings-popup" className="uifw-popup-box">
      <DialogGridContainer uiDataProvider={dataProvider} />
    </PlacedPopup>
  );
}
