import type { DbOpcode } from "#core/database/DbOpcode.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import {
  type ChangedInstances,
  type ChangedPart,
  guidFromBytes,
  type InstanceKey,
  type RowOptions,
} from "#native/VarnixNative.ts";
import { EntoDbMap } from "./EntoDbMap.ts";
import type { SqliteChangesetReader } from "./SqliteChangesetReader.ts";

/** Which properties changed instances are read with. */
export const PropertyFilter = {
  All: 0,
  /** None: the key says which instance it is. */
  InstanceKey: 1,
  /** GUID, code and label. */
  InstanceKeyAndIdentifiers: 2,
  /** The properties that every element has. */
  FundoCoreElement: 3,
} as const;
export type PropertyFilter = (typeof PropertyFilter)[keyof typeof PropertyFilter];

export interface ChangeMetaData {
  readonly op: DbOpcode;
  /** An instance can have rows in several tables, each with a change of its own. */
  readonly tables: readonly string[];
  /** The places of these changes among all, from 1. */
  readonly changeIndexes: readonly number[];
  /** Whether it is the instance before the change or after it. */
  readonly stage: "Old" | "New";
  readonly instanceKey: InstanceKey;
  readonly propFilter: PropertyFilter;
  /** The properties that the change has values for. */
  readonly changeFetchedPropNames: readonly string[];
  readonly rowOptions?: RowOptions;
  /** Whether it changed only because something else did. */
  readonly isIndirectChange: boolean;
}

/** The properties of an instance that a change has values for. */
export interface ChangedInstance {
  readonly $meta: ChangeMetaData;
  readonly [property: string]: unknown;
}

export interface ReadChangesOptions {
  readonly rowOptions?: RowOptions;
  readonly propFilter?: PropertyFilter;
  /** Reads instances of these classes and of those that derive from them alone: "Schema:Class" or "Schema.Class". All without any. */
  readonly classes?: readonly string[];
}

const identifiers = new Set(["FederationGuid", "CodeSpec", "CodeScope", "CodeValue", "UserLabel"]);

/** Goes through changes as what they are to the schemas of a model: instances before and after, a table at a time. */
export class ChangesetEntoAdaptor implements Disposable {
  private readonly reader: SqliteChangesetReader;
  private readonly instances: ChangedInstances;
  private readonly options: ReadChangesOptions & { readonly propFilter: PropertyFilter };
  /** The classes whose instances are wanted; all without a list. */
  private readonly allowedClasses: ReadonlySet<Id64String> | undefined;
  private changeIndex = 0;
  private isOnChange = false;

  /** Closes the reader of rows when it is closed itself. */
  constructor(reader: SqliteChangesetReader, options: ReadChangesOptions = {}) {
    if (reader.disableSchemaCheck)
      throw new Error("SqliteChangesetReader, 'disableSchemaCheck' param must be set to false.");
    const { propFilter = PropertyFilter.All, rowOptions = {} } = options;
    this.reader = reader;
    this.options = { ...options, propFilter };
    const map = new EntoDbMap(reader.db);
    const { classes = [] } = options;
    if (classes.length > 0) this.allowedClasses = new Set(classes.flatMap((name) => map.getAllDerivedClasses(name)));
    this.instances = reader.db.nativeDb.readChangedInstances(rowOptions, ({ name, definedBy }) => {
      const isOfElement = definedBy.name === "Element" && definedBy.schema.name === "FundoCore";
      if (propFilter === PropertyFilter.InstanceKey) return false;
      if (propFilter === PropertyFilter.InstanceKeyAndIdentifiers) return isOfElement && identifiers.has(name);
      return propFilter === PropertyFilter.All || isOfElement;
    });
  }

  /** Goes to the next change; false when there is none. */
  step(): boolean {
    do {
      this.isOnChange = this.reader.step();
      if (!this.isOnChange) return false;
      this.changeIndex++;
    } while (!this.isWanted());
    return true;
  }

  private isWanted(): boolean {
    if (!this.allowedClasses) return true;
    const part = this.readPart("new") ?? this.readPart("old");
    return part !== undefined && this.allowedClasses.has(part.classId);
  }

  private readPart(side: "old" | "new"): ChangedPart | undefined {
    return this.isOnChange ? this.instances.read(this.reader.row, side) : undefined;
  }

  /** The instance before the change; `undefined` when there was none, or when the row belongs to no instance. */
  get deleted(): ChangedInstance | undefined {
    return this.makeInstance("old");
  }

  /** The instance after the change; `undefined` when there is none, or when the row belongs to no instance. */
  get inserted(): ChangedInstance | undefined {
    return this.makeInstance("new");
  }

  private makeInstance(side: "old" | "new"): ChangedInstance | undefined {
    const part = this.readPart(side);
    if (!part) return undefined;
    const { row } = this.reader;
    const { propFilter, rowOptions } = this.options;
    return {
      ...part.properties,
      $meta: {
        op: row.opcode,
        tables: [row.tableName],
        changeIndexes: [this.changeIndex],
        stage: side === "old" ? "Old" : "New",
        instanceKey: part.key,
        propFilter,
        changeFetchedPropNames: Object.keys(part.properties),
        ...(rowOptions && { rowOptions }),
        isIndirectChange: row.isIndirect,
      },
    };
  }

  close(): void {
    this.isOnChange = false;
    this.reader.close();
  }

  [Symbol.dispose](): void {
    this.close();
  }

  /** Returns the text of a GUID as rows have it. */
  static convertBinaryToGuid(bytes: Uint8Array): GuidString {
    if (bytes.length !== 16) throw new Error("Invalid array length for Guid");
    return guidFromBytes(bytes);
  }

  /**
   * Sets a value at a path of names with points between them, as classes name the columns of a property. Records that are
   * missing on the way are made.
   */
  static setValue(target: Record<string, unknown>, accessString: string, value: unknown): void {
    const names = accessString.split(".");
    const reserved = names.find((name) => reservedNames.has(name));
    if (reserved !== undefined) throw new Error(`access string cannot contain ${reserved}`);
    const leaf = names.pop();
    if (!leaf) throw new Error("not access string was specified.");
    let record = target;
    for (const name of names) {
      if (!Object.hasOwn(record, name)) record[name] = undefined;
      record[name] ??= {};
      record = record[name] as Record<string, unknown>;
    }
    record[leaf] = value;
  }
}

/** These names lead to what all records share. */
const reservedNames = new Set(["__proto__", "constructor", "prototype"]);
