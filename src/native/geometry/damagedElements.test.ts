/*
 * Stores three elements of two cubes each, then overwrites the geometry of two: one stream keeps a
 * readable cube, the other keeps none. A tile, a volume and a snap are then requested from the
 * same file, and each result must come from just the cubes that can still be read. The damage is
 * written straight to the geometry table and saved before the first request.
 */
import { expect, test, vi } from "vitest";
import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { packGeometry } from "./geometryStream.ts";

/**
 * The cube is closed and its sides are 1 long, so each one that can be read adds 1 to the volume.
 */
function createEntry(x: number): ElementGeometryDataEntry {
  const box = expectDefined(Box.createRange(new Range3d(x, 0, 0, x + 1, 1, 1), true));
  return expectDefined(ElementGeometry.fromGeometryQuery(box));
}

test("what is damaged in a file is left out of tiles, measurements and snaps, and nothing else", async () => {
  const { db, close } = openModelFile();
  try {
    const { model, category } = insertBuilding(db);
    const insert = (x: number) =>
      db.elements.insert(
        elementRow("Generic:PhysicalObject", undefined, {
          ...{ model, category, placement: { origin: [x, 0, 0], angles: {} } },
          elementGeometryBuilderParams: { entryArray: [createEntry(0), createEntry(2)] },
        }),
      );
    const [good, half, lost] = [insert(0), insert(5), insert(10)];
    // The opcode stays that of a cube; only the bytes behind it are bad.
    const damaged = { opcode: createEntry(0).opcode, data: new Uint8Array(8).fill(200) };
    const write = (id: string, stream: Uint8Array) =>
      db.connection.write("UPDATE fundo_Geometry SET Stream=? WHERE Id=?", stream, idToInteger(id));
    write(
      half,
      expectDefined(packGeometry({ elementGeometryBuilderParams: { entryArray: [damaged, createEntry(2)] } })),
    );
    write(lost, new Uint8Array(50).fill(7));
    db.saveChanges("Damage");
    const warn = vi.spyOn(Logger, "logWarning");

    const tile = expectDefined(await db.tiles.requestTileContent(`4_0-E:0_${model}`, "-1-0-0-0-0-1"));
    const shown = decodeTile(tile.content).elements;
    // The half element stands at 5 and keeps the cube that starts at 2, hence 7; with both cubes
    // it would start at 5.
    expect([good, half, lost].map((id) => shown.get(id)?.range.low.x)).toEqual([
      expect.closeTo(0, 3),
      expect.closeTo(7, 3),
      undefined,
    ]);
    const operation = MassPropertiesOperation.AccumulateVolumes;
    // Two cubes of the good element and one of the half make 3.
    expect(await db.geometry.measure({ operation, candidates: [lost, half, good] })).toMatchObject({ volume: 3 });
    expect(warn.mock.calls.some(([, message]) => message.includes(lost))).toBe(true);
    const snap = await db.geometry.findSnap({
      element: half,
      others: [lost],
      hitPoint: [8, 1, 1],
      worldToView: [100, 0, 0, 0, 0, -100, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
      modes: [SnapMode.NearestKeypoint, SnapMode.Intersection],
      hotDistance: 10,
      divisor: 1,
    });
    // The cube that is left spans x from 7 to 8, y and z from 0 to 1, so the hit point is its
    // corner.
    expect(snap?.snapPoint).toEqual([8, 1, 1]);
  } finally {
    close();
  }
});
