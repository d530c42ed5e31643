/*
 * Tests models against the sample: inserting them with their partitions, the defaults of their
 * records, reading and writing back, and the order of the delete hooks. The database is opened
 * anew before each test, because some of them write to it. The last test calls the bulk event
 * directly and deletes nothing.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { GeometricModel3dProps } from "#common/element/ModelProps.ts";
import { GeometricModel, GeometricModel2d } from "./GeometricModel.ts";
import * as informationModels from "./informationModels.ts";
import { Model } from "./Model.ts";
import * as spatialModels from "./spatialModels.ts";

let db: StandaloneDb;
beforeEach(() => {
  db = openSample();
});

describe("Model", () => {
  test("every class with partitions makes both at once, and they have one id", () => {
    // The `in` operator also finds inherited statics, so a class counts even if its insert comes
    // from a base class.
    const classes = Object.values({ ...informationModels, ...spatialModels }).filter((entry) => "insert" in entry);
    // Guards the loop below: if the filter found nothing, the loop would pass without checking
    // anything.
    expect(classes).toHaveLength(8);
    withEditTxn(db, (txn) => {
      for (const modelClass of classes) {
        const id = modelClass.insert(txn, "0x1", modelClass.className);
        // The id that insert returns is looked up among the elements here and among the models
        // below; both must succeed.
        const partition = db.elements.getElementProps(id);
        expect(partition.parent).toEqual({ id: "0x1", relClassName: "FundoCore:SubjectOwnsPartitionElements" });
        const expected = { classFullName: modelClass.classFullName, name: modelClass.className, parentModel: "0x1" };
        expect(db.models.getModelProps(id)).toMatchObject({ id, ...expected });
        // The same name under the same parent gives a code that is already taken, so the second
        // insert has to fail.
        expect(() => modelClass.insert(txn, "0x1", modelClass.className)).toThrow(
          "Error inserting element [There is an element with the code",
        );
      }
    });
    // The last argument marks the model as a plan projection.
    const plan = spatialModels.PhysicalModel.insert(db, "0x1", "Plan", true);
    expect((db.models.getModelProps(plan) as GeometricModel3dProps).isPlanProjection).toBe(true);
  });

  test("a record keeps what it says, and adds no more", () => {
    const props = { classFullName: "FundoCore:DrawingModel", modeledElement: { id: "0x1" } };
    // Only the modeled element is given, so these values are the constructor's defaults.
    expect(new Model(props, db)).toMatchObject({ name: "", isPrivate: false, isTemplate: false, id: "0" });
    expect(new GeometricModel2d(props, db).toJSON()).not.toHaveProperty("globalOrigin");
    const globalOrigin = [1, 2];
    // Stringifying goes through toJSON, which must write the origin as the pair it was given as.
    expect(JSON.stringify(new GeometricModel2d({ ...props, globalOrigin }, db))).toContain('"globalOrigin":[1,2]');
    // The cast gets past the type check, so that the constructor's own check is reached.
    expect(() => new Model({ classFullName: "FundoCore:Model" } as never, db)).toThrow("needs an element");
  });

  test("written back as it was read, a model stays as it is", () => {
    const { model } = db.elements.getElementProps(findPart(db, "Wall 0.1"));
    const before = db.models.getModelProps(model);
    withEditTxn(db, (txn) => txn.updateModel(db.models.getModel(model, GeometricModel).toJSON()));
    // The time of the last change may differ after a write, so it is blanked on both sides. The
    // constructor turns missing JSON properties into an empty object, which is why one is expected
    // here.
    expect({ ...db.models.getModelProps(model), lastMod: "" }).toEqual({ ...before, jsonProperties: {}, lastMod: "" });
  });

  test("its class is told of models that are gone before it is told of elements", () => {
    const told: string[] = [];
    // The hooks are replaced on the subclass. onBulkModelEvents calls them through `this`, so it
    // has to be called on Plan to reach them.
    class Plan extends Model {
      static override onDeleted = ({ id }: { id: string }) => void told.push(id);
      static override onDeleteElement = ({ elementId }: { elementId: string }) => void told.push(`delete ${elementId}`);
      static override onDeletedElement = ({ elementId }: { elementId: string }) => void told.push(elementId);
    }
    const deletedElementsByModel = [{ id: "0x1", elementIds: ["0x5", "0x6"] }];
    Plan.onBulkModelEvents({ varnix: db, deletedElementsByModel, deletedModelIds: ["0x2", "0x3"] });
    // Models come first although the elements are passed first. Each element then gets both its
    // hooks before the next one's turn: "delete 0x5", "0x5", and only then "delete 0x6".
    expect(told).toEqual(["0x2", "0x3", "delete 0x5", "0x5", "delete 0x6", "0x6"]);
  });
});
