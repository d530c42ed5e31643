import { markupProps } from "#frontend/markup/markupProps.ts";
import { type MarkupElement, setAttributes } from "#frontend/markup/svgElements.ts";
import { EventHandled, QoButton, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { MarkupTool } from "./MarkupTool.ts";

/** A tool that draws elements by points, clicked one after the other or at both ends of a drag. It goes on until another one is chosen. */
export abstract class RedlineTool extends MarkupTool {
  /** In the view box. */
  protected readonly _points: DOMPoint[] = [];
  protected readonly _nRequiredPoints: number = 2;
  /** How many points a preview needs. */
  protected readonly _minPoints: number = 1;

  /** Draws the element into a layer: the preview below the cursor, or the finished one. */
  protected abstract createMarkup(layer: SVGGElement, event: QoButtonEvent, isDynamics: boolean): Promise<void> | void;
  /** Says what the next point is. */
  protected abstract showPrompt(): void;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.markup.selected.emptyAll();
    this.setCursor("crosshair");
    this.showPrompt();
  }

  override async onCleanup(): Promise<void> {
    this.clearDynamics();
  }

  override async onRestartTool(): Promise<void> {
    this._points.length = 0;
    this.clearDynamics();
    this.showPrompt();
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    this._points.push(this.markup.convertVpToVb(event.viewPoint));
    if (this._points.length < this._nRequiredPoints) {
      this.showPrompt();
      return EventHandled.Yes;
    }
    this.clearDynamics();
    await this.createMarkup(this.markup.svgMarkup, event, false);
    if (this._points.length > 0) await this.onRestartTool();
    return EventHandled.Yes;
  }

  override async onMouseStartDrag({ button }: QoButtonEvent): Promise<EventHandled> {
    return button === QoButton.Data ? EventHandled.Yes : EventHandled.No;
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (event.button !== QoButton.Data) return EventHandled.No;
    return this._points.length > 0 ? this.onDataButtonDown(event) : EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    this.clearDynamics();
    if (this._points.length >= this._minPoints) await this.createMarkup(this.markup.svgDynamics, event, true);
  }

  /** Drops the first point, or else ends the tool. */
  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    if (this._points.length > 0) await this.onRestartTool();
    else await this.exitTool();
    return EventHandled.Yes;
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    if (this._points.length === 0) return super.onUndoPreviousStep();
    await this.onRestartTool();
    return true;
  }

  /** Gives a shape the chosen colour and width. */
  protected setCurrentStyle(element: MarkupElement, isClosed: boolean): void {
    const { color, strokeWidth, fill } = markupProps.active;
    setAttributes(element, {
      fill: isClosed ? fill : "none",
      stroke: color,
      "stroke-width": strokeWidth,
      "stroke-linecap": "round",
      "stroke-linejoin": "round",
    });
  }

  protected setCurrentTextStyle(text: SVGTextElement): void {
    setAttributes(text, { ...markupProps.text.font, fill: markupProps.active.color });
  }

  /** Makes one step of a finished element. */
  protected onAdded(element: MarkupElement): void {
    const { undo, getActionName } = this.markup;
    undo.performOperation(getActionName("add"), () => undo.onAdded(element));
  }

  private clearDynamics(): void {
    this.markup.svgDynamics.replaceChildren();
  }
}
