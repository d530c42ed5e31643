/*
 * Builds the row of a copy from an element of the source, with ids that hold in the target.
 * Callers first register replacements with `remapElement` and sub-categories to omit with
 * `filterSubCategoryId`, then call `cloneElement` and insert the row themselves. References, code,
 * GUID and both forms of geometry are settled in turn from the same map of elements. Code specs
 * and fonts are matched by name instead, and are added to the target when it lacks them. If source
 * and target are the same store, ids without a replacement stay as they are.
 */
import type {
  ElementGeometryDataEntry,
  GeometryStreamEntryProps,
  GeometryStreamProps,
} from "#common/element/GeometryStreamProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { remapEntry } from "#common/stream/remapEntry.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { StoredGeometry } from "#native/geometry/geometryStream.ts";
import { rootId } from "#native/qvf/modelProps.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import { CodeSpecs } from "./CodeSpecs.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";

/** Entries of a geometry stream that draw nothing themselves. */
const undrawn = new Set(["header", "appearance", "material", "fill", "pattern", "styleMod", "subRange"]);

/**
 * Copies elements within a file or into another one. It knows what became of which element, and turns everything that
 * a copy refers to accordingly.
 */
export class CloneContext {
  private readonly source: InstanceStore;
  private readonly target: InstanceStore;
  private readonly isWithinFile: boolean;
  /**
   * From source to target, with both ids normalized by `Id64.fromJSON`, so lookups must normalize
   * too.
   */
  private readonly elements = new Map<Id64String, Id64String>();
  private readonly codeSpecs = new Map<Id64String, Id64String>();
  private readonly fonts = new Map<number, number>();
  /**
   * Ids of the source, which is why geometry is tested against them before its ids are mapped.
   */
  private readonly filteredSubCategories = new Set<Id64String>();

  constructor(source: InstanceStore, target: InstanceStore) {
    this.source = source;
    this.target = target;
    // Compares the stores themselves: two stores opened on one file would count as two files.
    this.isWithinFile = source === target;
    // The root has the same id in every file. Without this entry, a code scoped to it would lose
    // its scope between files, and with that its value.
    const root = idFromInteger(rootId);
    this.elements.set(root, root);
  }

  /** Says which element of the target replaces one of the source. A category brings its default sub-category along. */
  remapElement(sourceId: Id64String, targetId: Id64String): void {
    this.elements.set(Id64.fromJSON(sourceId), Id64.fromJSON(targetId));
    // The ids of default sub-categories follow from those of the categories, so none is queried.
    // Both sides must be categories, or there would be no such pair.
    if (isCategory(this.source, sourceId) && isCategory(this.target, targetId))
      this.elements.set(defaultSubCategoryId(sourceId), defaultSubCategoryId(targetId));
  }

  /**
   * The element of the target that replaces one of the source; "0" when there is none. Within one file, an element that
   * wasn't copied keeps its id.
   */
  findTargetElementId(sourceId: Id64String): Id64String {
    const id = Id64.fromJSON(sourceId);
    // A registered replacement comes first, within one file too. Say 0x20 was remapped to 0x30: it
    // gives 0x30 in either case, while an unknown 0x21 gives 0x21 within the file and "0" across
    // files.
    return this.elements.get(id) ?? (this.isWithinFile ? id : Id64.invalid);
  }

  /** The code spec of the same name in the target, which gets it when it has none. */
  findTargetCodeSpecId(sourceId: Id64String): Id64String {
    if (this.isWithinFile) return sourceId;
    let id = this.codeSpecs.get(sourceId);
    if (id === undefined) {
      id = this.copyCodeSpec(sourceId);
      this.codeSpecs.set(sourceId, id);
    }
    return id;
  }

  private copyCodeSpec(sourceId: Id64String): Id64String {
    const sql = "SELECT Name,JsonProperties FROM fundo_CodeSpec WHERE Id=?";
    const spec = this.source.connection.readRow(sql, idToInteger(sourceId));
    if (!spec) throw new CorvaneError(VarnixStatus.NotFound, `There is no code spec ${sourceId}`);
    const [name, properties] = spec;
    const codeSpecs = new CodeSpecs(this.target);
    // The name alone decides. A spec that the target already has keeps its own properties, even if
    // they differ from the source's.
    return codeSpecs.find(String(name)) ?? codeSpecs.insert(String(name), String(properties ?? "{}"));
  }

  /** Leaves what is drawn in a sub-category of the source out of all copies. */
  filterSubCategoryId(sourceId: Id64String): void {
    this.filteredSubCategories.add(Id64.fromJSON(sourceId));
  }

  /** The row of a copy, ready for the target. Nothing is written, except for a missing code spec. */
  cloneElement(sourceId: Id64String): InstanceRow {
    const id = requireId(sourceId);
    const classId = this.source.findClassId("fundo_Element", id);
    const stored = classId === undefined ? undefined : this.source.classById(classId);
    const row = stored?.read(id, true);
    if (!stored || !row) throw new CorvaneError(VarnixStatus.NotFound, `There is no element ${sourceId}`);
    // The id and the time of change belong to the original. The rest is a shallow copy: members
    // are replaced in `copy` and never altered in place, so `row` still shows the original to the
    // steps below.
    const { id: _, lastMod, ...copy }: Record<string, unknown> = row;
    for (const { key, target } of stored.references) {
      const value = copy[key];
      if (value === undefined) continue;
      const referred = RelatedElement.idFromJson(value);
      const isSpec = target.table === "fundo_CodeSpec";
      const mapped = isSpec ? this.findTargetCodeSpecId(referred) : this.findTargetElementId(referred);
      // Other members of the relation are kept. A reference without a replacement isn't removed
      // but gets the id "0".
      copy[key] = { ...(value as object), id: mapped };
    }
    // Plain lists of ids, which `references` doesn't cover. Here, ids without a replacement are
    // dropped: if 0x20 alone is mapped, to 0x30, then ["0x20","0x21"] becomes ["0x30"].
    for (const key of ["categories", "models"]) {
      const ids = copy[key];
      if (Array.isArray(ids)) copy[key] = ids.map((item) => this.findTargetElementId(item)).filter(Id64.isValidId64);
    }
    // Has to follow the loop over the references, since it judges the scope that the copy ended up
    // with.
    this.settleIdentity(row, copy);
    this.copyGeometry(row, copy);
    return copy;
  }

  /** Two elements of one file have neither a code nor a GUID in common. */
  private settleIdentity(row: InstanceRow, copy: Record<string, unknown>): void {
    if (this.isWithinFile) delete copy.federationGuid;
    const scope = RelatedElement.idFromJson(copy.codeScope);
    // Within one file the value is free again once the scope was remapped: "H1" in model 0x10 can
    // be "H1" in model 0x11, but not a second time in 0x10.
    const isTaken = this.isWithinFile && scope === RelatedElement.idFromJson(row.codeScope);
    if (isTaken || !Id64.isValidId64(scope)) delete copy.codeValue;
  }

  /** The font of the same name in the target, which gets it when it has none. */
  findTargetFontId(sourceId: number): number {
    if (this.isWithinFile) return sourceId;
    let id = this.fonts.get(sourceId);
    // Compared with `undefined` because 0 is a valid result, kept for fonts that the source
    // doesn't know.
    if (id === undefined) {
      id = this.copyFont(sourceId);
      this.fonts.set(sourceId, id);
    }
    return id;
  }

  private copyFont(sourceId: number): number {
    const font = this.source.connection.readRow("SELECT Type,Name FROM qvf_Font WHERE Id=?", BigInt(sourceId));
    // Texts in an unknown font look the same everywhere.
    if (!font) return 0;
    const { connection, fonts } = this.target;
    // Type and name must both match; a font of the same name but another type is not taken for it.
    const known = connection.readRow("SELECT Id FROM qvf_Font WHERE Type=? AND Name=?", ...font)?.[0];
    if (typeof known === "bigint") return Number(known);
    const id = fonts.findFreeId(...(font as [bigint, string]));
    // `cloneElement` gets here through texts in the geometry, so cloning can write a font to the
    // target as well. `fonts` is cleared after the insert, which went past it.
    connection.write("INSERT INTO qvf_Font(Id,Type,Name) VALUES(?,?,?)", id, ...font);
    fonts.clear();
    return id;
  }

  private copyGeometry(row: InstanceRow, copy: Record<string, unknown>): void {
    const { geom, elementGeometryBuilderParams } = row as StoredGeometry;
    if (geom) copy.geom = this.copyStream(geom);
    if (elementGeometryBuilderParams)
      copy.elementGeometryBuilderParams = { entryArray: this.copyEntries(elementGeometryBuilderParams.entryArray) };
  }

  private copyEntries(entries: readonly ElementGeometryDataEntry[]): ElementGeometryDataEntry[] {
    const references = {
      findElement: (id: Id64String) => this.findTargetElementId(id),
      findFont: (id: number) => this.findTargetFontId(id),
    };
    const copy: ElementGeometryDataEntry[] = [];
    // Starts without a sub-category, so what comes before the first appearance entry is kept.
    const params = new GeometryParams(Id64.invalid);
    for (const entry of entries) {
      // Has to run for every entry, left out or not, because `params` carries the current
      // sub-category from one entry to the next. Appearance entries always stay, as later ones may
      // build on them.
      const isAppearance = ElementGeometry.updateGeometryParams(entry, params);
      const isLeftOut = this.filteredSubCategories.has(params.subCategoryId);
      if (isAppearance || !isLeftOut) copy.push(remapEntry(entry, references));
    }
    return copy;
  }

  private copyStream(stream: GeometryStreamProps): GeometryStreamProps {
    const copy: GeometryStreamEntryProps[] = [];
    let isLeftOut = false;
    for (const entry of stream) {
      const subCategory = entry.appearance?.subCategory;
      // An appearance without a sub-category, such as a mere colour, leaves the state as it was.
      // What follows it in a filtered sub-category is still left out.
      if (subCategory !== undefined) isLeftOut = this.filteredSubCategories.has(Id64.fromJSON(subCategory));
      const isDrawn = !Object.keys(entry).some((key) => undrawn.has(key));
      if (!isDrawn || !isLeftOut) copy.push(this.copyEntry(entry));
    }
    return copy;
  }

  /**
   * The first of these members that is found decides, and the others are taken over unchanged. The
   * original entry isn't modified.
   */
  private copyEntry(entry: GeometryStreamEntryProps): GeometryStreamEntryProps {
    const { appearance, material, geomPart, pattern, textString, image } = entry;
    const map = (id: Id64String) => this.findTargetElementId(id);
    if (geomPart) return { ...entry, geomPart: { ...geomPart, part: map(geomPart.part) } };
    if (material) return { ...entry, material: { ...material, materialId: map(material.materialId) } };
    if (pattern?.symbolId !== undefined) return { ...entry, pattern: { ...pattern, symbolId: map(pattern.symbolId) } };
    if (textString) return { ...entry, textString: { ...textString, font: this.findTargetFontId(textString.font) } };
    if (image) return { ...entry, image: { ...image, textureId: map(image.textureId) } };
    if (!appearance) return entry;
    const { subCategory, style } = appearance;
    // Adds just the ids that were there, so that an appearance of `{ color: 1 }` doesn't gain a
    // `subCategory` of `undefined`.
    const ids = {
      ...(subCategory !== undefined && { subCategory: map(subCategory) }),
      ...(style !== undefined && { style: map(style) }),
    };
    return { ...entry, appearance: { ...appearance, ...ids } };
  }
}

function isCategory(store: InstanceStore, id: Id64String): boolean {
  const classId = store.findClassId("fundo_Element", idToInteger(id));
  // An id without an element is no category, so `remapElement` also accepts ids that the file
  // doesn't hold.
  return classId !== undefined && store.isA(classId, "Category");
}
