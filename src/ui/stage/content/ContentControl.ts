import type { ReactNode } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ConfigurableUiControl, ConfigurableUiControlType } from "#ui/stage/widgets/ConfigurableUiControl.ts";

/** Supplies one content of a screen. */
export class ContentControl extends ConfigurableUiControl {
  reactNode: ReactNode;

  getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.Content;
  }

  /** The viewport that the content consists of, if it is one. */
  get viewport(): ScreenViewport | undefined {
    return undefined;
  }
}
