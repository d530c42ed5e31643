import {
  getScreenTransform,
  type MarkupElement,
  type SvgAttributes,
  setAttributes,
  translateBy,
} from "#frontend/markup/svgElements.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { MarkupTool } from "./MarkupTool.ts";
import { getLines, lineHeight, setLines } from "./textLines.ts";

/** What stays with the text field, so that people can type and select in it. */
const fieldEvents = ["keydown", "keyup", "mousedown", "mousemove", "mouseup", "touchstart", "touchmove", "touchend"];
/** How much room a text has at least until its lines break, in heights of its letters. */
const leastWidth = 14;

/** Lets people type a text where it stands. A click beside it, Escape or another tool ends that. */
export class EditTextTool extends MarkupTool {
  static override toolId = "Markup.Text.Edit";
  static override iconSpec = "icon-text-medium";
  private readonly text: SVGTextElement | undefined;
  private readonly isNew: boolean;
  private field: HTMLTextAreaElement | undefined;
  /** How long a line may be, in units of the text. */
  private maxWidth = 0;
  /** How far the text has moved to stay in the picture while it grows, in units of the drawing. */
  private readonly shift = { x: 0, y: 0 };
  /** What people have chosen for the text while they type. */
  private look: SvgAttributes = {};

  /** A new text is in the drawing already, but not yet in its history. */
  constructor(text?: SVGTextElement, isNew = false) {
    super();
    this.text = text;
    this.isNew = isNew;
  }

  override async run(): Promise<boolean> {
    return this.text !== undefined && super.run();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    const { text, markup } = this;
    if (!text) return;
    markup.selected.emptyAll();
    this.setCursor("default");
    this.field = this.openField(text);
    markup.styleTyped = (getAttributes) => this.changeLook(getAttributes(text));
    this.provideToolAssistance(`${MarkupTool.toolKey}Text.Edit.Prompts.Type`);
  }

  /** Lays a text field exactly over the text, which is hidden meanwhile. */
  private openField(text: SVGTextElement): HTMLTextAreaElement {
    const field = document.createElement("textarea");
    field.className = "markup-text-field";
    field.value = getLines(text);
    field.spellcheck = false;
    field.rows = 1;
    const fontSize = Number.parseFloat(getComputedStyle(text).fontSize);
    const { markup } = this;
    const { a, b, c, d, e, f } = markup.getVpToScreenMtx().inverse().multiply(getScreenTransform(text));
    const room = (markup.markupDiv.clientWidth - e) / Math.hypot(a, b) - 10;
    this.maxWidth = Math.max(leastWidth * fontSize, room);
    Object.assign(field.style, {
      position: "absolute",
      left: "0",
      top: "0",
      // The origin of a text is on its first line, that of the field above it.
      transform: `matrix(${[a, b, c, d, e, f].join()}) translate(-5px, ${-fontSize * lineHeight * 0.79 - 3}px)`,
      transformOrigin: "0 0",
      margin: "0",
      padding: "2px 4px",
      border: "1px dashed var(--dxu-accent, #27649c)",
      outline: "none",
      background: "#fffc",
      color: text.getAttribute("fill") ?? "",
      font: `${text.getAttribute("font-weight") ?? ""} ${fontSize}px/${lineHeight} ${text.getAttribute("font-family") ?? "sans-serif"}`,
      whiteSpace: "pre-wrap",
      boxSizing: "content-box",
      maxWidth: `${this.maxWidth}px`,
      overflow: "hidden",
      resize: "none",
      fieldSizing: "content",
      minWidth: "2em",
    });
    for (const type of fieldEvents) field.addEventListener(type, (event) => event.stopPropagation());
    field.addEventListener("keydown", ({ key }) => {
      if (key === "Escape") this.exitTool().catch(() => {});
    });
    field.addEventListener("input", () => this.keepInside(field));
    text.style.visibility = "hidden";
    markup.markupDiv.append(field);
    field.focus();
    field.select();
    return field;
  }

  /** People choose a colour with a button, and go on typing. */
  private changeLook(attributes: SvgAttributes): void {
    const { field } = this;
    if (!field) return;
    this.look = { ...this.look, ...attributes };
    if (attributes.fill !== undefined) field.style.color = `${attributes.fill}`;
    field.focus();
  }

  /** Moves the field back into the picture that it grows out of, as far as its beginning stays there. */
  private keepInside(field: HTMLTextAreaElement): void {
    const { markup, shift } = this;
    const picture = markup.markupDiv.getBoundingClientRect();
    const { left, top, right, bottom } = field.getBoundingClientRect();
    const x = Math.max(Math.min(0, picture.right - right), Math.min(0, picture.left - left));
    const y = Math.max(Math.min(0, picture.bottom - bottom), Math.min(0, picture.top - top));
    if (x === 0 && y === 0) return;
    const scale = markup.screenToVbMtx().a;
    shift.x += x * scale;
    shift.y += y * scale;
    field.style.translate = `${shift.x / scale}px ${shift.y / scale}px`;
  }

  override async onDataButtonDown(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }

  override async onCleanup(): Promise<void> {
    const { field, text } = this;
    this.field = undefined;
    if (!field || !text) return;
    this.markup.styleTyped = undefined;
    field.remove();
    text.removeAttribute("style");
    this.apply(text, field.value.trimEnd());
  }

  /** Takes what was typed into the drawing, as one step. Without any letters the text goes. */
  private apply(text: SVGTextElement, value: string): void {
    const { undo, getActionName } = this.markup;
    if (this.isNew) {
      if (value === "") {
        text.remove();
        return;
      }
      setAttributes(text, this.look);
      setLines(text, value, this.maxWidth);
      translateBy(text, this.shift);
      undo.performOperation(getActionName("addText"), () => undo.onAdded(text));
      return;
    }
    const changed = text.cloneNode(true) as MarkupElement & SVGTextElement;
    setAttributes(changed, this.look);
    if (value === getLines(text) && changed.isEqualNode(text)) return;
    undo.performOperation(getActionName("editText"), () => {
      if (value === "") {
        undo.onDeleted(text);
        text.remove();
        return;
      }
      text.replaceWith(changed);
      setLines(changed, value, this.maxWidth);
      translateBy(changed, this.shift);
      undo.onModified(changed, text);
    });
  }
}
