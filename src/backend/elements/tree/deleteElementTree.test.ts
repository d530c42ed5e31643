/*
 * Checks the deletion of element trees, and the sorting, classifying and tracing that it relies
 * on, against a sample database opened anew for each test. One test deletes a subject that uses
 * only its own definitions and expects nothing to remain. Another keeps a reference from outside
 * the tree and expects the referenced elements to stay until it is gone.
 */
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { DefinitionModel } from "#backend/elements/models/informationModels.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { classifyElementForPruning, ElementPruningClassification } from "./classifyElementForPruning.ts";
import { deleteElementTree } from "./deleteElementTree.ts";
import { logElement, logModel } from "./logElementTree.ts";
import { sortChildrenBeforeParents } from "./sortChildrenBeforeParents.ts";

let db: StandaloneDb;
beforeEach(() => {
  db = openSample();
});
const countElements = () => db.queryEntityIds({ from: "FundoCore.Element" }).size;

/** A subject with a container of definitions that its own wall uses, and the container. */
function insertAnnex(txn: EditTxn): { readonly subject: Id64String; readonly container: Id64String } {
  const subject = Subject.insert(txn, "0x1", "Annex");
  const code = Code.createEmpty();
  const definitions = DefinitionModel.insert(txn, subject, "Definitions");
  // The container lies in the model of a partition and has a model itself, so definitions are
  // nested two levels deep.
  const container = txn.insertElement({ classFullName: "FundoCore:DefinitionContainer", model: definitions, code });
  txn.insertModel({ classFullName: "FundoCore:DefinitionModel", modeledElement: { id: container } });
  const category = txn.insertElement({ classFullName: "FundoCore:SpatialCategory", model: container, code });
  const model = PhysicalModel.insert(txn, subject, "Walls");
  // The wall uses a category of the same tree, so the category can go only after the wall.
  txn.insertElement({ classFullName: "SampleBuilding:Wall", model, category, code });
  return { subject, container };
}

test("a tree goes as a whole: models, definitions in use, and subjects", () => {
  const before = countElements();
  withEditTxn(db, (txn) => {
    const { subject, container } = insertAnnex(txn);
    const { PRUNING_CLASS_DefinitionPartition, PRUNING_CLASS_Subject } = ElementPruningClassification;
    expect(classifyElementForPruning(db, container)).toBe(PRUNING_CLASS_DefinitionPartition);
    expect(classifyElementForPruning(db, subject)).toBe(PRUNING_CLASS_Subject);
    // One pass has to do, since the wall goes before the category that it uses.
    deleteElementTree(txn, subject, 1);
    expect(db.elements.tryGetElement(subject)).toBeUndefined();
  });
  // An equal count shows that partitions and nested definitions went too, not just the subject.
  expect(countElements()).toBe(before);
});

test("what others use stays, and so does what it is a part of", () => {
  // Parsed JSON is untyped, so `category` can be read without a cast.
  const { category } = JSON.parse(JSON.stringify(db.elements.getElement(findPart(db, "Wall 0.1"))));
  const definitions = db.elements.getElementProps(category).model;
  // Walls outside this tree use the category, so it must survive all passes.
  deleteElementTree(db, definitions);
  expect(db.elements.tryGetElement(category)).toBeDefined();
  // Brings back what the call above did delete, so that the next part starts from the whole
  // sample.
  db.abandonChanges();

  const model = PhysicalModel.insert(db, "0x1", "Scope");
  // The code's scope is the new partition. An element in another model that has this code thus
  // refers into the tree from outside.
  const code = new Code({ spec: "0x1", scope: model, value: "A" });
  const classFullName = "Generic:PhysicalMaterial";
  const user = db.implicitTxn.insertElement({ classFullName, model: definitions, code });
  deleteElementTree(db, model);
  // The model is empty and could go alone. It must stay because its partition can't be deleted.
  expect(db.models.getModelProps(model).name).toBe("Scope");
  db.implicitTxn.deleteElement(user);
  deleteElementTree(db, model);
  expect([db.models.tryGetModelProps(model), db.elements.tryGetElementProps(model)]).toEqual([undefined, undefined]);

  deleteElementTree({ varnix: db, topElement: findPart(db, "Hot main 0") });
  // The branch is a child of the main pipe and goes with it.
  expect(() => findPart(db, "Hot branch 0.1")).toThrow("no");
  // An unknown id gives an empty tree, and the first pass is the last.
  expect(() => deleteElementTree(db, "0xfffff")).not.toThrow();
});

test("children come before their parents", () => {
  const [main, branch, wall] = ["Hot main 0", "Hot branch 0.1", "Wall 0.1"].map((label) => findPart(db, label));
  // The wall has no parent among the given ids, so it shares the last group with the main pipe, in
  // the order given.
  expect(sortChildrenBeforeParents(db, [main, branch, wall])).toEqual([[branch], [main, wall]]);
  // No ids still give one group, an empty one, which the deleter flattens away.
  expect(sortChildrenBeforeParents(db, [])).toEqual([[]]);
  expect(() => sortChildrenBeforeParents(db, ["0xfffff"])).toThrow("Element=0xfffff");
});

test("a trace names the elements of a tree", () => {
  const traces: string[] = [];
  Logger.initialize(undefined, undefined, undefined, (_, message) => traces.push(message));
  const setLevel = (level: LogLevel) => Logger.setLevel(BackendLoggerCategory.ElementTree, level);
  // The logger is shared by the whole process, so its functions and level are put back even when
  // the test fails.
  onTestFinished(() => {
    Logger.initialize();
    setLevel(LogLevel.Info);
  });
  const main = findPart(db, "Hot main 0");
  const { model } = db.elements.getElementProps(main);
  setLevel(LogLevel.Info);
  // Reading this id would throw, so passing shows that the level is checked first.
  logModel("nothing is read without a trace", db, "0xfffff");
  setLevel(LogLevel.Trace);
  logElement("delete", db, main, "0x1", true);
  expect(traces.slice(0, 2)).toEqual([
    `delete Pipe ${main} "Hot main 0" in the tree of 0x1`,
    expect.stringMatching(/^ - {2}Pipe .* "Hot branch 0.1" in the tree of 0x1$/),
  ]);
  traces.length = 0;
  const count = db.queryEntityIds({ from: "FundoCore.Element", where: `Model.Id=${model}` }).size;
  logModel("delete", db, model, undefined, true);
  // Without a scope the line ends in the separating space. The count is one line for the model and
  // one for each element in it, children included.
  expect([traces[0], traces.length]).toEqual([`delete PhysicalModel ${model} "Services" `, count + 1]);
});
