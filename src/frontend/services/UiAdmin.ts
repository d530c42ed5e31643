import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** Shows the messages that belong to a field in which people type. */
export interface MessagePresenter {
  closeInputFieldMessage(): void;
}

/** What tools may ask of the app's user interface. This one shows nothing: an app with screens starts with a subclass. */
export class UiAdmin {
  /** Installed by the user interface. */
  static messagePresenter: MessagePresenter | undefined;

  /** Opens the list of key-ins. Returns whether it is open. */
  showKeyinPalette(): boolean {
    return false;
  }

  /**
   * Shows an element of the page over the others, until people press Escape or click elsewhere.
   * `location` and `offset` are in CSS pixels; the location starts at the anchor, the whole page unless given.
   * `relativePosition` says on which side of the location the element lies: a `RelativePosition` of the kit.
   * Returns whether it is shown.
   */
  showHTMLElement(
    _displayElement: HTMLElement,
    _location: XAndY,
    _offset: XAndY,
    _onCancel: () => void,
    _relativePosition?: number,
    _anchorElement?: HTMLElement,
  ): boolean {
    return false;
  }
}
