import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import type { StatusBarItem } from "#ui/stage/items/StatusBarItem.ts";
import {
  type ConfigurableCreateInfo,
  ConfigurableUiControlType,
  WidgetControl,
} from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { StatusBarComposer } from "./StatusBarComposer.tsx";

const noItems: readonly StatusBarItem[] = [];

/** A status bar with the fields of items providers, for screens that name it by its class. */
export class StatusBarWidgetComposerControl extends WidgetControl {
  static readonly controlId = "uifw:StatusBarWidgetComposerControl";

  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super(info, options);
    this.reactNode = <StatusBarComposer items={noItems} />;
  }

  override getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.StatusBarWidget;
  }
}

/** The status bar of the active screen, if it has one. */
export function WidgetPanelsStatusBar() {
  const frontstageDef = useActiveFrontstageDef();
  return frontstageDef?.statusBar?.reactNode;
}
