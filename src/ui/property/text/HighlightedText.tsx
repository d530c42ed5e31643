import { useMemo } from "react";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";
import type { TextMatch } from "#ui/kit/frame/FilteredText.tsx";
import { findMatches } from "./findMatches.ts";
import "./HighlightedText.css";

export const HIGHLIGHT_ACTIVE_CLASS_NAME = "components-activehighlight";

export interface HighlightedTextProps {
  readonly text: string;
  readonly searchText: string;
  /** Which of the matches in this text is the one that people have reached in the whole search. */
  readonly activeMatchIndex?: number;
  readonly caseSensitive?: boolean;
}

/** A text in which all that somebody searches for is marked. */
export function HighlightedText({ text, searchText, activeMatchIndex, caseSensitive = false }: HighlightedTextProps) {
  const matches = useMemo(() => findMatches(text, searchText, caseSensitive), [text, searchText, caseSensitive]);
  return useMemo(() => {
    const chunks = joinNeighbours(matches, activeMatchIndex);
    const rest = text.slice(chunks.at(-1)?.end ?? 0);
    return [
      ...chunks.flatMap(({ start, end, isActive }, index) => {
        const before = text.slice(chunks[index - 1]?.end ?? 0, start);
        return [
          before && <span key={`before ${start}`}>{splitLongWords(before)}</span>,
          <mark key={start} className={isActive ? HIGHLIGHT_ACTIVE_CLASS_NAME : undefined}>
            {text.slice(start, end)}
          </mark>,
        ];
      }),
      rest && <span key="rest">{splitLongWords(rest)}</span>,
    ];
  }, [matches, activeMatchIndex, text]);
}

interface Chunk extends TextMatch {
  readonly isActive: boolean;
}

/** Makes one chunk of matches that touch. The active one stays alone. */
function joinNeighbours(matches: readonly TextMatch[], activeIndex: number | undefined): Chunk[] {
  const chunks: Chunk[] = [];
  for (const [index, { start, end }] of matches.entries()) {
    const isActive = index === activeIndex;
    const last = chunks.at(-1);
    if (last?.end === start && !last.isActive && !isActive)
      chunks[chunks.length - 1] = { start: last.start, end, isActive };
    else chunks.push({ start, end, isActive });
  }
  return chunks;
}
