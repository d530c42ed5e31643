import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";

/** A class of a model, with all that it derives from and all that derives from it. */
export class EntoClassInfo {
  readonly id: Id64String;
  /** "Schema:Class". */
  readonly name: string;
  readonly label: string;
  private readonly baseClasses: ReadonlySet<Id64String>;
  private readonly derivedClasses: ReadonlySet<Id64String>;

  constructor(
    id: Id64String,
    name: string,
    label: string,
    baseClasses: ReadonlySet<Id64String>,
    derivedClasses: ReadonlySet<Id64String>,
  ) {
    this.id = id;
    this.name = name;
    this.label = label;
    this.baseClasses = baseClasses;
    this.derivedClasses = derivedClasses;
  }

  get baseClassIds(): Id64String[] {
    return [...this.baseClasses];
  }

  get derivedClassIds(): Id64String[] {
    return [...this.derivedClasses];
  }

  /** A class is its own base, too. */
  isBaseOf(idOrInfo: Id64String | EntoClassInfo): boolean {
    const id = getId(idOrInfo);
    return id === this.id || this.derivedClasses.has(id);
  }

  /** A class derives from itself, too. */
  isDerivedFrom(idOrInfo: Id64String | EntoClassInfo): boolean {
    const id = getId(idOrInfo);
    return id === this.id || this.baseClasses.has(id);
  }
}

const getId = (idOrInfo: Id64String | EntoClassInfo): Id64String =>
  typeof idOrInfo === "string" ? idOrInfo : idOrInfo.id;

type MetadataSource = Pick<VarnixConnection, "createQueryReader" | "getSchemaView">;

/** The ids of the classes of a view, by the places of the classes in it, and back. */
interface ClassIds {
  readonly view: SchemaView;
  readonly ids: ReadonlyMap<number, Id64String>;
  readonly places: ReadonlyMap<Id64String, number>;
}

/** Knows how the classes of a model derive from each other, by their ids. */
export class EntoMetadataProvider {
  private readonly source: MetadataSource;
  /** Read again when the model has got other schemas. */
  private loaded: { readonly view: SchemaView; readonly ids: Promise<ClassIds> } | undefined;

  constructor(source: MetadataSource) {
    this.source = source;
  }

  /** Returns `undefined` for a class that the model doesn't have. */
  async getEntoClassInfo(idOrFullName: Id64String): Promise<EntoClassInfo | undefined> {
    const { view, ids, places } = await this.getClassIds();
    const place = places.get(idOrFullName) ?? view.findClass(idOrFullName)?.idx;
    const id = place === undefined ? undefined : ids.get(place);
    if (place === undefined || id === undefined) return undefined;
    const { fullName, label } = view.createClass(place);
    const toId = (other: number) => ids.get(other) ?? [];
    const bases = new Set([...view.getTransitiveBases(place)].flatMap(toId));
    const derived = new Set([...ids.keys()].filter((other) => view.getTransitiveBases(other).has(place)).flatMap(toId));
    return new EntoClassInfo(id, fullName, label, bases, derived);
  }

  private async getClassIds(): Promise<ClassIds> {
    const view = await this.source.getSchemaView();
    if (this.loaded?.view !== view) {
      const ids = this.readClassIds(view);
      this.loaded = { view, ids };
      ids.catch(() => {
        if (this.loaded?.ids === ids) this.loaded = undefined;
      });
    }
    return this.loaded.ids;
  }

  private async readClassIds(view: SchemaView): Promise<ClassIds> {
    const reader = this.source.createQueryReader(`SELECT c.EntoInstanceId, s.Name || ':' || c.Name
      FROM meta.EntoClassDef c JOIN meta.EntoSchemaDef s ON s.EntoInstanceId=c.Schema.Id`);
    const ids = new Map<number, Id64String>();
    const places = new Map<Id64String, number>();
    for (const [id, name] of (await reader.toArray()) as [Id64String, string][]) {
      const found = view.findClass(name);
      if (!found) continue;
      ids.set(found.idx, id);
      places.set(id, found.idx);
    }
    return { view, ids, places };
  }
}

const providers = new Map<string, EntoMetadataProvider>();

/** Returns the provider of a model. It is kept until the model is closed. */
export function getVarnixMetadataProvider(
  varnix: MetadataSource & Pick<VarnixConnection, "key" | "onClose">,
): EntoMetadataProvider {
  const known = providers.get(varnix.key);
  if (known) return known;
  const provider = new EntoMetadataProvider(varnix);
  providers.set(varnix.key, provider);
  varnix.onClose.addOnce(() => providers.delete(varnix.key));
  return provider;
}
