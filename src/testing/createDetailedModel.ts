/*
 * Builds on the sample building file: it opens the file, adds everything in one edit transaction
 * and closes it again. Each model is inserted before the elements that go into it, and ids
 * returned by earlier inserts serve as model, scope or parent of later ones. What the sample
 * already has is looked up by label or code value, so the lookups depend on the names that it
 * uses.
 */
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";

registerCoreClasses();

/**
 * Makes the sample building with what few models have: an anchor that shows a wall in more detail, and a crane in a model
 * below a subject that trees leave out. The crane has a category with two sub-categories, in a container. A private model
 * has another wall.
 */
export function createDetailedModel(path: string): void {
  createSampleModel(path);
  const db = StandaloneDb.openFile(path);
  const createCode = (spec: FundoCodeSpec, scope: Id64String, value: string) =>
    new Code({ spec: db.codeSpecs.getByName(spec).id, scope, value });
  // Gives the first match, or undefined if nothing matches, although its type does not say so.
  const find = (from: string, where: string) => [...db.queryEntityIds({ from, where })][0];
  withEditTxn(db, (txn) => {
    const wall = find("SampleBuilding.Wall", "UserLabel='Wall 2.2'");
    // The wall becomes the modeled element of a new model, and the anchor goes into that model.
    // This ties the detail to "Wall 2.2".
    const detail = txn.insertModel({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: wall } });
    const insertPart = (model: Id64String, category: Id64String, userLabel: string) =>
      txn.insertElement({
        classFullName: "SampleBuilding:Column",
        model,
        category,
        code: Code.createEmpty(),
        userLabel,
      } as Parameters<typeof txn.insertElement>[0]);
    insertPart(detail, find("FundoCore.SpatialCategory", "CodeValue='Structure'"), "Anchor");

    const definitions = find("FundoCore.DefinitionPartition", "CodeValue='Definitions'");
    const container = txn.insertElement({
      classFullName: "FundoCore:DefinitionContainer",
      model: definitions,
      code: Code.createEmpty(),
      userLabel: "Site",
    });
    // A model has the id of the element it models, so the container's id serves as the model of
    // the category and sub-category below. They need this model to be there first.
    txn.insertModel({ classFullName: "FundoCore:DefinitionModel", modeledElement: { id: container } });
    const category = txn.insertElement({
      classFullName: "FundoCore:SpatialCategory",
      model: container,
      code: createCode(FundoCodeSpec.spatialCategory, container, "Cranes"),
    });
    // Just one sub-category is inserted here. The other is the default one, which comes with the
    // category itself.
    txn.insertElement({
      classFullName: "FundoCore:SubCategory",
      model: container,
      parent: { id: category, relClassName: "FundoCore:CategoryOwnsSubCategories" },
      code: createCode(FundoCodeSpec.subCategory, category, "Ropes"),
    });
    const hiddenSubject = txn.insertElement({
      classFullName: "FundoCore:Subject",
      model: Varnix.repositoryModelId,
      parent: { id: Varnix.rootSubjectId, relClassName: "FundoCore:SubjectOwnsSubjects" },
      code: createCode(FundoCodeSpec.subject, Varnix.rootSubjectId, "Hidden"),
      jsonProperties: { Subject: { Model: { Type: "Hierarchy" } } },
    });
    insertPart(PhysicalModel.insert(txn, hiddenSubject, "Site"), category, "Crane");

    // A second physical model, directly below the root subject, so that being private is all that
    // sets it apart.
    const draft = PhysicalModel.insert(txn, Varnix.rootSubjectId, "Draft");
    txn.updateModel({ id: draft, isPrivate: true });
    insertPart(draft, find("FundoCore.SpatialCategory", "CodeValue='Walls'"), "Draft wall");
  });
  db.close();
}
