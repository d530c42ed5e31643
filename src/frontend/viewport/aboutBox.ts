import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { makeHTMLElement, makeLogoCard, makeModalDiv } from "#frontend/services/pageElements.ts";
import type { ScreenViewport } from "./ScreenViewport.ts";

/** Cards that apps add to the about boxes of their viewports. */
export const aboutBoxCards: {
  /** The first one. */
  applicationLogoCard?: () => HTMLTableRowElement;
  /** The last one. */
  applicationLogoCardFooter?: () => HTMLTableRowElement;
} = {};

const libraryName = "Daxel.js";
const getLead = () => AppServices.localization.getLocalizedString("VarnixJs:Notices.PoweredBy");

/** Returns the card of the library that draws the views. */
export function makeVarnixJsLogoCard(): HTMLTableRowElement {
  const heading = makeHTMLElement("span");
  makeHTMLElement("span", { className: "daxeljs-header-lead", innerText: getLead(), parent: heading });
  heading.append(`\u00a0${libraryName}`);
  const notice = makeHTMLElement("span");
  // The library has the version of the app that it comes with.
  const copyright = AppServices.localization.getLocalizedString("VarnixJs:Notices.Copyright");
  notice.append(AppServices.applicationVersion, document.createElement("br"), copyright);
  return makeLogoCard({ iconSrc: `${AppServices.publicPath}images/about-varnixjs.svg`, heading, notice });
}

/** Adds the logo to a viewport. A click tells whose work the viewport shows. */
export function addLogo(viewport: ScreenViewport): void {
  const logo = makeHTMLElement("img", { className: "varnixjs-icon", parent: viewport.vpDiv });
  const alt = `${getLead()} ${libraryName}`;
  Object.assign(logo, { src: `${AppServices.publicPath}images/varnixjs-icon.svg`, alt, role: "button", tabIndex: 0 });
  Object.assign(logo.style, { position: "absolute", left: "8px", bottom: "8px", zIndex: "35", cursor: "pointer" });
  // The view must not turn when somebody presses the logo.
  for (const type of ["mousemove", "mousedown", "mouseup", "pointerdown", "pointermove", "pointerup"] as const)
    logo.addEventListener(type, (event) => event.stopPropagation());
  const open = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
    void openAboutBox(viewport).catch(UnexpectedErrors.handle);
  };
  logo.addEventListener("click", open);
  logo.addEventListener("touchstart", open);
  logo.addEventListener("keydown", (event) => {
    if (event.key === "Enter" || event.key === " ") open(event);
  });
}

async function openAboutBox(viewport: ScreenViewport): Promise<void> {
  const { modal } = makeModalDiv({ autoClose: true, width: 460, closeBox: true, rootDiv: document.body });
  modal.classList.add("varnixjs-about");
  const cards = makeHTMLElement("table", { className: "logo-cards", parent: modal });
  const { applicationLogoCard, applicationLogoCardFooter } = aboutBoxCards;
  if (applicationLogoCard) cards.append(applicationLogoCard());
  cards.append(makeVarnixJsLogoCard());
  const attributions = viewport.getTileTreeRefs().map((reference) => reference.addAttributions(cards, viewport));
  if (applicationLogoCardFooter) cards.append(applicationLogoCardFooter());
  for (const result of await Promise.allSettled(attributions))
    if (result.status === "rejected") UnexpectedErrors.handle(result.reason);
}
