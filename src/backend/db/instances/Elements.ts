/*
 * Reads elements and their aspects from an open model file, as plain records or as instances built
 * from them. Whatever names an element is first brought to one load form, then to an instance key,
 * and the row read with that key is deserialized by the class that the row itself names. Records
 * and keys have a cache each, filled on the way. The aspect methods and those that start with
 * `query` go to the file at each call.
 */
import type { EntityConstructor, EntityObject } from "#backend/db/classes/BehaviorClass.ts";
import { checkClassName } from "#backend/db/classes/checkClassName.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Element } from "#backend/elements/Element.ts";
import { Code, type CodeProps } from "#common/element/Code.ts";
import type { ElementLoadProps, ElementProps } from "#common/element/ElementProps.ts";
import { Varnix } from "#common/element/Varnix.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { InstanceKey, InstanceKeyArg } from "#native/VarnixNative.ts";
import { ElementLRUCache } from "./ElementLRUCache.ts";
import { getAspectPropsFromInstanceQuery } from "./getAspectPropsFromInstanceQuery.ts";
import { InstanceKeyLRUCache } from "./InstanceKeyLRUCache.ts";

/** Names an element: an id, a federation GUID, a code, or a record with one of them. */
export type ElementArg = Id64String | GuidString | Code | ElementLoadProps;

/** The elements of an open model file. */
export class Elements {
  /** Loaded records, which all callers share. */
  readonly cache = new ElementLRUCache();
  /**
   * Unlike `cache`, this is consulted during changes too, so a key that no longer holds has to be
   * removed from it.
   */
  readonly instanceKeyCache = new InstanceKeyLRUCache();
  private readonly varnix: VarnixDb;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  resolveElementKey(arg: ElementArg): InstanceKey {
    return this.instanceKeyCache.resolve(toKeyArg(arg), this.varnix.nativeDb);
  }

  /** The record is shared: copy it to change it. Throws when there is no such element. */
  getElementProps<T extends ElementProps = ElementProps>(arg: ElementArg): Readonly<T> {
    const loadProps = toLoadProps(arg);
    const { varnix } = this;
    // During changes a cached record may be behind the file, so it is passed over; what is read
    // instead is still handed to the cache below.
    const cached = varnix.isChanging ? undefined : this.cache.get(loadProps);
    if (cached) return cached as T;
    const row = varnix.nativeDb.instances.read(this.resolveElementKey(arg), { wantGeometry: loadProps.wantGeometry });
    // An id is looked up as any kind of element, so the class to deserialize with comes from the
    // row and not from the argument.
    const props = varnix.getJsClass(row.classFullName ?? "").deserialize({ row, varnix }) as T;
    this.cache.set(loadProps, props);
    return props;
  }

  /** Like `getElementProps`; `undefined` when there is no such element. */
  tryGetElementProps<T extends ElementProps = ElementProps>(arg: ElementArg): Readonly<T> | undefined {
    const { id } = toLoadProps(arg);
    // An id that isn't valid is answered here, so the result doesn't depend on which status the
    // lookup would throw for it.
    if (id !== undefined && !Id64.isValidId64(id)) return undefined;
    try {
      return this.getElementProps<T>(arg);
    } catch (error) {
      // Other errors go on to the caller, such as the InvalidId that `toKeyArg` throws for a
      // record without id, GUID and code.
      if (VarnixError.isError(error, VarnixStatus.NotFound)) return undefined;
      throw error;
    }
  }

  /** Throws when there is no such element, or none of that class. */
  getElement<T extends Element = Element>(elementId: ElementArg, elementClass?: EntityConstructor<T>): T {
    const element = this.tryGetElement(elementId, elementClass);
    if (!element) throw new VarnixError(VarnixStatus.NotFound, `Element=${describe(elementId)}`);
    return element;
  }

  tryGetElement<T extends Element = Element>(
    elementId: ElementArg,
    elementClass?: EntityConstructor<T>,
  ): T | undefined {
    const props = this.tryGetElementProps(elementId);
    return props && this.varnix.constructEntityOf(props, elementClass);
  }

  /**
   * A missing element is reported as InvalidId here, not as NotFound, which matters to callers
   * that test the status.
   */
  queryLastModifiedTime(elementId: Id64String): string {
    return this.varnix.withQueryReader(
      "SELECT LastMod FROM FundoCore:Element WHERE EntoInstanceId=:elementId",
      (reader) => {
        if (reader.step()) return String(reader.current[0]);
        throw new VarnixError(VarnixStatus.InvalidId, `Can't get lastMod time for Element ${elementId}`);
      },
      new QueryBinder().bindId("elementId", elementId),
    );
  }

  /**
   * Finds direct children, not their descendants, in no promised order. The list is empty for an
   * unknown element too.
   */
  queryChildren(elementId: Id64String): Id64String[] {
    return this.varnix.withQueryReader(
      "SELECT EntoInstanceId FROM FundoCore:Element WHERE Parent.Id=:elementId",
      (reader) => Array.from(reader, ([id]) => String(id)),
      new QueryBinder().bindId("elementId", elementId),
    );
  }

  /** `undefined` for an element without a parent. */
  queryParent(elementId: Id64String): Id64String | undefined {
    return this.varnix.withQueryReader(
      "SELECT Parent.Id FROM FundoCore:Element WHERE EntoInstanceId=?",
      (reader) => {
        // No row means that there is no such element. A row without a parent passes, and the type
        // test below turns its null into `undefined`.
        if (!reader.step()) throw new VarnixError(VarnixStatus.NotFound, `Element=${elementId}`);
        const [parent] = reader.current;
        return typeof parent === "string" ? parent : undefined;
      },
      new QueryBinder().bindId(1, elementId),
    );
  }

  /** Whether a model details the element. The root subject has the id of the model that holds it, but no model. */
  hasSubModel(elementId: Id64String): boolean {
    if (elementId === Varnix.rootSubjectId) return false;
    return this.varnix.withQueryReader(
      "SELECT EntoInstanceId FROM FundoCore:Model WHERE EntoInstanceId=:elementId",
      (reader) => reader.step(),
      new QueryBinder().bindId("elementId", elementId),
    );
  }

  // Aspects

  /** The aspects of an element that are of a class or derive from it, without those of the very classes excluded. */
  _queryAspects(
    elementId: Id64String,
    fromClassFullName: string,
    excludedClassFullNames?: ReadonlySet<string>,
  ): EntityObject[] {
    // The class name becomes part of the query text, where no parameter can stand, so it has to be
    // checked before the text is built.
    checkClassName(fromClassFullName);
    return this.varnix.withQueryReader(
      `SELECT EntoInstanceId, ento_classname(EntoClassId, 's:c') FROM ${fromClassFullName}
        WHERE Element.Id=:elementId ORDER BY EntoClassId,EntoInstanceId`,
      (reader) => {
        const aspects: EntityObject[] = [];
        // Excluded names are compared as text, so they must be spelled as the query returns them.
        // Each aspect that stays costs one more read.
        for (const [id, classFullName] of reader)
          if (!excludedClassFullNames?.has(String(classFullName)))
            aspects.push(this.queryAspect(String(id), String(classFullName)));
        return aspects;
      },
      new QueryBinder().bindId("elementId", elementId),
    );
  }

  /** Throws when there is no such aspect. */
  getAspect(aspectInstanceId: Id64String): EntityObject {
    // The caller knows just the id, but `queryAspect` needs the aspect's own class to read and
    // deserialize it, so that is queried first.
    const classFullName = this.varnix.withQueryReader(
      "SELECT ento_classname(EntoClassId, 's:c') FROM FundoCore:ElementAspect WHERE EntoInstanceId=:aspectInstanceId",
      (reader) => {
        if (reader.step()) return String(reader.current[0]);
        throw new VarnixError(VarnixStatus.NotFound, `ElementAspect not found ${aspectInstanceId}`);
      },
      new QueryBinder().bindId("aspectInstanceId", aspectInstanceId),
    );
    return this.queryAspect(aspectInstanceId, classFullName);
  }

  private queryAspect(id: Id64String, classFullName: string): EntityObject {
    const { varnix } = this;
    const row = varnix.nativeDb.instances.read({ id, classFullName });
    return varnix.constructEntity(varnix.getJsClass(classFullName).deserialize({ row, varnix }));
  }

  /** The aspects that a query finds for an element. It selects whole instances, and has a parameter "elementId". */
  runInstanceQuery(sql: string, elementId: Id64String, excludedClassFullNames?: ReadonlySet<string>): EntityObject[] {
    // The rows hold whole instances in their first column, so no further read per aspect is
    // needed, unlike in `_queryAspects`.
    const records = this.varnix.withQueryReader(
      sql,
      (reader) => Array.from(reader, ([instance]) => getAspectPropsFromInstanceQuery(instance)),
      new QueryBinder().bindId("elementId", elementId),
    );
    return records
      .filter(({ classFullName }) => !excludedClassFullNames?.has(classFullName))
      .map((props) => this.varnix.constructEntity(props));
  }

  clearCaches(): void {
    this.cache.clear();
    this.instanceKeyCache.clear();
  }
}

function isCode(arg: ElementArg): arg is Code {
  return arg instanceof Code;
}

function toLoadProps(arg: ElementArg): ElementLoadProps {
  // A string that doesn't look like an id is taken for a GUID unchecked, so a mistyped id ends in
  // a lookup by GUID.
  if (typeof arg === "string") return Id64.isId64(arg) ? { id: arg } : { federationGuid: arg };
  return isCode(arg) ? { code: arg } : arg;
}

/**
 * The first name present wins: with `{ id: "0x20", code }` the code is ignored, and nobody checks
 * that both mean the same element.
 */
function toKeyArg(arg: ElementArg): InstanceKeyArg {
  const { id, federationGuid, code } = toLoadProps(arg);
  if (id) return { partialKey: { id, baseClassName: "FundoCore:Element" } };
  if (federationGuid) return { federationGuid };
  if (code) return { code };
  throw new VarnixError(VarnixStatus.InvalidId, "Element Id or FederationGuid or Code is required");
}

/**
 * Makes text for error messages. A record `{ id: "0x5" }` prints its id, and `undefined` for the
 * GUID and each part of the code.
 */
function describe(arg: ElementArg): string {
  if (typeof arg === "string" || isCode(arg)) return String(arg);
  const { id, federationGuid, code } = arg;
  const { spec, scope, value }: Partial<CodeProps> = code ?? {};
  return `{id: ${id} federationGuid: ${federationGuid}, code={spec: ${spec}, scope: ${scope}, value: ${value}}}`;
}
