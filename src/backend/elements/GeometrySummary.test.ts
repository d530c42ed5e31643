/*
 * Runs the generator over four ids of a sample database, once for each of the three verbosities,
 * and matches pieces of the text it returns.
 */
import { expect, test } from "vitest";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { GeometrySummaryVerbosity } from "#common/element/GeometrySummaryProps.ts";
import { generateGeometrySummaries } from "./GeometrySummary.ts";

test("geometry is told in as many words as people want", () => {
  const db = openSample();
  const wall = findPart(db, "Roof");
  const [text] = db.queryEntityIds({ from: "FundoCore.TextAnnotation2d" });
  const { category } = db.elements.getElementProps<{ category: string } & never>(wall) as { category: string };
  // The category is an element without geometry and the last id has no element at all, so the list
  // covers both ways in which a block ends without geometry.
  const elementIds = [wall, text, category, "0x999999"];
  const summarize = (geometryVerbosity: GeometrySummaryVerbosity, includePlacement = false) =>
    generateGeometrySummaries({ elementIds, options: { geometryVerbosity, includePlacement } }, db);
  const basic = summarize(GeometrySummaryVerbosity.Basic);
  expect(basic).toContain(`[ ${wall} ]\n(3D) Category: ${category}\nModel: 0x`);
  // A dot doesn't match a line break, hence `(.|\n)*` to get across the lines between the category
  // and the text.
  expect(basic).toMatch(/linearSweep\n\[ .* \]\n\(2D\) Category: (.|\n)*textString/);
  expect(basic).toContain("Not a geometric element or geometry part\n[ 0x999999 ]\nNotFound: Element=");
  expect(summarize(GeometrySummaryVerbosity.Detailed, true)).toMatch(
    /Range: .*\nTransform: (.|\n)*textString: \{"text"/,
  );
  expect(summarize(GeometrySummaryVerbosity.Full)).toContain('linearSweep:\n{"linearSweep":{');
});
