import type { TextBlock } from "#common/text/TextBlock.ts";

/** A formatted text of an element. `id` tells the texts of one element apart. */
export interface TextBlockAndId {
  readonly textBlock: TextBlock;
  readonly id: unknown;
}

/** An element whose texts may have fields, which follow the properties of other elements. */
export interface ITextAnnotation {
  getTextBlocks(): readonly TextBlockAndId[];
  /** Takes texts back that were changed. */
  updateTextBlocks(textBlocks: readonly TextBlockAndId[]): void;
}

export function isITextAnnotation(value: object): value is ITextAnnotation {
  return ["getTextBlocks", "updateTextBlocks"].every((name) => typeof Reflect.get(value, name) === "function");
}
