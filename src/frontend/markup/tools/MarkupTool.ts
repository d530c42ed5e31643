import { activeMarkup } from "#frontend/markup/activeMarkup.ts";
import type { Markup } from "#frontend/markup/Markup.ts";
import { ToolAssistance, type ToolAssistanceSection } from "#frontend/services/ToolAssistance.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** A tool that works on the active drawing. In other views than that below it people navigate meanwhile. */
export abstract class MarkupTool extends PrimitiveTool {
  /** The namespace of the texts. */
  static readonly texts = "MarkupTools";
  /** Before the keys of the tools' prompts. */
  static readonly toolKey = "MarkupTools:tools.Markup.";
  /** Kept, so that the tool can clean up after the drawing is gone. */
  private readonly startedIn = activeMarkup.current;

  get markup(): Markup {
    if (this.startedIn) return this.startedIn;
    throw new Error(`The tool "${this.toolId}" needs a view that is being marked up`);
  }

  override isCompatibleViewport(viewport: ScreenViewport | undefined, _isSelectedViewChange: boolean): boolean {
    return viewport !== undefined && this.startedIn !== undefined && this.startedIn === activeMarkup.current;
  }

  override isValidLocation({ viewport }: QoButtonEvent, _isButtonEvent: boolean): boolean {
    return viewport === this.startedIn?.vp;
  }

  override async onRestartTool(): Promise<void> {}

  /** Steps of the drawing come back; those of the model have to wait. */
  protected override async onUndoPreviousStep(): Promise<boolean> {
    this.markup.undo.doUndo();
    return true;
  }

  protected override async onRedoPreviousStep(): Promise<boolean> {
    this.markup.undo.doRedo();
    return true;
  }

  protected setCursor(cursor: string): void {
    this.markup.markupDiv.style.cursor = cursor;
  }

  /** Says what the tool expects, by the whole key of the text. */
  protected provideToolAssistance(mainInstrKey: string, sections?: readonly ToolAssistanceSection[]): void {
    const text = ToolServices.localization.getLocalizedString(mainInstrKey);
    const main = ToolAssistance.createInstruction(this.iconSpec, text);
    ToolServices.notifications.setToolAssistance(ToolAssistance.createInstructions(main, sections));
  }
}
