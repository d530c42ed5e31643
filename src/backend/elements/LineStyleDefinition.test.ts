/*
 * Writes line styles and their components to a sample database and reads them back, then checks
 * that a style set on geometry params reaches the geometry stream. The first test does its writing
 * in one edit transaction; the second needs no database.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { GeometryStreamBuilder } from "#common/stream/GeometryStreamBuilder.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { PointSymbolProps } from "#common/symbology/LineStyleDefinitionProps.ts";
import { LineStyle } from "./DefinitionElement.ts";
import { LineStyleDefinition } from "./LineStyleDefinition.ts";

const { Utils, ComponentType, StyleFlags } = LineStyleDefinition;

test("line styles are made once, from components with ids of their own", () => {
  const db = openSample();
  const pipe = db.elements.getElementProps<GeometricElement3dProps>(findPart(db, "Hot main 1"));
  const { model } = db.elements.getElementProps(pipe.category);
  withEditTxn(db, (txn) => {
    const dashes = Utils.getOrCreateLinePixelsStyle(db, model, LinePixels.Code3, txn);
    // No transaction is passed this time: the style is found by its name, so nothing has to be
    // written.
    expect(Utils.getOrCreateLinePixelsStyle(db, model, LinePixels.Code3)).toBe(dashes);
    // The style keeps its definition as a JSON string in `data`, so it is parsed before the
    // comparison.
    expect(JSON.parse(String(Reflect.get(db.elements.getElementProps(dashes), "data")))).toEqual({
      ...{ compId: 3, compType: ComponentType.Internal, flags: StyleFlags.NoSnap },
    });
    // Solid has no line code, and the call throws before it writes.
    expect(() => Utils.getOrCreateLinePixelsStyle(db, model, LinePixels.Solid, txn)).toThrow("Invalid LinePixels");

    const strokes = [{ length: 1, strokeMode: 1 }, { length: 0.5 }];
    const ids = [1, 2].map(() => Utils.createStrokePatternComponent(txn, { strokes }).compId);
    expect(ids[1]).toBe(ids[0] + 1);
    // Ids are counted separately for each kind of component, so the first compound gets the same
    // number as the first stroke pattern.
    expect(
      Utils.createCompoundComponent(txn, { comps: [{ id: ids[0], type: ComponentType.StrokePattern }] }).compId,
    ).toBe(ids[0]);
    const text = db.queryFilePropertyString({ namespace: "qvf_LStyle", name: "LineCodeV1", id: ids[1] });
    expect(JSON.parse(text ?? "")).toEqual({ strokes });

    const geom = [
      {
        lineSegment: [
          [1, 2, 3],
          [4, 5, 6],
        ],
      },
    ];
    const part = { classFullName: "FundoCore:GeometryPart", model, code: { spec: "0x1", scope: "0x1" }, geom };
    const symbol: PointSymbolProps = { geomPartId: txn.insertElement(part) };
    Utils.createPointSymbolComponent(txn, symbol);
    // Looks at the record that was passed in, since the helper fills in the box there and returns
    // only the id and type.
    expect(symbol).toMatchObject({ baseX: 1, baseY: 2, baseZ: 3, sizeX: 4, sizeY: 5, sizeZ: 6 });
  });
});

test("geometry is drawn in a line style", () => {
  const params = new GeometryParams("0x17");
  params.styleInfo = new LineStyle.Info("0x20", new LineStyle.Modifier({ scale: 2 }));
  const builder = new GeometryStreamBuilder();
  builder.appendGeometryParamsChange(params);
  // The style id and its modifier come out as two entries, the modifier after the appearance.
  expect(builder.geometryStream).toMatchObject([{ appearance: { style: "0x20" } }, { styleMod: { scale: 2 } }]);
});
