/*
 * Checks that texts, style settings and annotations survive a trip through JSON, and that markers,
 * fields and dates turn into the expected strings. One record, `props`, feeds both the text test
 * and the annotation test, and each builds its own objects from it. Equality in the code under
 * test rests largely on comparing JSON, so the round trips and the `equals` checks support each
 * other.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { formatDateTime, formatFieldValue } from "./formatFieldValue.ts";
import { getMarkerText, type ListMarker, ListMarkerEnumerator } from "./ListMarker.ts";
import { Run } from "./Run.ts";
import { TextAnnotation } from "./TextAnnotation.ts";
import { TextBlock, type TextBlockProps, traverseTextBlockComponent } from "./TextBlock.ts";
import { TextStyleSettings } from "./TextStyleSettings.ts";

/**
 * Written just as `toJSON` writes it, since the round trip compares against this record. A `width`
 * of 0 or an empty `styleOverrides` on the block would be dropped on the way out and fail the
 * comparison.
 */
const props: TextBlockProps = {
  styleOverrides: { textHeight: 0.25 },
  width: 12,
  children: [
    {
      children: [
        { type: "text", content: "Beam", baselineShift: "none" },
        {
          type: "list",
          styleOverrides: { listMarker: { enumerator: "•" } },
          children: [{ children: [{ type: "text", content: "IPE", baselineShift: "none" }] }, { children: [] }],
        },
        { type: "tab" },
        { type: "fraction", numerator: "1", denominator: "2" },
      ],
    },
    {
      children: [
        { type: "linebreak", styleOverrides: { isBold: true } },
        {
          type: "field",
          propertyHost: { elementId: "0x1c", schemaName: "Bld", className: "Beam" },
          propertyPath: { propertyName: "Length" },
          cachedContent: "3 m",
        },
      ],
    },
  ],
};

test("a text comes back from its record, and reads as plain text", () => {
  const block = TextBlock.create(props);
  expect(JSON.parse(JSON.stringify(block))).toEqual(props);
  // The two spaces before "3 m" are the paragraph break and the line break. The empty list item
  // still shows its marker.
  expect(block.stringify()).toBe("Beam • IPE • \t1/2  3 m");
  // 2.9 tabs-as-spaces count as 2: the three spaces after the second bullet are one from the
  // marker and two from the tab.
  expect(block.stringify({ lineBreak: "\n", paragraphBreak: "\n", tabsAsSpaces: 2.9, fractionSeparator: "⁄" })).toBe(
    "Beam\n• IPE\n•   1⁄2\n\n3 m",
  );
  // Depth first, parents before children. The block itself isn't visited, and the empty list item
  // still counts as a paragraph.
  expect(Array.from(traverseTextBlockComponent(block), ({ child }) => child.type).join()).toBe(
    "paragraph,text,list,paragraph,text,paragraph,tab,fraction,paragraph,linebreak,field",
  );
  const copy = block.clone();
  expect(copy.equals(block)).toBe(true);
  // Clearing reaches the list's marker and the bold line break too, so no override is left
  // anywhere in the copy's JSON.
  copy.clearStyleOverrides();
  expect(copy.equals(block)).toBe(false);
  expect(JSON.stringify(copy)).not.toContain("styleOverrides");
  expect(() => Run.fromJSON({ type: "sound" } as never)).toThrow('Unknown kind of run "sound"');
});

// Letters have no zero: 28 is 26 + 2, so "ab", and 26 * 27 = 26 * 26 + 26 is the last pair, "ZZ".
// Case also applies to an enumerator given as plain text.
test.each<[ListMarker, number, string]>([
  [{ terminator: "period" }, 3, "3."],
  [{ enumerator: ListMarkerEnumerator.RomanNumeral }, 1994, "MCMXCIV"],
  [{ enumerator: ListMarkerEnumerator.RomanNumeral, case: "lower", terminator: "parenthesis" }, 4, "iv)"],
  [{ enumerator: ListMarkerEnumerator.Letter, case: "lower" }, 28, "ab"],
  [{ enumerator: ListMarkerEnumerator.Letter }, 26 * 27, "ZZ"],
  [{ enumerator: "x", case: "upper" }, 7, "X"],
])("marker %o of item %i", (marker, number, expected) => expect(getMarkerText(marker, number)).toBe(expected));

describe("TextStyleSettings", () => {
  test("overrides replace what they name, and nothing else", () => {
    const base = TextStyleSettings.fromJSON({ frame: { shape: "circle", borderWeight: 3 }, margins: { left: 1 } });
    // Only `shape` is named, so `borderWeight` must stay 3 from the base, not fall back to the
    // default 1.
    const settings = base.clone({ frame: { shape: "none" }, isBold: true });
    expect(settings).toMatchObject({
      isBold: true,
      frame: { shape: "none", borderWeight: 3 },
      margins: { left: 1, top: 0 },
    });
    expect(TextStyleSettings.fromJSON(JSON.parse(JSON.stringify(settings))).equals(settings)).toBe(true);
    // Nested records are frozen as well, and `Object.assign` throws on a frozen target.
    expect(() => Object.assign(settings.frame, { shape: "line" })).toThrow("read only");
    expect(settings.leaderEquals(TextStyleSettings.defaults.leader)).toBe(true);
    expect(settings.leaderEquals(base.clone({ leader: { targetPointOffsetFactor: 2 } }).leader)).toBe(false);
  });

  test("useless settings are named", () => {
    // Bad values are accepted on creation and only reported on request. A name of blanks counts as
    // missing, and 0 is already too small for a height.
    const bad = TextStyleSettings.fromJSON({ font: { name: "  ", type: 1 }, textHeight: 0, stackedFractionScale: -1 });
    expect(bad.getValidationErrors()).toHaveLength(3);
  });
});

test("an annotation stands by its anchor", () => {
  // A zero offset, no rotation and a top left anchor are left out; the text block is always
  // written.
  expect(TextAnnotation.create().toJSON()).toEqual({ textBlock: { children: [] } });
  const annotation = TextAnnotation.fromJSON({
    textBlock: props,
    offset: [10, 20, 0],
    orientation: { yaw: 90 },
    anchor: { vertical: "middle", horizontal: "right" },
    leaders: [{ startPoint: [1, 2, 3], attachment: { mode: "Nearest" }, intermediatePoints: [[4, 5, 6]] }],
  });
  const box = new Range3d(0, 0, 0, 10, 4, 0);
  expect(annotation.computeAnchorPoint(box).toArray()).toEqual([10, 2, 0]);
  // Yaw 90 and scale 50 take the anchor (10, 2) to (-100, 500), so the origin becomes (110, -480)
  // and the anchor lands on the offset (10, 20). One unit along the text's x then becomes 50 along
  // y.
  const transform = annotation.computeTransform(box, 50);
  expect(transform.multiplyXYZ(10, 2, 0).isAlmostEqual(Point3d.create(10, 20, 0))).toBe(true);
  expect(transform.multiplyXYZ(11, 2, 0).isAlmostEqual(Point3d.create(10, 70, 0))).toBe(true);
  const copy = TextAnnotation.fromJSON(JSON.parse(JSON.stringify(annotation)));
  expect(copy.equals(annotation)).toBe(true);
  // 450 degrees is a full turn plus 90, which counts as the same orientation.
  copy.orientation = YawPitchRollAngles.createDegrees(450, 0, 0);
  expect(copy.equals(annotation)).toBe(true);
  copy.leaders = [];
  expect(copy.equals(annotation)).toBe(false);
});

// The prefix is added after the change of case, so "Material: " keeps its own. A value without a
// text stays `undefined` even with a prefix. The fixed time zone keeps the date the same on every
// machine.
test.each([
  ["steel", { case: "upper", prefix: "Material: " }, "Material: STEEL"],
  [2.5, { suffix: " m" }, "2.50 m"],
  [true, { boolean: { trueString: "yes" } }, "yes"],
  [{ x: 1, y: 2, z: 3 }, undefined, "(1.00, 2.00, 3.00)"],
  [
    new Date(Date.UTC(2026, 0, 31)),
    { dateTime: { locale: "de-DE", formatOptions: { dateStyle: "short", timeZone: "UTC" } } },
    "31.01.26",
  ],
  [undefined, { prefix: "no " }, undefined],
  [new Date(Number.NaN), undefined, undefined],
] as const)("a field shows %o", (value, options, expected) => {
  expect(formatFieldValue({ value, options, formatMagnitude: (number) => number.toFixed(2) })).toBe(expected);
});

test("dates aren't shown in a language that wasn't asked for", () => {
  const date = new Date();
  // `formatOptions` must be present, even if empty: without it the date's own `toString` is
  // returned before the locale is looked at.
  expect(formatDateTime(date, { formatOptions: {}, locale: "xx" })).toBeUndefined();
  // The supported locale comes back in its canonical spelling, "en-US", which doesn't match
  // "en-us".
  expect(formatDateTime(date, { formatOptions: {}, locale: "en-us" })).toBeUndefined();
});
