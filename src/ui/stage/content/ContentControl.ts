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

  /** The id of what turns or moves that viewport's view, if the content wants another one than the usual. */
  get navigationAidControl(): string | undefined {
    return undefined;
  }
}
