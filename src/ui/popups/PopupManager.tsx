import type { Placement } from "@floating-ui/react";
import { type ReactNode, useSyncExternalStore } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { mapToPlacement } from "#ui/dialogs/cursor/popupPlaces.ts";
import { getPopupPosition } from "#ui/dialogs/placeInContainer.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import type { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { CalculatorPopup } from "./calculator/CalculatorPopup.tsx";
import { InputEditorCommitHandler, InputEditorPopup } from "./InputEditorPopup.tsx";
import { KeyinPalettePopup } from "./KeyinPalettePopup.tsx";
import type { KeyinEntry } from "./keyins.ts";
import { MenuButtonPopup } from "./MenuButtonPopup.tsx";
import { PlacedPopup } from "./PlacedPopup.tsx";
import { CardPopup, ToolbarPopup } from "./ToolbarPopup.tsx";
import { ToolSettingsPopup } from "./ToolSettingsPopup.tsx";

/** A popup that is open. */
export interface PopupInfo {
  readonly id: string;
  /** In pixels from the top left of what it belongs to. */
  readonly pt: XAndY;
  readonly component: ReactNode;
  /** The document in which it is shown. */
  readonly parentDocument?: Document;
}

/** Where a popup opens, and how it ends. */
export interface PopupOptions {
  /** Popups with other ids stay open beside it. */
  readonly id?: string;
  /** What the location belongs to; the whole user interface unless given. */
  readonly anchor?: HTMLElement;
  readonly location: XAndY;
  readonly offset: XAndY;
  readonly placement: Placement;
  /** Called on Escape, and when people press somewhere else. Close the popup then. */
  readonly onCancel: () => void;
}

export interface ToolbarPopupOptions extends PopupOptions {
  readonly onItemExecuted: (item: ToolbarItem) => void;
}

export interface CardPopupOptions extends ToolbarPopupOptions {
  readonly title?: ReactNode;
  readonly toolbarProps?: { readonly items: readonly ToolbarItem[] };
}

const editorId = "uifw:input-editor";
const keyPaletteId = "uifw:keyin-palette";
const toolbarId = "uifw:toolbar";
const elementId = "uifw:element";
const cardId = "uifw:card";
const calculatorId = "uifw:calculator";
const toolSettingsId = "uifw:tool-settings";
const defaultOffset: XAndY = { x: -8, y: -8 };

let popups: readonly PopupInfo[] = [];

/** Opens things at a place of the page, for tools and apps. Of each kind one is open, unless they have ids of their own. */
export const PopupManager = {
  /** Raised when popups were opened or closed. */
  onPopupsChangeEvent: new QoUiEvent<{ readonly popups: readonly PopupInfo[] }>(),
  defaultOffset,

  /** Each change makes another list. */
  get popups(): readonly PopupInfo[] {
    return popups;
  },
  set popups(list: readonly PopupInfo[]) {
    popups = list;
    PopupManager.onPopupsChangeEvent.emit({ popups });
  },

  /** Opens a popup, in place of the one with the same id. */
  addOrUpdatePopup(popup: PopupInfo): void {
    const isOpen = popups.some(({ id }) => id === popup.id);
    PopupManager.popups = isOpen ? popups.map((other) => (other.id === popup.id ? popup : other)) : [...popups, popup];
  },

  /** Returns whether there was such a popup. */
  removePopup(id: string): boolean {
    const others = popups.filter((popup) => popup.id !== id);
    if (others.length === popups.length) {
      Logger.logError(getLoggerCategory("PopupManager"), `removePopup: Could not find popup with id of '${id}'`);
      return false;
    }
    PopupManager.popups = others;
    return true;
  },

  // The kinds of popups. All of them return true.

  showKeyinPalette(
    keyins: readonly KeyinEntry[],
    el?: HTMLElement,
    onItemExecuted?: (keyin: string) => void,
    onCancel: () => void = () => PopupManager.hideKeyinPalette(),
  ): true {
    const component = <KeyinPalettePopup keyins={keyins} el={el} onItemExecuted={onItemExecuted} onCancel={onCancel} />;
    return open({ id: keyPaletteId, pt: { x: 0, y: 0 }, component, parentDocument: el?.ownerDocument });
  },

  hideKeyinPalette(): boolean {
    return PopupManager.removePopup(keyPaletteId);
  },

  /** Lets people enter a number. */
  showInputEditor(
    el: HTMLElement,
    pt: XAndY,
    value: number,
    propertyDescription: PropertyDescription,
    onCommit: (value: number) => void,
    onCancel: () => void,
  ): true {
    const record = new PropertyRecord({ valueFormat: PropertyValueFormat.Primitive, value }, propertyDescription);
    const component = (
      <InputEditorPopup
        el={el}
        pt={pt}
        offset={defaultOffset}
        record={record}
        commitHandler={new InputEditorCommitHandler(onCommit)}
        onCancel={onCancel}
      />
    );
    return open({ id: editorId, pt, component, parentDocument: el.ownerDocument });
  },

  displayToolbar(items: readonly ToolbarItem[], options: ToolbarPopupOptions): true {
    const { id = toolbarId, location: pt, ...popup } = options;
    const el = getAnchor(options);
    const component = <ToolbarPopup {...popup} el={el} pt={pt} items={items} />;
    return open({ id, pt, component, parentDocument: el.ownerDocument });
  },

  /** Like `displayToolbar`, with a relative position. */
  showToolbar(
    { items }: { readonly items: readonly ToolbarItem[] },
    anchor: HTMLElement,
    location: XAndY,
    offset: XAndY,
    onItemExecuted: (item: ToolbarItem) => void,
    onCancel: () => void,
    relativePosition: RelativePosition,
  ): true {
    const placement = mapToPlacement(relativePosition);
    return PopupManager.displayToolbar(items, { anchor, location, offset, placement, onCancel, onItemExecuted });
  },

  hideToolbar(id = toolbarId): boolean {
    return PopupManager.removePopup(id);
  },

  showComponent(displayElement: ReactNode, options: PopupOptions): true {
    const { id = elementId, location: pt, offset, placement, onCancel } = options;
    const el = getAnchor(options);
    const component = (
      <PlacedPopup el={el} pt={pt} offset={offset} placement={placement} onCancel={onCancel}>
        {displayElement}
      </PlacedPopup>
    );
    return open({ id, pt, component, parentDocument: el.ownerDocument });
  },

  showHTMLElement(
    displayElement: HTMLElement,
    anchor: HTMLElement,
    location: XAndY,
    offset: XAndY,
    onCancel: () => void,
    relativePosition: RelativePosition,
  ): true {
    const placement = mapToPlacement(relativePosition);
    const content = <MessageRenderer message={displayElement} />;
    return PopupManager.showComponent(content, { anchor, location, offset, placement, onCancel });
  },

  /** Closes a component or an element of the page. */
  hideComponent(id = elementId): boolean {
    return PopupManager.removePopup(id);
  },

  displayCard(content: ReactNode, options: CardPopupOptions): true {
    const { id = cardId, location: pt, title, toolbarProps, ...popup } = options;
    const el = getAnchor(options);
    const component = (
      <CardPopup {...popup} el={el} pt={pt} title={title} content={content} items={toolbarProps?.items} />
    );
    return open({ id, pt, component, parentDocument: el.ownerDocument });
  },

  /** Like `displayCard`, with a relative position. */
  showCard(
    content: ReactNode,
    title: ReactNode,
    toolbarProps: CardPopupOptions["toolbarProps"],
    anchor: HTMLElement,
    location: XAndY,
    offset: XAndY,
    onItemExecuted: (item: ToolbarItem) => void,
    onCancel: () => void,
    relativePosition: RelativePosition,
  ): true {
    const placement = mapToPlacement(relativePosition);
    const options = { anchor, location, offset, placement, title, toolbarProps, onItemExecuted, onCancel };
    return PopupManager.displayCard(content, options);
  },

  /** Shows the settings that a provider supplies. */
  openToolSettings(
    dataProvider: UiLayoutDataProvider,
    el: HTMLElement,
    pt: XAndY,
    offset: XAndY,
    onCancel: () => void,
    relativePosition: RelativePosition,
  ): true {
    const component = (
      <ToolSettingsPopup
        el={el}
        pt={pt}
        offset={offset}
        placement={mapToPlacement(relativePosition)}
        dataProvider={dataProvider}
        onCancel={onCancel}
      />
    );
    return open({ id: toolSettingsId, pt, component, parentDocument: el.ownerDocument });
  },

  hideToolSettings(): boolean {
    return PopupManager.removePopup(toolSettingsId);
  },

  /** Lets people compute a number. */
  showCalculator(
    el: HTMLElement,
    pt: XAndY,
    initialValue: number,
    resultIcon: IconSpec,
    onOk: (value: number) => void,
    onCancel: () => void,
  ): true {
    const component = (
      <CalculatorPopup
        el={el}
        pt={pt}
        offset={defaultOffset}
        initialValue={initialValue}
        resultIcon={resultIcon}
        onOk={onOk}
        onCancel={onCancel}
      />
    );
    return open({ id: calculatorId, pt, component, parentDocument: el.ownerDocument });
  },

  hideCalculator(): boolean {
    return PopupManager.removePopup(calculatorId);
  },

  /** Puts a button there that opens a menu. It stays until `removePopup` is called with its id. */
  showMenuButton(id: string, el: HTMLElement, pt: XAndY, content: ReactNode): true {
    const component = <MenuButtonPopup el={el} pt={pt} offset={defaultOffset} content={content} />;
    return open({ id, pt, component, parentDocument: el.ownerDocument });
  },

  getPopupPosition,
};

function open(popup: PopupInfo): true {
  PopupManager.addOrUpdatePopup(popup);
  return true;
}

function getAnchor({ anchor }: PopupOptions): HTMLElement {
  return anchor ?? InternalConfigurableUiManager.getWrapperElement();
}

const subscribe = (onChange: () => void) => PopupManager.onPopupsChangeEvent.addListener(onChange);

/** Shows the open popups, in whichever window they belong to. One that fails harms only itself. */
export function PopupRenderer(): ReactNode {
  const shown = useSyncExternalStore(subscribe, () => PopupManager.popups);
  return shown.map(({ id, component }) => (
    <FailureGuard key={id} fallback={null} resetKey={component}>
      {component}
    </FailureGuard>
  ));
}
