/*
 * Turns a laid-out text into element geometry: the frame first, then a block of text entries, then
 * the leaders. One transform, computed from the layout's range and the annotation's placement,
 * carries all three from text coordinates into those of the element. The steps are chained, so a
 * step that returns `false` keeps the later ones from running. While the runs are walked, a small
 * context collects the entries and remembers the current colour, so that colour entries appear
 * only where the colour changes.
 */
import type { ElementGeometryBuilder } from "#common/stream/ElementGeometryBuilder.ts";
import type { TextBlockGeometryPropsEntry } from "#common/stream/GeometryStreamBuilder.ts";
import { TextString } from "#common/stream/TextString.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { BackgroundFill, FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
import type { FieldRun } from "#common/text/FieldRun.ts";
import type { FractionRun, TextRun } from "#common/text/Run.ts";
import { TextAnnotation, type TextAnnotationProps } from "#common/text/TextAnnotation.ts";
import type { TextStyleColor, TextStyleSettings } from "#common/text/TextStyleSettings.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { appendLeadersToBuilder } from "./appendLeaders.ts";
import { computeFrame, computeIntervalPoints } from "./computeFrame.ts";
import { fractionOffsets, type RunLayout, shiftOf, type TextBlockLayout } from "./TextBlockLayout.ts";
import type { TextStyleResolver } from "./TextStyleResolver.ts";

export interface AppendTextAnnotationGeometryArgs {
  readonly layout: TextBlockLayout;
  readonly textStyleResolver: TextStyleResolver;
  /** How much larger the text is than on paper. */
  readonly scaleFactor: number;
  readonly annotationProps: TextAnnotationProps;
  readonly builder: ElementGeometryBuilder;
  readonly categoryId: Id64String;
}

/** Adds a text that has been laid out, with its frame behind it and its leaders. */
export function appendTextAnnotationGeometry(args: AppendTextAnnotationGeometryArgs): boolean {
  const { layout, textStyleResolver, scaleFactor, annotationProps, builder, categoryId } = args;
  const { range } = layout;
  // An empty layout is a success that leaves the builder untouched.
  if (range.isNull) return true;
  const annotation = TextAnnotation.fromJSON(annotationProps);
  const settings = textStyleResolver.blockSettings;
  const box = new Range3d(range.low.x, range.low.y, 0, range.high.x, range.high.y, 0);
  const transform = annotation.computeTransform(box, scaleFactor);
  // The leaders take sizes in element units, while the text strings below start at their unscaled
  // height and get their scale from `transform`.
  const textHeight = settings.textHeight * scaleFactor;
  const params = new GeometryParams(categoryId);
  // In drawings, a filled frame hides lines and areas of its own priority.
  if (findFill(settings) !== undefined) params.elmPriority = 1;
  return (
    appendFrame(builder, settings, range, transform, params) &&
    builder.appendTextBlock({ entries: createEntries(layout, transform) }, params) &&
    appendLeadersToBuilder(builder, annotation.leaders ?? [], {
      settings,
      range,
      transform,
      textHeight,
      category: categoryId,
    })
  );
}

/** The colour that fills a frame; `undefined` for one that leaves in sight what is behind it. */
function findFill({ frame: { shape, fillColor } }: TextStyleSettings) {
  // The background colour counts as a fill. A "line" encloses no area, so its fill colour is
  // ignored.
  return fillColor === "none" || shape === "line" || shape === "none" ? undefined : fillColor;
}

function appendFrame(
  builder: ElementGeometryBuilder,
  settings: TextStyleSettings,
  range: Range2d,
  transform: Transform,
  textParams: GeometryParams,
): boolean {
  const { shape, borderColor, borderWeight } = settings.frame;
  if (shape === "none") return true;
  const params = textParams.clone();
  params.weight = borderWeight;
  if (borderColor !== "subcategory") params.lineColor = ColorDef.fromJSON(borderColor);
  // The clone matters for a square, which extends the range it is given: the leaders later use the
  // same range of the layout.
  const curves = computeFrame({ frame: shape, range: range.clone(), transform });
  const fillColor = findFill(settings);
  if (fillColor !== undefined) {
    // A separate clone keeps the blanking fill out of the params for the border, which are applied
    // afterwards.
    const fill = params.clone();
    fill.fillDisplay = FillDisplay.Blanking;
    // The background is requested by a flag rather than a colour. For "subcategory" neither is
    // set.
    if (fillColor === "background") fill.backgroundFill = BackgroundFill.Solid;
    else if (fillColor !== "subcategory") fill.fillColor = ColorDef.fromJSON(fillColor);
    if (!builder.appendGeometryParamsChange(fill) || !builder.appendGeometryQuery(curves)) return false;
  }
  // In space, a closed loop is an area without a border, which would hide the text.
  return builder.appendGeometryParamsChange(params) && builder.appendGeometryQuery(Path.create(...curves.children));
}

/** The pieces of a text while they are collected. */
interface GeometryContext {
  readonly entries: TextBlockGeometryPropsEntry[];
  /**
   * The colour of the latest colour entry. It must change together with `entries`, or a run would
   * be drawn in the colour of an earlier one.
   */
  color: TextStyleColor;
}

function createEntries(layout: TextBlockLayout, transform: Transform): TextBlockGeometryPropsEntry[] {
  // The first entry and `color` start out equal, so leading runs in the subcategory's colour add
  // no colour entry. Runs coloured "subcategory", red and red give: colour, text, colour, text,
  // text.
  const context: GeometryContext = { entries: [{ color: "subcategory" }], color: "subcategory" };
  for (const { runs, offsetFromDocument } of layout.lines)
    for (const run of runs) {
      // The offset of the line plus that of the run within it: a line at 5 and a run at 2 put the
      // run at 7.
      const x = offsetFromDocument.x + run.offsetFromLine;
      const toLine = Transform.createTranslationXYZ(x, offsetFromDocument.y, 0);
      // The translation applies first, in text coordinates, and then the placement. In the
      // opposite order the offsets would be neither scaled nor rotated with the text.
      const toElement = transform.multiplyTransformTransform(toLine);
      // Runs of other types add no entry.
      if (run.source.type === "text") processTextRun(run, run.source, toElement, context);
      else if (run.source.type === "field") processFieldRun(run, run.source, toElement, context);
      else if (run.source.type === "fraction") processFractionRun(run, run.source, toElement, context);
    }
  return context.entries;
}

function processTextRun(run: RunLayout, source: TextRun, transform: Transform, context: GeometryContext): void {
  // A layout run may cover only part of its source. For "hello world", an offset of 6 and a count
  // of 5 give "world".
  const text = source.content.slice(run.charOffset, run.charOffset + run.numChars);
  // Returning here also avoids a colour entry with no text after it.
  if (text === "") return;
  const textString = createTextString(text, run);
  const { scale, offset } = shiftOf(source, run.style);
  // The shift and the scale are applied before `appendTextString` transforms the string, so both
  // are in the units of the text.
  textString.origin.y += offset;
  textString.height *= scale;
  appendTextString(textString, run, transform, context);
}

function processFieldRun(run: RunLayout, source: FieldRun, transform: Transform, context: GeometryContext): void {
  // Uses the content stored with the field; nothing is evaluated here. Unlike a text run, a field
  // gets no shift from `shiftOf`.
  const text = source.cachedContent.slice(run.charOffset, run.charOffset + run.numChars);
  if (text !== "") appendTextString(createTextString(text, run), run, transform, context);
}

/** Both texts are centred, with a line between them. */
function processFractionRun(run: RunLayout, source: FractionRun, transform: Transform, context: GeometryContext): void {
  const { line, numerator, denominator } = fractionOffsets(run.style);
  // A null range has no usable `high`, so the width becomes 0 and the separator shrinks to a
  // point.
  const width = run.range.isNull ? 0 : run.range.high.x;
  const [numeratorWidth, denominatorWidth] = run.fractionWidths ?? [0, 0];
  for (const [text, textWidth, y] of [
    [source.numerator, numeratorWidth, numerator],
    [source.denominator, denominatorWidth, denominator],
  ] as const) {
    // An empty part is skipped, but the separator is still added.
    if (text === "") continue;
    // Half of the room left over goes before the text: in a fraction 10 wide, a numerator 6 wide
    // starts at x = 2.
    const textString = createTextString(text, run, [(width - textWidth) / 2, y, 0]);
    textString.height *= run.style.stackedFractionScale;
    appendTextString(textString, run, transform, context);
  }
  const separator = LineSegment3d.createXYZXYZ(0, line, 0, width, line, 0);
  // The segment is built in the coordinates of the run, so it needs the same transform that
  // `appendTextString` applies to the texts.
  separator.tryTransformInPlace(transform);
  context.entries.push({ separator: separator.toJSON() });
}

function createTextString(text: string, { style, fontId }: RunLayout, origin?: XYZProps): TextString {
  // Without an `origin` the key is left out altogether, and `TextString` uses its own default.
  // Height is unscaled here; callers adjust it before the transform.
  return new TextString({
    text,
    font: fontId,
    height: style.textHeight,
    widthFactor: style.widthFactor,
    bold: style.isBold,
    italic: style.isItalic,
    underline: style.isUnderlined,
    ...(origin && { origin }),
  });
}

function appendTextString(
  textString: TextString,
  { style }: RunLayout,
  transform: Transform,
  context: GeometryContext,
): void {
  // Changes the string in place, so callers hand over one made for this call and finish its height
  // and origin beforehand.
  textString.transformInPlace(transform);
  // The colour entry has to come before the text it applies to, and it is left out while the
  // colour stays the same.
  if (style.color !== context.color) {
    context.color = style.color;
    context.entries.push({ color: style.color });
  }
  context.entries.push({ text: textString.toJSON() });
}

/** Shows the points of a frame at which leaders end, for those who look into how frames are made. */
export function debugSnapPoints(
  builder: ElementGeometryBuilder,
  { frame }: TextStyleSettings,
  range: Range2d,
  transform: Transform,
): boolean {
  // `false` here means that there is no frame to show, and nothing has been added.
  if (frame.shape === "none") return false;
  // With the default steps, each straight side gives its two ends and its middle, so a rectangle
  // yields 12 points, its corners twice.
  const points = computeIntervalPoints({ frame: frame.shape, range, transform });
  const params = new GeometryParams("0");
  params.lineColor = ColorDef.black;
  // Five times the border's weight, so that the points stand out from the frame they lie on.
  params.weight = 5 * frame.borderWeight;
  params.fillDisplay = FillDisplay.Always;
  return builder.appendGeometryParamsChange(params) && builder.appendGeometryQuery(PointString3d.create(points));
}
