/*
 * Checks how one page is cut out of lists that follow each other, comparing each part as its
 * index, start and size.
 */
import { expect, test } from "vitest";
import { dividePage } from "./dividePage.ts";

// "across lists" wants the entries 2 to 7 of 12: the last one of the first list, all four of the
// second and one of the third.
test.each<[string, Parameters<typeof dividePage>, [index: number, start: number, size: number][]]>([
  [
    "all",
    [[3, 0, 4], 10],
    [
      [0, 0, 3],
      [2, 0, 4],
    ],
  ],
  [
    "no more than allowed",
    [[3, 4], 5, { size: 100 }],
    [
      [0, 0, 3],
      [1, 0, 2],
    ],
  ],
  [
    "across lists",
    [[3, 4, 5], 10, { start: 2, size: 6 }],
    [
      [0, 2, 1],
      [1, 0, 4],
      [2, 0, 1],
    ],
  ],
  ["nothing", [[3, 4], 10, { start: 1, size: 0 }], []],
  ["behind the end", [[3, 4], 10, { start: 7, size: 5 }], []],
])("a page covers %s", (_, args, parts) => {
  expect(dividePage(...args).map(({ index, start, size }) => [index, start, size])).toEqual(parts);
});
