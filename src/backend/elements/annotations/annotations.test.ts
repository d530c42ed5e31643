import { describe, expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { AnnotationTextStyle, type AnnotationTextStyleProps } from "#backend/elements/AnnotationTextStyle.ts";
import { TextAnnotation3d, type TextAnnotation3dProps } from "#backend/elements/TextAnnotationElement.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import { TextBlock, type TextBlockProps } from "#common/text/TextBlock.ts";
import { type TextStyleSettingsProps, textAnnotationFrameShapes } from "#common/text/TextStyleSettings.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { computeFrame, computeIntervalPoints } from "./computeFrame.ts";
import { splitText } from "./splitText.ts";
import { layoutTextBlock } from "./TextBlockLayout.ts";
import { TextStyleResolver } from "./TextStyleResolver.ts";
import { registerFormatSet } from "./updateFields.ts";
import { validateAndMigrateVersionedJSON } from "./versionedJson.ts";

/** All letters are half as wide as they are high, and lines one height apart. */
const varnix = {
  fonts: { findId: () => 1 },
  elements: { tryGetElement: () => undefined },
  // Font, boldness and width factor have no influence. The two ranges differ by blanks at the end:
  // at height 1, "a " is 1 wide for the layout but 0.5 for justification. That lets a blank hang
  // over the edge of a box without pushing its word to the next line.
  computeRangesForText: ({ chars, textHeight }: { chars: string; textHeight: number }) => {
    // No letters give a null range and not one of zero size, which the layout counts as a length
    // of 0. A lone blank therefore has a null range for justification.
    const rangeOf = (text: string) =>
      text === "" ? new Range2d() : new Range2d(0, 0, (text.length * textHeight) / 2, textHeight);
    return { layout: rangeOf(chars), justification: rangeOf(chars.trimEnd()) };
  },
} as never;

/**
 * The database above finds no style elements, so the default settings are the base. `style` goes
 * on top as overrides of the block, and replaces overrides given in `props`.
 */
function layOut(props: TextBlockProps, style: TextStyleSettingsProps = {}) {
  const textBlock = TextBlock.create({ ...props, styleOverrides: style });
  return layoutTextBlock({
    varnix,
    textBlock,
    textStyleResolver: new TextStyleResolver({ varnix, textBlock, textStyleId: "" }),
  });
}

/**
 * Without `as const` the type would widen to a plain string and no longer pick out the kind of
 * run.
 */
const text = (content: string) => ({ type: "text", content }) as const;

/** The text and the place of each line. */
const linesOf = ({ lines }: ReturnType<typeof layOut>) =>
  lines.map(({ runs, offsetFromDocument: { x, y } }) => [
    runs
      .map(({ source, charOffset, numChars }) => source.stringify().slice(charOffset, charOffset + numChars))
      .join("|"),
    x,
    y,
  ]);

// Expected places are x and y of the start of a base line. The block's origin is its upper left
// corner, so y is negative: with letters 1 high, the first line is at -1 and the second at -2.
describe("lines", () => {
  // Letters are 0.5 wide. In the case of several styles, "1250 " uses 2.5 of 3.2; "m" would fit
  // into the 0.7 left, but "m2" takes 1, so both move down. Two paragraphs are at -1 and -2.5,
  // because half a height of spacing comes between them. Eight letters take 4 of 10, which leaves
  // 6 to shift by on the right and 3 in the middle. Items of a list begin at x 0, since their line
  // starts with the marker.
  test.each<[string, TextBlockProps, TextStyleSettingsProps, unknown[]]>([
    [
      "end where the block does",
      { width: 4, children: [{ children: [text("one two three"), text("!")] }] },
      {},
      [
        ["one two ", 0, -1],
        ["three|!", 0, -2],
      ],
    ],
    [
      "may be too narrow for a word",
      { width: 1, children: [{ children: [text("a bridge b")] }] },
      {},
      [
        ["a ", 0, -1],
        ["bridge ", 0, -2],
        ["b", 0, -3],
      ],
    ],
    [
      "end where people say",
      { children: [{ children: [text("a"), { type: "linebreak" }, { type: "linebreak" }, text("b")] }] },
      {},
      [
        ["a", 0, -1],
        ["", 0, -2],
        ["b", 0, -3],
      ],
    ],
    [
      "may be blank, but there is none after the last break",
      {
        children: [
          { children: [{ type: "linebreak" }, text("a")] },
          { children: [] },
          { children: [text("b"), { type: "linebreak" }] },
        ],
      },
      { paragraphSpacingFactor: 0 },
      [
        ["", 0, -1],
        ["a", 0, -2],
        ["", 0, -3],
        ["b", 0, -4],
      ],
    ],
    [
      "don't end within a word of several styles",
      { width: 3.2, children: [{ children: [text("1250 m"), text("2"), text(" net")] }] },
      {},
      [
        ["1250 ", 0, -1],
        ["m|2| net", 0, -2],
      ],
    ],
    [
      "stand apart where a paragraph ends",
      { children: [{ children: [text("a")] }, { children: [text("b")] }] },
      {},
      [
        ["a", 0, -1],
        ["b", 0, -2.5],
      ],
    ],
    [
      "stand right",
      { width: 10, children: [{ children: [text("12345678")] }] },
      { justification: "right" },
      [["12345678", 6, -1]],
    ],
    [
      "stand in the middle",
      { width: 10, children: [{ children: [text("12345678")] }] },
      { justification: "center" },
      [["12345678", 3, -1]],
    ],
    [
      "of a list are indented",
      {
        children: [
          { children: [text("x"), { type: "list", children: [{ children: [text("a")] }, { children: [text("b")] }] }] },
        ],
      },
      {},
      [
        ["x", 0, -1],
        ["1.|a", 0, -2],
        ["2.|b", 0, -3],
      ],
    ],
  ])("%s", (_, block, style, expected) => expect(linesOf(layOut(block, style))).toEqual(expected));

  test("that stick out to the left take the text's range along", () => {
    const layout = layOut(
      { children: [{ children: [text("12345678"), { type: "linebreak" }, text("123456789012")] }] },
      { justification: "right" },
    );
    // Without a width, the free space is 0 less the length of the line: -4 for eight letters and
    // -6 for twelve. Both lines thus end at x 0.
    expect(layout.lines.map(({ offsetFromDocument: { x } }) => x)).toEqual([-4, -6]);
    // The range went from 0 to 6 before justification and moves by the leftmost offset, -6. If it
    // stayed behind, a frame would be drawn beside the text.
    expect([layout.textRange.low.x, layout.textRange.high.x]).toEqual([-6, 0]);
  });

  test("have margins around them, of which negative ones are none", () => {
    const layout = layOut(
      { children: [{ children: [text("a")] }] },
      { textHeight: 2, margins: { left: 1, right: 2, top: -1, bottom: 0.5 } },
    );
    // One letter of height 2 is 1 wide, and hangs down from the origin.
    expect(layout.textRange).toEqual(new Range2d(0, -2, 1, 0));
    // Margins are multiples of the text height 2: left 1 gives 2, right 2 gives 4 and bottom 0.5
    // gives 1. The top would give -2 but counts as 0.
    expect(layout.range).toEqual(new Range2d(-2, -3, 5, 0));
    // A block without text has no place that margins could go around, so its range stays null.
    expect(layOut({}, { margins: { left: 1 } }).range.isNull).toBe(true);
  });

  // Blanks stay with the word before them and a decimal comma doesn't divide a number. Indexes
  // count from the start of the whole text, which the layout uses to find the run that a segment
  // came from.
  test("only end where the rules of writing allow it", () => {
    expect(splitText("")).toEqual([]);
    expect(splitText("Länge 3,5 m").map(({ segment, index }) => [segment, index])).toEqual([
      ["Länge ", 0],
      ["3,5 ", 6],
      ["m", 10],
    ]);
  });
});

describe("frames", () => {
  // These two shapes don't enclose the text. The rest come from the list itself, so a shape added
  // there is tested without a change here.
  const closed = textAnnotationFrameShapes.filter((shape) => shape !== "none" && shape !== "line");
  test.each(
    closed.flatMap(
      (shape) =>
        [
          [shape, 4, 2],
          [shape, 1, 9],
        ] as const,
    ),
  )("%s encloses a text of %i by %i", (frame, width, height) => {
    // Lies away from the zero point, so a frame that ignored where the range is would miss the
    // corners.
    const range = new Range2d(10, 20, 10 + width, 20 + height);
    const corners = [range.low, range.high, { x: range.low.x, y: range.high.y }, { x: range.high.x, y: range.low.y }];
    const loop = computeFrame({ frame, range, transform: Transform.createIdentity() });
    expect(loop).toBeInstanceOf(Loop);
    const points = loop.getPackedStrokes()?.getPoint3dArray() ?? [];
    // Seen from each corner, all sides of the convex frame go around counterclockwise, or all clockwise.
    for (const { x, y } of corners) {
      // The cross product of the directions from the corner to both ends of a side; its sign tells
      // on which side the corner lies. `slice(1)` shifts the list by one, so `points[i]` is the
      // start of the side that ends in `to`.
      const turns = points.slice(1).map((to, i) => (points[i].x - x) * (to.y - y) - (to.x - x) * (points[i].y - y));
      const largest = Math.max(...turns.map(Math.abs));
      // Sides that run through a corner give about 0, and curves drawn as short straight strokes
      // may cut in slightly, so 2% of the largest value is tolerated. A frame without points
      // fails, as the largest value is then minus infinity and neither comparison holds.
      expect(Math.min(...turns) > -0.02 * largest || Math.max(...turns) < 0.02 * largest).toBe(true);
    }
  });

  test("have points for leaders on all sides", () => {
    const args = { range: new Range2d(0, 0, 4, 2), transform: Transform.createIdentity() };
    expect(computeIntervalPoints({ ...args, frame: "diamond" })).toHaveLength(12);
    expect(computeIntervalPoints({ ...args, frame: "line", lineIntervalFactor: 0.3 }).map(({ x }) => x / 4)).toEqual(
      [0, 0.3, 0.6, 0.9].map((fraction) => expect.closeTo(fraction, 9)),
    );
    computeFrame({ ...args, frame: "square" });
    // Spreading `args` copies the reference to the range and not the range, and a square frame
    // enlarges it in place from 4 by 2 to 4 by 4. Callers who still need the text's own range must
    // clone it first. This check stands last because it changes the range that the others use.
    expect(args.range.yLength()).toBe(4);
  });
});

test("texts of newer programs are refused", () => {
  // Version 1.2.0 is the newest one understood here. The last argument stands for the migration of
  // older data.
  const read = (value: unknown) =>
    validateAndMigrateVersionedJSON(JSON.stringify(value), "1.2.0", () => ({ isOld: true }));
  // Text that isn't JSON gives undefined, whereas JSON with a bad version or bad data throws.
  expect(validateAndMigrateVersionedJSON("{", "1.0.0", () => ({}))).toBeUndefined();
  // A version needs three parts, so "1.0" is refused.
  expect(() => read({ version: "1.0", data: {} })).toThrow("JSON version is missing or invalid.");
  expect(() => read({ version: "1.0.0", data: null })).toThrow("JSON data is missing or invalid.");
  expect(() => read({ version: "1.3.0", data: {} })).toThrow("newer than supported version 1.2.0");
  // The migrated data replaces the old, and the version is raised to the supported one.
  expect(read({ version: "1.1.0", data: {} })).toEqual({ version: "1.2.0", data: { isOld: true } });
});

test("an annotation has the geometry of its text, and its fields follow what they show", () => {
  const db = openSample();
  const host = findPart(db, "Hot main 1");
  const { model, category } = db.elements.getElementProps<GeometricElement3dProps>(host);
  const field = {
    type: "field",
    propertyHost: { elementId: host, schemaName: "SampleBuilding", className: "Pipe" },
    propertyPath: { propertyName: "UserLabel" },
    formatOptions: { case: "upper" },
  } as const;
  const id = withEditTxn(db, (txn) => {
    const definitionModelId = db.elements.getElementProps(category).model;
    const settings = { textHeight: 0.5, frame: { shape: "rectangle" } } as const;
    const style = AnnotationTextStyle.create(db, { definitionModelId, name: "Labels", settings }).insert(txn);
    // The error is caught by the expectation, so the transaction goes on and the annotation below
    // is still inserted.
    expect(() =>
      AnnotationTextStyle.create(db, { definitionModelId, name: "Bad", settings: { textHeight: 0 } }).insert(txn),
    ).toThrow("Invalid AnnotationTextStyle settings: textHeight must be greater than 0");
    const annotation = TextAnnotation3d.create(db, {
      textAnnotationProps: {
        textBlock: { children: [{ children: [text("Pipe "), field] }] },
        leaders: [{ startPoint: [0, -5, 0], attachment: { mode: "Nearest" } }],
      },
      defaultTextStyleId: style,
      placement: { origin: [0, 0, 9], angles: {} },
      model,
      category,
    });
    return annotation.insert(txn);
  });
  // Fetches the element anew at each call, so it shows what the database holds and not the state
  // of an object in memory.
  const read = () => {
    const props = db.elements.getElementProps<TextAnnotation3dProps>({ id, wantGeometry: true });
    const pieces = [...iterateElementGeometry(props.elementGeometryBuilderParams?.entryArray ?? [], category)];
    const texts = pieces.flatMap(({ primitive }) => (primitive.type === "textString" ? [primitive.textString] : []));
    return { props, texts, pieces };
  };
  // The field shows the label of its host in capitals, as its format options ask. Being a run of
  // its own, it makes a separate text.
  expect(read().texts).toMatchObject([{ text: "Pipe ", height: 0.5 }, { text: "HOT MAIN 1" }]);
  // The frame, the two texts, the leader and its arrow.
  expect(read().pieces).toHaveLength(5);
  // The box is relative to the annotation's origin. Its top is the top of the text at 0; the text
  // is just 0.5 high, so it is the leader's start that takes the box down to -5.
  const { bbox } = read().props.placement ?? {};
  expect(bbox).toMatchObject({ low: { y: expect.closeTo(-5, 6) }, high: { y: expect.closeTo(0, 6) } });

  withEditTxn(db, (txn) => {
    const style = db.elements.getElement(read().props.defaultTextStyle?.id ?? "", AnnotationTextStyle);
    style.settings = style.settings.clone({ textHeight: 2 });
    style.update(txn);
  });
  // The annotation itself wasn't touched: an update of its style is enough to renew its geometry.
  expect(read().texts[0].height).toBe(2);
  withEditTxn(db, (txn) => {
    const plain = AnnotationTextStyle.create(db, {
      definitionModelId: db.elements.getElementProps(category).model,
      name: "Plain",
      settings: { textHeight: 3 },
    }).insert(txn);
    txn.updateElement<Partial<AnnotationTextStyleProps>>({ id: plain, settings: null });
    // Null removes the stored settings, so the style falls back to the default height 1 and
    // doesn't keep 3.
    expect(db.elements.getElement(plain, AnnotationTextStyle).settings.textHeight).toBe(1);
  });

  // A second field of the same element.
  withEditTxn(db, (txn) => {
    const annotation = db.elements.getElement(id, TextAnnotation3d);
    annotation.updateTextBlocks([
      {
        textBlock: TextBlock.create({ children: [{ children: [text("Pipe "), field, text("/"), field] }] }),
        id: undefined,
      },
    ]);
    annotation.update(txn);
  });
  expect(read().texts.map((piece) => piece.text)).toEqual(["Pipe ", "HOT MAIN 1", "/", "HOT MAIN 1"]);

  withEditTxn(db, (txn) => txn.updateElement({ id: host, userLabel: "Cold" }));
  // Looks at the last text, the second field, to show that a change of the host reaches more than
  // the first field that refers to it.
  expect(read().texts.at(-1)?.text).toBe("COLD");
  withEditTxn(db, (txn) => txn.deleteElement(db.elements.queryChildren(host)));
  withEditTxn(db, (txn) => txn.deleteElement(host));
  // Without its host a field shows this placeholder, while the annotation stays.
  expect(read().texts.at(-1)?.text).toBe("####");

  const annotation = db.elements.getElement(id, TextAnnotation3d);
  withEditTxn(db, (txn) => {
    annotation.defaultTextStyle = undefined;
    annotation.update(txn);
  });
  // Without a default style the text has the default height 1 and no longer the 2 of the style.
  expect(read().texts[0].height).toBe(1);
  withEditTxn(db, (txn) => {
    annotation.setAnnotation(undefined);
    annotation.update(txn);
  });
  // The element still exists and can be read, but has nothing to draw.
  expect(read().pieces).toEqual([]);
});

test("fields show quantities in the units and with the separators that people have chosen", async () => {
  const db = openSample();
  // Registered before the shared state is changed, so that it is also cleared when an expectation
  // fails, and later tests don't inherit these formats.
  onTestFinished(() => {
    hostState.formatSet = undefined;
    hostState.formatSets.clear();
  });
  // One decimal place in metres, without a unit label, so its output can be told from that of the
  // default format.
  const metres = { type: "Decimal", precision: 1, composite: { units: [{ name: "Units.M" }] } };
  registerFormatSet("site", { unitSystem: "metric", formats: { "SampleBuilding.Extent": metres } });
  const host = findPart(db, "Wall 2.2");
  const { model, category } = db.elements.getElementProps<GeometricElement3dProps>(host);
  const field = {
    type: "field",
    propertyHost: { elementId: host, schemaName: "SampleBuilding", className: "Wall" },
    propertyPath: { propertyName: "Length" },
  } as const;
  const id = withEditTxn(db, (txn) =>
    TextAnnotation3d.create(db, {
      textAnnotationProps: {
        textBlock: { children: [{ children: [field, text("/"), { ...field, formatOptions: { formatSet: "site" } }] }] },
      },
      placement: { origin: [0, 0, 9], angles: {} },
      model,
      category,
    }).insert(txn),
  );
  const read = () => db.elements.getElement(id, TextAnnotation3d).getTextBlocks()[0].textBlock.stringify();
  // No format set is active yet, so the first field has the default format with its unit. The
  // second names the set "site" and uses that.
  expect(read()).toBe("5.6 m/5.6");
  const formats = { "DefaultToolsUnits.LENGTH": { type: "Decimal", decimalSeparator: "," } };
  const show = (unitSystem: "metric" | "imperial", length: number) => {
    // Must come before the update, which makes the fields show the host's new length in the
    // formats then in force.
    hostState.formatSet = { unitSystem, formats };
    withEditTxn(db, (txn) => txn.updateElement({ id: host, length }));
    return read();
  };
  // The stored length is in metres: 3.25 becomes "3,25 m" by the active set, and 3.048 is exactly
  // 10 feet. The field that names "site" ignores the active set and keeps metres with a point:
  // 3.25 is rounded to 3.3, and 3.048 to 3 without a trailing zero.
  expect([show("metric", 3.25), show("imperial", 3.048)]).toEqual(["3,25 m/3.3", `10'-0"/3`]);
});
