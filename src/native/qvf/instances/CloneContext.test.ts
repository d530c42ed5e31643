/*
 * Copies elements between two model files, and within one, and reads the results back from the
 * database. Each test inserts originals into `source`, tells a clone context what replaces what,
 * and inserts the cloned row into `target` or into `source` again. The target gets an extra
 * drawing or a font of its own beforehand, so that an id carried over unchanged would show up as a
 * wrong one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { GeometryStreamBuilder } from "#common/stream/GeometryStreamBuilder.ts";
import { TextString } from "#common/stream/TextString.ts";
import { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { LineStyleInfo } from "#common/symbology/LineStyle.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { buildings, openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { StoredGeometry } from "#native/geometry/geometryStream.ts";
import { walkGeometry } from "#native/geometry/walkGeometry.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "./testing/building.ts";

let files: ReturnType<typeof openModelFile>[];
let source: QvfDb;
let target: QvfDb;

beforeEach(() => {
  // Both files get the same schema, because a cloned row keeps its class name and the target has
  // to know that class.
  files = [openModelFile(), openModelFile()];
  [source, target] = files.map(({ db }) => db);
  for (const db of [source, target]) db.importSchemas([buildings]);
});
afterEach(() => files.forEach(({ close }) => void close()));

/**
 * Reads through the base class, so the tests needn't name the class of the element. Geometry has
 * to be asked for.
 */
const read = (db: QvfDb, id: Id64String) =>
  db.instances.read(db.instances.resolveKey({ partialKey: { id, baseClassName: "FundoCore:Element" } }), {
    wantGeometry: true,
  });

test("a copy in another file refers to what stands for the original's relations there", () => {
  // Ids are not the same on both sides.
  target.elements.insert(elementRow("FundoCore:Drawing", "Plan"));
  // The class id is borrowed from a spec that the file already has. The name "own" exists in the
  // source alone, which makes the context create the spec in the target.
  source.connection.write(
    "INSERT INTO fundo_CodeSpec(EntoClassId,Name,JsonProperties) SELECT EntoClassId,'own','{\"a\":1}' FROM fundo_CodeSpec LIMIT 1",
  );
  // The insert above leaves the id to the database, so it is read back; as a bigint it still has
  // to become hexadecimal text for the code.
  const spec = source.connection.readRow("SELECT Id FROM fundo_CodeSpec WHERE Name='own'")?.[0];
  const from = insertBuilding(source);
  const to = insertBuilding(target);
  const hidden = source.elements.insert(
    elementRow("FundoCore:SubCategory", "Hidden", { parent: { id: from.category } }),
  );
  const line = { lineSegment: [[0, 0, 0]] };
  // Of the four lines, the second and third belong to the hidden sub-category: a change of colour
  // alone doesn't end it. The first comes before any sub-category is set, and the last follows the
  // switch to the default one.
  const id = source.elements.insert(
    elementRow("Buildings:House", "H1", {
      ...from,
      codeSpec: { id: `0x${spec?.toString(16)}` },
      codeScope: { id: from.model },
      federationGuid: "00112233-4455-4677-8899-aabbccddeeff",
      geom: [
        line,
        { appearance: { subCategory: hidden } },
        line,
        { appearance: { color: 1 } },
        line,
        { appearance: { subCategory: defaultSubCategoryId(from.category) } },
        line,
      ],
    }),
  );
  // The replacements have to be known before `cloneElement`, which looks them up while it builds
  // the row. The default sub-category needs no call of its own, as it comes with its category.
  const context = source.createCloneContext(target);
  context.remapElement(from.model, to.model);
  context.remapElement(from.category, to.category);
  context.filterSubCategoryId(hidden);
  // The house has no counterpart yet, and between files that gives "0" instead of its own id.
  expect(context.findTargetElementId(id)).toBe("0");

  const copy = read(target, target.elements.insert(context.cloneElement(id) as unknown as ElementProps));
  // Seven entries become five. Both lines of the hidden sub-category are gone, but its appearance
  // entry stays and refers to "0", since nothing replaces that sub-category. The code value
  // survives because the model, its scope, has a counterpart.
  expect(copy).toMatchObject({
    model: { id: to.model },
    category: { id: to.category },
    codeScope: { id: to.model },
    codeValue: "H1",
    federationGuid: "00112233-4455-4677-8899-aabbccddeeff",
    geom: [
      line,
      { appearance: { subCategory: "0" } },
      { appearance: { color: 1 } },
      { appearance: { subCategory: defaultSubCategoryId(to.category) } },
      line,
    ],
  });
  // One row means that the spec was created once, with its properties.
  expect(target.connection.readRows("SELECT JsonProperties FROM fundo_CodeSpec WHERE Name='own'")).toEqual([
    ['{"a":1}'],
  ]);
});

test("geometry takes its parts, styles and fonts along, in both of its forms", () => {
  target.elements.insert(elementRow("FundoCore:Drawing", "Plan"));
  const from = insertBuilding(source);
  const to = insertBuilding(target);
  // The material's id is 2^48 + 259, so a conversion that kept just the lower 32 bits would no
  // longer find its replacement.
  const [part, style, material, otherPart] = ["0x101", "0x102", "0x1000000000103", "0x104"];
  // Font 1 has another name in each file. Keeping the number would silently change the font of the
  // text.
  for (const db of [source, target])
    db.connection.write("INSERT INTO qvf_Font VALUES(1,1,?)", db === source ? "Own" : "Other");
  const hidden = source.elements.insert(
    elementRow("FundoCore:SubCategory", "Hidden", { parent: { id: from.category } }),
  );
  const params = new GeometryParams(from.category);
  params.styleInfo = new LineStyleInfo(style);
  params.materialId = material;
  params.pattern = AreaPatternParams.fromJSON({ symbolId: part });
  const text = new TextString({ text: "A", font: 1, height: 1 });
  // The same calls fill both builders, so one set of expectations serves both forms. The second
  // text is drawn in the hidden sub-category and must not arrive.
  const fill = (builder: GeometryStreamBuilder | InstanceType<typeof ElementGeometry.Builder>) => {
    builder.appendGeometryParamsChange(params);
    builder.appendGeometryPart3d(part);
    builder.appendTextString(text);
    builder.appendGeometryParamsChange(new GeometryParams(from.category, hidden));
    builder.appendTextString(text);
    return builder;
  };
  const stream = fill(new GeometryStreamBuilder()) as GeometryStreamBuilder;
  const entries = fill(new ElementGeometry.Builder()) as InstanceType<typeof ElementGeometry.Builder>;
  const context = source.createCloneContext(target);
  context.remapElement(from.model, to.model);
  context.remapElement(from.category, to.category);
  // All three get the same replacement, so one id can be expected wherever a part, a style or a
  // material is referred to.
  for (const id of [part, style, material]) context.remapElement(id, otherPart);
  context.filterSubCategoryId(hidden);
  // The context is shared by both rounds, so the second one takes the font from what the first has
  // found.
  for (const geometry of [
    { geom: stream.geometryStream },
    { elementGeometryBuilderParams: { entryArray: entries.entries } },
  ]) {
    const id = source.elements.insert(elementRow("Buildings:House", undefined, { ...from, ...geometry }));
    const copy = read(target, target.elements.insert(context.cloneElement(id) as unknown as ElementProps));
    const pieces = [...walkGeometry(copy as StoredGeometry)];
    // Two pieces instead of three: the hidden text is missing.
    expect(pieces.map(({ primitive }) => primitive.type)).toEqual(["partReference", "textString"]);
    const [{ primitive, geomParams }, label] = pieces;
    expect(primitive).toMatchObject({ part: { id: otherPart } });
    expect(geomParams).toMatchObject({
      subCategoryId: defaultSubCategoryId(to.category),
      materialId: otherPart,
      styleInfo: { styleId: otherPart },
      pattern: { symbolId: otherPart },
    });
    // The number of the copied font is up to the target, so the test looks up its name. The 0 is
    // there for the type check and would find no "Own".
    const font = label.primitive.type === "textString" ? label.primitive.textString.font : 0;
    expect(target.connection.readRow("SELECT Name FROM qvf_Font WHERE Id=?", BigInt(font))).toEqual(["Own"]);
  }
});

// No replacement is registered here, so model and category fall back to their own ids. The code
// goes because its scope is the same as the original's.
test("a copy within the file keeps its relations, but neither code nor GUID", () => {
  const { model, category } = insertBuilding(source);
  const federationGuid = "00112233-4455-4677-8899-aabbccddeeff";
  const house = elementRow("Buildings:House", "H1", { model, category, federationGuid, userLabel: "Home" });
  const original = source.elements.insert(house);
  const context = source.createCloneContext(source);
  const copy = read(source, source.elements.insert(context.cloneElement(original) as unknown as ElementProps));
  expect(copy).toMatchObject({ model: { id: model }, category: { id: category }, userLabel: "Home" });
  for (const key of ["codeValue", "federationGuid"]) expect(copy).not.toHaveProperty(key);
});
