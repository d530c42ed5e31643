/*
 * Puts down a text with one click and hands it to `EditTextTool` for typing. The base class
 * collects the points: one finishes the text, and a preview needs none, so the starting text
 * follows a mouse from its first motion. The text is taken out again if the editor's `run` gives a
 * falsy result.
 */
import { markupProps } from "#frontend/markup/markupProps.ts";
import { addOutline, addSvg, translateBy } from "#frontend/markup/svgElements.ts";
import { EventHandled, InputSource, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { EditTextTool } from "./EditTextTool.ts";
import { MarkupTool } from "./MarkupTool.ts";
import { RedlineTool } from "./RedlineTool.ts";
import { setLines } from "./textLines.ts";

/** Places a text, which is then typed where it stands. */
export class PlaceTextTool extends RedlineTool {
  static override toolId = "Markup.Text.Place";
  static override iconSpec = "icon-text-medium";
  protected override readonly _nRequiredPoints = 1;
  protected override readonly _minPoints = 0;
  private text = "";

  override async onPostInstall(): Promise<void> {
    const { startValue } = markupProps.text;
    // An empty `startValue` counts as set; just null or undefined leads to the localized text.
    this.text = startValue ?? ToolServices.localization.getLocalizedString(`${MarkupTool.texts}:startText`);
    await super.onPostInstall();
  }

  protected override showPrompt(): void {
    this.provideToolAssistance(`${MarkupTool.toolKey}Text.Place.Prompts.FirstPoint`);
  }

  protected override async createMarkup(layer: SVGGElement, event: QoButtonEvent, isDynamics: boolean): Promise<void> {
    // A preview would lie under the finger.
    if (isDynamics && event.inputSource === InputSource.Touch) return;
    const text = addSvg(layer, "text");
    setLines(text, this.text);
    this.setCurrentTextStyle(text);
    translateBy(text, this.markup.convertVpToVb(event.viewPoint));
    if (isDynamics) addOutline(layer, text, { ...markupProps.text.edit.textBox, class: "markup-text-outline" }, 4);
    else {
      // Emptied before the editor runs, so that `onDataButtonDown` finds no points afterwards and
      // doesn't restart this tool, which would show its prompt again.
      this._points.length = 0;
      if (!(await new EditTextTool(text, true).run())) text.remove();
    }
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }
}
