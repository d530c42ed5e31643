/*
 * Checks the extents of single models and of a whole project against a fresh schema file filled
 * with unit boxes along the x axis. Each test passes its places to `createModel`, then compares
 * the computed ranges with values worked out from those places.
 */
import { describe, expect, test } from "vitest";
import { loadFileSchemas } from "#native/schema/loadFileSchemas.ts";
import { createSchemaFile } from "#native/schema/testing/buildings.ts";
import { computeProjectExtents, queryModelExtents } from "./extents.ts";

/** A physical model 0x20 and a drawing model 0x21, each with boxes at the given places. */
function createModel(places: readonly number[]) {
  const connection = createSchemaFile();
  const schemas = loadFileSchemas(connection);
  for (const [id, name] of [
    [0x20, "PhysicalModel"],
    [0x21, "DrawingModel"],
    [0x22, "DefinitionModel"],
  ] as const) {
    // The extents code picks the element table by the model's class, so these rows need the ids
    // that the file's own schemas give.
    const classId = schemas.findClass("fundo", name)?.id ?? 0;
    connection.write(
      "INSERT INTO fundo_Model(Id,EntoClassId,ModeledElementId,LastMod) VALUES(?1,?2,?1,0)",
      id,
      classId,
    );
  }
  // The literals 32 and 33 in the SQL are the models 0x20 and 0x21.
  for (const [index, place] of places.entries()) {
    connection.write(
      `INSERT INTO fundo_GeometricElement3d(Id,EntoClassId,ModelId,CategoryId,Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z)
        VALUES(?1,1,32,1,?2,0,0,?2+1,1,1)`,
      0x100 + index,
      place,
    );
    connection.write(
      "INSERT INTO fundo_GeometricElement2d(Id,EntoClassId,ModelId,CategoryId,Low_X,Low_Y,High_X,High_Y) VALUES(?1,1,33,1,?2,0,?2+1,1)",
      0x200 + index,
      place,
    );
  }
  return { connection, schemas };
}

describe("extents", () => {
  test("of a model cover its elements, flat ones in the plane", () => {
    const { connection, schemas } = createModel([3, 8]);
    expect(queryModelExtents(connection, schemas, "0x20")).toEqual({ low: [3, 0, 0], high: [9, 1, 1] });
    expect(queryModelExtents(connection, schemas, "0x21")).toEqual({ low: [3, 0, 0], high: [9, 1, 0] });
    // It fails because of its class, not because it is empty: a definition model is neither 3d nor
    // 2d.
    expect(() => queryModelExtents(connection, schemas, "0x22")).toThrow("holds no geometry");
    expect(() => queryModelExtents(connection, schemas, "0x23")).toThrow("no model 0x23");
  });

  // The building's diagonal stays below 10 km, so no outliers are sought. The road's median
  // distance, times 100, puts the limit far beyond its ends. In the last case the median is 9.5 m,
  // so the limit is 10 km, and the fifth element, 0x100 + 4, lies outside.
  test.each([
    ["one building", [0, 10, 20, 30], 31, []],
    ["a long road", Array.from({ length: 50 }, (_, index) => index * 1000), 49_001, []],
    ["an element that went astray", [0, 10, 20, 30, 5e6], 31, ["0x104"]],
  ])("of a project with %s", (_, places, length, outliers) => {
    const { connection, schemas } = createModel(places);
    const computed = computeProjectExtents(connection, schemas, {
      reportOutliers: true,
      reportExtentsWithOutliers: true,
    });
    expect(computed).toEqual({
      extents: { low: [0, 0, 0], high: [length, 1, 1] },
      extentsWithOutliers: { low: [0, 0, 0], high: [Math.max(...places) + 1, 1, 1] },
      outliers,
    });
  });
});
