import type { GlyphContour } from "./TrueTypeFont.ts";

/** How deep the subroutines of a glyph may call each other, by the specification of the format. */
const maxDepth = 10;
/** Good glyphs have far fewer points, and far shorter programs. */
const maxPoints = 20_000;
const maxSteps = 200_000;

/** Byte ranges that stand one after the other, such as the programs of all glyphs. */
interface Index {
  readonly count: number;
  readonly end: number;
  getRange(item: number): readonly [start: number, end: number];
}

/** The subroutines that glyphs of one kind share. */
type Subroutines = Index | undefined;

// Operators of the font's records, those of two bytes with 12 × 256.
const operators = { charStrings: 17, private: 18, subrs: 19, fontDicts: 12 * 256 + 36, fontDictOfGlyph: 12 * 256 + 37 };

/**
 * The outlines of fonts that keep them in a table "CFF ", as most with Chinese, Japanese and Korean letters do. Each glyph
 * is a little program that draws cubic curves. Throws a RangeError for what lies beyond the file or can't be drawn.
 */
export class CffOutlines {
  private readonly view: DataView;
  private readonly programs: Index;
  private readonly shared: Index;
  /** One list for the whole font, or one for each part of it. */
  private readonly own: readonly Subroutines[];
  private readonly getPart: (glyph: number) => number;

  /** @param start of the table */
  constructor(view: DataView, start: number) {
    this.view = view;
    const names = readIndex(view, start + view.getUint8(start + 2));
    const records = readIndex(view, names.end);
    const strings = readIndex(view, records.end);
    this.shared = readIndex(view, strings.end);
    const top = readRecord(view, ...records.getRange(0));
    const [programs] = top.get(operators.charStrings) ?? [];
    if (programs === undefined) throw new Error("The font has no outlines");
    this.programs = readIndex(view, start + programs);
    const [parts] = top.get(operators.fontDicts) ?? [];
    if (parts === undefined) {
      this.own = [readSubroutines(view, start, top)];
      this.getPart = () => 0;
      return;
    }
    const index = readIndex(view, start + parts);
    this.own = Array.from({ length: index.count }, (_, part) =>
      readSubroutines(view, start, readRecord(view, ...index.getRange(part))),
    );
    const [selection = 0] = top.get(operators.fontDictOfGlyph) ?? [];
    this.getPart = (glyph) => findPart(view, start + selection, glyph);
  }

  /** Contours in units of the font, in the direction of those of TrueType. */
  getContours(glyph: number): readonly GlyphContour[] {
    if (glyph >= this.programs.count) return [];
    const pen = new Pen();
    const run = new Program(this.view, pen, this.shared, this.own[this.getPart(glyph)]);
    run.execute(this.programs.getRange(glyph), 0);
    return pen.finish();
  }
}

function readIndex(view: DataView, at: number): Index {
  const count = view.getUint16(at);
  if (count === 0) return { count, end: at + 2, getRange: () => [at, at] };
  const size = view.getUint8(at + 2);
  const first = at + 2 + (count + 1) * size;
  const readOffset = (item: number) => {
    let offset = 0;
    for (let i = 0; i < size; i++) offset = 256 * offset + view.getUint8(at + 3 + item * size + i);
    return first + offset;
  };
  const getRange = (item: number) => {
    if (item < 0 || item >= count) throw new RangeError("The font lacks a part of a glyph");
    return [readOffset(item), readOffset(item + 1)] as const;
  };
  return { count, end: readOffset(count), getRange };
}

/** Reads the numbers before each operator. Fractions aren't needed, and are 0. */
function readRecord(view: DataView, start: number, end: number): Map<number, readonly number[]> {
  const values = new Map<number, readonly number[]>();
  let numbers: number[] = [];
  for (let at = start; at < end; ) {
    const first = view.getUint8(at++);
    if (first <= 21) {
      values.set(first === 12 ? 12 * 256 + view.getUint8(at++) : first, numbers);
      numbers = [];
    } else if (first === 28) {
      numbers.push(view.getInt16(at));
      at += 2;
    } else if (first === 29) {
      numbers.push(view.getInt32(at));
      at += 4;
    } else if (first === 30) {
      while ((view.getUint8(at++) & 15) !== 15);
      numbers.push(0);
    } else if (first < 247) numbers.push(first - 139);
    else numbers.push(readTwoBytes(first, view.getUint8(at++)));
  }
  return values;
}

function readTwoBytes(first: number, second: number): number {
  return first < 251 ? 256 * (first - 247) + second + 108 : -256 * (first - 251) - second - 108;
}

function readSubroutines(view: DataView, start: number, record: Map<number, readonly number[]>): Subroutines {
  const [size = 0, offset = 0] = record.get(operators.private) ?? [];
  if (size === 0) return undefined;
  const [subrs] = readRecord(view, start + offset, start + offset + size).get(operators.subrs) ?? [];
  return subrs === undefined ? undefined : readIndex(view, start + offset + subrs);
}

/** Finds to which part of the font a glyph belongs: by a list, or by ranges of glyphs. */
function findPart(view: DataView, at: number, glyph: number): number {
  if (view.getUint8(at) === 0) return view.getUint8(at + 1 + glyph);
  let [low, high] = [0, view.getUint16(at + 1) - 1];
  while (low < high) {
    const middle = (low + high + 1) >>> 1;
    if (view.getUint16(at + 3 + 3 * middle) <= glyph) low = middle;
    else high = middle - 1;
  }
  return view.getUint8(at + 5 + 3 * low);
}

/** Collects what a program draws. */
class Pen {
  private x = 0;
  private y = 0;
  private readonly contours: GlyphContour[] = [];
  private xy: number[] = [];
  private isOn: number[] = [];

  move(dx: number, dy: number): void {
    this.close();
    this.line(dx, dy);
  }

  line(dx: number, dy: number): void {
    this.x += dx;
    this.y += dy;
    this.add(this.x, this.y, 1);
  }

  /** Each point is relative to the one before. */
  curve(dx1: number, dy1: number, dx2: number, dy2: number, dx3: number, dy3: number): void {
    const { x: x0, y: y0 } = this;
    const [x1, y1] = [x0 + dx1, y0 + dy1];
    const [x2, y2] = [x1 + dx2, y1 + dy2];
    this.x = x2 + dx3;
    this.y = y2 + dy3;
    // Each half is nearly a quadratic curve: at the size of a letter nobody sees the difference.
    const [middleX, middleY] = [(x0 + 3 * (x1 + x2) + this.x) / 8, (y0 + 3 * (y1 + y2) + this.y) / 8];
    this.add((3 * x1 + x0) / 4, (3 * y1 + y0) / 4, 0);
    this.add(middleX, middleY, 1);
    this.add((3 * x2 + this.x) / 4, (3 * y2 + this.y) / 4, 0);
    this.add(this.x, this.y, 1);
  }

  finish(): readonly GlyphContour[] {
    this.close();
    return this.contours;
  }

  private add(x: number, y: number, isOn: number): void {
    if (this.isOn.length >= maxPoints) throw new RangeError("The glyph has too many points");
    this.xy.push(x, y);
    this.isOn.push(isOn);
  }

  private close(): void {
    const { xy, isOn } = this;
    const isClosed = xy.length > 2 && xy[0] === xy.at(-2) && xy[1] === xy.at(-1);
    const count = isOn.length - (isClosed ? 1 : 0);
    const reversed = new Float64Array(2 * count);
    // Outer contours go the other way round here than in TrueType.
    for (let i = 0; i < count; i++) reversed.set([xy[2 * i], xy[2 * i + 1]], 2 * (count - 1 - i));
    if (count > 2) this.contours.push({ xy: reversed, isOn: Uint8Array.from(isOn.slice(0, count).reverse()) });
    this.xy = [];
    this.isOn = [];
  }
}

/** Runs the program of a glyph. Hints for coarse screens are passed over. */
class Program {
  private readonly view: DataView;
  private readonly pen: Pen;
  private readonly shared: Index;
  private readonly own: Subroutines;
  private stack: number[] = [];
  private hintCount = 0;
  private steps = 0;
  private isOver = false;

  constructor(view: DataView, pen: Pen, shared: Index, own: Subroutines) {
    this.view = view;
    this.pen = pen;
    this.shared = shared;
    this.own = own;
  }

  execute([start, end]: readonly [number, number], depth: number): void {
    const { view, stack } = this;
    if (depth > maxDepth) throw new RangeError("The glyph calls itself");
    let at = start;
    while (at < end && !this.isOver) {
      if (++this.steps > maxSteps) throw new RangeError("The glyph doesn't end");
      const code = view.getUint8(at++);
      if (code === 28) {
        stack.push(view.getInt16(at));
        at += 2;
      } else if (code === 255) {
        stack.push(view.getInt32(at) / 65536);
        at += 4;
      } else if (code >= 247) stack.push(readTwoBytes(code, view.getUint8(at++)));
      else if (code >= 32) stack.push(code - 139);
      else if (code === 10) this.call(this.own, depth);
      else if (code === 29) this.call(this.shared, depth);
      else if (code === 11) return;
      else {
        this.draw(code === 12 ? 12 * 256 + view.getUint8(at++) : code);
        // A mask says which hints count, with a bit for each.
        if (code === 19 || code === 20) at += Math.ceil(this.hintCount / 8);
        stack.length = 0;
      }
    }
  }

  private call(subroutines: Subroutines, depth: number): void {
    if (!subroutines) throw new RangeError("The glyph calls a subroutine that the font lacks");
    const { count } = subroutines;
    const bias = count < 1240 ? 107 : count < 33_900 ? 1131 : 32_768;
    this.execute(subroutines.getRange((this.stack.pop() ?? 0) + bias), depth + 1);
  }

  private draw(operator: number): void {
    const { stack, pen } = this;
    switch (operator) {
      case 1: // hstem
      case 3: // vstem
      case 18: // hstemhm
      case 23: // vstemhm
      case 19: // hintmask
      case 20: // cntrmask
        this.hintCount += stack.length >> 1;
        break;
      // The first move may have the glyph's width before its own numbers.
      case 21: // rmoveto
        pen.move(stack.at(-2) ?? 0, stack.at(-1) ?? 0);
        break;
      case 22: // hmoveto
        pen.move(stack.at(-1) ?? 0, 0);
        break;
      case 4: // vmoveto
        pen.move(0, stack.at(-1) ?? 0);
        break;
      case 5: // rlineto
        this.drawLines(0, stack.length);
        break;
      case 6: // hlineto
      case 7: // vlineto
        this.drawTurningLines(operator === 6);
        break;
      case 8: // rrcurveto
        this.drawCurves(0, stack.length);
        break;
      case 24: // rcurveline
        this.drawCurves(0, stack.length - 2);
        this.drawLines(stack.length - 2, stack.length);
        break;
      case 25: // rlinecurve
        this.drawLines(0, stack.length - 6);
        this.drawCurves(stack.length - 6, stack.length);
        break;
      case 26: // vvcurveto
      case 27: // hhcurveto
        this.drawStraightCurves(operator === 27);
        break;
      case 30: // vhcurveto
      case 31: // hvcurveto
        this.drawTurningCurves(operator === 31);
        break;
      case 14: // endchar
        this.isOver = true;
        break;
      default:
        this.drawFlex(operator);
    }
  }

  /** Lines across and upright in turn. */
  private drawTurningLines(beginsAcross: boolean): void {
    let isAcross = beginsAcross;
    for (const distance of this.stack) {
      this.pen.line(isAcross ? distance : 0, isAcross ? 0 : distance);
      isAcross = !isAcross;
    }
  }

  private drawLines(start: number, end: number): void {
    for (let i = start; i + 1 < end; i += 2) this.pen.line(this.stack[i], this.stack[i + 1]);
  }

  private drawCurves(start: number, end: number): void {
    const { stack } = this;
    for (let i = start; i + 5 < end; i += 6)
      this.pen.curve(stack[i], stack[i + 1], stack[i + 2], stack[i + 3], stack[i + 4], stack[i + 5]);
  }

  /** Curves that begin and end in the same direction, across or upright. */
  private drawStraightCurves(isAcross: boolean): void {
    const { stack, pen } = this;
    let i = stack.length % 4;
    let aside = i > 0 ? stack[0] : 0;
    for (; i + 3 < stack.length; i += 4) {
      const [first, x, y, last] = [stack[i], stack[i + 1], stack[i + 2], stack[i + 3]];
      if (isAcross) pen.curve(first, aside, x, y, last, 0);
      else pen.curve(aside, first, x, y, 0, last);
      aside = 0;
    }
  }

  /** Curves that begin across and end upright, or the other way round, in turn. The last one may end in any direction. */
  private drawTurningCurves(beginsAcross: boolean): void {
    const { stack, pen } = this;
    let isAcross = beginsAcross;
    for (let i = 0; i + 3 < stack.length; i += 4) {
      const [first, x, y, last] = [stack[i], stack[i + 1], stack[i + 2], stack[i + 3]];
      const aside = stack.length - i === 5 ? stack[i + 4] : 0;
      if (isAcross) pen.curve(first, 0, x, y, aside, last);
      else pen.curve(0, first, x, y, last, aside);
      isAcross = !isAcross;
    }
  }

  /** Two flat curves. Other operators calculate, which no font of today does. */
  private drawFlex(operator: number): void {
    const { pen } = this;
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0, i = 0, j = 0, k = 0, l = 0] = this.stack;
    switch (operator - 12 * 256) {
      case 34: // hflex
        pen.curve(a, 0, b, c, d, 0);
        pen.curve(e, 0, f, -c, g, 0);
        break;
      case 35: // flex
        pen.curve(a, b, c, d, e, f);
        pen.curve(g, h, i, j, k, l);
        break;
      case 36: // hflex1
        pen.curve(a, b, c, d, e, 0);
        pen.curve(f, 0, g, h, i, -(b + d + h));
        break;
      case 37: {
        // flex1: the last point is level with the first one, or upright above it.
        const [x, y] = [a + c + e + g + i, b + d + f + h + j];
        const isFlat = Math.abs(x) > Math.abs(y);
        pen.curve(a, b, c, d, e, f);
        pen.curve(g, h, i, j, isFlat ? k : -x, isFlat ? -y : k);
        break;
      }
      default:
        throw new RangeError(`The glyph has an unknown operator ${operator}`);
    }
  }
}
