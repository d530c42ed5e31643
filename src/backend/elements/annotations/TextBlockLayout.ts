import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { FieldRun } from "#common/text/FieldRun.ts";
import { getMarkerText } from "#common/text/ListMarker.ts";
import type { List, Paragraph } from "#common/text/Paragraph.ts";
import { type FractionRun, type Run, TextRun } from "#common/text/Run.ts";
import type { TextBlock } from "#common/text/TextBlock.ts";
import type { TextStyleSettings } from "#common/text/TextStyleSettings.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { splitText } from "./splitText.ts";
import type { TextStyleResolver } from "./TextStyleResolver.ts";

/** A run, or as much of it as stands on one line. */
export interface RunLayout {
  readonly source: Run;
  /** The part of the source's text that is shown. */
  readonly charOffset: number;
  numChars: number;
  readonly style: TextStyleSettings;
  /** In the model's font table; 0 for a font that isn't there. */
  readonly fontId: number;
  /** From the start of the run on its base line. */
  range: Range2d;
  justificationRange: Range2d;
  /** Where it begins on the line. */
  readonly offsetFromLine: number;
  /** The widths of a fraction's two texts. */
  readonly fractionWidths?: readonly [numerator: number, denominator: number];
}

export interface LineLayout {
  /** None on a blank line. */
  readonly runs: RunLayout[];
  /** Both from the start of the line, on its base line. */
  readonly range: Range2d;
  readonly justificationRange: Range2d;
  /** From the block's origin, the upper left corner of the text, to the start of the base line. */
  readonly offsetFromDocument: { x: number; y: number };
}

interface LayoutContext {
  readonly varnix: VarnixDb;
  readonly textStyleResolver: TextStyleResolver;
}

/** Wraps a formatted text, such as a note, into lines of its box's width, and knows where each piece stands. */
export class TextBlockLayout {
  readonly source: TextBlock;
  readonly lines: LineLayout[] = [];
  /** Around the text of all lines. */
  readonly textRange: Range2d;
  /** `textRange` with margins: frames go around it. */
  readonly range: Range2d;

  constructor(source: TextBlock, context: LayoutContext) {
    this.source = source;
    const { blockSettings } = context.textStyleResolver;
    const lines = new LineFiller(source.width, context);
    for (const [i, paragraph] of source.children.entries())
      lines.addParagraph(paragraph, context.textStyleResolver.resolve(paragraph), i > 0);
    this.lines = lines.finish();
    this.textRange = source.width > 0 ? new Range2d(0, 0, source.width, 0) : new Range2d();
    if (this.lines.every(({ runs }) => runs.length === 0)) this.textRange.setNull();
    else for (const { range, offsetFromDocument: offset } of this.lines) extendByMoved(this.textRange, range, offset);
    this.justify(blockSettings);
    this.range = this.addMargins(blockSettings);
  }

  private justify({ justification }: TextStyleSettings): void {
    const { width } = this.source;
    if (justification === "left" || this.lines.length === 0 || (this.lines.length === 1 && width === 0)) return;
    let leftmost = Infinity;
    for (const { justificationRange, offsetFromDocument } of this.lines) {
      const free = width - (lengthOf(justificationRange) + offsetFromDocument.x);
      const offset = justification === "center" ? free / 2 : free;
      offsetFromDocument.x += offset;
      leftmost = Math.min(leftmost, offset);
    }
    if (leftmost >= 0 || this.textRange.isNull) return;
    this.textRange.low.x += leftmost;
    this.textRange.high.x += leftmost;
  }

  private addMargins({ margins, textHeight }: TextStyleSettings): Range2d {
    const range = this.textRange.clone();
    if (range.isNull) return range;
    const { low, high } = this.textRange;
    const sizeOf = (margin: number) => Math.max(0, margin) * textHeight;
    range.extendXY(high.x + sizeOf(margins.right), high.y + sizeOf(margins.top));
    range.extendXY(low.x - sizeOf(margins.left), low.y - sizeOf(margins.bottom));
    return range;
  }
}

/** Lays a text block out into lines. */
export function layoutTextBlock(args: LayoutContext & { readonly textBlock: TextBlock }): TextBlockLayout {
  return new TextBlockLayout(args.textBlock, args);
}

/** A run that is written as letters. */
interface StyledText {
  readonly source: Run;
  readonly text: string;
  readonly style: TextStyleSettings;
}

/** Puts runs on lines, and lines below each other. */
class LineFiller {
  private readonly width: number;
  private readonly varnix: VarnixDb;
  private readonly resolver: TextStyleResolver;
  private readonly lines: LineLayout[] = [];
  private readonly fontIds = new Map<string, number>();
  private line: LineLayout | undefined;
  /** Where the next run begins on the line. */
  private x = 0;
  /** How far the next line is indented. */
  private indentation = 0;
  /** The bottom of the last line. */
  private bottom = 0;
  /** The style of the last paragraph if nothing stands in it. */
  private blankStyle: TextStyleSettings | undefined;

  constructor(width: number, { varnix, textStyleResolver }: LayoutContext) {
    this.width = width;
    this.varnix = varnix;
    this.resolver = textStyleResolver;
  }

  finish(): LineLayout[] {
    this.endLine(this.resolver.blockSettings);
    return this.lines;
  }

  addParagraph(paragraph: Paragraph, style: TextStyleSettings, isNext: boolean): void {
    if (isNext) {
      this.endLine(this.blankStyle ?? style, this.blankStyle !== undefined);
      this.bottom -= style.paragraphSpacingFactor * style.textHeight;
    }
    const lineCount = this.lines.length;
    const texts: StyledText[] = [];
    for (const child of paragraph.children) {
      const childStyle = this.resolver.resolve(child, style);
      if (child.type === "text") texts.push({ source: child, text: child.content, style: childStyle });
      else if (child.type === "field") texts.push({ source: child, text: child.cachedContent, style: childStyle });
      else {
        this.addTexts(texts.splice(0));
        if (child.type === "list") this.addList(child, childStyle);
        else this.addRun(child, childStyle);
      }
    }
    this.addTexts(texts);
    this.blankStyle = this.line || this.lines.length > lineCount ? undefined : style;
  }

  private addList(list: List, style: TextStyleSettings): void {
    const { indentation } = this;
    const step = style.indentation * style.textHeight;
    this.endLine(style);
    for (const [i, item] of list.children.entries()) {
      const marker = TextRun.create({ content: getMarkerText(style.listMarker, i + 1) });
      // The marker stands in the space that the item is indented by.
      this.indentation = indentation;
      this.addTexts([{ source: marker, text: marker.content, style }]);
      this.x = Math.max(this.x, step);
      this.indentation = indentation + step;
      this.addParagraph(item, this.resolver.resolve(item, style), false);
      this.endLine(style);
    }
    this.indentation = indentation;
  }

  private addRun(run: Exclude<Run, TextRun | FieldRun>, style: TextStyleSettings): void {
    switch (run.type) {
      case "fraction":
        this.addFraction(run, style);
        break;
      case "tab":
        this.x = nextStop(this.x, style.tabInterval * style.textHeight);
        break;
      case "linebreak":
        this.endLine(style, true);
        break;
    }
  }

  /** Adds texts that follow each other. A word may have several styles, so lines end where all of them together may. */
  private addTexts(texts: readonly StyledText[]): void {
    let next = 0;
    let start = 0;
    for (const { segment, index } of splitText(texts.map(({ text }) => text).join(""))) {
      const end = index + segment.length;
      const pieces: RunLayout[] = [];
      let x = 0;
      let width = 0;
      for (let from = index; from < end; ) {
        while (start + texts[next].text.length <= from) start += texts[next++].text.length;
        const { source, text, style } = texts[next];
        const to = Math.min(end, start + text.length);
        const piece = this.layOutText(source, text.slice(from - start, to - start), from - start, style, x);
        width = Math.max(width, x + lengthOf(piece.justificationRange));
        x += lengthOf(piece.range);
        pieces.push(piece);
        from = to;
      }
      if (this.isTooWide(width)) this.endLine(pieces[0].style);
      const lineStart = this.x;
      for (const piece of pieces) this.addPiece({ ...piece, offsetFromLine: lineStart + piece.offsetFromLine });
    }
  }

  private layOutText(
    source: Run,
    text: string,
    charOffset: number,
    style: TextStyleSettings,
    offsetFromLine: number,
  ): RunLayout {
    const fontId = this.findFontId(style);
    const { scale, offset } = shiftOf(source, style);
    const measured = scale === 1 ? style : style.clone({ textHeight: style.textHeight * scale });
    const [range, justificationRange] = this.measure(text, fontId, measured, offset);
    return { source, charOffset, numChars: text.length, style, fontId, range, justificationRange, offsetFromLine };
  }

  /** Adds a piece of text, to the run before it if that comes from the same source. */
  private addPiece(piece: RunLayout): void {
    const run = this.line?.runs.at(-1);
    if (run?.source !== piece.source || run.charOffset + run.numChars !== piece.charOffset) {
      this.addToLine(piece);
      return;
    }
    run.numChars += piece.numChars;
    // Letters don't move closer to each other, so widths add up.
    const start = { x: run.range.high.x, y: 0 };
    extendByMoved(run.justificationRange, piece.justificationRange, start);
    extendByMoved(run.range, piece.range, start);
    this.x += lengthOf(piece.range);
    this.extendLine(run);
  }

  /** Fractions stay together: the wider of their two texts counts. */
  private addFraction(source: FractionRun, style: TextStyleSettings): void {
    const fontId = this.findFontId(style);
    const small = style.clone({ textHeight: style.textHeight * style.stackedFractionScale });
    const offsets = fractionOffsets(style);
    const [numerator] = this.measure(source.numerator, fontId, small, offsets.numerator);
    const [denominator] = this.measure(source.denominator, fontId, small, offsets.denominator);
    const range = numerator.union(denominator);
    if (this.isTooWide(lengthOf(range))) this.endLine(style);
    const [charOffset, numChars] = [0, source.stringify().length];
    const justificationRange = range.clone();
    this.addToLine({
      ...{ source, charOffset, numChars, style, fontId, range, justificationRange },
      offsetFromLine: this.x,
      fractionWidths: [lengthOf(numerator), lengthOf(denominator)],
    });
  }

  /** Whether a word goes to the next line. One that is wider than the box isn't divided. */
  private isTooWide(width: number): boolean {
    const free = this.width - this.indentation - this.x;
    return this.width > 0 && this.line !== undefined && this.line.runs.length > 0 && width > free + 1e-9;
  }

  private addToLine(run: RunLayout): void {
    this.line ??= this.createLine(new Range2d());
    this.line.runs.push(run);
    this.x += lengthOf(run.range);
    this.extendLine(run);
  }

  private createLine(range: Range2d): LineLayout {
    return {
      runs: [],
      range,
      justificationRange: new Range2d(),
      offsetFromDocument: { x: this.indentation, y: 0 },
    };
  }

  private extendLine({ range, justificationRange, offsetFromLine: x }: RunLayout): void {
    if (!this.line) return;
    extendByMoved(this.line.range, range, { x, y: 0 });
    extendByMoved(this.line.justificationRange, justificationRange, { x, y: 0 });
  }

  /** @param isWanted whether there is a line even when nothing stands on it */
  private endLine(style: TextStyleSettings, isWanted: boolean = false): void {
    const line = this.line ?? (isWanted ? this.createLine(this.measureBlank(style)) : undefined);
    if (line) {
      line.offsetFromDocument.y = this.bottom - line.range.high.y;
      this.lines.push(line);
      this.bottom -= line.range.yLength() * style.lineSpacingFactor;
    }
    this.line = undefined;
    this.x = 0;
  }

  private measureBlank(style: TextStyleSettings): Range2d {
    const { low, high } = this.measure("X", this.findFontId(style), style)[0];
    return new Range2d(0, low.y, 0, high.y);
  }

  /** What characters take up, with and without blanks at the end, when they stand above the base line. */
  private measure(
    chars: string,
    fontId: number,
    { isBold: bold, isItalic: italic, widthFactor, textHeight }: TextStyleSettings,
    y: number = 0,
  ): readonly [layout: Range2d, justification: Range2d] {
    const args = { chars, fontId, bold, italic, widthFactor, textHeight };
    const { layout, justification } = this.varnix.computeRangesForText(args);
    return [moveUp(layout, y), moveUp(justification, y)];
  }

  private findFontId({ font }: TextStyleSettings): number {
    const key = `${font.type} ${font.name}`;
    let id = this.fontIds.get(key);
    if (id === undefined) {
      id = this.varnix.fonts.findId(font) ?? 0;
      this.fontIds.set(key, id);
    }
    return id;
  }
}

/** How the two texts of a fraction stand, by the height of the line between them. */
export function fractionOffsets({ textHeight, stackedFractionScale }: TextStyleSettings) {
  const small = textHeight * stackedFractionScale;
  const line = textHeight / 2;
  const gap = small / 4;
  return { line, numerator: line + gap, denominator: line - gap - small };
}

/** How much smaller a text is because it is raised or lowered, and how far. */
export function shiftOf(source: Run, style: TextStyleSettings): { readonly scale: number; readonly offset: number } {
  if (source.type !== "text" || source.baselineShift === "none") return { scale: 1, offset: 0 };
  if (source.baselineShift === "subscript")
    return { scale: style.subScriptScale, offset: style.subScriptOffsetFactor * style.textHeight };
  return { scale: style.superScriptScale, offset: style.superScriptOffsetFactor * style.textHeight };
}

function nextStop(x: number, interval: number): number {
  return interval > 0 ? (Math.floor(x / interval + 1e-9) + 1) * interval : x;
}

function lengthOf(range: Range2d): number {
  return range.isNull ? 0 : range.xLength();
}

function moveUp(range: Range2d, y: number): Range2d {
  if (range.isNull || y === 0) return range;
  return new Range2d(range.low.x, range.low.y + y, range.high.x, range.high.y + y);
}

function extendByMoved(range: Range2d, other: Range2d, { x, y }: { readonly x: number; readonly y: number }): void {
  if (other.isNull) return;
  range.extendXY(other.low.x + x, other.low.y + y);
  range.extendXY(other.high.x + x, other.high.y + y);
}
