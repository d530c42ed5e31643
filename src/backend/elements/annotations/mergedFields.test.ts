/*
 * Lets two briefcases of one shared sample edit at the same time: one rewrites an annotation while
 * the other renames the pipe that its field shows. After the changes are exchanged, both must read
 * the new words together with the new label. This is done twice, with the order of the pushes
 * reversed, so that the merge is tested from either side.
 */
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { TextAnnotation3d } from "#backend/elements/TextAnnotationElement.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { SharedSample } from "#backend/sync/testing/SharedSample.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { TextBlock, type TextBlockProps } from "#common/text/TextBlock.ts";

test("an annotation keeps what people write, while what its fields show changes", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const [ann, ben] = [await shared.openBriefcase("Ann"), await shared.openBriefcase("Ben")];
  const pipe = findPart(ann, "Hot main 1");
  const { category, model } = ann.elements.getElementProps<GeometricElement3dProps>(pipe);
  const propertyHost = { elementId: pipe, schemaName: "SampleBuilding", className: "Pipe" };
  const field = { type: "field", propertyHost, propertyPath: { propertyName: "UserLabel" } } as const;
  // The field is given without any text of its own, so a label that is read back must have been
  // computed: "Pipe " and "Hot main 1" make "Pipe Hot main 1".
  const blockOf = (content: string): TextBlockProps => ({
    children: [{ children: [{ type: "text", content }, field] }],
  });
  // Inserting needs a shared lock on the model, whereas the edits below take exclusive locks on
  // single elements.
  await ann.locks.acquireLocks({ shared: model });
  const id = withEditTxn(ann, (txn) =>
    TextAnnotation3d.create(ann, {
      textAnnotationProps: { textBlock: blockOf("Pipe ") },
      placement: { origin: [0, 0, 9], angles: {} },
      model,
      category,
    }).insert(txn),
  );
  const push = (db: BriefcaseDb) => db.pushChanges({ description: "Edit" });
  const read = (db: BriefcaseDb) =>
    db.elements.getElement(id, TextAnnotation3d).getTextBlocks()[0].textBlock.stringify();
  await push(ann);
  await ben.pullChanges();
  expect(read(ben)).toBe("Pipe Hot main 1");

  // Replaces the whole block, field included, and locks only the annotation. Since rename locks
  // only the pipe, both can be pending at once.
  const write = async (db: BriefcaseDb, content: string) => {
    await db.locks.acquireLocks({ exclusive: id });
    withEditTxn(db, (txn) => {
      const annotation = db.elements.getElement(id, TextAnnotation3d);
      annotation.updateTextBlocks([{ textBlock: TextBlock.create(blockOf(content)), id: undefined }]);
      annotation.update(txn);
    });
  };
  const rename = async (db: BriefcaseDb, userLabel: string) => {
    await db.locks.acquireLocks({ exclusive: pipe });
    withEditTxn(db, (txn) => txn.updateElement({ id: pipe, userLabel }));
  };
  // Neither briefcase has seen the other's edit yet: Ann's field is written while her pipe still
  // has its old label.
  await write(ann, "Leaks: ");
  await rename(ben, "Cold main");
  await push(ann);
  // Ben pushes second and isn't told to pull, yet he is expected to read Ann's words below: his
  // push has to take in her changes and update the field.
  await push(ben);
  await ann.pullChanges();
  expect([read(ann), read(ben)]).toEqual(["Leaks: Cold main", "Leaks: Cold main"]);

  // Now the rename is pushed first, and Ann's push has to merge it into the text she has just
  // written.
  await rename(ben, "Main");
  await write(ann, "Repaired: ");
  await push(ben);
  await push(ann);
  await ben.pullChanges();
  expect([read(ann), read(ben)]).toEqual(["Repaired: Main", "Repaired: Main"]);
});
