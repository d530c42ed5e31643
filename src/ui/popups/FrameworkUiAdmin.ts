/*
 * Connects what tools request with the popups and messages of the framework. Each method adapts
 * its arguments and leaves the opening to `PopupManager`, whose answer it returns. Creating an
 * instance also sets the presenter of messages for the whole app.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { UiAdmin } from "#frontend/services/UiAdmin.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { getKeyinsFromToolList } from "./keyins.ts";
import { PopupManager } from "./PopupManager.tsx";

/** Opens what tools ask for in the user interface of the framework. */
export class FrameworkUiAdmin extends UiAdmin {
  constructor() {
    super();
    // The presenter is static on the base class, so it is shared and outlives this instance.
    UiAdmin.messagePresenter = MessageManager;
  }

  /** Opens the command palette with the key-ins of all tools. */
  override showKeyinPalette(): boolean {
    const { tools, toolAdmin } = VarnixApp;
    // Nobody starts the tool that is there anyway.
    const toolList = tools.getToolList().filter(({ toolId }) => toolId !== toolAdmin.idleTool?.toolId);
    return PopupManager.showKeyinPalette(getKeyinsFromToolList(toolList));
  }

  override showHTMLElement(
    displayElement: HTMLElement,
    location: XAndY,
    offset: XAndY,
    onCancel: () => void,
    relativePosition: number = RelativePosition.TopRight,
    anchorElement: HTMLElement = InternalConfigurableUiManager.getWrapperElement(),
  ): boolean {
    // Callers may pass any number. One that is no known position finds nothing here and becomes
    // `TopRight` below.
    const position = Object.values(RelativePosition).find((known) => known === relativePosition);
    return PopupManager.showHTMLElement(
      displayElement,
      anchorElement,
      location,
      offset,
      () => {
        // Hiding comes first: a popup that `onCancel` opens would otherwise be hidden at once.
        PopupManager.hideComponent();
        onCancel();
      },
      position ?? RelativePosition.TopRight,
    );
  }
}
