/** What people search for, and the match that they have reached. */
export interface HighlightInfo {
  readonly highlightedText: string;
  readonly activeHighlight?: {
    /** The name of a property or a category. */
    readonly highlightedItemIdentifier: string;
    /** Which of the matches in that item it is. */
    readonly highlightIndex: number;
  };
}

/** Returns which match of an item is the one that people have reached; nothing when it is in another item. */
export function getActiveMatchIndex(highlight: HighlightInfo | undefined, name: string): number | undefined {
  const active = highlight?.activeHighlight;
  return active?.highlightedItemIdentifier === name ? active.highlightIndex : undefined;
}
