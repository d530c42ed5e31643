import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { compressDecimals } from "#core/ids/compressDecimals.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Uint32Map } from "#core/ids/Uint32Map.ts";
import { collect } from "#features/presentation/access/collect.ts";
import {
  createEntoSqlQueryExecutor,
  type EntoSqlBinding,
  type EntoSqlQueryDef,
  type EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Where an element belongs. */
export interface ElementPlace {
  readonly model: Id64String;
  readonly category: Id64String;
  readonly parent?: Id64String;
}

const none: ReadonlyMap<Id64String, number> = new Map();

/**
 * What the models of a connection hold. Once loaded, it says at once how many elements belong to which model and
 * category; of single elements it knows those that somebody has asked for. After a change of the model, load another one.
 */
export class ContentCounts {
  /** Element counts, keyed by model and category. */
  readonly counts: ReadonlyMap<Id64String, ReadonlyMap<Id64String, number>>;
  /** How many of those elements are no parts of others. Categories without any are left out. */
  readonly topCounts: ReadonlyMap<Id64String, ReadonlyMap<Id64String, number>>;
  /** Elements that are modelled in more detail, by models of the same ids. By model and category. */
  private readonly modeledElements: ReadonlyMap<Id64String, ReadonlyMap<Id64String, Id64String>>;
  private readonly executor: EntoSqlQueryExecutor;
  private readonly elementClass: string;
  private readonly places = new Uint32Map<ElementPlace | undefined>();
  private readonly children = new Map<Id64String, readonly Id64String[]>();
  /** What is asked for together goes into one query. */
  private nextPlaces: Batch | undefined;
  private nextChildren: Batch | undefined;

  private constructor(
    executor: EntoSqlQueryExecutor,
    elementClass: string,
    counts: ContentCounts["counts"],
    topCounts: ContentCounts["topCounts"],
    modeledElements: ContentCounts["modeledElements"],
  ) {
    this.executor = executor;
    this.elementClass = elementClass;
    this.counts = counts;
    this.topCounts = topCounts;
    this.modeledElements = modeledElements;
  }

  /** Counts the elements of a class, "Schema.Class". Private models are nothing for people to see. */
  static async load(
    varnix: Pick<VarnixConnection, "createQueryReader">,
    elementClass = "FundoCore.GeometricElement3d",
  ): Promise<ContentCounts> {
    const executor = createEntoSqlQueryExecutor(varnix);
    const readCounts = async (where: string) => {
      const counts = new Map<Id64String, Map<Id64String, number>>();
      const rows = readRows<[model: Id64String, category: Id64String, count: number]>(executor, {
        entosql: `SELECT Model.Id, Category.Id, count(*) FROM ${elementClass} ${where} GROUP BY Model.Id, Category.Id`,
      });
      for await (const [model, category, count] of rows) {
        const ofModel = counts.get(model);
        if (ofModel) ofModel.set(category, count);
        else counts.set(model, new Map([[category, count]]));
      }
      return counts;
    };
    const modeledElements = new Map<Id64String, Map<Id64String, Id64String>>();
    const readModeledElements = async () => {
      const rows = readRows<[id: Id64String, model: Id64String, category: Id64String]>(executor, {
        entosql: `SELECT e.EntoInstanceId, e.Model.Id, e.Category.Id
          FROM FundoCore.Model m JOIN ${elementClass} e ON e.EntoInstanceId = m.ModeledElement.Id
          WHERE m.IsPrivate IS NOT TRUE
            AND EXISTS (SELECT 1 FROM ${elementClass} c WHERE c.Model.Id = m.EntoInstanceId)`,
      });
      for await (const [id, model, category] of rows)
        modeledElements.set(model, (modeledElements.get(model) ?? new Map<Id64String, Id64String>()).set(id, category));
    };
    const readPrivateModels = async () => {
      const query = { entosql: "SELECT EntoInstanceId FROM FundoCore.Model WHERE IsPrivate IS TRUE" };
      return (await collect(readRows<[id: Id64String]>(executor, query))).map(([id]) => id);
    };
    const [privateModels, counts, partCounts] = await Promise.all([
      readPrivateModels(),
      readCounts(""),
      // Counting both in one query would read all elements instead of an index.
      readCounts("WHERE Parent.Id IS NOT NULL"),
      readModeledElements(),
    ]);
    for (const id of privateModels) counts.delete(id);
    const topCounts = new Map<Id64String, Map<Id64String, number>>();
    for (const [model, categories] of counts) {
      const ofModel = [...categories].map(
        ([id, count]) => [id, count - (partCounts.get(model)?.get(id) ?? 0)] as const,
      );
      topCounts.set(model, new Map(ofModel.filter(([, count]) => count > 0)));
    }
    return new ContentCounts(executor, elementClass, counts, topCounts, modeledElements);
  }

  countsByCategory(model: Id64String): ReadonlyMap<Id64String, number> {
    return this.counts.get(model) ?? none;
  }

  /** The models with elements of a category. */
  modelsWith(category: Id64String): Set<Id64String> {
    const models = this.counts.entries().filter(([, categories]) => categories.has(category));
    return new Set(models.map(([model]) => model));
  }

  get hasModeledElements(): boolean {
    return this.modeledElements.size > 0;
  }

  /** Whether an element is modelled in more detail. */
  isModeled(element: Id64String): boolean {
    return this.modeledElements.values().some((elements) => elements.has(element));
  }

  /** The models that show elements of a model in more detail: all of them, or those of elements in some categories. */
  getDetailModels(model: Id64String, categories?: ReadonlySet<Id64String>): Id64String[] {
    const elements = this.modeledElements.get(model);
    if (!elements) return [];
    return [...elements].filter(([, category]) => categories?.has(category) ?? true).map(([id]) => id);
  }

  /** `undefined` for an element that `loadPlaces` hasn't found, or that isn't of the class. */
  getPlace(element: Id64String): ElementPlace | undefined {
    return this.places.getById(element);
  }

  /** Returns how many of some elements are at which place. Many of them share one. */
  countPlaces(elements: ReadonlySet<Id64String>): ReadonlyMap<ElementPlace, number> {
    const counts = new Map<ElementPlace, number>();
    CompactIdSet.forEachPair(elements, (lower, upper) => {
      const place = this.places.get(lower, upper);
      if (place) counts.set(place, (counts.get(place) ?? 0) + 1);
    });
    return counts;
  }

  /** Returns the category of the topmost element that an element is part of. */
  getRootCategory(element: Id64String): Id64String | undefined {
    const place = this.places.getById(element);
    return place && this.getRootCategoryOf(place);
  }

  getRootCategoryOf(ofElement: ElementPlace): Id64String {
    let place = ofElement;
    while (place.parent !== undefined) place = this.places.getById(place.parent) ?? { ...place, parent: undefined };
    return place.category;
  }

  /** Learns where elements are, with all that they are parts of. `undefined` when that is known already. */
  loadPlaces(elements: Iterable<Id64String>): Promise<void> | undefined {
    const missing = this.places.size === 0 && elements instanceof Set ? elements : this.findMissing(elements);
    if (missing.size === 0) return undefined;
    this.nextPlaces ??= new Batch((ids) => {
      this.nextPlaces = undefined;
      return this.readPlaces(ids);
    });
    return this.nextPlaces.add(missing);
  }

  /** Takes over where elements are from counts that were loaded earlier, without those that have changed since. */
  adoptPlaces(earlier: ContentCounts, changed: ReadonlySet<Id64String>): void {
    earlier.places.forEach((lower, upper, place) => {
      this.places.set(lower, upper, place);
    });
    for (const id of changed) this.places.deleteId(id);
  }

  private findMissing(elements: Iterable<Id64String>): ReadonlySet<Id64String> {
    const missing = new Set<Id64String>();
    for (const element of elements) {
      let id: Id64String | undefined = element;
      while (id !== undefined && this.places.hasId(id)) id = this.places.getById(id)?.parent;
      if (id !== undefined) missing.add(id);
    }
    return missing;
  }

  /** `undefined` for an element that `loadChildren` hasn't come to. */
  getChildren(element: Id64String): readonly Id64String[] | undefined {
    return this.children.get(element);
  }

  /** Learns what elements consist of, down to the last part. `undefined` when that is known already. */
  loadChildren(elements: Iterable<Id64String>): Promise<void> | undefined {
    const missing = new Set(Iterator.from(elements).filter((id) => !this.children.has(id)));
    if (missing.size === 0) return undefined;
    this.nextChildren ??= new Batch((ids) => {
      this.nextChildren = undefined;
      return this.readChildren(ids);
    });
    return this.nextChildren.add(missing);
  }

  /** All parts of an element whose children are loaded. */
  *iterateBelow(element: Id64String): Generator<Id64String, void, undefined> {
    for (const child of this.children.get(element) ?? []) {
      yield child;
      yield* this.iterateBelow(child);
    }
  }

  private async readPlaces(ids: ReadonlySet<Id64String>): Promise<void> {
    const parents = new Set<Id64String>();
    const bindings: EntoSqlBinding[] = [];
    // One row a place is read much faster than one an element.
    const entosql = `SELECT group_concat(EntoInstanceId), Model.Id, Category.Id, Parent.Id FROM ${this.elementClass}
      WHERE ${formIdBindings("EntoInstanceId", ids, bindings)} GROUP BY Model.Id, Category.Id, Parent.Id`;
    const found: ReadonlySet<Id64String>[] = [];
    for await (const [list, model, category, parent] of readRows<PlaceRow>(this.executor, { entosql, bindings })) {
      const elements = new CompactIdSet(compressDecimals(String(list)));
      const place = { model, category, ...(parent !== null && { parent }) };
      CompactIdSet.forEachPair(elements, (lower, upper) => {
        if (!this.places.has(lower, upper)) this.places.set(lower, upper, place);
      });
      if (parent !== null) parents.add(parent);
      found.push(elements);
    }
    // Nobody has to ask for the others again.
    for (const id of CompactIdSet.subtract(ids, CompactIdSet.join(found))) this.places.setById(id, undefined);
    await this.loadPlaces(parents);
  }

  private async readChildren(ids: ReadonlySet<Id64String>): Promise<void> {
    const bindings: EntoSqlBinding[] = [];
    const isChild = formIdBindings("e.Parent.Id", ids, bindings);
    const columns = "e.EntoInstanceId, e.Model.Id, e.Category.Id, e.Parent.Id";
    const query: EntoSqlQueryDef = {
      ctes: [
        `Part(Id, Model, Category, Parent) AS (
          SELECT ${columns} FROM ${this.elementClass} e WHERE ${isChild}
          UNION ALL SELECT ${columns} FROM Part p JOIN ${this.elementClass} e ON e.Parent.Id = p.Id)`,
      ],
      entosql: "SELECT Id, Model, Category, Parent FROM Part",
      bindings,
    };
    const found = new Map<Id64String, Set<Id64String>>(Array.from(ids, (id) => [id, new Set()]));
    for await (const [id, model, category, parent] of readRows<PlaceRow>(this.executor, query)) {
      this.notePlace(id, model, category, parent);
      if (!found.has(id)) found.set(id, new Set());
      if (parent !== null) found.get(parent)?.add(id);
    }
    for (const [id, children] of found) this.children.set(id, [...children]);
  }

  private notePlace(id: Id64String, model: Id64String, category: Id64String, parent: Id64String | null): void {
    if (!this.places.hasId(id)) this.places.setById(id, { model, category, ...(parent !== null && { parent }) });
  }
}

type PlaceRow = [id: Id64String, model: Id64String, category: Id64String, parent: Id64String | null];

function readRows<Row extends readonly unknown[]>(
  queryExecutor: EntoSqlQueryExecutor,
  query: EntoSqlQueryDef,
): AsyncGenerator<Row, void, undefined> {
  const parseQueryRow = (row: object) => row as Row;
  return genericExecuteQuery({ queryExecutor, query, config: { rowFormat: "Indexes" }, parseQueryRow });
}

/** Collects what is asked for until the next turn. */
class Batch {
  private readonly sets: ReadonlySet<Id64String>[] = [];
  private readonly done: Promise<void>;

  constructor(read: (ids: ReadonlySet<Id64String>) => Promise<void>) {
    this.done = Promise.resolve().then(() => read(CompactIdSet.join(this.sets)));
  }

  add(ids: ReadonlySet<Id64String>): Promise<void> {
    this.sets.push(ids);
    return this.done;
  }
}
