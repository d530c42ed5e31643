import type { ReactNode } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ConfigurableUiControl, ConfigurableUiControlType } from "#ui/stage/widgets/ConfigurableUiControl.ts";

/** Supplies one content of a screen. */
export class ContentControl extends ConfigurableUiControl {
  private node: ReactNode;

  get reactNode(): ReactNode {
    return this.node;
  }

  set reactNode(node: ReactNode) {
    this.node = node;
  }

  getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.Content;
  }

  /** The viewport that the content consists of, if it is one. */
  get viewport(): ScreenViewport | undefined {
    return undefined;
  }
}
