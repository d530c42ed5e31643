/*
 * Checks the text helpers of this directory in a real browser. Two tables send rendered marks and
 * found links through one body each, and a last test covers clock times at an offset.
 */
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { adjustDateToTimezone, toTimeString } from "./dateTexts.ts";
import { HighlightedText, type HighlightedTextProps } from "./HighlightedText.tsx";
import { matchLinks } from "./matchLinks.ts";

// Brackets stand for a mark and a star for the active match. Touching matches share one mark, as
// in [aaaa], until one of them is active. İ grows to two code units in lower case, so an index
// taken from lowered text would miss the b.
test.each<[marked: string, HighlightedTextProps]>([
  ["A[bc]a[bc]", { text: "Abcabc", searchText: "BC" }],
  ["A[bc]a[*bc]", { text: "Abcabc", searchText: "bc", activeMatchIndex: 1 }],
  ["[aaaa]", { text: "aaaa", searchText: "aa" }],
  ["[*aa][aa]", { text: "aaaa", searchText: "aa", activeMatchIndex: 0 }],
  ["abc", { text: "abc", searchText: "ABC", caseSensitive: true }],
  ["abc", { text: "abc", searchText: "" }],
  ["Caf[e\u0301]", { text: "Cafe\u0301", searchText: "\u00c9" }],
  ["İ[b]", { text: "İb", searchText: "B" }],
])("what is found is marked: %s", async (marked, props) => {
  const { container } = await render(<HighlightedText {...props} />);
  const pieces = Array.from(container.children, ({ tagName, className, textContent }) =>
    tagName === "MARK" ? `[${className && "*"}${textContent}]` : textContent,
  );
  expect(pieces.join("")).toBe(marked);
});

test.each([
  ["qd://files.example.com:plans/north/", "qd:", "qd://files.example.com:plans/north/"],
  ["qd:files.example.com:plans/", undefined, undefined],
  ["qd:x //files.example.com:plans/", undefined, undefined],
  ["www.example.com/a?b=c", "http:", "http://www.example.com/a?b=c"],
  ["https://example.com", "https:", "https://example.com"],
  ["javascript:alert(1)", undefined, undefined],
])("links are found: %s", (text, schema, url) => {
  // Only a link that spans the whole text counts; one found in a part of it leaves `link`
  // undefined.
  const [link] = matchLinks(text).filter(({ index, lastIndex }) => index === 0 && lastIndex === text.length);
  expect({ schema: link?.schema, url: link?.url }).toEqual({ schema, url });
});

test("times are written as a clock shows them at an offset", () => {
  const date = new Date("2026-07-01T22:30:00Z");
  const format = { locales: "en-GB", options: { timeStyle: "short" } } as const;
  expect(toTimeString(date, 0, format)).toBe("22:30");
  // 330 minutes carry 22:30 UTC past midnight to 04:00, so the day below is 2, read in local time.
  expect(toTimeString(date, 330, format)).toBe("04:00");
  expect(adjustDateToTimezone(date, 330).getDate()).toBe(2);
});
