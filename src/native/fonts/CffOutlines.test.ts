/*
 * Checks the short drawing operators of glyph programs by comparing their contours with those of
 * the same shape spelled out in plain lines and curves. Each program is wrapped in a tiny font
 * built in memory, so the reading of indexes and records runs as well. The expected side relies on
 * rlineto and rrcurveto, so a fault in these could pass unseen here.
 */
import { expect, test } from "vitest";
import { CffOutlines } from "./CffOutlines.ts";

// Operators of glyph programs.
const [rlineto, hlineto, vlineto, rrcurveto, callgsubr, endchar] = [5, 6, 7, 8, 29, 14];
const [hstemhm, hintmask, rmoveto, rcurveline, rlinecurve] = [18, 19, 21, 24, 25];
const [vvcurveto, hhcurveto, vhcurveto, hvcurveto] = [26, 27, 30, 31];
/**
 * These take two bytes, with 12 as the first; `write` flattens the pair into the program.
 */
const [hflex, flex, hflex1, flex1] = [34, 35, 36, 37].map((code) => [12, code]);

/** Small numbers as programs have them, and then an operator. */
const write = (numbers: readonly number[], operator: number | readonly number[]) =>
  [...numbers.map((number) => number + 139), operator].flat();

/**
 * Builds a count of two bytes, an offset size of 1, and offsets that count from 1: items of 2 and
 * 3 bytes give 1, 3, 6. Offsets must stay below 256, as Uint8Array would wrap them silently. An
 * empty index is just its count.
 */
const createIndex = (...items: readonly (readonly number[])[]) => {
  const ends = items.map((_, i) => 1 + items.slice(0, i + 1).flat().length);
  return items.length > 0 ? [0, items.length, 1, 1, ...ends, ...items.flat()] : [0, 0];
};

/** Runs a program in a font with one glyph, and one subroutine that draws a line by 7, 8. */
function draw(program: readonly number[]) {
  const shared = createIndex(write([7, 8], [rlineto, 11]));
  // Where the index of programs begins: after the header (4), an empty index (2), the record's
  // index (3 + 2 offsets + 4 bytes), another empty one (2) and the subroutines. The record holds
  // this number, so a change to the layout of `head` must be repeated here.
  const start = 4 + 2 + 9 + 2 + shared.length;
  const head = [1, 0, 4, 1, ...createIndex(), ...createIndex([28, 0, start, 17]), ...createIndex(), ...shared];
  const bytes = Uint8Array.from([...head, ...createIndex([...program, endchar])]);
  return new CffOutlines(new DataView(bytes.buffer), 0).getContours(0);
}

test.each([
  ["lines, across first", write([10, 20, -10], hlineto), write([10, 0, 0, 20, -10, 0], rlineto)],
  ["lines, upright first", write([10, 20], vlineto), write([0, 10, 20, 0], rlineto)],
  [
    "upright curves",
    write([5, 1, 2, 3, 4, 6, 7, 8, 9], vvcurveto),
    write([5, 1, 2, 3, 0, 4, 0, 6, 7, 8, 0, 9], rrcurveto),
  ],
  ["flat curves", write([5, 1, 2, 3, 4], hhcurveto), write([1, 5, 2, 3, 4, 0], rrcurveto)],
  [
    "curves in turn",
    write([1, 2, 3, 4, 5, 6, 7, 8, 9], hvcurveto),
    write([1, 0, 2, 3, 0, 4, 0, 5, 6, 7, 8, 9], rrcurveto),
  ],
  ["a curve that ends aslant", write([1, 2, 3, 4, 5], vhcurveto), write([0, 1, 2, 3, 4, 5], rrcurveto)],
  [
    "a curve and a line",
    write([1, 2, 3, 4, 5, 6, 7, 8], rcurveline),
    [...write([1, 2, 3, 4, 5, 6], rrcurveto), ...write([7, 8], rlineto)],
  ],
  [
    "a line and a curve",
    write([7, 8, 1, 2, 3, 4, 5, 6], rlinecurve),
    [...write([7, 8], rlineto), ...write([1, 2, 3, 4, 5, 6], rrcurveto)],
  ],
  ["a level flex", write([1, 2, 3, 4, 5, 6, 7], hflex), write([1, 0, 2, 3, 4, 0, 5, 0, 6, -3, 7, 0], rrcurveto)],
  [
    "a flex",
    write([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 50], flex),
    write([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12], rrcurveto),
  ],
  [
    "a flex that ends level",
    write([1, 2, 3, 4, 5, 6, 7, 8, 9], hflex1),
    write([1, 2, 3, 4, 5, 0, 6, 0, 7, 8, 9, -14], rrcurveto),
  ],
  [
    "a flex with one end",
    write([9, 2, 9, 4, 9, 6, 9, 8, 9, 10, 11], flex1),
    write([9, 2, 9, 4, 9, 6, 9, 8, 9, 10, 11, -30], rrcurveto),
  ],
  ["a subroutine", write([-107], callgsubr), write([7, 8], rlineto)],
])("a short program draws what a long one does: %s", (_, short, long) => {
  // The closing line keeps the contour above two points, as smaller ones are dropped.
  const [start, end] = [write([30, 40], rmoveto), write([60, 10], rlineto)];
  // The mask has a bit for each of the two hints, and looks like an operator.
  const hints = [...write([1, 2], hstemhm), ...write([3, 4], hintmask), endchar];
  const drawn = draw([...hints, ...start, ...short, ...end]);
  expect(drawn).toEqual(draw([...start, ...long, ...end]));
  expect(drawn[0].isOn.length).toBeGreaterThan(2);
});
