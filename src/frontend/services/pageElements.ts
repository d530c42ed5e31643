import { AppServices } from "#frontend/AppServices.ts";

export interface MakeHTMLElementOptions {
  readonly className?: string;
  readonly id?: string;
  /** Markup of the page's own. Texts of people and models go into `innerText`. */
  readonly innerHTML?: string;
  readonly innerText?: string;
  /** The element is appended to it. */
  readonly parent?: HTMLElement;
}

export function makeHTMLElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  { parent, ...properties }: MakeHTMLElementOptions = {},
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(properties))
    if (value !== undefined) Object.assign(element, { [name]: value });
  parent?.append(element);
  return element;
}

export interface ModalDivOptions {
  /** Closes it with a click outside. Escape always does. */
  readonly autoClose?: boolean;
  /** In pixels; as wide as what is in it unless given. */
  readonly width?: number;
  readonly closeBox?: boolean;
  /** The element of the page that it belongs to. */
  readonly rootDiv: HTMLElement;
}

export interface ModalDiv {
  readonly top: HTMLDialogElement;
  /** For what is to be shown. */
  readonly modal: HTMLDivElement;
  /** Closes it, and takes it out of the page. */
  readonly stop: () => void;
}

/** Opens a box over the page, which takes all input until it is closed. */
export function makeModalDiv({ autoClose, width, closeBox, rootDiv }: ModalDivOptions): ModalDiv {
  const top = makeHTMLElement("dialog", { className: "varnixjs-modal", parent: rootDiv });
  Object.assign(top.style, { border: "1px solid #8886", borderRadius: "8px", padding: "16px" });
  const modal = makeHTMLElement("div", { parent: top });
  if (width !== undefined) modal.style.width = `${width}px`;
  const stop = () => top.close();
  top.addEventListener("close", () => top.remove());
  // A click on the dialog itself is one on its backdrop or its edge.
  if (autoClose) top.addEventListener("click", ({ target }) => target === top && stop());
  if (closeBox) {
    const button = makeHTMLElement("button", { className: "varnixjs-modal-close", innerText: "×", parent: modal });
    button.type = "button";
    const look = { float: "right", border: "none", background: "none", fontSize: "20px", cursor: "pointer" };
    Object.assign(button.style, look);
    button.ariaLabel = AppServices.localization.getLocalizedString("VarnixJs:MessageBox.Close");
    button.addEventListener("click", stop);
  }
  top.showModal();
  return { top, modal, stop };
}

/** Whose work a view shows. Texts are plain; an element may hold links. */
export interface LogoCard {
  /** The address of an image, or the image. */
  readonly iconSrc?: string | HTMLImageElement;
  readonly heading?: string | HTMLElement;
  readonly notice?: string | HTMLElement;
}

/** Returns a row of the table that the about box of a viewport shows. */
export function makeLogoCard({ iconSrc, heading, notice }: LogoCard): HTMLTableRowElement {
  const card = makeHTMLElement("tr", { className: "logo-card" });
  const iconCell = makeHTMLElement("td", { className: "logo-card-icon", parent: card });
  if (iconSrc instanceof HTMLElement) iconCell.append(iconSrc);
  else if (iconSrc !== undefined)
    Object.assign(makeHTMLElement("img", { parent: iconCell }), { src: iconSrc, alt: "" });
  const texts = makeHTMLElement("td", { className: "logo-card-text", parent: card });
  if (heading !== undefined) makeHTMLElement("h2", { className: "logo-card-header", parent: texts }).append(heading);
  if (notice !== undefined) makeHTMLElement("p", { className: "logo-cards", parent: texts }).append(notice);
  return card;
}
