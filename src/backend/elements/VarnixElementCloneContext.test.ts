/*
 * Checks that elements copied into another database refer to copies there. Both tests open the
 * sample, create an empty target, map the source's definition and physical models to new ones, and
 * clone elements so that whatever is referred to comes first. One follows a pipe with its
 * category, materials and geometry. The other follows a text with its style, font and field, and
 * then changes the copied pipe to see the copied text change too.
 */
import { readFileSync, rmSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createFontFile } from "#backend/db/fonts/createFontFile.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { RelatedElement } from "#common/element/RelatedElement.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { FontType } from "#common/text/FontMap.ts";
import { AnnotationTextStyle } from "./AnnotationTextStyle.ts";
import { DefinitionModel } from "./models/informationModels.ts";
import { PhysicalModel } from "./models/spatialModels.ts";
import { TextAnnotation3d } from "./TextAnnotationElement.ts";
import { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

interface PipeProps extends GeometricElement3dProps {
  physicalMaterial: RelatedElement;
}

/** A model that knows the sample's classes and has nothing in it. */
function openEmpty(sample: StandaloneDb): StandaloneDb {
  const path = join(sample.pathName, "..", "empty.qvf");
  const db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Target" } });
  // Runs after a failed test as well. The database is closed before its file is removed.
  onTestFinished(() => {
    db.close();
    rmSync(path);
  });
  // The target needs the classes of the sample, because a copy keeps the class of its source. The
  // caches are cleared so that nothing read before the import stays in use.
  db.nativeDb.importSchemas([sample.getSchemaProps("SampleBuilding")]);
  db.saveChanges();
  db.clearCaches();
  return db;
}

test("elements get into another model with all that they refer to", async () => {
  const source = openSample();
  const target = openEmpty(source);
  const main = findPart(source, "Hot main 1");
  const branch = findPart(source, "Hot branch 1.1");
  // The geometry has to be asked for. It is used below to draw the same shape twice.
  const { category, model, physicalMaterial, geom } = source.elements.getElementProps<PipeProps>({
    id: branch,
    wantGeometry: true,
  });
  const definitions = source.elements.getElementProps(category).model;
  const [hidden, texture, render] = withEditTxn(source, (txn) => {
    const base = { model: definitions, code: Code.createEmpty() };
    const parent = { id: category, relClassName: "FundoCore:CategoryOwnsSubCategories" };
    const subCategory = txn.insertElement({ classFullName: "FundoCore:SubCategory", parent, ...base });
    const image = txn.insertElement({ classFullName: "FundoCore:Texture", ...base });
    // Four cases for references inside JSON: a texture that gets copied, the invalid id, null, and
    // an id without a counterpart in the target. The first is expected to be mapped, the next two
    // to stay as they are, and the last to become "0".
    const maps = {
      Pattern: { TextureId: image },
      Bump: { TextureId: "0" },
      Diffuse: null,
      Other: { TextureId: "0x9" },
    };
    const jsonProperties = { materialAssets: { renderMaterial: { Map: maps } } };
    const material = txn.insertElement({ classFullName: "FundoCore:RenderMaterial", jsonProperties, ...base });
    // The same shape is drawn once in a sub-category that will be left out and once in the default
    // one, so the copy shows which of them survives.
    const inHidden = [{ appearance: { subCategory } }, ...(geom ?? [])];
    const inDefault = [{ appearance: { subCategory: defaultSubCategoryId(category) } }, ...(geom ?? [])];
    txn.updateElement({ id: branch, geom: [...inHidden, ...inDefault] });
    return [subCategory, image, material];
  });

  const context = new VarnixElementCloneContext(source, target);
  // Only the first id has an effect: a default sub-category can't be left out, and the last id is
  // that of a category, not of a sub-category.
  for (const id of [hidden, defaultSubCategoryId(category), category]) context.filterSubCategory(id);
  await withEditTxn(target, async (txn) => {
    // The two models are mapped to new ones instead of being copied, so the clones below land in
    // these.
    context.remapElement(definitions, DefinitionModel.insert(txn, "0x1", "Definitions"));
    context.remapElement(model, PhysicalModel.insert(txn, "0x1", "Pipes"));
    // The order matters: the texture precedes the render material that names it, and the category,
    // the physical material and the parent pipe precede the branch.
    for (const id of [category, physicalMaterial.id, texture, render, main, branch])
      await context.cloneElement(txn, id);
  });

  const [newBranch, newCategory] = [branch, category].map((id) => context.findTargetElementId(id));
  const copy = target.elements.getElementProps<PipeProps>({ id: newBranch, wantGeometry: true });
  expect(copy).toMatchObject({
    userLabel: "Hot branch 1.1",
    model: context.findTargetElementId(model),
    parent: { id: context.findTargetElementId(main) },
    physicalMaterial: { id: context.findTargetElementId(physicalMaterial.id) },
    category: newCategory,
    maker: { name: "Northfield Pipes" },
  });
  // The source draws the cylinder twice. With the hidden sub-category left out, one remains.
  const drawn = copy.geom?.filter((entry) => "cylinder" in entry);
  expect(drawn).toHaveLength(1);
  // The default sub-category has to be that of the new category, not the one that the source's
  // geometry names.
  expect(copy.geom).toContainEqual({ appearance: { subCategory: defaultSubCategoryId(newCategory) } });
  expect(target.elements.getElementProps(context.findTargetElementId(render)).jsonProperties).toEqual({
    materialAssets: {
      renderMaterial: {
        Map: {
          Pattern: { TextureId: context.findTargetElementId(texture) },
          Bump: { TextureId: "0" },
          Diffuse: null,
          Other: { TextureId: "0" },
        },
      },
    },
  });
  // This wall was neither copied nor mapped. Between two databases that gives "0"; within one it
  // would give the wall's own id.
  expect(context.findTargetElementId(findPart(source, "Wall 0.1"))).toBe("0");
  // Copies are written into the target, so a transaction of the source is refused before anything
  // is read or written.
  await expect(context.cloneElement(source.implicitTxn, branch)).rejects.toThrow("does not belong to this Varnix");
});

test("a text in another model has its style, its font and its fields", async () => {
  const source = openSample();
  const target = openEmpty(source);
  const main = findPart(source, "Hot main 1");
  const { category, model, physicalMaterial } = source.elements.getElementProps<PipeProps>(main);
  const definitions = source.elements.getElementProps(category).model;
  const path = "@expo-google-fonts/noto-sans/400Regular/NotoSans_400Regular.ttf";
  const file = createFontFile(readFileSync(createRequire(import.meta.url).resolve(path)));
  // The font is embedded in the source, so that the style has a real font to bring along.
  await source.fonts.embedFontFile({ file });
  source.saveChanges();
  const [style, text] = withEditTxn(source, (txn) => {
    const font = { name: "Noto Sans", type: FontType.TrueType };
    const settings = { textHeight: 0.5, font };
    const defaultTextStyleId = AnnotationTextStyle.create(source, {
      definitionModelId: definitions,
      name: "Labels",
      settings,
    }).insert(txn);
    const propertyHost = { elementId: main, schemaName: "SampleBuilding", className: "Pipe" };
    // The field comes without a text of its own. Inserting the annotation fills it with the label
    // of the pipe, "Hot main 1".
    const field = { type: "field", propertyHost, propertyPath: { propertyName: "UserLabel" } } as const;
    const textAnnotationProps = { textBlock: { children: [{ children: [field] }] } };
    const placement = { origin: [0, 0, 9], angles: {} };
    const args = { textAnnotationProps, defaultTextStyleId, placement, model, category };
    return [defaultTextStyleId, TextAnnotation3d.create(source, args).insert(txn)];
  });

  // Ids of fonts and elements differ in the other model.
  await target.fonts.acquireId({ name: "Arial", type: FontType.TrueType });
  target.saveChanges();
  const context = new VarnixElementCloneContext(source, target);
  await withEditTxn(target, async (txn) => {
    context.remapElement(definitions, DefinitionModel.insert(txn, "0x1", "Definitions"));
    context.remapElement(model, PhysicalModel.insert(txn, "0x1", "Pipes"));
    // The pipe and the style come before the text, because the field of the text shows the one and
    // its default style is the other.
    for (const id of [category, physicalMaterial.id, main, style, text]) await context.cloneElement(txn, id);
  });
  const copy = target.elements.getElement(context.findTargetElementId(text), TextAnnotation3d);
  expect(copy.defaultTextStyle?.id).toBe(context.findTargetElementId(style));
  const { elementGeometryBuilderParams } = target.elements.getElementProps<GeometricElement3dProps>({
    id: copy.id,
    wantGeometry: true,
  });
  const pieces = [...iterateElementGeometry(elementGeometryBuilderParams?.entryArray ?? [], category)];
  const font = target.fonts.findId({ name: "Noto Sans" });
  // One piece is expected, and it proves three things: the field was read, the height of 0.5 came
  // from the copied style, and the font has the target's id.
  expect(pieces.map(({ primitive }) => primitive)).toMatchObject([
    { type: "textString", textString: { text: "Hot main 1", height: 0.5, font } },
  ]);
  // Only the copied pipe is changed. The text can follow only if writing its copy linked it to
  // that pipe and not to the one in the source.
  withEditTxn(target, (txn) => txn.updateElement({ id: context.findTargetElementId(main), userLabel: "Cold" }));
  // Read again, because `copy` was loaded before the change.
  const [{ textBlock }] = target.elements.getElement(copy.id, TextAnnotation3d).getTextBlocks();
  expect(textBlock.stringify()).toBe("Cold");
});
