/*
 * Builds form controls from plain DOM elements and returns those elements, so that callers can
 * change them later. Most makers first create a container, then put label and input into it in the
 * order in which they should appear. Browser events are turned into calls of the caller's handler;
 * colour and numeric inputs do so through `callSafely`, the others directly. The elements hold the
 * state themselves, except that a nested menu remembers whether it is expanded.
 */
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import "#ui/kit/input/Button.css";
import "#ui/kit/input/Checkbox.css";
import "#ui/kit/input/Input.css";
import "./controls.css";

/** Where a control goes, and what it says of itself. */
interface ControlProps {
  /** The control is appended to it. */
  readonly parent?: HTMLElement;
  readonly tooltip?: string;
}

export interface ButtonProps extends ControlProps {
  readonly value: string;
  readonly handler: (button: HTMLInputElement) => void;
  readonly id?: string;
  readonly inline?: boolean;
}

/**
 * The button is an `input`, so its text is its `value`; `createNestedMenu` relies on this to
 * switch between "+" and "-". What remains in `container` is the parent and the tooltip.
 */
export function createButton({ value, handler, id, inline, ...container }: ButtonProps) {
  const div = createContainer(container, inline ? "span" : "div");
  const button = createInput("button", { id, className: "dxu-button", parent: div });
  button.value = value;
  button.dataset.dxuVariant = "default";
  button.addEventListener("click", () => handler(button));
  return { button, div };
}

export interface CheckBoxProps extends ControlProps {
  readonly name: string;
  readonly id: string;
  readonly isChecked?: boolean;
  readonly handler: (checkbox: HTMLInputElement) => void;
  /** Another kind of input, such as "radio". */
  readonly typeOverride?: string;
}

export function createCheckBox({ name, id, isChecked, handler, typeOverride, ...container }: CheckBoxProps) {
  const div = createContainer(container);
  div.className = "dxu-choice";
  // The type also names the CSS class: "radio" gives "dxu-radio".
  const type = typeOverride ?? "checkbox";
  const checkbox = createInput(type, { id, className: `dxu-${type}`, parent: div });
  checkbox.checked = isChecked === true;
  // When "click" arrives the browser has already changed `checked`, so the handler reads the new
  // state.
  checkbox.addEventListener("click", () => handler(checkbox));
  // The label is made after the input, and so stands behind it.
  return { label: createLabel(name, id, div), checkbox, div };
}

/** Attributes of the input itself. */
interface InputProps extends ControlProps {
  readonly id?: string;
  /** A CSS value. */
  readonly display?: string;
  readonly disabled?: boolean;
}

export interface ColorInputProps extends InputProps {
  /** "#rrggbb" */
  readonly value: string;
  readonly handler: (color: string) => void;
  readonly label?: string;
}

/**
 * `display` is taken out of the attributes and set on the container, so that hiding the control
 * hides its label too. The tooltip stays among them and goes to the input.
 */
export function createColorInput({ value, handler, label: text, parent, display, ...attributes }: ColorInputProps) {
  const div = createContainer({ parent });
  if (display !== undefined) div.style.display = display;
  const label = text === undefined ? undefined : createLabel(`${text} `, attributes.id, div);
  const input = createInput("color", { id: attributes.id, parent: div });
  applyAttributes(input, attributes);
  input.value = value;
  // Browsers send "change" once a colour is settled, not for each one passed over in the picker;
  // that would be "input".
  input.addEventListener("change", () => callSafely(() => handler(input.value)));
  // Without a text the result has no `label` key at all, rather than an undefined one.
  return { div, input, ...(label && { label }) };
}

export interface ListEntry {
  readonly name: string;
  /**
   * Defaults to the name. Numbers become text, so 3 is "3" in the option.
   */
  readonly value?: string | number;
}

export interface ComboBoxProps extends ControlProps {
  readonly name?: string;
  readonly id: string;
  readonly entries: readonly ListEntry[];
  readonly value?: string | number;
  readonly handler?: (select: HTMLSelectElement) => void;
}

export function createComboBox({ name, id, entries, value, handler, ...container }: ComboBoxProps) {
  const div = createContainer(container);
  const label = name === undefined ? undefined : createLabel(name, id, div);
  const select = makeHTMLElement("select", { id, className: "dxu-input", parent: div });
  addOptions(select, entries);
  // The options must exist by now, since a select can only take the value of one it has.
  if (value !== undefined) select.value = String(value);
  // Setting `value` from code sends no "change", so the handler hears only what the user chooses.
  select.addEventListener("change", () => handler?.(select));
  return { div, label, select };
}

export interface DataListProps extends Omit<ControlProps, "tooltip"> {
  /** The id by which text inputs name the list. */
  readonly id: string;
  readonly entries: readonly ListEntry[];
  readonly handler?: (list: HTMLDataListElement) => void;
  readonly inline?: boolean;
}

/** Makes a list of suggestions for text inputs. */
export function createDataList({ id, entries, handler, inline, parent }: DataListProps) {
  const div = createContainer({ parent });
  if (inline) div.style.display = "inline";
  const list = makeHTMLElement("datalist", { id, parent: div });
  addOptions(list, entries);
  list.addEventListener("select", () => handler?.(list));
  return { div, list };
}

export interface NestedMenuProps extends Omit<ControlProps, "tooltip"> {
  readonly label?: string;
  /**
   * An element given here is moved into the menu; otherwise an empty one is made for the caller to
   * fill.
   */
  readonly body?: HTMLElement;
  readonly expand?: boolean;
  readonly handler?: (isExpanded: boolean) => void;
  readonly id?: string;
}

/** Makes a title that shows and hides what is in `body`. */
export function createNestedMenu({ label: text = "", expand = false, handler, id, parent, ...props }: NestedMenuProps) {
  const div = createContainer({ parent });
  if (id !== undefined) div.id = id;
  const header = makeHTMLElement("div", { className: "devtools-menu", parent: div });
  const label = makeHTMLElement("label", { innerText: text, parent: header });
  // The handler is empty because the click bubbles up to the header, which does the switching.
  // Switching here as well would undo it at once.
  const { button } = createButton({ value: "", inline: true, parent: header, handler: () => {} });
  makeHTMLElement("hr", { parent: header });
  const body = props.body ?? makeHTMLElement("div");
  div.append(body);
  let isExpanded = expand;
  const show = () => {
    body.style.display = isExpanded ? "block" : "none";
    button.value = isExpanded ? "-" : "+";
    button.ariaExpanded = String(isExpanded);
  };
  // Brings body and button to the initial state without telling the handler, which hears only
  // later changes.
  show();
  header.addEventListener("click", () => {
    isExpanded = !isExpanded;
    show();
    handler?.(isExpanded);
  });
  return { body, label, div };
}

export interface NumericInputProps extends InputProps {
  readonly value: number;
  readonly handler: (value: number, input: HTMLInputElement) => void;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
}

/** Makes a field for whole numbers, or for any with `parseAsFloat`. An empty field tells nothing. */
export function createNumericInput(props: NumericInputProps, parseAsFloat = false): HTMLInputElement {
  const { value, handler, min, max, step, parent, id } = props;
  const input = createInput("number", { id, className: "dxu-input", parent });
  // The limits guide the arrows of the field and its validity, but a number typed beyond them
  // still reaches the handler.
  for (const [name, limit] of Object.entries({ min, max, step }))
    if (limit !== undefined) input.setAttribute(name, String(limit));
  applyAttributes(input, props);
  input.value = String(value);
  input.addEventListener("change", () => {
    // Whole numbers are cut, not rounded: "2.7" gives 2.
    const number = parseAsFloat ? Number.parseFloat(input.value) : Number.parseInt(input.value, 10);
    // The browser gives "" for an empty field or for text that is no number. It parses to NaN, and
    // the handler keeps the last number it got.
    if (!Number.isNaN(number)) callSafely(() => handler(number, input));
  });
  return input;
}

/**
 * `divDisplay` replaces `display`, as the input itself is always inline, next to its label.
 */
export interface LabeledNumericInputProps extends Omit<NumericInputProps, "display"> {
  readonly name: string;
  readonly id: string;
  readonly divDisplay?: string;
  readonly parseAsFloat?: boolean;
}

export function createLabeledNumericInput({ name, divDisplay, parseAsFloat, ...props }: LabeledNumericInputProps) {
  const div = createContainer(props);
  if (divDisplay !== undefined) div.style.display = divDisplay;
  const label = createLabel(name, props.id, div);
  // `parent` must follow the spread, or the input would land in the outer parent, beside the
  // container rather than in it.
  return { label, div, input: createNumericInput({ ...props, parent: div, display: "inline" }, parseAsFloat) };
}

export interface SliderProps extends Omit<ControlProps, "tooltip"> {
  readonly name: string;
  readonly id: string;
  readonly min: string;
  readonly max: string;
  readonly step: string;
  readonly value: string;
  /** Called all the time while the slider is dragged. */
  readonly handler: (slider: HTMLInputElement) => void;
  /** Where the value is shown. */
  readonly readout?: "right";
  readonly verticalAlign?: string;
  readonly textAlign?: string;
}

export function createSlider({ name, id, min, max, step, value, handler, parent, ...props }: SliderProps) {
  const div = createContainer({ parent });
  const { verticalAlign = "", textAlign = "" } = props;
  Object.assign(div.style, { display: "block", verticalAlign, textAlign });
  const label = createLabel(name, id, div);
  const slider = createInput("range", { id, className: "slider", parent: div });
  // The value comes last: the browser brings it between the limits.
  Object.assign(slider, { min, max, step });
  // A range ends at 100 by default, so 250 set before a `max` of 300 would become 100.
  slider.value = value;
  // Returned even when it isn't attached, so a caller can place it elsewhere; it follows the
  // slider either way.
  const readout = makeHTMLElement("label", { innerText: value });
  if (props.readout === "right") div.append(readout);
  slider.addEventListener("input", () => {
    // Runs before the readout is written, so a value that the handler corrects is the one shown.
    handler(slider);
    readout.textContent = slider.value;
  });
  return { label, slider, div, readout };
}

function createContainer({ parent, tooltip }: ControlProps, tag: "div" | "span" = "div"): HTMLElement {
  const container = makeHTMLElement(tag, { parent });
  if (tooltip !== undefined) container.title = tooltip;
  return container;
}

function createInput(
  type: string,
  options: { readonly id?: string; readonly className?: string; readonly parent?: HTMLElement },
): HTMLInputElement {
  const input = makeHTMLElement("input", options);
  input.type = type;
  return input;
}

function createLabel(innerText: string, target: string | undefined, parent: HTMLElement): HTMLLabelElement {
  const label = makeHTMLElement("label", { innerText, parent });
  // Ties the label to the input, so that a click on the text also reaches the input.
  if (target !== undefined) label.htmlFor = target;
  return label;
}

/**
 * Undefined leaves the browser's default alone, whereas `disabled: false` is set explicitly.
 */
function applyAttributes(input: HTMLInputElement, { display, tooltip, disabled }: InputProps): void {
  if (display !== undefined) input.style.display = display;
  if (tooltip !== undefined) input.title = tooltip;
  if (disabled !== undefined) input.disabled = disabled;
}

function addOptions(list: HTMLElement, entries: readonly ListEntry[]): void {
  for (const { name, value = name } of entries) list.append(new Option(name, String(value)));
}

/** What a handler throws leaves the control working. */
function callSafely(call: () => void): void {
  // Catches only what is thrown during the call, not the later rejection of a promise that a
  // handler started.
  try {
    call();
  } catch (error) {
    UnexpectedErrors.handle(error);
  }
}
