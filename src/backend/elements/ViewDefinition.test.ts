/*
 * Checks view definitions by writing them into the sample and reading them back. The tests cover a
 * camera fitted to a box from each standard direction, properties that must survive a load and an
 * update, and the forms in which angles can be given.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { openSample } from "#backend/sample/testing/openSample.ts";
import type { SpatialViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { StandardViewIndex } from "#geometry/matrices/StandardViewIndex.ts";
import { SpatialViewDefinition } from "./ViewDefinition.ts";

test.each(Object.entries(StandardViewIndex))(
  "a camera that looks from %s sees just all of a box",
  (_, standardView) => {
    const db = openSample();
    const [pattern] = db.queryEntityIds({ from: "FundoCore.SpatialViewDefinition" });
    const { modelSelectorId, categorySelectorId, displayStyleId, model } = db.elements.getElement(
      pattern,
      SpatialViewDefinition,
    );
    // The sides are 4, 2 and 3 long and the box lies away from the origin, so swapped axes or a
    // wrong centre would show up.
    const box = Range3d.create(Point3d.create(10, 20, 30), Point3d.create(14, 22, 33));
    const selectors = [modelSelectorId, categorySelectorId, displayStyleId] as const;
    const id = withEditTxn(db, (txn) =>
      SpatialViewDefinition.insertWithCamera(txn, model, "Box", ...selectors, box, standardView, Math.PI / 3),
    );
    const { angles, camera, extents } = db.elements.getElement(id, SpatialViewDefinition);
    const rotation = angles.toMatrix3d();
    // How far each corner lies from the middle of the picture, where 1 is its side.
    const reach = box.corners().map((corner) => {
      // Turns the offset from the eye into the axes of the view. The camera looks along negative
      // z, so `-z` is the depth of the corner.
      const { x, y, z } = rotation.multiplyXYZ(
        corner.x - camera.eye.x,
        corner.y - camera.eye.y,
        corner.z - camera.eye.z,
      );
      const half = Math.max(extents.x, extents.y) / 2;
      // Extents are measured at the focus distance, so offsets shrink with depth. With `half` 2
      // and `focusDist` 10, a corner 1 to the side at depth 20 gives 1 / 2 * 10 / 20 = 0.25.
      return (Math.max(Math.abs(x), Math.abs(y)) / half) * (camera.focusDist / -z);
    });
    // At most 1 means that no corner is cut off, with some room for rounding. More than 0.5 means
    // that the camera isn't needlessly far away.
    expect(Math.max(...reach)).toBeLessThan(1 + 1e-9);
    expect(Math.max(...reach)).toBeGreaterThan(0.5);
    const props = {
      ...db.elements.getElementProps<SpatialViewDefinitionProps>(id),
      displayStyle: { id: Id64.invalid },
    };
    expect(() => new SpatialViewDefinition(props, db)).toThrow("displayStyleId is invalid");
  },
);

test("a view keeps its description and its privacy when it is written back", () => {
  const db = openSample();
  const [id] = db.queryEntityIds({ from: "FundoCore.SpatialViewDefinition" });
  const described = { description: "From the road", isPrivate: true };
  withEditTxn(db, (txn) => {
    txn.updateElement({ id, ...described } as object);
    // Nothing is changed between loading and writing, so a property that the class failed to carry
    // would be missing afterwards.
    db.elements.getElement(id, SpatialViewDefinition).update(txn);
  });
  expect(db.elements.getElement(id, SpatialViewDefinition).toJSON()).toMatchObject(described);
});

test("angles of views are written in any of their forms", () => {
  const db = openSample();
  const [spatial] = db.queryEntityIds({ from: "FundoCore.SpatialViewDefinition" });
  const [drawing] = db.queryEntityIds({ from: "FundoCore.DrawingViewDefinition" });
  const camera = { lens: { degrees: 45 }, focusDist: 3, eye: [1, 2, 3] };
  withEditTxn(db, (txn) => {
    // Mixes objects with plain numbers and leaves out the roll. All come back as numbers in
    // degrees, the missing one as 0.
    txn.updateElement({ id: spatial, angles: { yaw: { degrees: 10 }, pitch: 20 }, camera } as object);
    txn.updateElement({ id: drawing, angle: { degrees: 30 } } as object);
  });
  const read = (id: string) => db.elements.getElementProps(id);
  expect(read(spatial)).toMatchObject({ angles: { yaw: 10, pitch: 20, roll: 0 }, camera: { lens: 45, focusDist: 3 } });
  expect(read(drawing)).toMatchObject({ angle: 30 });
});
