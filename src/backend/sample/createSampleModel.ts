/*
 * Writes the sample building into a new model file. The work happens under a temporary name: the
 * schema is imported, definitions are inserted, then the laid out parts, and last the views and
 * drawings that refer to them; only a finished and closed file is renamed. The order of inserts
 * determines the ids, and `guidOf` derives GUIDs from names, so changing an order or a name
 * changes the identity of elements. `looks` links the class of a part to the category and material
 * it is inserted with.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { DefinitionModel } from "#backend/elements/models/informationModels.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { GeometryStreamEntryProps } from "#common/element/GeometryStreamProps.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { renameDbFile } from "#native/VarnixNative.ts";
import type { BuildingPart } from "./building/BuildingPart.ts";
import { layOutBuilding } from "./building/layOutBuilding.ts";
import { insertDrawings } from "./drawings/insertDrawings.ts";
import { guidOf } from "./guidOf.ts";
import { insertBricks } from "./insertBricks.ts";
import { insertViews } from "./insertViews.ts";
import schema from "./SampleBuilding.json" with { type: "json" };

const { rootSubjectId } = StandaloneDb;

/** How parts look, by category. Colours have the byte order transparency, blue, green, red. */
const categories = {
  Structure: { color: 0xdedcda },
  Walls: { color: 0xa6bfd6 },
  Windows: { color: 0xf0eeec },
  Glazing: { color: 0xa8968a },
  Pipes: { color: 0xc88c3c },
  Ducts: { color: 0xd2a064 },
  Equipment: { color: 0x8f7868 },
  Furniture: { color: 0xece8e4 },
} as const;
/** What parts are made of, by their density in kg/m³. */
const densities = { Concrete: 2400, Brick: 1800, Copper: 8900, Steel: 7850, Glass: 2500, Wood: 650 } as const;

/**
 * Keyed by the class names of parts, so the compiler demands an entry when a class is added.
 * `insertParts` looks up both names in the maps of inserted definitions.
 */
const looks: Readonly<
  Record<BuildingPart["className"], { category: keyof typeof categories; material: keyof typeof densities }>
> = {
  Slab: { category: "Structure", material: "Concrete" },
  Column: { category: "Structure", material: "Concrete" },
  Wall: { category: "Walls", material: "Brick" },
  Window: { category: "Windows", material: "Glass" },
  CurtainWall: { category: "Glazing", material: "Glass" },
  Door: { category: "Glazing", material: "Steel" },
  Canopy: { category: "Glazing", material: "Steel" },
  Pipe: { category: "Pipes", material: "Copper" },
  Duct: { category: "Ducts", material: "Steel" },
  RoofUnit: { category: "Equipment", material: "Steel" },
  SolarPanel: { category: "Equipment", material: "Glass" },
  Desk: { category: "Furniture", material: "Wood" },
};

/**
 * Makes a model file of a small building: some 700 walls, windows, columns, pipes and more, with geometry, properties
 * and views, at a place on the earth. Elements have the same ids and federation GUIDs each time. Refuses a path that exists.
 */
export function createSampleModel(path: string): void {
  if (existsSync(path)) throw new VarnixError(DbResult.QO_SQLITE_CANTOPEN, `${path} exists already`);
  // Comes before the file is created, because the element and model classes are used from then on.
  registerCoreClasses();
  // Under its name there is never half a building, whatever happens meanwhile.
  const unfinished = `${path}.${Guid.createValue()}.new`;
  try {
    const place = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });
    const db = StandaloneDb.createEmpty(unfinished, {
      rootSubject: { name: "Sample building", description: "An office building of four storeys" },
      ecefLocation: EcefLocation.createFromCartographicOrigin(place).toJSON(),
    });
    // The inner `finally` closes the database whether or not the building succeeds, so the file is
    // closed before it is renamed or deleted.
    try {
      build(db);
      // The history of the model begins here, so that the building itself can't be undone.
      db.nativeDb.txns.deleteAllTxns();
    } finally {
      db.close();
    }
    renameDbFile(unfinished, path);
  } catch (error) {
    // `force` keeps a file that was never created from raising an error here, which would hide the
    // first one.
    rmSync(unfinished, { force: true });
    throw error;
  }
}

/** Deletes what a process has left that ended while it made the model. Call it only where no other one may be making it. */
export function removeUnfinishedSamples(path: string): void {
  const folder = dirname(path);
  // For `a.qvf` this matches `a.qvf.<guid>.new` and the same name with a suffix such as
  // `-journal`, which SQLite adds to its side files. The finished `a.qvf` doesn't match, nor does
  // `ab.qvf`, because the dot after the name is required.
  const isUnfinished = (name: string) => name.startsWith(`${basename(path)}.`) && /\.new(-\w+)?$/.test(name);
  for (const name of readdirSync(folder).filter(isUnfinished)) rmSync(join(folder, name), { force: true });
}

function build(db: StandaloneDb): void {
  db.nativeDb.importSchemas([schema]);
  // The classes must be in the file before elements of them can be inserted, so the import is
  // saved on its own before the edit transaction starts.
  db.saveChanges("Import the schema of buildings");
  withEditTxn(db, "Build the sample", (txn) => {
    // The root subject exists since the file was created, so it can only be updated to get its
    // fixed GUID.
    txn.updateElement({ id: rootSubjectId, federationGuid: guidOf("root subject") });
    const insertModel = (modelClass: typeof DefinitionModel | typeof PhysicalModel, name: string) => {
      // The id returned serves for both the partition element, which gets its GUID here, and the
      // model that parts are inserted into.
      const id = modelClass.insert(txn, rootSubjectId, name);
      txn.updateElement({ id, federationGuid: guidOf(`${name} partition`) });
      return id;
    };
    const definitionModel = insertModel(DefinitionModel, "Definitions");
    // Inserted before the parts, which refer to categories and materials by id.
    const definitions = {
      categories: insertCategories(txn, definitionModel),
      materials: insertMaterials(txn, definitionModel),
    };
    const building = layOutBuilding();
    // The layout's keys become the names of the physical models, and their order decides the order
    // of ids.
    const models = Object.entries(building).map(([name, parts]) => {
      const model = insertModel(PhysicalModel, name);
      insertParts(txn, parts, model, definitions);
      return model;
    });
    // Computed once the parts are in, since the extents come from what the models hold.
    txn.updateProjectExtents(db.computeProjectExtents().extents.toJSON());
    insertViews(txn, definitionModel, { models, categories: [...definitions.categories.values()] });
    // Drawings are made from the laid out parts, not from the elements. Children stay nested in
    // them.
    insertDrawings(txn, definitionModel, Object.values(building).flat());
  });
}

type IdsByName = ReadonlyMap<string, Id64String>;

function insertCategories(txn: EditTxn, model: Id64String): IdsByName {
  const material = insertBricks(txn, model);
  return insertDefinitions(txn, model, FundoCodeSpec.spatialCategory, categories, (look, props) => {
    const id = txn.insertElement({ classFullName: "FundoCore:SpatialCategory", ...props });
    // Compares by identity, which works because `insertDefinitions` hands on the very objects of
    // `categories`. A copied look would lose the brick material.
    const appearance = look === categories.Walls ? { ...look, material } : look;
    // The default subcategory comes with its category and has an id derived from it, so the look
    // is written by an update.
    txn.updateElement({ id: defaultSubCategoryId(id), properties: JSON.stringify(appearance) });
    return id;
  });
}

function insertMaterials(txn: EditTxn, model: Id64String): IdsByName {
  return insertDefinitions(txn, model, FundoCodeSpec.physicalMaterial, densities, (density, props) =>
    txn.insertElement({ classFullName: "Generic:PhysicalMaterial", ...props, density }),
  );
}

interface NamedProps {
  readonly model: Id64String;
  readonly code: Code;
  readonly federationGuid: GuidString;
}

/**
 * Runs `insert` for each named value in the order of the record and maps the names to the new ids.
 * The GUID depends on the name alone, so a category and a material must not share a name.
 */
function insertDefinitions<T>(
  { varnix }: EditTxn,
  model: Id64String,
  codeSpec: FundoCodeSpec,
  values: Readonly<Record<string, T>>,
  insert: (value: T, props: NamedProps) => Id64String,
): IdsByName {
  const spec = varnix.codeSpecs.getByName(codeSpec).id;
  return new Map(
    Object.entries(values).map(([name, value]) => {
      const code = new Code({ spec, scope: model, value: name });
      return [name, insert(value, { model, code, federationGuid: guidOf(name) })];
    }),
  );
}

function insertParts(
  txn: EditTxn,
  parts: readonly BuildingPart[],
  model: Id64String,
  definitions: { readonly categories: IdsByName; readonly materials: IdsByName },
  parentId?: Id64String,
): void {
  // A part goes in before its children, which need its id as their parent. Children share its
  // model but may have another look.
  for (const { className, label, placement, geom, values, children } of parts) {
    const { category, material } = looks[className];
    // The GUID comes from the label alone, so labels must be unique across the whole building,
    // children included. `values` is spread last and would replace a property of the same name
    // above it.
    const id = txn.insertElement({
      classFullName: `${schema.name}:${className}`,
      model,
      code: Code.createEmpty(),
      userLabel: label,
      federationGuid: guidOf(label),
      ...(parentId !== undefined && {
        parent: { id: parentId, relClassName: "FundoCore:PhysicalElementAssemblesElements" },
      }),
      category: definitions.categories.get(category),
      physicalMaterial: { id: definitions.materials.get(material) },
      placement,
      geom: geom.flatMap(coverBricks),
      ...values,
    });
    if (children) insertParts(txn, children, model, definitions, id);
  }
}

/** Parts that have a colour of their own are painted or clad: nothing is seen of their category's material. */
function coverBricks(entry: GeometryStreamEntryProps): GeometryStreamEntryProps[] {
  // Compares with `undefined`, so that black, which is 0, also counts as a colour. The entry
  // without a material follows the colour directly and thus precedes the body it applies to.
  return entry.appearance?.color === undefined ? [entry] : [entry, { material: { materialId: Id64.invalid } }];
}
