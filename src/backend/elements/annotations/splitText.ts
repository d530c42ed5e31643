import { LineBreaker } from "linebreak";

/** A piece of text after which a line may end. */
export interface TextSegment {
  readonly segment: string;
  /** Where it begins in the text. */
  readonly index: number;
}

/** Cuts a text wherever a line may end. The segments, one after the other, are the text again. */
export function splitText(text: string): TextSegment[] {
  const segments: TextSegment[] = [];
  let index = 0;
  if (text === "") return segments;
  for (const { position } of new LineBreaker(text)) {
    segments.push({ segment: text.slice(index, position), index });
    index = position;
  }
  return segments;
}
